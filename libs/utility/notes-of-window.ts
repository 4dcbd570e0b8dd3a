/**
 * Notes that outlive the window: what one leaves here, and does not take back, is found by the next one when the first has hung
 * or crashed.
 */
import { getHost } from 'shell/host/current-host';

/** Nothing without a page, as in tests. */
const notes = (): Storage | undefined => globalThis.localStorage;

/** Without a text it is taken back. */
export function leaveNote(name: string, text: string | undefined): void {
  if (text === undefined) notes()?.removeItem(name);
  else notes()?.setItem(name, text);
}

/** Answers once. What an earlier run of the program has left is thrown away. */
export function takeNote(name: string): string | undefined {
  const text = notes()?.getItem(name) ?? undefined;
  notes()?.removeItem(name);
  return getHost().facts.restartedAfter && text;
}
