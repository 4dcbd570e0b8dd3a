import { TextArea } from 'libs/components/text-area';
import { useState } from 'react';
import { useUncommitted } from './use-uncommitted';

interface FocusTextAreaProps {
  initialValue: string;
  onValueCommitted: (text: string) => void;
  /** True when the owner has dealt with it: then nothing is committed. */
  onLostFocus?: () => boolean | undefined;
  onUserIsEditingChanged?: (isEditing: true) => void;
  onValueChanged?: (text: string) => void;
  placeholder?: string;
  autoFocus?: boolean;
  className?: string;
  ariaLabel?: string;
}

/** Text of several lines that is the field's own until the field is left or removed. */
export function FocusTextArea(props: FocusTextAreaProps) {
  const { initialValue, placeholder, autoFocus, className, ariaLabel } = props;
  const [edited, setEdited] = useState<string>();
  const commit = (text: string) => {
    uncommitted.current = undefined;
    if (text !== initialValue) props.onValueCommitted(text);
  };
  const uncommitted = useUncommitted(commit);
  return (
    <TextArea
      id="focus-text-area"
      name="focus-text-area"
      aria-label={ariaLabel}
      {...{ placeholder, autoFocus, className }}
      value={edited ?? initialValue}
      onChange={({ target }) => {
        setEdited(target.value);
        uncommitted.current = target.value;
        props.onUserIsEditingChanged?.(true);
        props.onValueChanged?.(target.value);
      }}
      onBlur={({ target }) => {
        setEdited(undefined);
        if (props.onLostFocus?.()) uncommitted.current = undefined;
        else commit(target.value);
      }}
    />
  );
}
