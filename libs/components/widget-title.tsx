/** The title of a widget in the sampling control window: an icon and a text. */
import { useTheme } from 'libs/varn-styled-components';
import type { ComponentProps } from 'react';
import { Icon } from './icon';
import { getTextColorFromIntent, Text } from './text/text';

export const WidgetTitleBarIcon = ({ iconId }: { iconId: string }) => (
  <Icon iconId={iconId} size={18} color={getTextColorFromIntent('standard', useTheme())} />
);

export const WidgetTitleBarText = (props: ComponentProps<typeof Text>) => (
  <Text relativeSize={4} forceSingleLine {...props} />
);
