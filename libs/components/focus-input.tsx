/**
 * A text field that keeps what the user types until it is committed: by Enter, by leaving the field, or by the field's
 * removal. Only text that differs from the owner's value is reported.
 */
import styled from 'libs/varn-styled-components';
import type { FocusEvent, KeyboardEvent, MouseEvent, ReactNode, Ref } from 'react';
import { type FieldStyle, fieldCss } from './field-css';
import { readField, type TypedText, useTypedText } from './typed-text';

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
  id?: string;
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
  ref?: Ref<HTMLInputElement>;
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
  const { id } = props;
  return (
    <>
      <Input
        ref={props.ref}
        id={id}
        name={id ?? 'focus-input'}
        value={typed.text}
        placeholder={props.placeholder}
        title={props.title}
        className={props.className}
        style={{ maxWidth: props.maxWidth }}
        disabled={props.isDisabled}
        autoFocus={props.autoFocus}
        aria-label={props.ariaLabel ?? 'focus input'}
        aria-invalid={props.isInvalid || props.hasError || undefined}
        data-refused={typed.state === 'refused' || undefined}
        $hasError={props.hasError}
        $isValid={!props.isInvalid}
        $isPrompt={props.isPrompt}
        onChange={({ target }) => {
          const text = readField(target);
          typed.type(text);
          props.onUserIsEditingChanged?.(true);
          props.onValueChanged?.(text);
        }}
        onBlur={() => (props.onLostFocus?.() ? typed.drop() : typed.leave())}
        onFocus={props.onFocus}
        onKeyDown={event => {
          props.onKeyDown?.(event);
          if (event.key !== 'Enter' || event.defaultPrevented) return;
          typed.finish(event);
          if (props.isInvalid) event.stopPropagation(); // some owners have taken, and refused, each key
        }}
        onMouseDown={event => {
          props.onMouseDown?.(event);
          event.stopPropagation();
        }}
      />
      {props.children}
    </>
  );
}

/** The field alone, for other inputs. */
export const Input = styled.input<FieldStyle & { $isPrompt?: boolean }>`
  ${fieldCss}

  &::placeholder {
    font-style: ${({ $isPrompt }) => ($isPrompt ? 'italic' : 'normal')};
  }
`;
