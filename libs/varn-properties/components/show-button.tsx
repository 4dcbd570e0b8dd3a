/** The small round buttons that lead to properties. A hidden one keeps its place. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import { TRANSITION_IN, TRANSITION_OUT } from 'libs/components/buttons';
import { intentToColor, ToggleButton } from 'libs/components/font-icon-button';
import styled from 'libs/varn-styled-components';
import type { ComponentProps } from 'react';

export interface ShowButtonProps extends ComponentProps<typeof ToggleButton> {
  visible?: boolean;
  opacity?: number;
}

const own: readonly string[] = ['visible', 'opacity', 'intent'];

export const ShowButton = styled(ToggleButton).withConfig({
  shouldForwardProp: name => !own.includes(name),
})<ShowButtonProps>`
  flex: none;
  width: 20px;
  height: 20px;
  margin-left: auto;
  padding: 0;
  border-radius: 50%;
  background: transparent;
  box-shadow: none;
  color: ${({ theme }) => theme.otherColor('accentHigh')};
  font-size: 16px;
  opacity: ${({ visible = true, opacity = 1 }) => (visible ? opacity : 0)};
  transition: opacity ${({ visible = true }) => (visible ? TRANSITION_IN : TRANSITION_OUT)};

  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('propsButton')}
    opacity: 1;
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
  }
`;

interface ChannelHeaderButtonProps extends ShowButtonProps {
  intent?: string;
}

export const ChannelHeaderButton = styled(ShowButton)<ChannelHeaderButtonProps>`
  width: 12px;
  height: 12px;
  position: relative;
  color: ${({ theme, intent }) => (intent ? intentToColor(theme, intent) : theme.foreground)};
  font-size: 12px;

  /* Larger to press than it looks. */
  &::after {
    position: absolute;
    inset: -4px;
    content: '';
  }
`;
