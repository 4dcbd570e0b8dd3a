/** The buttons at the right side of notifications and warnings. They follow the frame's corners. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import styled from 'libs/varn-styled-components';
import { getButtonFontFamily } from './base-button';

const kDefaultTextColor = 'white';
const kDefaultBorderRadius = 4;

interface NotificationButtonStyle {
  color?: string;
  /** Of the frame, in pixels. */
  rightCornerRadius?: number;
  /** The one that leads its group. */
  isDefaultButton?: boolean;
}

const kOwnProperties: Readonly<Record<keyof NotificationButtonStyle, true>> = {
  color: true,
  rightCornerRadius: true,
  isDefaultButton: true,
};

/** They darken the frame's colour: white text would not read on a lighter one. */
const shade = (opacity: number): string => `rgba(0, 0, 0, ${opacity})`;

export const NotificationButton = styled.button
  .withConfig({ shouldForwardProp: name => !(name in kOwnProperties) })
  .attrs(({ type = 'button' }) => ({ type }))<NotificationButtonStyle>`
  width: 100%;
  height: 100%;
  margin: 0;
  padding: 4px 8px;
  border: 0 solid rgba(255, 255, 255, 0.4);
  border-left-width: 1px;
  border-radius: 0;
  background: ${shade(0.18)};
  color: ${({ color = kDefaultTextColor }) => color};
  font-family: ${({ isDefaultButton = false }) => getButtonFontFamily(isDefaultButton)};
  font-size: 13px;
  line-height: 120%;
  text-align: center;
  cursor: pointer;
  transition: all 0.2s linear;

  &::first-letter {
    text-transform: uppercase;
  }
  &:first-child {
    border-top-right-radius: ${({ rightCornerRadius = kDefaultBorderRadius }) => rightCornerRadius}px;
  }
  &:last-child {
    border-bottom-right-radius: ${({ rightCornerRadius = kDefaultBorderRadius }) => rightCornerRadius}px;
  }
  &:last-child:not(:first-child) {
    border-top-width: 1px;
  }
  &:hover:enabled {
    background: ${shade(0.3)};
  }
  &:active:enabled {
    background: ${shade(0.42)};
    transition: none;
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('navigationButton')}
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
    cursor: default;
  }
`;

/** Holds them one above the other, as high as the notification. */
export const NavigationButtonContainer = styled.div`
  display: flex;
  flex: none;
  flex-direction: column;
  align-self: stretch;
  min-width: 84px;
`;
