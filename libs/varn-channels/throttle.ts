export interface Throttled<Args extends unknown[]> {
  (...args: Args): void;
  /** Drops the call that is held back. */
  cancel(): void;
  /** Runs at once what is held back. */
  hurry(): void;
}

/**
 * Runs a function at once, and then no more often than once in a period. Calls that come too early become one run at the end of
 * the period, with the arguments of the call that began the series.
 */
export function throttle<Args extends unknown[]>(run: (...args: Args) => void, periodMs: number): Throttled<Args> {
  let mayRun = true;
  let isHeld = false;
  let runAgain = () => {};

  const begin = (args: Args) => {
    mayRun = false;
    runAgain = () => run(...args);
    setTimeout(() => {
      mayRun = true;
      if (!isHeld) return;
      isHeld = false;
      begin(args);
    }, periodMs);
    run(...args);
  };
  const throttled = (...args: Args): void => {
    if (mayRun) begin(args);
    else isHeld = true;
  };
  return Object.assign(throttled, {
    cancel: () => {
      isHeld = false;
    },
    hurry: () => {
      if (!isHeld) return;
      isHeld = false;
      runAgain();
    },
  });
}
