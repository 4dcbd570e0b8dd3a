/** The colours a user can pick, as indexes into the palette of the active theme. */
import { getActiveTheme } from 'app/theme/active-theme';
import { hexToRgb, type RGB } from './utility';

/** Of new annotations, region types and other coloured items. */
export const kDefaultColorSelectorIndex = 4;

export const getDefaultColorIndex = (): number => kDefaultColorSelectorIndex;

export const getAllColorSelectorColors = (): readonly RGB[] => getActiveTheme().colorSelectorColors;

export const getAllChannelColorSelectorColors = (): RGB[] => getActiveTheme().channelColors.map(hexToRgb);

/** The default colour for an index outside the palette. */
export function getColorSelectorColorFromIndex(index: number): RGB {
  const colors = getAllColorSelectorColors();
  return colors[index] ?? colors[kDefaultColorSelectorIndex];
}

export const getDefaultColorSelectorColor = (): RGB => getColorSelectorColorFromIndex(kDefaultColorSelectorIndex);
