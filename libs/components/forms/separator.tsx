import styled from 'libs/varn-styled-components';

/** A line across the form. */
export const Separator = styled.hr.withConfig({
  shouldForwardProp: name => name !== 'customMargin',
})<{ customMargin?: string }>`
  flex: none;
  box-sizing: border-box;
  width: 100%;
  margin: ${({ customMargin = '8px 0' }) => customMargin};
  border: none;
  border-top: 1px solid ${({ theme }) => theme.dialogSeparatorColor};
`;
