/** A field for free text, handed over when typing pauses and, at the latest, when the field is left. */
import styled, { keyframes } from 'libs/varn-styled-components';
import { useEffect, useRef } from 'react';
import { kCommitDelayMs } from './commit-delay';
import { FocusInput, type FocusInputProps } from './focus-input';

export interface StringInputProps extends Omit<FocusInputProps, 'initialValue' | 'onValueCommitted'> {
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
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const report = useRef(onValueChanged);
  report.current = onValueChanged;
  // What was typed last is committed by the field itself as it goes away, unless its owner does not want it.
  useEffect(() => () => clearTimeout(timer.current), []);
  return (
    <Column>
      <FocusInput
        {...rest}
        initialValue={rest.isDisabled && emptyStringsIfDisabled ? '' : initialValue}
        onValueChanged={text => {
          clearTimeout(timer.current);
          timer.current = setTimeout(() => report.current(text), kCommitDelayMs);
        }}
        onValueCommitted={text => {
          clearTimeout(timer.current);
          onValueChanged(text);
        }}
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
