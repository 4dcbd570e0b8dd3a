/** Sizes in pixels. */
export const kTimeAxisHeight = 23;
export const kAnnotationBarHeight = 14;
export const kFontSize = 10;
/** Taken for each character at that size. */
export const kFontCharWidth = 5;
