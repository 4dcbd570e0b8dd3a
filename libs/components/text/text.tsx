/** Themed text: one type scale and one palette of roles for everything the program writes. */
import './fonts';
import { getActiveTheme } from 'app/theme/active-theme';
import { kUIDisabledOpacity, kUIShortAnimationDuration, type Theme } from 'app/theme/theme-interfaces';
import { readable } from 'libs/color/readable';
import styled, { css } from 'libs/varn-styled-components';

const kUIFontName = 'UIFont';
const kBaseTextSize = 13;

/** The role of a text, to which the active theme gives a colour. */
export type TextIntent =
  | 'extradim'
  | 'dim'
  | 'muted'
  | 'standard'
  | 'bright'
  | 'warning'
  | 'danger'
  | 'info'
  | 'accent'
  | 'success'
  | 'white'
  | 'black';

export type TextWeight = 'extralight' | 'light' | 'regular' | 'medium' | 'semibold' | 'bold' | 'black';
export type TextAlignment = 'left' | 'right' | 'center';
export type TextVerticalAlignment = 'top' | 'center' | 'bottom';

/** Pixels added to the base size, as a number or as text such as "+2". */
export type RelativeSize = number | string;

/** Lengths are in pixels unless their type says otherwise. */
export interface TextStyle {
  displayMode?: 'block' | 'inline-block' | 'inline';
  firstLineIndent?: number;
  lineHeightInEm?: number;
  relativeSize?: RelativeSize;
  intent?: TextIntent;
  weight?: TextWeight;
  alignment?: TextAlignment;
  spaceBefore?: number;
  /** The last text of a group leaves it out. */
  spaceAfter?: number;
  leftIndent?: number;
  rightIndent?: number;
  backgroundColor?: string;
  italic?: boolean;
  elementWidth?: string;
  maxElementWidth?: number;
  disabled?: boolean;
  /** Takes the place of the intent's colour. */
  customColor?: string;
  /** Clips with an ellipsis. */
  forceSingleLine?: boolean;
}

export const kTextStyleDefault = {
  displayMode: 'block',
  firstLineIndent: 0,
  lineHeightInEm: 1,
  relativeSize: 0,
  intent: 'standard',
  weight: 'regular',
  alignment: 'left',
  spaceBefore: 0,
  spaceAfter: 0,
  leftIndent: 0,
  rightIndent: 0,
  backgroundColor: 'transparent',
  italic: false,
  elementWidth: 'fit-content',
  maxElementWidth: undefined,
  disabled: false,
  customColor: undefined,
  forceSingleLine: false,
} as const satisfies TextStyle;

const kBrightness: Readonly<Record<string, number>> = { extradim: 0, dim: 1, muted: 2, standard: 3, bright: 4 };

/** Coloured intents are tinted until they read on every panel. */
export function getTextColorFromIntent(intent?: string, theme: Theme = getActiveTheme()): string {
  switch (intent) {
    case 'white':
    case 'black':
      return theme.otherColor(intent);
    case 'warning':
    case 'danger':
    case 'accent':
    case 'success':
      return readable(theme.otherColor(intent), theme.backgroundColor(6));
    case 'info':
      return readable(theme.otherColor('accentHigh'), theme.backgroundColor(6));
    default:
      return theme.textColor(kBrightness[intent ?? 'standard'] ?? kBrightness.standard);
  }
}

export const getTextSizeFromRelativeSize = (relativeSize: RelativeSize = 0): number =>
  kBaseTextSize + (typeof relativeSize === 'number' ? relativeSize : Number.parseInt(relativeSize, 10));

export const getTextFamilyFromWeight = (weight: TextWeight = 'regular', italic = false): string =>
  `${kUIFontName}${weight}${italic ? 'Italic' : ''}, sans-serif`;

export const flexValueForTextVerticalAlignment = (alignment?: TextVerticalAlignment): string =>
  alignment === 'top' ? 'flex-start' : alignment === 'bottom' ? 'flex-end' : 'center';

/** What `Text` and `UILabel` share. */
export const textFaceCss = css<Pick<TextStyle, 'weight' | 'italic' | 'relativeSize' | 'disabled'>>`
  font-family: ${({ weight, italic }) => getTextFamilyFromWeight(weight, italic)};
  font-size: ${({ relativeSize }) => getTextSizeFromRelativeSize(relativeSize)}px;
  font-weight: 400;
  opacity: ${({ disabled }) => (disabled ? kUIDisabledOpacity : 1)};
  /* Others would fade one after the other, each after the text around it, when the theme changes. */
  transition: ${({ disabled }) =>
    disabled !== undefined &&
    `opacity ${kUIShortAnimationDuration}s ease-in-out, color ${kUIShortAnimationDuration}s ease-in-out`};
`;

/** One line at line height 1 would lose its descenders without room of its own, which the margins take back. */
const kDescenderRoom = 3;

const singleLineCss = css`
  min-width: 0;
  padding-block: ${kDescenderRoom}px;
  overflow: hidden;
  text-overflow: ellipsis;
  white-space: nowrap;
  unicode-bidi: plaintext; /* of a text from right to left the beginning is seen, too */
`;

const spaceAround = ({ forceSingleLine }: TextStyle, space = 0): string =>
  `${space - (forceSingleLine ? kDescenderRoom : 0)}px`;

/** A block of text. The attributes of its style are properties; all others reach the element. */
export const Text = styled.span
  .withConfig({ shouldForwardProp: name => !(name in kTextStyleDefault) })
  .attrs<TextStyle>(({ disabled }) => ({ 'aria-disabled': disabled || undefined }))`
  ${textFaceCss}
  display: ${({ displayMode = 'block' }) => displayMode};
  width: ${({ elementWidth }) => elementWidth};
  max-width: ${({ maxElementWidth }) => maxElementWidth && `${maxElementWidth}px`};
  margin: ${p => spaceAround(p, p.spaceBefore)} ${p => p.rightIndent ?? 0}px ${p => spaceAround(p, p.spaceAfter)}
    ${p => p.leftIndent ?? 0}px;
  color: ${({ customColor, intent, theme }) => customColor ?? getTextColorFromIntent(intent, theme)};
  background: ${({ backgroundColor = 'transparent' }) => backgroundColor};
  line-height: ${({ lineHeightInEm = 1 }) => lineHeightInEm};
  text-align: ${({ alignment = 'left' }) => alignment};
  text-indent: ${({ firstLineIndent = 0 }) => firstLineIndent}px;
  overflow-wrap: break-word;
  ${({ forceSingleLine }) => forceSingleLine && singleLineCss}

  &:last-child {
    margin-bottom: ${p => spaceAround(p)};
  }
  &:focus {
    border: none;
    outline: none;
  }
`;
