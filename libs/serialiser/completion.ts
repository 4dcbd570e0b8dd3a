/**
 * How a reader answers: exactly once, with an error, or with none (absent or null) and the value. It may answer after
 * it returned.
 */
export type Completion<T = unknown> = (error?: unknown, value?: T) => void;

/** Passes the first call only. */
export function once<T>(done: Completion<T>): Completion<T> {
  let called = false;
  return (error, value) => {
    if (called) return;
    called = true;
    done(error, value);
  };
}

/** Runs `process` for every item; completes with the values in the order of the items, or with the first error. */
export function parallel<Item, Value>(
  items: readonly Item[],
  process: (item: Item, done: Completion<Value>, index: number) => void,
  done: Completion<Value[]>,
) {
  if (items.length === 0) return done(undefined, []);
  const values: Value[] = new Array(items.length);
  const finish = once(done);
  let pending = items.length;
  items.forEach((item, index) => {
    const itemDone = once<Value>((error, value) => {
      if (error) return finish(error);
      values[index] = value as Value;
      if (--pending === 0) finish(undefined, values);
    });
    process(item, itemDone, index);
  });
}

/** The completion of a read whose caller gave none: an error surfaces as an exception. */
export function GUARDED_NOOP(error?: unknown): void {
  if (!error) return;
  throw error instanceof Error ? error : new Error(String(error));
}
