/**
 * A text field that keeps what the user types until it is committed: by Enter, by leaving the field, or by the field's
 * removal. Only text that differs from the owner's value is reported.
 */
import styled from 'libs/varn-styled-components';
import {
  type ChangeEvent,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { type FieldStyle, fieldCss } from './field-css';

export interface FocusInputProps {
  initialValue: string;
  onValueCommitted: (text: string) => void;
  onValueChanged?: (text: string) => void;
  /** True when the owner has dealt with it: then nothing is committed. */
  onLostFocus?: () => boolean | undefined;
  onUserIsEditingChanged?: (isEditing: true) => void;
  /** Text that matches is marked as refused until the field is left. */
  blacklistRegex?: RegExp;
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

export function FocusInput(props: FocusInputProps) {
  const { initialValue, type = 'text', id, commitOnUnmount = true } = props;
  const [edited, setEdited] = useState<string>();
  const input = useRef<HTMLInputElement>(null);
  useImperativeHandle(props.ref, () => ({ focus: () => input.current?.focus(), textInput: input.current }), []);

  // An owner may remove the field while it hears of a commit, before the field is drawn again.
  const uncommitted = useRef<string>(undefined);
  const commit = (text = initialValue) => {
    uncommitted.current = undefined;
    if (text !== initialValue) props.onValueCommitted(text);
  };

  // What was committed is the owner's from then on: an undo shows here too, while the field has the focus.
  useEffect(() => {
    if (uncommitted.current === undefined) setEdited(undefined);
  }, [initialValue]);

  const removed = useRef<() => void>(undefined);
  useEffect(() => {
    removed.current = () => commitOnUnmount && commit(uncommitted.current);
  });
  useEffect(() => () => removed.current?.(), []);

  const change = (event: ChangeEvent<HTMLInputElement>) => {
    const text = event.target.value;
    setEdited(text);
    uncommitted.current = text;
    props.onUserIsEditingChanged?.(true);
    props.onValueChanged?.(text);
  };

  const leave = () => {
    setEdited(undefined);
    uncommitted.current = undefined;
    if (!props.onLostFocus?.()) commit(edited);
  };

  const isRefused =
    edited !== undefined && props.blacklistRegex !== undefined && edited.search(props.blacklistRegex) >= 0;
  return (
    <>
      <Input
        ref={input}
        id={id}
        name={id ?? 'focus-input'}
        type={type}
        step={props.step}
        value={edited ?? initialValue}
        placeholder={props.placeholder}
        title={props.title}
        className={props.className}
        style={{ maxWidth: props.maxWidth }}
        disabled={props.isDisabled}
        autoFocus={props.autoFocus}
        aria-label={props.ariaLabel ?? 'focus input'}
        aria-invalid={props.isInvalid || props.hasError || isRefused || undefined}
        $hasError={props.hasError || isRefused}
        $isValid={!props.isInvalid}
        $isPrompt={props.isPrompt}
        $hasSpinButtons={props.step !== undefined}
        onChange={change}
        onBlur={leave}
        onFocus={props.onFocus}
        onKeyDown={event => {
          props.onKeyDown?.(event);
          if (event.key === 'Enter' && !event.defaultPrevented) commit(edited);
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
