/**
 * A field for one number. What cannot be read or lies out of range stays in the field, marked and with the reason; the owner
 * only ever hears of good values: when typing pauses, on Enter, when the field is left and when it goes away.
 */
import { kCommonTxtGeneralDecrease, kCommonTxtGeneralIncrease } from 'libs/localisation/common-text-constants';
import styled from 'libs/varn-styled-components';
import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { kCommitDelayMs } from './commit-delay';
import { FocusInput, type FocusInputHandle, type FocusInputProps } from './focus-input';
import { FormButton } from './forms/form-button';
import { Glyph } from './glyph';
import { withPopup } from './hoc/with-popup';
import { appendSuffix, type NumberFormat, readNumber } from './number-text';
import { StyledPopupContent } from './popup-content';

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
  const format = { numberType, range, suffix };
  const field = useRef<FocusInputHandle>(null);
  const ownersText = initialValue === undefined ? '' : String(initialValue);

  /** Typed or stepped to, and shown until it is settled: accepted, or replaced by the owner. */
  const [unsettled, setUnsettled] = useState<string>();
  const latest = useRef<string>(undefined);
  const show = (text?: string) => {
    latest.current = text;
    setUnsettled(text);
  };
  const [error, setError] = useState<string>();
  const [showErrorMessage, setShowErrorMessage] = useState(false);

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
    edited.current = field.current?.textInput;
    show(text);
    stopWaiting();
    pause.current = { text, timer: setTimeout(() => now.current(text), kCommitDelayMs) };
  };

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

  const step = (direction: 1 | -1) => {
    const { rangeMin, rangeMax } = range ?? {};
    const from = Number.parseFloat(field.current?.textInput?.value ?? '');
    if (rangeMin === undefined || rangeMax === undefined || !increment || Number.isNaN(from)) return;
    edit(String(Math.max(rangeMin, Math.min(rangeMax, from + direction * increment))));
  };

  const shownText = appendSuffix(unsettled ?? ownersText, suffix);
  const shownError = error ?? readNumber(ownersText, format).error;
  const hasSpinButtons = range && increment && !hideIncrementButtons;
  return (
    // From "-" to the empty text nothing has changed for the field itself.
    <Box onInput={() => latest.current === '' && edit('')} {...ofBox}>
      <FieldWithoutNativeArrows
        ref={field}
        initialValue={shownText}
        type={suffix ? 'text' : 'number'}
        step={increment ?? 1}
        title={title ?? shownError}
        hasError={shownError !== undefined}
        onValueChanged={edit}
        onValueCommitted={() => undefined}
        onKeyDown={event => event.key === 'Enter' && pause.current && handleValueChange(pause.current.text)}
        onLostFocus={() => {
          setShowErrorMessage(false);
          commitUnsettled();
          return true;
        }}
        onFocus={event => {
          setShowErrorMessage(true);
          onFocus?.(event);
        }}
        onMouseDown={onMouseDown}
        commitOnUnmount={false}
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
      </FieldWithoutNativeArrows>
      <BelowField>
        <ErrorPopup
          show={showErrorMessage && shownError !== undefined}
          close={{ onClose: isEscape => isEscape && setShowErrorMessage(false) }}
          appearFrom="top left"
          hasSmallArrow
          popupStyle="tooltip"
          offsetX={0}
          offsetY={5}
          expectedWidth={100}
          expectedHeight={50}
          passthroughMouseEvents
          message={shownError}
        />
      </BelowField>
    </Box>
  );
}

const ErrorPopup = withPopup()(({ message }: { message?: string }) => <Message role="alert">{message}</Message>);

const Message = styled(StyledPopupContent)`
  padding: 6px 10px;
  font-size: 12px;
  white-space: nowrap;
`;

const Box = styled.div`
  position: relative;
  display: flex;
  flex: 1;
  align-items: center;
  min-width: 0;
`;

const BelowField = styled.div`
  position: absolute;
  bottom: 0;
  left: 0;
  width: 100%;
  height: 0;
`;

const FieldWithoutNativeArrows = styled(FocusInput)`
  &::-webkit-inner-spin-button,
  &::-webkit-outer-spin-button {
    margin: 0;
    -webkit-appearance: none;
  }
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
