import type { Shell } from './shell';

let current: Shell | undefined;

/** The shell of this window. Code that also runs in Node.js uses `getHost()` and never this. */
export function getShell(): Shell {
  if (!current) throw new Error('The shell is used before it was set up.');
  return current;
}

export function setShell(shell: Shell): void {
  current = shell;
}
