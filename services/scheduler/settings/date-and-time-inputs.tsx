/**
 * The fields for the dates and times of a schedule. The user types freely; owners hear of good values alone, and what they do
 * not take, or change themselves, shows at once.
 */
import { TimeDateInput, type TimeDateInputHandle } from 'libs/components/time-date-input';
import { localise } from 'libs/localisation/localise';
import { DateTime } from 'luxon';
import { useEffect, useReducer, useRef, useState } from 'react';
import { combineDateTime } from '../util/schedule-times';

const kDateFormat = 'yyyy-MM-dd';
const kTimeFormat = 'HH:mm';
const kEnterValidDateWarning = localise('date-input.enter-valid-date', 'Enter a valid date');
const kEnterValidTimeWarning = localise('time-input.enter-valid-time', 'Enter a valid time');

interface FieldProps {
  disabled?: boolean;
  isInvalid?: boolean;
  title?: string;
  id?: string;
  name?: string;
  ariaLabel: string;
  maxWidth?: number;
}

interface DateInputProps extends FieldProps {
  date: DateTime;
  /** With the start of the day. */
  onValidDateChanged: (date: DateTime) => void;
}

interface TimeInputProps extends FieldProps {
  /** Its day stays. */
  dateTime: DateTime;
  onValidTimeChanged: (time: DateTime) => void;
}

/** Puts the owner's value back into a field when that is another than the field has last reported. */
function useFieldOf(value: DateTime, format: string) {
  const field = useRef<TimeDateInputHandle>(null);
  const lastValid = useRef<DateTime>(undefined);
  const [isIncomplete, setIncomplete] = useState(false);
  // Also when the owner does not take a value, and so has nothing new to draw.
  const [, update] = useReducer((count: number) => count + 1, 0);
  const remember = (entered: DateTime) => {
    lastValid.current = entered;
    update();
  };
  const revert = () => {
    field.current?.setText(value.toFormat(format));
    lastValid.current = value;
  };
  useEffect(() => {
    if (lastValid.current && +lastValid.current !== +value) revert();
  });
  const onLostFocus = () => {
    revert();
    setIncomplete(false);
  };
  return { field, remember, isIncomplete, setIncomplete, onLostFocus };
}

export function DateInput({ date, onValidDateChanged, disabled, isInvalid, title, ...rest }: DateInputProps) {
  const { field, remember, isIncomplete, setIncomplete, onLostFocus } = useFieldOf(date.startOf('day'), kDateFormat);
  return (
    <TimeDateInput
      {...rest}
      ref={field}
      type="date"
      initialValue={date.toFormat(kDateFormat)}
      isDisabled={disabled}
      isInvalid={isInvalid || isIncomplete}
      title={isIncomplete ? kEnterValidDateWarning : title}
      onLostFocus={onLostFocus}
      onValueChanged={text => {
        setIncomplete(text === '');
        const entered = DateTime.fromFormat(text, kDateFormat);
        if (!entered.isValid) return;
        remember(entered.startOf('day'));
        onValidDateChanged(entered.startOf('day'));
      }}
    />
  );
}

export function TimeInput({ dateTime, onValidTimeChanged, disabled, isInvalid, title, ...rest }: TimeInputProps) {
  const { field, remember, isIncomplete, setIncomplete, onLostFocus } = useFieldOf(dateTime, kTimeFormat);
  return (
    <TimeDateInput
      {...rest}
      ref={field}
      type="time"
      initialValue={dateTime.toFormat(kTimeFormat)}
      isDisabled={disabled}
      isInvalid={isInvalid || isIncomplete}
      title={title ?? (isIncomplete ? kEnterValidTimeWarning : dateTime.toFormat(kTimeFormat))}
      onLostFocus={onLostFocus}
      onValueChanged={text => {
        const read = DateTime.fromFormat(text, kTimeFormat);
        const entered = read.isValid ? combineDateTime(dateTime, read) : read;
        // An hour that the day does not have, as the clocks go forward, comes out as another one.
        const isGood = entered.isValid && entered.toFormat(kTimeFormat) === text;
        setIncomplete(!isGood);
        if (!isGood) return;
        remember(entered);
        onValidTimeChanged(entered);
      }}
    />
  );
}
