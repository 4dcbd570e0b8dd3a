import { useEffect, useRef, useState } from 'react';
import { kCommitDelayMs } from './commit-delay';
import { type NumberFormat, readNumber } from './number-text';

interface Options {
  format: NumberFormat;
  onValueChanged(value?: number): void;
  /** False drops an edit that was not handed over when the field goes away. */
  commitOnUnmount: boolean;
  getField(): HTMLInputElement | null | undefined;
}

/** What is typed into a field for a number, from the first key until the owner has taken it or given another value. */
export function useNumberEdit(ownersText: string, { format, onValueChanged, commitOnUnmount, getField }: Options) {
  /** Typed or stepped to, and shown until it is settled: accepted, or replaced by the owner. */
  const [unsettled, setUnsettled] = useState<string>();
  const latest = useRef<string>(undefined);
  const show = (text?: string) => {
    latest.current = text;
    setUnsettled(text);
  };
  const [error, setError] = useState<string>();

  const [formerOwnersText, setFormerOwnersText] = useState(ownersText);
  const settling = useRef<ReturnType<typeof setTimeout>>(undefined);
  if (ownersText !== formerOwnersText) {
    setFormerOwnersText(ownersText);
    setUnsettled(undefined);
    setError(undefined);
  }
  useEffect(() => {
    clearTimeout(settling.current);
    latest.current = undefined;
  }, [ownersText]);

  /** Of the text that is handed over when typing pauses. */
  const pause = useRef<{ text: string; timer: ReturnType<typeof setTimeout> }>(undefined);
  const stopWaiting = () => {
    clearTimeout(pause.current?.timer);
    pause.current = undefined;
  };

  const edited = useRef<HTMLInputElement | null>(undefined);
  const handleValueChange = (text: string) => {
    stopWaiting();
    // The browser's number fields answer "" for "-" or "1e", and that would be no value.
    const isUnreadable = text === '' && edited.current?.validity.badInput;
    const { value, error: reason } = readNumber(isUnreadable ? 'unreadable' : text, format);
    if (reason) {
      setError(reason);
      return;
    }
    // Then the field shows the owner's value, also one that the owner kept. A turn later, as the value of an owner in
    // another window comes back late and the old one would flash.
    clearTimeout(settling.current);
    settling.current = setTimeout(() => {
      if (latest.current !== text) return;
      setError(undefined);
      show(undefined);
    });
    onValueChanged(value);
  };
  const now = useRef(handleValueChange);
  now.current = handleValueChange;

  const edit = (text: string) => {
    edited.current = getField();
    show(text);
    stopWaiting();
    pause.current = { text, timer: setTimeout(() => now.current(text), kCommitDelayMs) };
  };

  /** Also a text that was refused before. */
  const commitUnsettled = () => {
    const text = pause.current?.text ?? latest.current;
    if (text !== undefined) now.current(text);
  };

  const removed = useRef<() => void>(undefined);
  removed.current = () => {
    if (commitOnUnmount) commitUnsettled();
    stopWaiting();
    clearTimeout(settling.current);
  };
  useEffect(() => () => removed.current?.(), []);

  return {
    text: unsettled ?? ownersText,
    error: error ?? readNumber(ownersText, format).error,
    edit,
    /** Without waiting for the pause. */
    commitTyped: () => pause.current && handleValueChange(pause.current.text),
    commitUnsettled,
    isEmptied: () => latest.current === '',
  };
}
