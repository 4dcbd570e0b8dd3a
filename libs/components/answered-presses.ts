import { type UIEvent, useRef } from 'react';

/** Answers a press with what it is to do. */
export type AnswerPress = (press: UIEvent, answer: () => void) => void;

/**
 * For controls whose next press depends on what the last one did: steps of a number, switches. A window that hangs answers nothing, so
 * people press again, and all of it arrives at once when it goes on. The first press counts; those that were made before it was
 * answered do not.
 */
export function useAnsweredPresses(): AnswerPress {
  /** In the time of this window's events. */
  const answeredAt = useRef(0);
  return ({ timeStamp }, answer) => {
    if (timeStamp < answeredAt.current) return;
    answer();
    answeredAt.current = performance.now();
  };
}
