/** The functions of a theme, made once from the values in which the two themes differ. */
import { hexToRgb, type RGB } from 'libs/color/utility';
import { getColorblindState } from './colorblind';
import { getScrollBarCss } from './scroll-bar-css';
import {
  convertArrowSizeFromStyleGuide,
  kDefaultThemedScrollbarWidth,
  kNarrowThemedScrollbarWidth,
  kPopupArrowSize,
  kSmallPopupArrowSize,
} from './theme-common';
import type { AccessibleColorKey, ColorKey, Theme, ThemeId, ThemeValues } from './theme-interfaces';

/** Colours are hexadecimal texts. */
export interface ThemeDefinition {
  id: ThemeId;
  values: ThemeValues;
  /**
   * Must hold all keys, since those that `accessibleColors` lacks are taken from here in the
   * colour-blind mode as well.
   */
  standardColors: Record<ColorKey, string>;
  /** Takes the place of the standard colours in the colour-blind mode. */
  accessibleColors: Record<AccessibleColorKey, string>;
  /** From the dimmest to the brightest. */
  textColors: readonly string[];
  /**
   * Gives numbers instead of text, so that `backgroundColor` can still add the opacity it is asked
   * for.
   */
  backgroundShade: (index: number) => RGB;
  uiShade: (index: number) => RGB;
  /** Projects store their places: new ones come last. */
  colorSelectorColors: readonly string[];
  /** What tinted colours move towards: 255 (white) or 0 (black). */
  tintTarget: 0 | 255;
  /** The `box-shadow` of a focused navigation button, without its colour. */
  navigationButtonFocus: string;
}

/**
 * Converts both palettes once and returns an object whose methods keep them. The plain `values`
 * are copied as they are at this moment, while `otherColor`, `otherColorWithTint` and
 * `focusCSSStyle` go through `named` and follow the colour-blind mode at each call.
 */
export function makeTheme(definition: ThemeDefinition): Theme {
  const { id, values, textColors, backgroundShade, uiShade, tintTarget } = definition;
  const standard = toRgb(definition.standardColors);
  // The accessible colours are spread last so that they win; keys they lack, such as "focus", keep
  // the standard colour.
  const accessible = { ...standard, ...toRgb(definition.accessibleColors) };
  // Reads the mode at every call. A palette chosen once, outside this function, would stay the
  // same after the user switches.
  const named = (key: ColorKey): RGB => (getColorblindState() ? accessible : standard)[key];

  // The opacity passed in counts for neither "transparent" (0) nor "shadow" (0.8).
  const otherColor = (key: ColorKey, opacity = 1): string =>
    rgba(named(key), key === 'transparent' ? 0 : key === 'shadow' ? 0.8 : opacity);

  const scrollBars = (size: number): string =>
    getScrollBarCss(
      values.chromeColor,
      values.scrollbarThumb,
      values.scrollbarThumbHover,
      values.chromeBorderColor,
      size,
    );

  return {
    ...values,
    id,
    isLight: () => id === 'LIGHT',
    colorSelectorColors: definition.colorSelectorColors.map(hexToRgb),

    // These are texts already and need no conversion, unlike the shades below.
    textColor: index => textColors[index],
    backgroundColor: (index, opacity = 1) => rgba(backgroundShade(index), opacity),
    uiColor: index => rgba(uiShade(index), 1),
    otherColor,
    otherColorWithTint(key, tint = 0) {
      // Keeps the tint within 0 to 1: a tint of 2 works as 1, and -1 leaves the colour as it is.
      const amount = Math.min(1, Math.max(0, tint));
      const { r, g, b } = named(key);
      // Goes the given part of the way to the target, without rounding: 137 with half a tint
      // towards 0 becomes 68.5.
      const moved = (value: number) => value * (1 - amount) + tintTarget * amount;
      // A tinted shadow is slightly denser than the 0.8 of `otherColor`.
      const opacity = key === 'transparent' ? 0 : key === 'shadow' ? 0.9 : 1;
      return rgba({ r: moved(r), g: moved(g), b: moved(b) }, opacity);
    },

    // A kind that is not listed, or none at all, gets the thin ring of the default case.
    focusCSSStyle(elementType) {
      const color = otherColor('focus');
      switch (elementType) {
        case 'use-border':
        case 'segmentedControl':
        case 'listSectionHeader':
        case 'modal':
          return `border: 1px solid ${color}; outline: none;`;
        case 'navigationButton':
          return `box-shadow: ${definition.navigationButtonFocus} ${color};`;
        case 'colorPicker':
        case 'switch':
          return `box-shadow: 0 0 0 2px ${color}; outline: none;`;
        default:
          return `box-shadow: 0 0 0 1px ${color}; outline: none;`;
      }
    },
    getNarrowThemedScrollbarCss: () => scrollBars(kNarrowThemedScrollbarWidth),
    getDefaultThemedScrollbarCss: () => scrollBars(kDefaultThemedScrollbarWidth),

    fontSize: '13px',
    smallFontSize: '11px',
    popupTitleFontWeight: 500,
    popupBorderRadius: '4px',
    tagBorderRadius: '10px',
    tagDeleteButtonFontSize: '12px',
    popupArrowSize: convertArrowSizeFromStyleGuide(kPopupArrowSize),
    smallPopupArrowSize: convertArrowSizeFromStyleGuide(kSmallPopupArrowSize),
  };
}

const rgba = ({ r, g, b }: RGB, opacity: number): string => `rgba(${r},${g},${b},${opacity})`;

/**
 * `Object.entries` forgets which keys it was given, so the cast restores them.
 */
const toRgb = <K extends ColorKey>(colors: Record<K, string>): Record<K, RGB> =>
  Object.fromEntries(Object.entries<string>(colors).map(([key, hex]) => [key, hexToRgb(hex)])) as Record<K, RGB>;
