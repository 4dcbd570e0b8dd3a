/** Functions put together from functions: `compose` and `composeMixins` apply the last one first, `pipe` the first. */
type Step<A, B> = (value: A) => B;
type AsyncStep<A, B> = (value: A) => B | PromiseLike<B>;

/**
 * Without steps the value comes back unchanged, since it is the start value of the reduction.
 */
export function compose<A>(): Step<A, A>;
export function compose<A, B>(f1: Step<A, B>): Step<A, B>;
export function compose<A, B, C>(f1: Step<B, C>, f2: Step<A, B>): Step<A, C>;
export function compose<A, B, C, D>(f1: Step<C, D>, f2: Step<B, C>, f3: Step<A, B>): Step<A, D>;
export function compose<A, B, C, D, E>(f1: Step<D, E>, f2: Step<C, D>, f3: Step<B, C>, f4: Step<A, B>): Step<A, E>;
/**
 * Longer chains fall to this overload, where one type must serve for every step.
 */
export function compose<T>(...steps: Step<T, T>[]): Step<T, T>;
export function compose(...steps: Step<unknown, unknown>[]): Step<unknown, unknown> {
  // With `compose(f1, f2)`, `f2` gets the value and `f1` gets the result of `f2`.
  return value => steps.reduceRight((result, step) => step(result), value);
}

/** `composeMixins(m1, m2)(Base)` is `m1(m2(Base))`. */
export const composeMixins = compose;

export function pipe<A, B>(f1: Step<A, B>): Step<A, B>;
export function pipe<A, B, C>(f1: Step<A, B>, f2: Step<B, C>): Step<A, C>;
export function pipe<A, B, C, D>(f1: Step<A, B>, f2: Step<B, C>, f3: Step<C, D>): Step<A, D>;
export function pipe<A, B, C, D, E>(f1: Step<A, B>, f2: Step<B, C>, f3: Step<C, D>, f4: Step<D, E>): Step<A, E>;
export function pipe<T>(...steps: Step<T, T>[]): Step<T, T>;
export function pipe(...steps: Step<unknown, unknown>[]): Step<unknown, unknown> {
  // A lone step is returned itself, not wrapped, so its identity is kept.
  if (steps.length === 1) return steps[0];
  return value => steps.reduce((result, step) => step(result), value);
}

/** As `pipe`; each step waits for the outcome of the one before. */
export function asyncPipe<A, B>(f1: AsyncStep<A, B>): AsyncStep<A, B>;
export function asyncPipe<A, B, C>(f1: AsyncStep<A, B>, f2: AsyncStep<B, C>): (value: A) => Promise<C>;
export function asyncPipe<A, B, C, D>(
  f1: AsyncStep<A, B>,
  f2: AsyncStep<B, C>,
  f3: AsyncStep<C, D>,
): (value: A) => Promise<D>;
export function asyncPipe<T>(...steps: AsyncStep<T, T>[]): (value: T) => Promise<T>;
export function asyncPipe(...steps: AsyncStep<unknown, unknown>[]): AsyncStep<unknown, unknown> {
  // The lone step keeps its own behaviour: it may answer without a promise, and what it throws
  // reaches the caller directly. With more steps the same error becomes a rejection.
  if (steps.length === 1) return steps[0];
  return async value => {
    let result = value;
    // The first step still runs within the call itself. A step that throws or rejects ends the
    // loop, so later ones are not called.
    for (const step of steps) result = await step(result);
    return result;
  };
}
