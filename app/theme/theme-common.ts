/** Sizes that both themes share, in pixels. */

/** Measured as the style guide does: along one edge of a square turned by 45 degrees. */
export const kPopupArrowSize = 20;
export const kSmallPopupArrowSize = 14;

/** Also the width of the scroll bar's column in grid layouts. */
export const kNarrowThemedScrollbarWidth = 9;
export const kDefaultThemedScrollbarWidth = 18;

/** From the style guide's size to the one popups use: half the base of the triangle. */
export const convertArrowSizeFromStyleGuide = (size: number): number => 0.5 * Math.sqrt(2 * size ** 2);
