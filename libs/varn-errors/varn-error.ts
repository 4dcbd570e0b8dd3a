/** A failure that callers tell apart by its type, which is also its message. `cause` says what it was about. */
export class VarnError extends Error {
  override readonly name = 'VarnError';
}

/** The data was written by a later version of the program, or by one too early to be read. */
export const kProductUpgradeNeeded = 'product upgrade needed';
