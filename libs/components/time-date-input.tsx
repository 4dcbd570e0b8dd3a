/**
 * A date or a time of day, typed freely. The field keeps its own text, which is empty while the entry is incomplete; its
 * owner may set another.
 */
import { type ComponentProps, type Ref, useImperativeHandle, useRef } from 'react';
import { Input } from './input';

export interface TimeDateInputHandle {
  /** "2026-03-01" in a date field, "14:05" or "14:05:30" in a time field. */
  setText(text: string): void;
}

export interface TimeDateInputProps
  extends Pick<ComponentProps<'input'>, 'id' | 'name' | 'title' | 'className' | 'step'> {
  type: 'date' | 'time';
  initialValue: string;
  onValueChanged: (text: string) => void;
  onLostFocus?: () => void;
  isDisabled?: boolean;
  isInvalid?: boolean;
  maxWidth?: number | string;
  ariaLabel?: string;
  ref?: Ref<TimeDateInputHandle>;
}

export function TimeDateInput({
  initialValue,
  onValueChanged,
  onLostFocus,
  isDisabled,
  isInvalid,
  maxWidth,
  ariaLabel,
  ref,
  ...rest
}: TimeDateInputProps) {
  const field = useRef<HTMLInputElement>(null);
  useImperativeHandle(ref, () => ({
    setText(text) {
      if (field.current) field.current.value = text;
    },
  }));
  return (
    <Input
      {...rest}
      ref={field}
      defaultValue={initialValue}
      disabled={isDisabled}
      aria-label={ariaLabel}
      aria-invalid={isInvalid || undefined}
      style={{ maxWidth }}
      $isValid={!isInvalid}
      onChange={event => onValueChanged(event.target.value)}
      onBlur={onLostFocus}
    />
  );
}
