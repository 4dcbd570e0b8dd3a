/** The inside of child windows that show panels. */
import { CloseButton } from 'libs/components/close-button';
import { ControlRowBetweenItemSpacer, ControlRowFlexibleSpacer } from 'libs/components/control-row';
import { Icon } from 'libs/components/icon';
import { InlineICONButton } from 'libs/components/inline-icon-button';
import { getTextColorFromIntent, Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { isDevelopment } from 'libs/varn-config';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { getShell } from 'shell/page/current-shell';

export const kWindowTitleBarHeight = 34;
const kTitleBarIconSize = 18;

export const WindowFrame = styled.div`
  display: flex;
  flex-direction: column;
  box-sizing: border-box;
  height: 100%;
  background: ${({ theme }) => theme.backgroundColor(5)};
  color: ${({ theme }) => theme.foreground};
`;

interface WindowTitleBarProps {
  title: string;
  iconId?: string;
  isFocused: boolean;
  /** Without it there is no close button. */
  onCloseButtonClick?: () => void;
  /** Before the close button. */
  additionalUIComponents?: ReactNode;
  /** Any other style lies over the content, without icon and title. */
  barStyle?: 'standard' | 'overlay';
  /** Of the element with the title. */
  id?: string;
}

export function WindowTitleBar({
  title,
  iconId,
  isFocused,
  onCloseButtonClick,
  additionalUIComponents,
  barStyle = 'standard',
  id,
}: WindowTitleBarProps) {
  const theme = useTheme();
  const isStandard = barStyle === 'standard';
  return (
    <Bar title={title} $isStandard={isStandard} style={{ opacity: isFocused ? 1 : 0.6 }}>
      {isStandard && iconId && (
        <Icon iconId={iconId} size={kTitleBarIconSize} color={getTextColorFromIntent('standard', theme)} />
      )}
      {isStandard && (
        <>
          <ControlRowBetweenItemSpacer />
          <Text id={id} relativeSize={0} weight="light" spaceBefore={1} forceSingleLine>
            {title}
          </Text>
        </>
      )}
      <ControlRowFlexibleSpacer />
      {additionalUIComponents}
      {isDevelopment() && <DeveloperToolsToggle />}
      {onCloseButtonClick && (
        <CloseButton
          title={localise('window-components.close.button.title', 'Close window')}
          aria-label={localise('window-components.close.button.title', 'Close window')}
          onClick={onCloseButtonClick}
        />
      )}
    </Bar>
  );
}

function DeveloperToolsToggle() {
  const toggle = () => {
    const { messages, windowId } = getShell();
    messages.send('toggle-dev-tools', windowId);
  };
  return <InlineICONButton size="small" icon="vki-gears" title="Toggle developer tools" onClick={toggle} />;
}

const Bar = styled.div<{ $isStandard: boolean }>`
  z-index: 10000;
  display: flex;
  flex: none;
  align-items: center;
  box-sizing: border-box;
  height: ${kWindowTitleBarHeight}px;
  padding: 0 8px;
  border-radius: 4px 4px 0 0;
  user-select: none;
  -webkit-app-region: drag;
  ${({ theme, $isStandard }) =>
    $isStandard
      ? `border-bottom: 1px solid ${theme.uiColor(2)}; background: ${theme.backgroundColor(8)};`
      : 'position: absolute; inset: 0 0 auto;'}

  & button {
    -webkit-app-region: no-drag;
  }
`;

/** In the corner by which the window is made larger. */
export const WindowResizeIndicator = styled.div.attrs({ 'aria-hidden': true })`
  position: absolute;
  right: 2px;
  bottom: 2px;
  width: 9px;
  height: 9px;
  background: repeating-linear-gradient(
    135deg,
    transparent 0 2px,
    ${({ theme }) => theme.uiColor(6)} 2px 3px
  );
  clip-path: polygon(100% 0, 100% 100%, 0 100%);
  pointer-events: none;
`;
