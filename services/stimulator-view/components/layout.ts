/*
 * Styled boxes that stack content in a framed column or line it up in a row.
 */
import styled from 'libs/varn-styled-components';

/** One device or protocol among others. */
export const Card = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
  padding: 8px;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
  background: ${({ theme }) => theme.listItemBackgroundColor};
`;

/**
 * Zero min-width lets the row shrink below the width of its content inside another flex row.
 */
export const Line = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
  min-width: 0;
`;
