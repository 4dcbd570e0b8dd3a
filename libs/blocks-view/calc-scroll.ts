export type ScrollDirection = 'left' | 'right';

/** The steps come with the frames, while something is dragged against a border of the view. */
const kScrollStepPixels = 10;

/** The left edge of a view after one step of automatic scrolling. */
export const calcScroll = (direction: ScrollDirection, leftEdgeVirtualPixel: number): number =>
  leftEdgeVirtualPixel + (direction === 'left' ? -kScrollStepPixels : kScrollStepPixels);
