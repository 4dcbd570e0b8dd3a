/** The lines of a form: names of one width on the left, values or controls beside them. */

import { kNarrowThemedScrollbarWidth } from 'app/theme/theme-common';
import styled from 'libs/varn-styled-components';

const withoutTopAlign = { shouldForwardProp: (name: string) => name !== 'topAlign' };

export const Row = styled.div.withConfig(withoutTopAlign)<{ topAlign?: boolean }>`
  display: flex;
  flex: none;
  align-items: ${({ topAlign }) => (topAlign ? 'flex-start' : 'center')};
  gap: 8px;
  min-height: 26px;
`;

export const Rows = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
`;

export const RowLabel = styled.label`
  flex: none;
  width: 84px;
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(2)};
  line-height: round(up, 1.25em, 2px);
  text-overflow: ellipsis;
`;

/** In a row that is aligned at its top: on the first line of a field. */
export const TopRowLabel = styled(RowLabel)`
  margin-top: 4px;
`;

export const RowValue = styled.div`
  flex: 1;
  min-width: 0;
  color: ${({ theme }) => theme.textColor(3)};
  overflow-wrap: anywhere;
`;

export const RowDescription = styled.div`
  color: ${({ theme }) => theme.textColor(2)};
  font-size: ${({ theme }) => theme.smallFontSize};
  line-height: 1.4;
`;

export const RowInlineValues = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  gap: 4px;
  min-width: 0;
`;

/** Takes the height that the others leave. */
export const SpaceFillingRow = styled(Row)`
  flex: 1;
  min-height: 0;
`;

export const ScrollableRowWithScrollbarPadding = styled.div`
  flex: 1;
  min-height: 0;
  padding-right: ${kNarrowThemedScrollbarWidth}px;
  overflow-y: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

/** One line without height or spaces of its own. */
export const RowLite = styled.div`
  display: flex;
  flex-direction: row;
`;
