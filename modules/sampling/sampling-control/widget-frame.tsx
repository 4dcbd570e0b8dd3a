/** What every widget of the sampling control window stands in. */
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';

export { WidgetTitleBarIcon, WidgetTitleBarText } from 'libs/components/widget-title';

interface SamplingControlWidgetProps {
  /** The element id of its title bar. */
  labelledBy?: string;
  children?: ReactNode;
}

export const SamplingControlWidget = ({ labelledBy, children }: SamplingControlWidgetProps) => (
  <Box aria-labelledby={labelledBy}>{children}</Box>
);

const Box = styled.section`
  display: flex;
  flex: none;
  flex-direction: column;
  gap: 8px;
  padding: 10px;
  border-top: 1px solid ${({ theme }) => theme.panelBorder};
`;

export const WidgetTitleBar = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  gap: 8px;
`;
