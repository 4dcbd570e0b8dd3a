/** A quiet button whose children are its content: an icon, a text or both. */
import styled from 'libs/varn-styled-components';
import { kBaseButtonBorderRadius } from './base-button';
import { getTextFamilyFromWeight } from './text/text';

/**
 * The type defaults to 'button' because a plain button inside a form would submit it; a caller's
 * own type still wins. The icon gap needs an element after the .vki one, so bare text must be
 * wrapped to get it. The hover colour appears at once and fades over 200ms on leaving. The
 * focus-visible rule must stay below the focus rule, which has equal specificity and would
 * otherwise remove the outline.
 */
const SecondaryButton = styled.button.attrs(({ type = 'button' }) => ({ type }))`
  display: inline-flex;
  align-items: center;
  justify-content: center;
  box-sizing: border-box;
  min-height: 28px;
  margin: 0;
  padding: 0 10px;
  border: 1px solid ${({ theme }) => theme.buttonBorder};
  border-radius: ${kBaseButtonBorderRadius}px;
  background: ${({ theme }) => theme.buttonSubtleBackground};
  color: ${({ theme }) => theme.buttonTextColor};
  font-family: ${getTextFamilyFromWeight('medium')};
  font-size: ${({ theme }) => theme.fontSize};
  line-height: 1;
  text-transform: capitalize;
  white-space: nowrap;
  cursor: pointer;
  user-select: none;
  transition: background 200ms;

  .vki + * {
    margin-left: 6px;
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
  }
  &:hover:enabled {
    background: ${({ theme }) => theme.buttonHoveredBackground};
    transition: none;
  }
  &:active:enabled {
    transform: scale(0.97);
  }
  &:disabled {
    color: ${({ theme }) => theme.disabledButtonTextColor};
    cursor: default;
  }
`;

export default SecondaryButton;
