import { TextArea } from 'libs/components/text-area';
import { useTypedText } from 'libs/components/typed-text';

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
  const typed = useTypedText({ ownersText: initialValue, handOver: props.onValueCommitted });
  return (
    <TextArea
      id="focus-text-area"
      name="focus-text-area"
      aria-label={ariaLabel}
      {...{ placeholder, autoFocus, className }}
      value={typed.text}
      onChange={({ target }) => {
        typed.type(target.value);
        props.onUserIsEditingChanged?.(true);
        props.onValueChanged?.(target.value);
      }}
      onBlur={() => (props.onLostFocus?.() ? typed.drop() : typed.leave())}
    />
  );
}
