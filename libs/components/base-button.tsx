/** What all buttons share: sizes, the colours of intents, corners, the hover text of a disabled one, and the element. */
import { getActiveTheme } from 'app/theme/active-theme';
import { kUIDisabledOpacity, type Theme } from 'app/theme/theme-interfaces';
import { localise } from 'libs/localisation/localise';
import styled, { css } from 'libs/varn-styled-components';
import type { HTMLAttributes } from 'react';
import { Glyph } from './glyph';
import { fillUnderWhite, isSeeThrough, textInk } from './readable-colors';
import { getTextFamilyFromWeight, type TextWeight } from './text/text';

/** Pixels, but for `padding`. */
export interface ButtonSizes {
  height: number;
  padding: string;
  fontSize: number;
  iconFontSize: number;
  itemPadding: number;
  arrowFontSize: number;
  downArrowPadding: number;
  circularButtonFontSize: number;
  circularButtonIconLeftMargin: number;
  diameter: number;
}

const sizes = (
  [height, paddingX, fontSize, iconFontSize, itemPadding]: number[],
  [arrowFontSize, downArrowPadding]: number[],
  [circularButtonFontSize, diameter]: number[],
): ButtonSizes => ({
  height,
  padding: `0 ${paddingX}px`,
  fontSize,
  iconFontSize,
  itemPadding,
  arrowFontSize,
  downArrowPadding,
  circularButtonFontSize,
  circularButtonIconLeftMargin: 0,
  diameter,
});

export const kButtonConstants = {
  xsmall: sizes([18, 6, 11, 12, 4], [10, 3], [12, 18]),
  small: sizes([22, 8, 12, 14, 5], [12, 4], [14, 22]),
  standard: sizes([26, 10, 13, 16, 6], [12, 6], [16, 26]),
  large: sizes([32, 14, 14, 18, 8], [14, 8], [18, 32]),
  toolbar: sizes([28, 5, 13, 18, 6], [12, 4], [18, 28]),
  toolbarLarge: sizes([32, 5, 13, 22, 6], [12, 4], [22, 32]),
};
export type ButtonSize = keyof typeof kButtonConstants;

export const getButtonSizes = (size: ButtonSize = 'standard'): ButtonSizes =>
  kButtonConstants[size] ?? kButtonConstants.standard;

export type ButtonIntent = 'standard' | 'success' | 'destructive' | 'info' | 'infoDark';

export function getButtonColorFromIntent(intent?: ButtonIntent, theme: Theme = getActiveTheme()): string {
  switch (intent) {
    case 'success':
      return theme.otherColor('success');
    case 'destructive':
      return theme.otherColor('warning');
    case 'info':
      return theme.otherColor('accent');
    case 'infoDark':
      return theme.otherColor('accentHigh');
    default:
      return theme.uiColor(0);
  }
}

/** Buttons that lead a group are heavier. */
export const getButtonFontFamily = (isDefaultButton: boolean): string =>
  getTextFamilyFromWeight(isDefaultButton ? 'semibold' : 'medium');

export interface MaybeDisabled {
  title?: string;
  disabled?: boolean;
  /** In a few words, to follow "because:". */
  disabledReason?: string;
}

/** Also for what is no button but can be disabled. Without a title the text begins with a blank. */
export function getButtonTitleWithDisabledReason({ title = '', disabled, disabledReason }: MaybeDisabled): string {
  if (!disabled) return title;
  const reason = disabledReason ? ` ${localise('standard-buttons-because', 'because')}: ${disabledReason}` : '';
  return `${title} (${localise('standard-buttons-button.is.disabled', 'Button is disabled')}${reason})`;
}

export const kBaseButtonBorderRadius = 4;

export interface ButtonShape {
  isCircular?: boolean;
  /** Square corners where the parts of a compound control touch. */
  straightLeftEdge?: boolean;
  straightRightEdge?: boolean;
}

export function getButtonBorderRadius({ isCircular, straightLeftEdge, straightRightEdge }: ButtonShape): string {
  if (isCircular) return '50%';
  const left = straightLeftEdge ? '0' : `${kBaseButtonBorderRadius}px`;
  const right = straightRightEdge ? '0' : `${kBaseButtonBorderRadius}px`;
  return [left, right, right, left].join(' ');
}

/** The look under the pointer and while pressed of whatever has no colours of its own for it. */
export const getButtonHoverCSS = (isLight: boolean): string => `filter: brightness(${isLight ? 0.94 : 1.14});`;
export const getButtonActiveCSS = (isLight: boolean): string => `filter: brightness(${isLight ? 0.86 : 1.3});`;

interface BaseButtonStyle extends ButtonShape {
  /** Pixels, as are `height` and `width`. */
  fontSize?: number;
  padding?: string | number;
  height?: number | string;
  width?: number | string;
  orientation?: 'row' | 'column';
  contentColor?: string;
  borderColor?: string;
  backgroundColor?: string;
  /** A shade of the background towards the content when absent. */
  backgroundHoverColor?: string;
  isToggledOn?: boolean;
  intent?: ButtonIntent;
  useOutlineFocus?: boolean;
  weight?: TextWeight;
}
export interface BaseButtonProps extends BaseButtonStyle, MaybeDisabled {}

const kOwnProperties: Readonly<Record<keyof BaseButtonStyle | 'disabledReason', true>> = {
  fontSize: true,
  padding: true,
  height: true,
  width: true,
  orientation: true,
  contentColor: true,
  borderColor: true,
  backgroundColor: true,
  backgroundHoverColor: true,
  isToggledOn: true,
  intent: true,
  useOutlineFocus: true,
  weight: true,
  isCircular: true,
  straightLeftEdge: true,
  straightRightEdge: true,
  disabledReason: true,
};

const length = (value: number | string | undefined): string | undefined =>
  typeof value === 'number' ? `${value}px` : value;

/**
 * Coloured content is made to read on its ground, and the fill under white content to read below it. Pressing shows at
 * once, the rest fades.
 */
const colorsCss = css<BaseButtonStyle>`
  ${({ theme, backgroundColor = 'transparent', contentColor = theme.textColor(3), ...own }) => {
    const isOnFill = contentColor === theme.otherColor('white') && !isSeeThrough(backgroundColor);
    const ground = isOnFill ? fillUnderWhite(theme, backgroundColor) : backgroundColor;
    const border = !own.borderColor || own.borderColor === backgroundColor ? ground : own.borderColor;
    const towards = isOnFill ? (theme.isLight() ? '#000' : '#fff') : 'currentColor';
    const mix = (color: string, percent: number, target = towards) =>
      `color-mix(in srgb, ${color}, ${target} ${percent}%)`;
    // A fill under white text may grow only a little lighter.
    const hover =
      own.backgroundHoverColor ?? mix(ground, isSeeThrough(ground) ? 10 : isOnFill && theme.isLight() ? 12 : 4);
    const pressed = own.backgroundHoverColor
      ? mix(own.backgroundHoverColor, 10, 'currentColor')
      : isOnFill
        ? mix(ground, 22, '#000')
        : mix(ground, isSeeThrough(ground) ? 20 : 15);
    return `
      color: ${textInk(theme, contentColor, ground)};
      background-color: ${ground};
      border-color: ${border};
      &:hover:enabled { background-color: ${hover}; ${isOnFill ? `border-color: ${mix(border, 20)};` : ''} }
      &:active:enabled { background-color: ${pressed}; transition: none; }
    `;
  }}
`;

export const BaseButton = styled.button
  .withConfig({ shouldForwardProp: name => !(name in kOwnProperties) })
  .attrs(({ type = 'button' }) => ({ type }))<BaseButtonProps>`
  position: relative;
  display: inline-flex;
  flex: none;
  flex-direction: ${({ orientation = 'row' }) => orientation};
  align-items: center;
  justify-content: center;
  box-sizing: border-box;
  width: ${({ width }) => length(width)};
  height: ${({ height }) => length(height)};
  margin: 0;
  padding: ${({ padding }) => length(padding)};
  border: 1px solid;
  border-radius: ${getButtonBorderRadius};
  font-family: ${({ weight = 'medium' }) => getTextFamilyFromWeight(weight)};
  font-size: ${({ fontSize = 13 }) => fontSize}px;
  font-weight: 400;
  line-height: 1;
  white-space: nowrap;
  cursor: pointer;
  user-select: none;
  transition: background-color 120ms ease-out, border-color 120ms ease-out, color 120ms ease-out;
  ${colorsCss}

  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme, useOutlineFocus }) =>
      useOutlineFocus ? `outline: 1px solid ${theme.focusColor};` : theme.focusCSSStyle('button')}
    z-index: 1;
  }
  &:disabled {
    opacity: ${kUIDisabledOpacity};
    cursor: default;
  }
`;

interface ButtonICONProps extends HTMLAttributes<HTMLSpanElement> {
  fontSizeInPixels: number;
  /** The colour of the text around it when absent. */
  contentColor?: string;
  rightPadding?: string;
  iconLeftMargin?: number;
}

/** The glyph inside a button; `className` names it, as in "vki vki-cross". */
export function ButtonICON({
  fontSizeInPixels,
  className,
  contentColor,
  rightPadding,
  iconLeftMargin,
  style,
  ...rest
}: ButtonICONProps) {
  const own = {
    fontSize: fontSizeInPixels,
    color: contentColor,
    paddingRight: rightPadding,
    marginLeft: iconLeftMargin || undefined,
  };
  return (
    <GlyphBox {...rest} style={{ ...own, ...style }}>
      <Glyph iconId={className} />
    </GlyphBox>
  );
}

const GlyphBox = styled.span`
  display: inline-flex;
  flex: none;
  line-height: 1;
`;
