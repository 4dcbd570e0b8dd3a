/** An error of the engine: `code` is for programs, the message a whole sentence for the user. */
export class ZorbelError extends Error {
  constructor(
    message: string,
    readonly code: string = 'ENGINE',
    options?: ErrorOptions,
  ) {
    super(message, options);
    this.name = 'ZorbelError';
  }

  /** Callers reject with this member, as they did with the records of earlier engines. */
  get Error(): this {
    return this;
  }
}

/** Of an export or copy that would have no row. */
export const kNoSamples = 'NO_SAMPLES';

/** Something in the file cannot be as the program wrote it. */
export const damaged = (file: string, cause?: unknown): ZorbelError =>
  new ZorbelError(`${file} is damaged.`, 'DAMAGED', { cause });
