/** In pixels. The page of a window with a menu bar begins below it; what floats over the page has to keep clear of it itself. */
export const getMenuBarHeight = ({ body }: Document): number =>
  Number.parseFloat(getComputedStyle(body).paddingTop) || 0;
