/** The title of a widget in the sampling control window: an icon and a text. */
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { Icon } from './icon';
import { getTextColorFromIntent, Text } from './text/text';

export const WidgetTitleBarIcon = ({ iconId }: { iconId: string }) => <CenteredIcon iconId={iconId} size={18} />;

export const WidgetTitleBarText = ({ children }: { children?: ReactNode }) => <Text relativeSize={4}>{children}</Text>;

const CenteredIcon = styled(Icon)`
  align-self: center;
  color: ${({ theme }) => getTextColorFromIntent('standard', theme)};
`;
