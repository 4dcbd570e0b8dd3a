/** The main process holds the files that the program was started with until a project can take them. */
import { findShell } from './find-shell';

let wereProcessed = false;

/** Asks for the files once in the life of the page; they come as files opened by the system. */
export function processAnyFileArguments(): void {
  if (wereProcessed) return;
  markFileArgumentAsProcessed();
  findShell()?.messages.send('process-any-file-arguments');
}

/** They were opened without a project. */
export function markFileArgumentAsProcessed(): void {
  wereProcessed = true;
}
