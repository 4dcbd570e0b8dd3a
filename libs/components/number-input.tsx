/**
 * A field for one number. What cannot be read or lies out of range stays in the field, marked and with the reason; the owner
 * only ever hears of good values: when typing pauses, on Enter, when the field is left and when it goes away.
 */
import { kCommonTxtGeneralDecrease, kCommonTxtGeneralIncrease } from 'libs/localisation/common-text-constants';
import styled from 'libs/varn-styled-components';
import { type ComponentProps, type KeyboardEvent, useEffect, useState } from 'react';
import { FieldRefusal } from './field-refusal';
import { type FocusInputProps, TypedField } from './focus-input';
import { FormButton } from './forms/form-button';
import { Glyph } from './glyph';
import { addStep, appendSuffix, type NumberFormat, readNumber } from './number-text';
import { useTypedText } from './typed-text';

type OfField =
  | 'placeholder'
  | 'autoFocus'
  | 'isPrompt'
  | 'isDisabled'
  | 'title'
  | 'ariaLabel'
  | 'id'
  | 'maxWidth'
  | 'isInvalid'
  | 'className'
  | 'onFocus'
  | 'onMouseDown';

/** All others go to the box around the field, where key handlers hear the field's keys. */
export interface NumberInputProps
  extends NumberFormat,
    Pick<FocusInputProps, OfField>,
    Omit<ComponentProps<'div'>, OfField | 'ref'> {
  /** A text may carry the suffix. */
  initialValue?: number | string;
  /** No value for the empty text. */
  onValueChanged: (value?: number) => void;
  /** The step of the spin buttons, which also need both bounds. */
  increment?: number;
  hideIncrementButtons?: boolean;
  /** False drops an edit that was not handed over when the field goes away, as when a popover is cancelled. */
  commitOnUnmount?: boolean;
}

export function NumberInput(props: NumberInputProps) {
  const {
    initialValue,
    onValueChanged,
    numberType,
    range,
    suffix,
    unit,
    increment,
    hideIncrementButtons,
    commitOnUnmount = true,
    placeholder,
    autoFocus,
    isPrompt,
    isDisabled,
    title,
    ariaLabel,
    id,
    maxWidth,
    isInvalid,
    className,
    onFocus,
    onMouseDown,
    ...ofBox
  } = props;
  const format = { numberType, range, suffix, unit };
  const ownersText = initialValue === undefined ? '' : appendSuffix(String(initialValue), suffix);
  const typed = useTypedText({
    ownersText,
    refusalOf: text => readNumber(text, format).error,
    handOver: text => onValueChanged(readNumber(text, format).value),
    handsOverSame: true,
    handsOverAtPause: true,
    commitOnUnmount,
    // Also where whole numbers are read: "2.6" is not what an owner with 2 has.
    isSame: (text, other) => readNumber(text, { suffix }).value === readNumber(other, { suffix }).value,
  });
  // "2 h" is right as soon as hours are chosen beside it.
  useEffect(() => {
    if (typed.state === 'refused') typed.handOver();
  }, [unit]);
  const error = typed.refusal ?? readNumber(ownersText, format).error;
  /** Why a text was refused is also told when the field has been left, until Escape or typing under it closes that. */
  const [focus, setFocus] = useState<'away' | 'here' | 'message closed'>('away');
  const message = typed.refusal ?? (focus === 'here' ? error : undefined);

  const step = (direction: 1 | -1) => {
    const { rangeMin = Number.NEGATIVE_INFINITY, rangeMax = Number.POSITIVE_INFINITY } = range ?? {};
    const next = addStep(typed.text, direction * (increment ?? 1));
    if (!Number.isNaN(next)) typed.type(appendSuffix(String(Math.max(rangeMin, Math.min(rangeMax, next))), suffix));
  };
  const stepByKey = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
    event.preventDefault();
    step(event.key === 'ArrowUp' ? 1 : -1);
  };

  const hasSpinButtons = range && increment && !hideIncrementButtons;
  return (
    <Box {...ofBox}>
      <TypedField
        typed={typed}
        title={title ?? error}
        hasError={error !== undefined}
        onLostFocus={() => {
          setFocus('away');
          return false;
        }}
        onFocus={event => {
          setFocus('here');
          onFocus?.(event);
        }}
        onMouseDown={onMouseDown}
        onKeyDown={stepByKey}
        placeholder={placeholder}
        autoFocus={autoFocus}
        isPrompt={isPrompt}
        isDisabled={isDisabled}
        ariaLabel={ariaLabel}
        id={id}
        maxWidth={maxWidth}
        isInvalid={isInvalid}
        className={className}
      >
        {hasSpinButtons && (
          <>
            <SpinButton disabled={isDisabled} title={kCommonTxtGeneralIncrease} onClick={() => step(1)}>
              <Glyph iconId="vki-add" />
            </SpinButton>
            <SpinButton disabled={isDisabled} title={kCommonTxtGeneralDecrease} onClick={() => step(-1)}>
              <Glyph iconId="vki-remove" />
            </SpinButton>
          </>
        )}
      </TypedField>
      <FieldRefusal
        message={focus === 'message closed' ? undefined : message}
        onClose={() => setFocus('message closed')}
      />
    </Box>
  );
}

const Box = styled.div`
  position: relative;
  display: flex;
  flex: 1;
  align-items: center;
  min-width: 0;
`;

const SpinButton = styled(FormButton)`
  flex: none;
  width: 24px;
  margin-left: 4px;
  padding: 0;

  & > .vki {
    font-size: 14px;
  }
`;
