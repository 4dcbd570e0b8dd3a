import styled from 'libs/varn-styled-components';

/** Its children stand side by side in one row. */
export const HorizontalLayout = styled.div`
  display: flex;
  flex: 1;
  gap: 8px;
  min-height: 0;
`;
