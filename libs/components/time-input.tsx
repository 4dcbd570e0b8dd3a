/**
 * Edits a duration digit by digit. The owner hears of it when the field is left, or removed while it is edited; a field that
 * was only passed through reports the very value it was given, which may be finer than the milliseconds it shows.
 */
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { Fragment, type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react';
import { type FieldStyle, fieldCss } from './field-css';
import {
  type DigitPlace,
  digitAt,
  neighbourOf,
  placesOf,
  replaceDigitInNumber,
  type Segment,
  secondsFromSegments,
  segmentsFromSeconds,
  withDigit,
} from './time-segments';
import Tooltip from './tooltip';
import { withHover } from './with-hover';

export { replaceDigitInNumber };

interface TimeInputProps {
  valueInSeconds: number;
  onChange: (seconds: number) => void;
  /** Only false marks the field as invalid. */
  isValid?: boolean;
  /** Shown under the pointer while the field is invalid. */
  error?: string;
  disabled?: boolean;
  ariaLabel?: string;
  hovered: boolean;
}

function TimeInput(props: TimeInputProps) {
  const { valueInSeconds, onChange, isValid, error, disabled, hovered } = props;
  const theme = useTheme();
  const [shownValue, setShownValue] = useState(valueInSeconds);
  const [segments, setSegments] = useState<readonly Segment[]>(() => segmentsFromSeconds(valueInSeconds));
  const [isNegative, setIsNegative] = useState(valueInSeconds < 0);
  /** Until the owner has a new value: what it refused is still shown, and reported again. */
  const [isEdited, setIsEdited] = useState(false);
  const [cursor, setCursor] = useState<DigitPlace>();

  const showOwners = () => {
    setSegments(segmentsFromSeconds(valueInSeconds));
    setIsNegative(valueInSeconds < 0);
    setIsEdited(false);
  };
  // A new value takes the place of whatever was typed.
  if (!Object.is(valueInSeconds, shownValue)) {
    setShownValue(valueInSeconds);
    showOwners();
  }

  const hasNews = useRef(false);
  const removed = useRef<() => void>(undefined);
  useEffect(() => {
    removed.current = () => isEdited && hasNews.current && onChange(secondsFromSegments(segments, isNegative));
  });
  useEffect(() => () => removed.current?.(), []);

  const edit = (place: DigitPlace, digit: number) => {
    hasNews.current = true;
    setSegments(withDigit(segments, place, digit));
    setIsEdited(true);
  };
  const setSign = (negative: boolean) => {
    hasNews.current = true;
    setIsNegative(negative);
    setIsEdited(isEdited || negative !== isNegative);
  };

  const press = (event: KeyboardEvent) => {
    const { key } = event;
    if (key === 'Escape') showOwners();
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
    hasNews.current = false;
    setCursor(undefined);
    onChange(isEdited ? secondsFromSegments(segments, isNegative) : valueInSeconds);
  };

  /** A click beside the digits, too, says where typing begins. */
  const clickBeside = ({ target, currentTarget, nativeEvent }: MouseEvent<HTMLElement>) => {
    if (target === currentTarget)
      setCursor(placesOf(segments).at(nativeEvent.offsetX < currentTarget.offsetWidth / 2 ? 0 : -1));
  };

  const isInvalid = isValid === false;
  const sign = isNegative ? '-' : '';
  return (
    <Field
      role="spinbutton"
      tabIndex={disabled ? undefined : 0}
      aria-label={props.ariaLabel ?? localise('time-input.label', 'Time')}
      aria-valuenow={secondsFromSegments(segments, isNegative)}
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
