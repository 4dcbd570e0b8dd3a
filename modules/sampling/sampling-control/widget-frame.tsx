/** What every widget of the sampling control window stands in. */
import { Icon } from 'libs/components/icon';
import { getTextColorFromIntent, Text } from 'libs/components/text/text';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ComponentProps, ReactNode } from 'react';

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

export const WidgetTitleBarIcon = ({ iconId }: { iconId: string }) => (
  <Icon iconId={iconId} size={18} color={getTextColorFromIntent('standard', useTheme())} />
);

export const WidgetTitleBarText = (props: ComponentProps<typeof Text>) => (
  <Text relativeSize={4} forceSingleLine {...props} />
);
