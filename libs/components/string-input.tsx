/** A field for free text, handed over when typing pauses and, at the latest, when the field is left. */
import styled, { keyframes } from 'libs/varn-styled-components';
import { FocusInput, type FocusInputProps } from './focus-input';

export interface StringInputProps
  extends Omit<FocusInputProps, 'initialValue' | 'onValueCommitted' | 'commitsAtPause'> {
  initialValue?: string;
  onValueChanged: (text: string) => void;
  /** The owner refuses the text: a line under the field says so. */
  invalidInput?: boolean;
  emptyStringsIfDisabled?: boolean;
}

/** Its reference offers `focus`. */
export function StringInput({
  initialValue = '',
  onValueChanged,
  invalidInput,
  emptyStringsIfDisabled,
  ...rest
}: StringInputProps) {
  return (
    <Column>
      <FocusInput
        {...rest}
        initialValue={rest.isDisabled && emptyStringsIfDisabled ? '' : initialValue}
        commitsAtPause
        onValueCommitted={onValueChanged}
      />
      <Strip>{invalidInput && <WarningLine />}</Strip>
    </Column>
  );
}

const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-width: 0;
`;

/** Always there, so that nothing moves when the mark comes. */
const Strip = styled.div`
  display: flex;
  align-items: flex-end;
  height: 4px;
`;

const appear = keyframes`
  from { opacity: 0; }
`;

const WarningLine = styled.div`
  width: 100%;
  height: 2px;
  background: ${({ theme }) => theme.otherColor('warning')};
  animation: ${appear} 300ms;
`;
