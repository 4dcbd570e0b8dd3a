/** The browser's own select element in the look of the program's fields. */
import { kUIDisabledOpacity, kUIShortAnimationDuration } from 'app/theme/theme-interfaces';
import styled, { css } from 'libs/varn-styled-components';
import type { ComponentProps } from 'react';
import { getIconAddress } from './icon-drawing';
import { kDefaultInputBorderColourIndex } from './input';
import { getTextFamilyFromWeight, getTextSizeFromRelativeSize } from './text/text';

export const kDefaultSelectBackgroundColourIndex = 0;
/**
 * This is both the least and the greatest width in compact mode, so a compact select is exactly 40
 * px wide whatever its text. With border-box sizing, the borders and the side padding (2 + 14 px)
 * leave 24 px for the text.
 */
export const kCompactModeWidth = 40;

interface SelectStyle {
  $isCompact?: boolean;
}

/**
 * The right padding keeps the text clear of the caret: 5 + 12 = 17 of 20 px in the normal size, 2
 * + 9 = 11 of 11 px in the compact one. Change the caret, its offset in baseSelectStyled and the
 * padding together. maxWidth carries its own unit because 'none' takes none; the other numbers get
 * px where they are used.
 */
const kSizes = {
  normal: { relativeTextSize: -1, height: 22, minWidth: 72, maxWidth: 'none', padding: '0 20px 0 7px', caret: 12 },
  compact: {
    relativeTextSize: -2,
    height: 18,
    minWidth: kCompactModeWidth,
    maxWidth: `${kCompactModeWidth}px`,
    padding: '0 11px 0 3px',
    caret: 9,
  },
};
const sizeOf = ({ $isCompact }: SelectStyle) => ($isCompact ? kSizes.compact : kSizes.normal);

/** As an image, since nothing can stand inside a select element. */
const caret = (color: string): string => `url("${getIconAddress('caret-down', color)}")`;

export const baseSelectBackgroundAndBorderColours = css`
  border: 1px solid ${({ theme }) => theme.backgroundColor(kDefaultInputBorderColourIndex)};
  background-color: ${({ theme }) => theme.backgroundColor(kDefaultSelectBackgroundColourIndex)};
`;

/**
 * The background colour comes from the shared mixin and the caret is laid over it by the separate
 * image, position and size properties. A background shorthand placed after them would wipe out the
 * caret, which is the only arrow left once appearance is none.
 */
export const baseSelectStyled = css<SelectStyle>`
  box-sizing: border-box;
  height: ${p => sizeOf(p).height}px;
  min-width: ${p => sizeOf(p).minWidth}px;
  max-width: ${p => sizeOf(p).maxWidth};
  margin: 0;
  padding: ${p => sizeOf(p).padding};
  overflow: hidden;
  ${baseSelectBackgroundAndBorderColours}
  border-radius: 4px;
  background-image: ${({ theme }) => caret(theme.chevron)};
  background-position: right ${({ $isCompact }) => ($isCompact ? 2 : 5)}px center;
  background-size: ${p => sizeOf(p).caret}px;
  background-repeat: no-repeat;
  box-shadow: inset 0 -1px 0 ${({ theme }) => theme.fieldBaseline};
  color: ${({ theme }) => theme.textColor(2)};
  font-family: ${getTextFamilyFromWeight('regular')};
  font-size: ${p => getTextSizeFromRelativeSize(sizeOf(p).relativeTextSize)}px;
  text-overflow: ellipsis;
  white-space: nowrap;
  cursor: pointer;
  appearance: none;
  transition: all ${kUIShortAnimationDuration}s;
  -webkit-app-region: no-drag;

  &:focus {
    ${({ theme }) => theme.focusCSSStyle('dropdown')}
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
    cursor: default;
  }
`;

const StyledSelect = styled.select<SelectStyle>`
  ${baseSelectStyled}
`;

export interface SelectProps extends ComponentProps<'select'> {
  compactMode?: boolean;
}

/**
 * compactMode is taken out of the props and passed on as $isCompact, because styled-components
 * keeps names with a dollar sign away from the DOM element.
 */
export const Select = ({ compactMode = false, ...rest }: SelectProps) => (
  <StyledSelect {...rest} $isCompact={compactMode} />
);

export const Option = styled.option`
  background: ${({ theme }) => theme.popupBackground};
  color: ${({ theme }) => theme.textColor(3)};
  font-family: UIFont, sans-serif;
  font-weight: 400;

  &:checked {
    font-weight: 700;
  }
  &:disabled {
    color: ${({ theme }) => theme.textColor(0)};
  }
`;
