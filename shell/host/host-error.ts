import type { Path } from './host';

/**
 * A call of `Host` that failed. `code` is the system's ("ENOENT", "EEXIST", "EACCES", "ENOSPC", …), "EREFUSED" for what
 * the program never does, or "EHOST" when the main process gave no answer. The message is as Node.js words it.
 */
export class HostError extends Error {
  constructor(
    message: string,
    readonly code: string,
    readonly path?: Path,
  ) {
    super(message);
    this.name = 'HostError';
  }
}
