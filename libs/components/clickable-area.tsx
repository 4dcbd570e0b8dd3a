/** Makes a button of any content. A disabled one still shows its hover text. */
import { kUIAnimationDuration, kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import styled from 'libs/varn-styled-components';
import { getButtonActiveCSS, getButtonHoverCSS } from './base-button';

export interface ClickableAreaProps {
  /**
   * Without it the focus rule comes out empty, and since the browser's outline is off, keyboard
   * focus leaves no mark.
   */
  showFocus?: boolean;
  backgroundColor?: string;
  /** On unless it is false. */
  useCSSTransition?: boolean;
}

/**
 * Typed by all keys of the props, so that a prop added there does not compile until it is listed
 * here too.
 */
const kOwnProperties: Readonly<Record<keyof ClickableAreaProps, true>> = {
  showFocus: true,
  backgroundColor: true,
  useCSSTransition: true,
};

/**
 * The type falls back to `button` because a bare button inside a form would submit it. The rule
 * for a pressed button has to stand behind the one for hovering: both match at once with equal
 * weight, and the later one wins.
 */
export const ClickableArea = styled.button
  .withConfig({ shouldForwardProp: name => !(name in kOwnProperties) })
  .attrs(({ type = 'button' }) => ({ type }))<ClickableAreaProps>`
  margin: 0;
  padding: 0;
  border: none;
  outline: none;
  background: ${({ backgroundColor = 'transparent' }) => backgroundColor};
  color: inherit;
  font: inherit;
  text-align: inherit;
  transition: ${({ useCSSTransition }) =>
    useCSSTransition === false ? 'none' : `all ${kUIAnimationDuration}s ease-in`};

  &:enabled {
    cursor: pointer;
  }
  &:hover:enabled {
    ${({ theme }) => getButtonHoverCSS(theme.isLight())}
  }
  &:active:enabled {
    ${({ theme }) => getButtonActiveCSS(theme.isLight())}
    transition: none;
  }
  &:focus-visible {
    ${({ theme, showFocus }) => showFocus && theme.focusCSSStyle('button')}
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
    cursor: default;
  }
`;
