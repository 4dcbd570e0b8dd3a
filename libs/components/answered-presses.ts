import { type UIEvent, useRef } from 'react';

/** Answers a press with what it is to do. */
export type AnswerPress = (press: UIEvent, answer: () => void) => void;

/** Who presses again sooner than that does so on purpose, not because nothing has happened yet. */
const kHangMs = 500;

/**
 * For controls whose next press depends on what the last one did: steps of a number, switches. A window that hangs answers nothing, so
 * people press again, and all of it arrives at once when it goes on. The first press counts; those that were made before it was
 * answered do not. Quick steps in a window that is merely busy all count.
 * Never for what stops something.
 */
export function useAnsweredPresses(): AnswerPress {
  /** In the time of this window's events. */
  const hungUntil = useRef(Number.NEGATIVE_INFINITY);
  return ({ timeStamp }, answer) => {
    if (timeStamp < hungUntil.current) return;
    answer();
    const now = performance.now();
    if (now - timeStamp > kHangMs) hungUntil.current = now;
  };
}
