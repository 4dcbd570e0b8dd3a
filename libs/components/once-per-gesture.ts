import type { MouseEvent } from 'react';

/** No system counts clicks as one gesture that are further apart. */
const kLongestPauseMs = 1000;
const lastClicks = new WeakMap<Element, number>();

/**
 * For buttons whose command means something else the next time, as one that starts and stops: a double click is one command.
 * Keys that are held are one command of every button.
 */
export const oncePerGesture =
  (run: () => void) =>
  ({ currentTarget, detail, timeStamp }: MouseEvent): void => {
    // The browser also counts a click at this place on something that has gone, such as a popup above the button.
    const sinceLast = timeStamp - (lastClicks.get(currentTarget) ?? Number.NEGATIVE_INFINITY);
    lastClicks.set(currentTarget, timeStamp);
    if (detail <= 1 || sinceLast > kLongestPauseMs) run();
  };
