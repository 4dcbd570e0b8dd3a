/**
 * Edits a duration digit by digit: the digits as they stand there are what was typed. Whenever the field is left, its owner hears
 * of a time. Where nothing else was typed it is the very value that the field was given, which may be finer than the milliseconds.
 */
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { Fragment, type KeyboardEvent, type MouseEvent, useLayoutEffect, useState } from 'react';
import { type FieldStyle, fieldCss } from './field-css';
import {
  type DigitPlace,
  digitAt,
  neighbourOf,
  placesOf,
  replaceDigitInNumber,
  secondsFromText,
  segmentsFromSeconds,
  segmentsFromText,
  textFromSegments,
  withDigit,
} from './time-segments';
import Tooltip from './tooltip';
import { useTypedText } from './typed-text';
import { withHover } from './with-hover';

export { replaceDigitInNumber };

interface TimeInputProps {
  valueInSeconds: number;
  /** Answers why the owner refuses the time, which then stays in the field. */
  onChange: (seconds: number) => string | undefined;
  /** False marks the field as invalid also while it shows the owner's value, as when it does not go with another one. */
  isValid?: boolean;
  /** Shown under the pointer then. */
  error?: string;
  disabled?: boolean;
  ariaLabel?: string;
  hovered: boolean;
}

function TimeInput(props: TimeInputProps) {
  const { valueInSeconds, onChange, isValid, disabled, hovered } = props;
  const theme = useTheme();
  const [cursor, setCursor] = useState<DigitPlace>();
  const ownersText = textFromSegments(segmentsFromSeconds(valueInSeconds), valueInSeconds < 0);
  const tell = (seconds: number) => {
    const refusal = onChange(seconds);
    if (refusal) typed.refuse(refusal);
  };
  const typed = useTypedText({
    ownersText,
    handOver: text => tell(text === ownersText ? valueInSeconds : secondsFromText(text)),
    handsOverSame: true,
  });
  // A new value takes the place of whatever was typed.
  useLayoutEffect(typed.drop, [valueInSeconds]);
  const segments = segmentsFromText(typed.text);
  const isNegative = typed.text.startsWith('-');

  const edit = (place: DigitPlace, digit: number) =>
    typed.type(textFromSegments(withDigit(segments, place, digit), isNegative));
  const setSign = (negative: boolean) => typed.type(textFromSegments(segments, negative));

  const press = (event: KeyboardEvent) => {
    const { key } = event;
    if (key === 'Escape') typed.drop();
    if (key === 'Enter') typed.finish(event);
    // As in every field: with these one commands the program, and may have to stop something, or is done with the field.
    if (event.ctrlKey || event.altKey || event.metaKey || /^(F\d+|Enter|Escape|Tab)$/.test(key)) return;
    event.stopPropagation(); // shortcuts may be made of the same keys
    if (key === '-') setSign(true);
    else if (key === '+' || key === '=') setSign(false);
    else if (key === 'Home') setCursor(placesOf(segments)[0]);
    else if (key === 'End') setCursor(placesOf(segments).at(-1));
    else if (!cursor) return;
    else if (key === 'ArrowLeft') setCursor(neighbourOf(segments, cursor, -1));
    else if (key === 'ArrowRight') setCursor(neighbourOf(segments, cursor, 1));
    else if (key === 'ArrowUp') edit(cursor, Math.min(9, digitAt(segments, cursor) + 1));
    else if (key === 'ArrowDown') edit(cursor, Math.max(0, digitAt(segments, cursor) - 1));
    else if (/^[0-9]$/.test(key)) {
      edit(cursor, Number(key));
      setCursor(neighbourOf(segments, cursor, 1));
    }
  };

  const leave = () => {
    setCursor(undefined);
    if (typed.state) typed.leave();
    else onChange(valueInSeconds);
  };

  /** A click beside the digits, too, says where typing begins. */
  const clickBeside = ({ target, currentTarget, nativeEvent }: MouseEvent<HTMLElement>) => {
    if (target === currentTarget)
      setCursor(placesOf(segments).at(nativeEvent.offsetX < currentTarget.offsetWidth / 2 ? 0 : -1));
  };

  const error = typed.refusal ?? props.error;
  const isInvalid = isValid === false || typed.refusal !== undefined;
  const sign = isNegative ? '-' : '';
  return (
    <Field
      role="spinbutton"
      tabIndex={disabled ? undefined : 0}
      aria-label={props.ariaLabel ?? localise('time-input.label', 'Time')}
      aria-valuenow={secondsFromText(typed.text)}
      aria-valuetext={sign + segments.map(({ value, timeUnit }) => `${Number(value)} ${timeUnit}`).join(' ')}
      aria-description={localise('time-input.hint', 'Press Home, then type digits')}
      aria-invalid={isInvalid || undefined}
      aria-disabled={disabled}
      onClick={clickBeside}
      onKeyDown={disabled ? undefined : press}
      onBlur={disabled ? undefined : leave}
      $isDisabled={disabled}
      $isInvalid={isInvalid}
    >
      <Tooltip
        type="ERROR"
        visible={isInvalid && Boolean(error) && hovered}
        borderColor={theme.dangerColor}
        left={-6}
        top={11}
      >
        {error}
      </Tooltip>
      <Sign>{sign}</Sign>
      {segments.map(({ timeUnit, value }, at) => (
        <Fragment key={timeUnit}>
          {placesOf([{ timeUnit, value }]).map(place => (
            <Digit
              key={place.index}
              onClick={() => setCursor(place)}
              $isUnderCursor={cursor?.timeUnit === timeUnit && cursor.index === place.index}
            >
              {digitAt(segments, place)}
            </Digit>
          ))}
          <Unit onClick={() => setCursor({ timeUnit, index: 0 })} $isLast={at === segments.length - 1}>
            {timeUnit}
          </Unit>
        </Fragment>
      ))}
    </Field>
  );
}

export default withHover()(TimeInput);

const Field = styled.div<FieldStyle & { $isDisabled?: boolean; $isInvalid: boolean }>`
  ${fieldCss}
  display: flex;
  flex: none;
  align-items: center;
  width: max-content;
  min-width: 150px;
  padding: 0 6px;
  outline: ${({ theme, $isInvalid }) => $isInvalid && `1px solid ${theme.dangerColor}`};
  cursor: text;
  user-select: none;
  ${({ $isDisabled }) =>
    $isDisabled && 'border-color: transparent; background: none; box-shadow: none; pointer-events: none;'}

  &:focus {
    outline: ${({ theme, $isInvalid }) => $isInvalid && `1px solid ${theme.dangerColor}`};
  }
`;

const Sign = styled.span`
  flex: none;
  width: 8px;
  pointer-events: none;
`;

const Digit = styled.span<{ $isUnderCursor: boolean }>`
  border-radius: 1px;
  background: ${({ theme, $isUnderCursor }) => $isUnderCursor && theme.focusColorSubtle};
  line-height: 18px;
`;

const Unit = styled.span<{ $isLast: boolean }>`
  margin: 0 ${({ $isLast }) => ($isLast ? 0 : 4)}px 0 2px;
  color: ${({ theme }) => theme.textColor(2)};
  font-size: ${({ theme }) => theme.smallFontSize};
`;
