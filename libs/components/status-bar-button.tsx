/** The buttons of the status bar and the pieces in them. They take their colours from the theme around them. */
import styled from 'libs/varn-styled-components';
import type { ButtonHTMLAttributes, Ref } from 'react';
import { Button } from './button';
import { FontIconDiv } from './font-icon-button';
import { getTextFamilyFromWeight } from './text/text';

interface StatusBarButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  toggledOn?: boolean;
  ref?: Ref<HTMLButtonElement>;
}

export const StatusBarButton = ({ toggledOn, ...rest }: StatusBarButtonProps) => (
  <StyledStatusBarButton aria-pressed={toggledOn} {...rest} />
);

export const StyledStatusBarButton = styled(Button)`
  flex-direction: row;
  height: 100%;
  min-height: 0;
  padding: 0 8px;
  border-radius: 0;
  background: transparent;
  box-shadow: none;
  color: ${({ theme }) => theme.statusBarTextColor};
  font-family: ${getTextFamilyFromWeight('regular')};
  font-size: 12px;
  text-transform: none;

  &:hover:enabled {
    background: rgba(255, 255, 255, 0.08);
    filter: none;
  }
  &:active:enabled,
  &[aria-pressed='true'] {
    background: ${({ theme }) => theme.focusedAccentColor};
    filter: none;
  }
  &:disabled {
    background: ${({ theme }) => theme.focusedAccentColor};
    color: ${({ theme }) => theme.lighterTextColor};
  }
`;

export const StatusBarButtonText = styled.span`
  color: ${({ theme }) => theme.statusBarTextColor};
`;

/** Stands after an icon. */
export const StatusBarButtonTextOnRight = styled(StatusBarButtonText)`
  margin-left: 4px;
`;

/** The same for a text of any length. */
export const StatusBarButtonLine = styled(StatusBarButtonTextOnRight)`
  max-width: 50vw;
  overflow: hidden;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

export const StatusBarIcon = styled(FontIconDiv)`
  color: #fff;
  font-size: 14px;
`;
