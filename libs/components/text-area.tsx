/** Text of several lines. */
import styled from 'libs/varn-styled-components';
import { type ChangeEvent, type ComponentProps, useRef, useState } from 'react';
import { kCommitDelayMs } from './commit-delay';
import { type FieldStyle, fieldCss } from './field-css';

const kThreeLinesOfTextPix = 56;

export const TextArea = styled.textarea<FieldStyle>`
  ${fieldCss}
  display: block;
  height: ${kThreeLinesOfTextPix}px;
  padding: 5px 8px;
  line-height: 1.35;
  resize: none;
  -webkit-app-region: no-drag;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

interface TextAreaWithTimedCommitProps extends Omit<ComponentProps<'textarea'>, 'value' | 'onChange'> {
  /** What the user types is never replaced by a later value. */
  initialValue?: string;
  onValueChangedAfterDelay: (text: string) => void;
}

/** The owner hears of the text once typing pauses, also when the field has gone by then. */
export function TextAreaWithTimedCommit({
  initialValue = '',
  onValueChangedAfterDelay,
  ...rest
}: TextAreaWithTimedCommitProps) {
  const [latestValue, setLatestValue] = useState(initialValue);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const change = (event: ChangeEvent<HTMLTextAreaElement>) => {
    const text = event.target.value;
    setLatestValue(text);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => onValueChangedAfterDelay(text), kCommitDelayMs);
  };
  return <TextArea {...rest} value={latestValue} onChange={change} />;
}
