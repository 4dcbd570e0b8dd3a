/** A value that may be absent: a Some that holds one value (also an absent one, when a function returned it), or None. */
import { assert } from './assert';
import { Result } from './result';

export interface Maybe<T> {
  readonly isSome: boolean;
  readonly isNone: boolean;
  map<R>(change: (value: T) => R): Maybe<R>;
  asyncMap<R>(change: (value: T) => R | PromiseLike<R>): Promise<Maybe<R>>;
  /** As `map`, for callers that expect a value: None fails an assertion. */
  assertMap<R>(change: (value: T) => R): Maybe<R>;
  andThen<R>(next: (value: T) => Maybe<R>): Maybe<R>;
  /** Applies the function held here to the value held there. */
  ap<A, R>(this: Maybe<(value: A) => R>, other: Maybe<A>): Maybe<R>;
  orElse(value: T): Maybe<T>;
  orElseLazy(make: () => Maybe<T>): Maybe<T>;
  matchWith<S, N = S>(cases: { Some: (value: T) => S; None: () => N }): S | N;
  toResult(): Result<T>;
  inspect(): string;
  /** Raises the message, or "None", when there is no value. */
  unwrap(message?: string): T;
  unwrapOr<D>(fallback: D): T | D;
  unwrapOrUndefined(): T | undefined;
}

class SomeValue<T> implements Maybe<T> {
  readonly isSome = true;
  readonly isNone = false;

  constructor(private readonly value: T) {
    Object.freeze(this);
  }

  map<R>(change: (value: T) => R): Maybe<R> {
    return new SomeValue(change(this.value));
  }

  async asyncMap<R>(change: (value: T) => R | PromiseLike<R>): Promise<Maybe<R>> {
    return new SomeValue(await change(this.value));
  }

  assertMap<R>(change: (value: T) => R): Maybe<R> {
    return this.map(change);
  }

  andThen<R>(next: (value: T) => Maybe<R>): Maybe<R> {
    return next(this.value);
  }

  ap<A, R>(this: Maybe<(value: A) => R>, other: Maybe<A>): Maybe<R> {
    const change: unknown = this.unwrapOrUndefined();
    return typeof change === 'function' ? other.map(value => change(value) as R) : kNone;
  }

  orElse(): Maybe<T> {
    return new SomeValue(this.value);
  }

  orElseLazy(): Maybe<T> {
    return new SomeValue(this.value);
  }

  matchWith<S, N = S>(cases: { Some: (value: T) => S; None: () => N }): S | N {
    return cases.Some(this.value);
  }

  toResult(): Result<T> {
    return Result.ok(this.value);
  }

  inspect(): string {
    return `Some(${this.value})`;
  }

  unwrap(): T {
    return this.value;
  }

  unwrapOr(): T {
    return this.value;
  }

  unwrapOrUndefined(): T | undefined {
    return this.value;
  }
}

const kNone: Maybe<never> = Object.freeze({
  isSome: false,
  isNone: true,
  map: () => kNone,
  asyncMap: () => Promise.resolve(kNone),
  assertMap: () => {
    assert(false, 'assertMap failed due to empty argument');
    return kNone;
  },
  andThen: () => kNone,
  ap: () => kNone,
  orElse: <T>(value: T) => new SomeValue(value) as unknown as Maybe<never>,
  orElseLazy: <T>(make: () => T) => make(),
  matchWith: <S, N>(cases: { None: () => N }): S | N => cases.None(),
  toResult: () => Result.error<never>('None'),
  inspect: () => 'None',
  unwrap: (message?: string): never => {
    throw new Error(message || 'None');
  },
  unwrapOr: <D>(fallback: D) => fallback,
  unwrapOrUndefined: () => undefined,
});

export const Some = <T>(value: T): Maybe<T> => new SomeValue(value);
export const None = <T = never>(): Maybe<T> => kNone as Maybe<T>;
/** None for an absent or null value; zero, false and an empty text are values. */
export const maybe = <T>(value: T): Maybe<NonNullable<T>> => (value == null ? kNone : new SomeValue(value));
