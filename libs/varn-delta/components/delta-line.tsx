import styled from 'libs/varn-styled-components';

/** Lets the pointer through to the lanes. */
export const DeltaLine = styled.div`
  position: absolute;
  width: 1px;
  border-left: 1px dotted ${({ theme }) => theme.otherColor('accentHigh')};
  pointer-events: none;
`;
