import styled from 'libs/varn-styled-components';
import type { InputHTMLAttributes, Ref } from 'react';

export interface RadioButtonProps extends InputHTMLAttributes<HTMLInputElement> {
  /** Of the buttons of one group only one is on. */
  radioGroup: string;
  ref?: Ref<HTMLInputElement>;
}

/** The browser's own. */
export const RadioButton = ({ radioGroup, value = '', ...rest }: RadioButtonProps) => (
  <Native {...rest} type="radio" name={radioGroup} value={value} />
);

const Native = styled.input`
  accent-color: ${({ theme }) => theme.otherColor('accent')};

  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('radio')}
  }
`;
