/** The look of every menu that the pages draw, as of the application menu. */
import type { Theme } from 'app/theme/theme-interfaces';
import { css } from 'libs/varn-styled-components';
import { getTextFamilyFromWeight } from './text/text';

/**
 * Never wider than the window less 8 pixels: in a window 400 wide the limit is 392, not 480.
 * Border and padding count towards these limits, and a menu that is too tall scrolls. It takes the
 * pointer even when an ancestor has turned pointer events off.
 */
export const menuPanelCss = css`
  box-sizing: border-box;
  width: max-content;
  max-width: min(480px, calc(100vw - 8px));
  max-height: calc(100vh - 8px);
  padding: 5px;
  overflow: hidden auto;
  border: 1px solid ${({ theme }) => theme.chromeBorderColor};
  border-radius: ${({ theme }) => theme.popupBorderRadius};
  background: ${({ theme }) => theme.chromeColor};
  box-shadow: ${({ theme }) => theme.popupShadow};
  color: ${({ theme }) => theme.lightTextColor};
  font-family: ${getTextFamilyFromWeight('regular')};
  font-size: ${({ theme }) => theme.fontSize};
  pointer-events: auto;
  user-select: none;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}

  &:focus {
    outline: none;
  }
`;

/**
 * Undoes the browser's look of a button, so that buttons and plain elements come out alike. With
 * flex none the items keep their 26 pixels in a menu that scrolls, where they would otherwise be
 * squeezed. Both ways of marking an item as disabled dim it.
 */
export const menuItemCss = css`
  position: relative;
  display: flex;
  flex: none;
  align-items: center;
  box-sizing: border-box;
  width: 100%;
  height: 26px;
  margin: 0;
  padding: 0 8px;
  border: 0;
  border-radius: 3px;
  background: none;
  color: inherit;
  font: inherit;
  line-height: 20px;
  text-align: left;
  white-space: nowrap;
  cursor: default;

  &:focus {
    outline: none;
  }
  &:disabled,
  &[aria-disabled='true'] {
    opacity: 0.5;
  }
`;

/** The one item that the Enter key would choose. */
export const highlightedCss = ({ theme }: { theme: Theme }): string => `
  background: ${theme.itemHighlightColor};
  color: ${theme.textColor(4)};
`;
