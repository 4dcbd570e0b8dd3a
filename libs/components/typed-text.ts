/**
 * What the user types into a field, from the first key until it belongs to the field's owner. Every field for text has one, and
 * nothing else keeps what was typed.
 *
 * - Typed text stays in the field, whatever becomes of the owner's value meanwhile.
 * - It belongs to what the field showed at the first key, also when the field shows another thing by the time it is handed over.
 * - It is handed over once: on Enter, when the field is left or goes away, and, where the field asks for it, when typing pauses.
 *   From then on the owner's value counts, whether the owner took the text, made something else of it, kept what it had, or
 *   went back by an undo. Only the spelling, as in "0.50", stays the user's until the field is left.
 * - Text that is refused stays with the reason until the user changes it or the owner has another value. It is nobody's: the
 *   next key, or Enter, begins anew with what the field shows by then, since the user may have changed something beside it.
 */
import { useEffect, useLayoutEffect, useReducer, useRef } from 'react';
import { kCommitDelayMs } from './commit-delay';

export interface TypedTextOptions {
  ownersText: string;
  /** Why the owner cannot have this text. */
  refusalOf?(text: string): string | undefined;
  handOver(text: string): void;
  /** Also text that is the owner's already, where one text may stand for several values, as the empty one does. */
  handsOverSame?: boolean;
  /** Also when typing pauses. */
  handsOverAtPause?: boolean;
  /** False drops what was not handed over when the field goes away. */
  commitOnUnmount?: boolean;
  /** Whether both say the same in other words. */
  isSame?(text: string, ownersText: string): boolean;
}

export interface TypedText {
  /** What the field shows. */
  readonly text: string;
  /** Of what was typed, as it is at this moment. */
  readonly state: Typed['state'] | undefined;
  /** Why that was refused. */
  readonly refusal: string | undefined;
  type(text: string): void;
  handOver(): void;
  /** For an owner that can tell only once it has heard the text. */
  refuse(refusal: string): void;
  /** For Enter. With what is refused, the field keeps the key to itself, and with it the keyboard: the text has to be corrected. */
  finish(event: { stopPropagation(): void }): void;
  /** Hands over as well; then the field shows the owner's value in the owner's words. */
  leave(): void;
  /** Gives up what was typed. */
  drop(): void;
}

type Typed =
  /** `give` hands it to whoever owned the field at the first key. */
  | { state: 'typed'; text: string; give: TypedTextOptions['handOver'] }
  | { state: 'handed over'; text: string }
  | { state: 'refused'; text: string; refusal: string };

/** Those that hold text which is not handed over yet, with what gives it up. */
const unfinished = new Map<object, () => void>();

/** Whoever would put something else in place of what the window shows lets its user finish. */
export const isSomethingTyped = (): boolean => unfinished.size > 0;

/** For who leaves a field without meaning what stands there. */
export const giveUpTyping = (): void => {
  for (const giveUp of [...unfinished.values()]) giveUp();
};

/**
 * What stands in a field. Cells that are pasted bring tabs, and texts bring blanks that do not break: a name with one looks like
 * another name, and is none of them.
 */
export const readField = ({ value }: { value: string }): string => value.replace(/[\p{Cc}\u00a0\u202f]/gu, ' ');

const isSameText = (text: string, ownersText: string) => text.trim() === ownersText.trim();

export function useTypedText(options: TypedTextOptions): TypedText {
  const latest = useRef(options);
  latest.current = options;
  // No state of React's: an owner may remove the field while it hears of the text, before the field is drawn again.
  const typed = useRef<Typed>(undefined);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** Until the owner has answered, this is what it has. */
  const heard = useRef<string>(undefined);

  const keep = (next: Typed | undefined) => {
    typed.current = next;
    if (next?.state === 'typed') unfinished.set(typed, giveUp);
    else unfinished.delete(typed);
  };
  const change = (next: Typed | undefined, later?: () => void, delayMs = kCommitDelayMs) => {
    clearTimeout(timer.current);
    timer.current = later && setTimeout(later, delayMs);
    keep(next);
    redraw();
  };
  const drop = () => {
    heard.current = undefined;
    if (typed.current) change(undefined);
  };

  // What is handed over at pauses is half taken already: the rest follows as the field is left.
  const giveUp = () => latest.current.handsOverAtPause || drop();

  const settle = (hasAnswer: boolean) => {
    heard.current = undefined;
    const { ownersText, isSame = isSameText } = latest.current;
    const now = typed.current;
    if (!now || now.state === 'typed') return;
    // An emptied field is about to be typed in, if its owner has nothing to say to that.
    const keepsText = isSame(now.text, ownersText) || (now.text === '' && !hasAnswer);
    if (now.state === 'refused' || !keepsText) drop();
  };
  useLayoutEffect(() => {
    // Some owners take each key as it is typed.
    const now = typed.current;
    if (now?.text === options.ownersText) keep({ state: 'handed over', text: now.text });
    settle(true);
  }, [options.ownersText]);

  const isOwners = (text: string) =>
    !latest.current.handsOverSame && text === (heard.current ?? latest.current.ownersText);
  const handOver = () => {
    const now = typed.current;
    if (!now || now.state === 'handed over') return;
    const { text } = now;
    const refusal = latest.current.refusalOf?.(text);
    if (refusal !== undefined) return change({ state: 'refused', text, refusal });
    const give = now.state === 'typed' ? now.give : latest.current.handOver;
    change({ state: 'handed over', text }, () => settle(false));
    if (isOwners(text)) return;
    heard.current = text;
    give(text);
  };

  useEffect(
    () => () => {
      try {
        if (typed.current?.state === 'typed' && latest.current.commitOnUnmount !== false) handOver();
      } catch (error) {
        // The owner may have gone with its field, and an error here would take the whole window along.
        console.warn('What was typed was dropped with its field:', error);
      }
      unfinished.delete(typed);
      clearTimeout(timer.current);
    },
    [],
  );

  return {
    text: typed.current?.text ?? options.ownersText,
    get state() {
      return typed.current?.state;
    },
    refusal: typed.current?.state === 'refused' ? typed.current.refusal : undefined,
    type(text) {
      const before = typed.current;
      const give = before?.state === 'typed' ? before.give : options.handOver;
      // Back at the owner's text, as by undoing in the field, there is nothing to hand over later.
      if (isOwners(text)) change({ state: 'handed over', text });
      else change({ state: 'typed', text, give }, options.handsOverAtPause ? handOver : undefined);
    },
    handOver,
    refuse(refusal) {
      if (typed.current) change({ state: 'refused', text: typed.current.text, refusal });
    },
    finish(event) {
      handOver();
      if (typed.current?.state === 'refused') event.stopPropagation();
    },
    leave() {
      handOver();
      // A turn later, as an owner in another window answers late, and the old value would flash.
      if (typed.current?.state === 'handed over') change(typed.current, drop, 0);
    },
    drop,
  };
}
