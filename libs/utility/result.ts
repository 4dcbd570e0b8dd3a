const kMissingValue =
  'Error retrieving undefined result value. Did you forget to set the value when calling succeed()?';

/**
 * The outcome of an operation that reports failure as a value. Reading an ok result whose value is missing (absent,
 * null, false, zero, NaN or an empty text) raises an error, so use it for objects and for operations that give nothing.
 */
export class Result<T = void> {
  private constructor(
    private readonly content:
      | { readonly type: 'ok'; readonly value: T }
      | { readonly type: 'error'; readonly error: Error },
  ) {}

  static ok(): Result<void>;
  static ok<T>(value: T): Result<T>;
  static ok<T>(value?: T): Result<T | undefined> {
    return new Result({ type: 'ok', value });
  }

  static error<T = never>(error: string | Error): Result<T> {
    return new Result<T>({ type: 'error', error: typeof error === 'string' ? new Error(error) : error });
  }

  get type(): 'ok' | 'error' {
    return this.content.type;
  }

  get isOk(): boolean {
    return this.content.type === 'ok';
  }

  get isError(): boolean {
    return this.content.type === 'error';
  }

  /** Raises the stored error itself when there is one. */
  get value(): T {
    if (this.content.type === 'error') throw this.content.error;
    if (!this.content.value) throw new Error(kMissingValue);
    return this.content.value;
  }

  unwrap(): T {
    return this.value;
  }

  unwrapOr<D>(fallback: D): T | D {
    return this.content.type === 'error' ? fallback : this.value;
  }

  /** The message of the error; an ok result has none and raises. */
  get error(): string {
    if (this.content.type === 'ok') throw new Error();
    return this.content.error.message;
  }
}

export const Ok = Result.ok;
export const Err = Result.error;
