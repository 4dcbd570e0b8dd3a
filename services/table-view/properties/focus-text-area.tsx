import { TextArea } from 'libs/components/text-area';
import { useState } from 'react';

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

/** Text of several lines that is the field's own until the field is left. */
export function FocusTextArea(props: FocusTextAreaProps) {
  const { initialValue, placeholder, autoFocus, className, ariaLabel } = props;
  const [edited, setEdited] = useState<string>();
  return (
    <TextArea
      id="focus-text-area"
      name="focus-text-area"
      aria-label={ariaLabel}
      {...{ placeholder, autoFocus, className }}
      value={edited ?? initialValue}
      onChange={({ target }) => {
        setEdited(target.value);
        props.onUserIsEditingChanged?.(true);
        props.onValueChanged?.(target.value);
      }}
      onBlur={({ target }) => {
        setEdited(undefined);
        if (!props.onLostFocus?.() && target.value !== initialValue) props.onValueCommitted(target.value);
      }}
    />
  );
}
