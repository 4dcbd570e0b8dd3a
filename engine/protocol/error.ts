/** An error of the engine: `code` is for programs, the message a whole sentence for the user. */
export class ZorbelError extends Error {
  constructor(
    message: string,
    readonly code: string = 'ENGINE',
  ) {
    super(message);
    this.name = 'ZorbelError';
  }

  /** Callers reject with this member, as they did with the records of earlier engines. */
  get Error(): this {
    return this;
  }
}
