/**
 * The path library defines `process` in pages and takes the current folder from it in component tests. Loaded before
 * that library, this module remembers what was there, so that no other library takes a page for Node.js.
 */
const place: { process?: Partial<NodeJS.Process> } = globalThis;
const existed = place.process !== undefined;
const currentFolder = place.process?.cwd;

export function restoreProcess(): void {
  if (!existed) delete place.process;
  else if (place.process) place.process.cwd = currentFolder;
}
