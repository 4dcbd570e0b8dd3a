/** The layout of the readout window. Sizes are in pixels, parts of the window in per cent. */

export const kDefaultOptions = { round: false, scale: 1, minimum: 1 };
/** Of a digit. Other characters may be up to twice as wide. */
export const kHeightToWidthRatio = 0.6;
export const kNumberHeightPercent = 75;
/** Beside the arrow. */
export const kNumberWidthPercent = 74;
/** Leaves air around the digits. */
export const kNumberFontTweak = 0.95;
export const kTrendFontSizeRatio = 0.42;
export const kSignalBadgeHeightPercent = 20;
export const kMinimumReadoutSignalFontSize = 14;
/** The texts of a lower badge take all of its height. */
export const kCompactModeThreshold = 16;
/** The window's bar belongs to the desktop and is no part of the page. */
export const kWindowTitleBarHeight = 0;
export const kPadding = 8;
export const kSignalNameBadgePadding = 4;
