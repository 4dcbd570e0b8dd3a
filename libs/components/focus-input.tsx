/**
 * A text field that keeps what the user types until it is committed: by Enter, by leaving the field, or by the field's
 * removal. Only text that differs from the owner's value is reported.
 */
import styled from 'libs/varn-styled-components';
import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useRef,
} from 'react';
import { type FieldStyle, fieldCss } from './field-css';
import { type TypedText, useTypedText } from './typed-text';

export interface FocusInputProps {
  initialValue: string;
  onValueCommitted: (text: string) => void;
  onValueChanged?: (text: string) => void;
  /** True when the owner has dealt with it: then nothing is committed. */
  onLostFocus?: () => boolean | undefined;
  onUserIsEditingChanged?: (isEditing: true) => void;
  /** Text that matches is marked as refused until the field is left. */
  blacklistRegex?: RegExp;
  /** Also when typing pauses. */
  commitsAtPause?: boolean;
  commitOnUnmount?: boolean;
  type?: string;
  id?: string;
  /** Of a number; brings the spin buttons with it. */
  step?: number | string;
  placeholder?: string;
  /** The placeholder in italics. */
  isPrompt?: boolean;
  autoFocus?: boolean;
  title?: string;
  className?: string;
  maxWidth?: number | string;
  isDisabled?: boolean;
  hasError?: boolean;
  isInvalid?: boolean;
  ariaLabel?: string;
  onFocus?: (event: FocusEvent<HTMLInputElement>) => void;
  onMouseDown?: (event: MouseEvent<HTMLInputElement>) => void;
  onKeyDown?: (event: KeyboardEvent<HTMLInputElement>) => void;
  children?: ReactNode;
  ref?: Ref<FocusInputHandle>;
}

export interface FocusInputHandle {
  focus(): void;
  readonly textInput: HTMLInputElement | null;
}

export function FocusInput({
  initialValue,
  onValueCommitted,
  commitsAtPause,
  commitOnUnmount,
  ...field
}: FocusInputProps) {
  const typed = useTypedText({
    ownersText: initialValue,
    // The owner says what is wrong with it.
    refusalOf: () => (field.isInvalid ? '' : undefined),
    handOver: onValueCommitted,
    handsOverAtPause: commitsAtPause,
    commitOnUnmount,
  });
  const { blacklistRegex } = field;
  const isRefused =
    typed.text !== initialValue && blacklistRegex !== undefined && typed.text.search(blacklistRegex) >= 0;
  return <TypedField {...field} typed={typed} hasError={field.hasError || isRefused} />;
}

export interface TypedFieldProps
  extends Omit<FocusInputProps, 'initialValue' | 'onValueCommitted' | 'commitsAtPause' | 'commitOnUnmount'> {
  typed: TypedText;
}

/** For fields that read the text in their own way. */
export function TypedField({ typed, ...props }: TypedFieldProps) {
  const { type = 'text', id } = props;
  const input = useRef<HTMLInputElement>(null);
  useImperativeHandle(props.ref, () => ({ focus: () => input.current?.focus(), textInput: input.current }), []);
  return (
    <>
      <Input
        ref={input}
        id={id}
        name={id ?? 'focus-input'}
        type={type}
        step={props.step}
        value={typed.text}
        placeholder={props.placeholder}
        title={props.title}
        className={props.className}
        style={{ maxWidth: props.maxWidth }}
        disabled={props.isDisabled}
        autoFocus={props.autoFocus}
        aria-label={props.ariaLabel ?? 'focus input'}
        aria-invalid={props.isInvalid || props.hasError || undefined}
        $hasError={props.hasError}
        $isValid={!props.isInvalid}
        $isPrompt={props.isPrompt}
        $hasSpinButtons={props.step !== undefined}
        onChange={({ target }) => {
          typed.type(target.value);
          props.onUserIsEditingChanged?.(true);
          props.onValueChanged?.(target.value);
        }}
        onBlur={() => (props.onLostFocus?.() ? typed.drop() : typed.leave())}
        onFocus={props.onFocus}
        onKeyDown={event => {
          props.onKeyDown?.(event);
          if (event.key === 'Enter' && !event.defaultPrevented) typed.handOver();
        }}
        onMouseDown={event => {
          props.onMouseDown?.(event);
          event.stopPropagation();
        }}
        onWheel={type === 'number' ? event => event.stopPropagation() : undefined}
      />
      {props.children}
    </>
  );
}

/** The field alone, for other inputs. */
export const Input = styled.input<FieldStyle & { $isPrompt?: boolean; $hasSpinButtons?: boolean }>`
  ${fieldCss}

  &::placeholder {
    font-style: ${({ $isPrompt }) => ($isPrompt ? 'italic' : 'normal')};
  }
  &::-webkit-inner-spin-button,
  &::-webkit-outer-spin-button {
    ${({ $hasSpinButtons }) => !$hasSpinButtons && 'margin: 0; -webkit-appearance: none;'}
  }
`;
