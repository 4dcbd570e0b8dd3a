import { kCommitDelayMs } from 'libs/components/commit-delay';
import { addStep, typedNumber } from 'libs/components/number-text';
import { localise } from 'libs/localisation/localise';
import { type ChangeEvent, type FocusEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { kDefaultIncrementAmount } from '../parameter-values';
import type { EditedNumber } from './edited-number';

/** Why a typed text cannot be the value. */
function findTypedError(text: string, { rangeMin, rangeMax }: EditedNumber['displayRange']): string | undefined {
  const value = typedNumber(text);
  if (Number.isNaN(value)) return localise('waveform-input.not-a-number', 'Enter a number');
  if (rangeMin !== undefined && value < rangeMin) {
    return localise('waveform-input.too-small', 'Enter a number that is not less than ${0}', rangeMin);
  }
  if (rangeMax !== undefined && value > rangeMax) {
    return localise('waveform-input.too-large', 'Enter a number that is not greater than ${0}', rangeMax);
  }
  return undefined;
}

/**
 * Typing in the field of a number. A burst of it becomes one change, when it pauses, on Enter, or when the field is left or goes
 * away. What cannot be a value stays in the field with the reason until both are left.
 */
export function useWaveformInput(source: EditedNumber) {
  const { displayValue, displayRange, error } = source;
  const [typed, setTyped] = useState<string>();
  const latest = useRef(source);
  latest.current = source;
  const pending = useRef<{ text: string; timer: ReturnType<typeof setTimeout> }>(undefined);
  const inputRef = useRef<HTMLInputElement>(null);

  const cancel = () => {
    clearTimeout(pending.current?.timer);
    pending.current = undefined;
  };
  const apply = () => {
    const text = pending.current?.text;
    cancel();
    if (text === undefined || findTypedError(text, latest.current.displayRange)) return;
    const value = typedNumber(text);
    if (value !== latest.current.displayValue) latest.current.uaSetValue(value);
  };
  useEffect(() => apply, []);

  // An undo, a step or another window has changed it.
  useEffect(() => {
    if (!pending.current)
      setTyped(text => (text !== undefined && typedNumber(text) === displayValue ? text : undefined));
  }, [displayValue]);

  const type = (text: string) => {
    setTyped(text);
    cancel();
    pending.current = { text, timer: setTimeout(apply, kCommitDelayMs) };
  };
  const inputValue = typed ?? (displayValue === undefined ? '' : String(displayValue));
  const step = (direction: 1 | -1) => {
    const next = addStep(inputValue, direction * (source.amountToIncrementBy ?? kDefaultIncrementAmount));
    if (!Number.isNaN(next)) type(String(next));
  };

  return {
    inputRef,
    inputValue,
    userErrorMessage: typed === undefined ? error?.message : findTypedError(typed, displayRange),
    onInputValueChange: ({ target }: ChangeEvent<HTMLInputElement>) => type(target.value),
    onFocus: () => inputRef.current?.select(),
    onBlur: apply,
    /** Of what holds the field and the icon that tells the reason: it would vanish from under the keyboard that comes to it. */
    onLeave: ({ currentTarget, relatedTarget }: FocusEvent) => {
      if (!currentTarget.contains(relatedTarget)) setTyped(undefined);
    },
    onKeyDown: (event: KeyboardEvent) => {
      const { key } = event;
      if (key === 'Enter') apply();
      if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
      event.preventDefault(); // the caret stays
      step(key === 'ArrowUp' ? 1 : -1);
    },
  };
}

/**
 * Between a number and one that stands for infinity. Back from there is the number that was left, or 1.
 */
export function useInfinityInputButton(
  value: number | undefined,
  apply: (value: number) => void,
  infinity: number,
  input?: { readonly current: HTMLInputElement | null },
) {
  const before = useRef(value);
  const isInfinity = value === infinity;
  const toggleInfinityMode = () => {
    if (isInfinity) {
      const { current } = before;
      apply(current === undefined || current === infinity ? 1 : current);
      input?.current?.focus();
      return;
    }
    before.current = value;
    apply(infinity);
    input?.current?.blur();
  };
  return { isInfinity, toggleInfinityMode };
}
