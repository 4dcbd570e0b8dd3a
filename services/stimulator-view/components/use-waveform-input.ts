import { useAnsweredPresses } from 'libs/components/answered-presses';
import { addStep, readUnit, typedNumber } from 'libs/components/number-text';
import { useTypedText } from 'libs/components/typed-text';
import { localise } from 'libs/localisation/localise';
import { type KeyboardEvent, useRef } from 'react';
import { kDefaultIncrementAmount } from '../parameter-values';
import type { EditedNumber } from './edited-number';

/**
 * Nothing but the number's own unit may stand behind it: somebody may feel what it stands for. The empty text is no number, and no error.
 */
export function readStimulatorNumber(text: string, unit: string): { value?: number; error?: string } {
  if (text.trim() === '') return {};
  const value = typedNumber(text);
  if (!Number.isNaN(value) && ['none', 'own'].includes(readUnit(text, unit))) return { value };
  return { error: askFor(unit) };
}

const askFor = (unit: string): string =>
  unit
    ? localise('waveform-input.not-a-number-in', 'Enter a number in ${0}', unit)
    : localise('waveform-input.not-a-number', 'Enter a number');

/** Why a typed text cannot be the value. */
function findTypedError(text: string, { displayRange, displayPrefixedUnit: unit }: EditedNumber): string | undefined {
  const { rangeMin, rangeMax } = displayRange;
  const { value, error } = readStimulatorNumber(text, unit);
  if (value === undefined) return error ?? askFor(unit);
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
 * away. Enter and Escape give the keyboard back, since the next key may be one that marks the recording.
 */
export function useWaveformInput(source: EditedNumber) {
  const { displayValue, error } = source;
  const inputRef = useRef<HTMLInputElement>(null);
  const typed = useTypedText({
    ownersText: displayValue === undefined ? '' : String(displayValue),
    refusalOf: text => findTypedError(text, source),
    handOver: text => {
      const value = typedNumber(text);
      if (!source.isSetTo(value)) source.uaSetValue(value);
    },
    handsOverSame: true,
    handsOverAtPause: true,
    isSame: (text, other) => typedNumber(text) === typedNumber(other),
  });

  // Each way has its own: who takes a step back is to get that, too.
  const answers = { ArrowUp: useAnsweredPresses(), ArrowDown: useAnsweredPresses() };
  const step = (direction: 1 | -1) => {
    const next = addStep(typed.text, direction * (source.amountToIncrementBy ?? kDefaultIncrementAmount));
    if (findTypedError(String(next), source) === undefined) typed.type(String(next));
  };
  return {
    inputRef,
    inputValue: typed.text,
    /** What the field shows is not its number. */
    isRefused: typed.refusal !== undefined,
    userErrorMessage: typed.refusal ?? (typed.state === undefined ? error?.message : undefined),
    /** For the input event: there is no change event when the same number is typed once more, which makes a default the user's own. */
    onInputValueChange: ({ currentTarget }: { currentTarget: HTMLInputElement }) => typed.type(currentTarget.value),
    onFocus: () => inputRef.current?.select(),
    onBlur: typed.leave,
    onKeyDown: (event: KeyboardEvent) => {
      const { key } = event;
      if (key === 'Escape') typed.drop();
      if (key === 'Enter' || key === 'Escape') inputRef.current?.blur();
      if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
      event.preventDefault(); // the caret stays
      // While it is held down nothing is handed over, and then all steps in one leap.
      if (!event.repeat) answers[key](event, () => step(key === 'ArrowUp' ? 1 : -1));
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
