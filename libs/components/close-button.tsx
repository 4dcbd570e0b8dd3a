/** The crosses that close popovers, tabs and dialogs. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ButtonHTMLAttributes, Ref } from 'react';
import { ButtonICON, type ButtonSize, getButtonSizes } from './base-button';

export interface CloseButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  size?: ButtonSize;
  /**
   * Anything but `circle` draws the plain cross.
   */
  iconStyle?: 'cross' | 'circle';
  contentColor?: string;
  ref?: Ref<HTMLButtonElement>;
}

/**
 * `children` is taken out and dropped, so that the icon stays the only content. The label stands
 * before the spread and can be replaced by the caller, while the title is set behind it and falls
 * back to the localised word only for null or undefined. The caller's style comes last and wins
 * over the sizes.
 */
export function CloseButton({ size, iconStyle, contentColor, title, children, style, ...rest }: CloseButtonProps) {
  const theme = useTheme();
  const { fontSize, iconFontSize } = getButtonSizes(size);
  return (
    <Cross
      aria-label="Close"
      {...rest}
      title={title ?? localise('close-button.title.close', 'Close')}
      style={{ fontSize, lineHeight: `${fontSize}px`, ...style }}
    >
      <ButtonICON
        className={iconStyle === 'circle' ? 'vki vki-cross-circle' : 'vki vki-cross'}
        fontSizeInPixels={iconFontSize}
        contentColor={contentColor ?? theme.textColor(2)}
      />
    </Cross>
  );
}

/**
 * The transparent border keeps its pixel at all times, so that focus only colours it and nothing
 * moves. Hovering darkens on a light theme (0.92) and brightens on a dark one (1.25).
 */
const Cross = styled.button.attrs(({ type = 'button' }) => ({ type }))`
  display: inline-flex;
  flex: none;
  align-items: center;
  justify-content: center;
  margin: 0;
  padding: 3px;
  border: 1px solid transparent;
  border-radius: 3px;
  background: transparent;
  cursor: pointer;
  transition: all 100ms ease-in;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    border-color: ${({ theme }) => theme.otherColor('focus')};
    box-shadow: 0 0 2px ${({ theme }) => theme.otherColor('focus')};
  }
  &:hover:enabled {
    background: ${({ theme }) => theme.uiColor(1)};
    filter: brightness(${({ theme }) => (theme.isLight() ? 0.92 : 1.25)});
  }
  &:active:enabled .vki {
    stroke-width: 2px;
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
    cursor: default;
  }
`;

/** In the corner of its container, above the content. */
export const PopoverCloseButton = styled(CloseButton)`
  position: absolute;
  z-index: 1;
  top: 6px;
  right: 6px;
`;

/**
 * The class made here reaches the button through the rest props of `CloseButton`.
 */
export const TabCloseButton = styled(CloseButton)`
  margin-right: 4px;
`;
