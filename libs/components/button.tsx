/** The plain push button, on which others build. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import styled from 'libs/varn-styled-components';
import { getButtonActiveCSS, getButtonHoverCSS } from './base-button';
import { getTextFamilyFromWeight } from './text/text';

export const Button = styled.button.attrs(({ type = 'button' }) => ({ type }))`
  display: inline-flex;
  align-items: center;
  justify-content: center;
  box-sizing: border-box;
  min-height: 28px;
  margin: 0;
  padding: 0 10px;
  border: none;
  border-radius: 3px;
  background: ${({ theme }) => theme.uiColor(0)};
  color: ${({ theme }) => theme.textColor(3)};
  font-family: ${getTextFamilyFromWeight('semibold')};
  font-size: ${({ theme }) => theme.fontSize};
  line-height: 1;
  text-transform: capitalize;
  cursor: pointer;
  user-select: none;
  transition: background 200ms;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('button')}
  }
  &:hover:enabled {
    ${({ theme }) => getButtonHoverCSS(theme.isLight())}
  }
  &:active:enabled {
    ${({ theme }) => getButtonActiveCSS(theme.isLight())}
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
    cursor: default;
  }
`;
