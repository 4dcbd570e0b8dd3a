/** The port of the overview: the box around what the lanes below show. All lengths are in pixels of the overview. */
import type { BlocksView } from 'libs/blocks-view/blocks-view';

export const MIN_PORT_WIDTH_PIXELS = 11;
export const PORT_BORDER_PIXELS = 1;

type MainView = Pick<BlocksView, 'blockPixelMap' | 'scrollable' | 'width'>;

const getWorldLength = ({ blockPixelMap }: MainView): number => blockPixelMap.getWorldLengthInVirtualPixels();

export const getIdealPortWidthPixels = (mainView: MainView, overviewWidth: number): number =>
  (mainView.width / getWorldLength(mainView)) * overviewWidth;

/** Odd, so that it has a middle pixel. */
export function getPortWidthPixels(mainView: MainView, overviewWidth: number): number {
  if (!getWorldLength(mainView)) return overviewWidth;
  const width = Math.floor(Math.min(getIdealPortWidthPixels(mainView, overviewWidth), overviewWidth));
  return Math.max(width | 1, MIN_PORT_WIDTH_PIXELS);
}

export function getIdealMiddlePortPosition(mainView: MainView, overviewWidth: number): number {
  const leftEdge = mainView.scrollable?.leftEdgeVirtualPixel ?? 0;
  return ((leftEdge + mainView.width / 2) / getWorldLength(mainView)) * overviewWidth;
}

/** Around its middle as far as the ends of the overview allow. */
export function getPortLeftPosition(mainView: MainView, overviewWidth: number): number {
  if (!getWorldLength(mainView)) return 0;
  const width = getPortWidthPixels(mainView, overviewWidth);
  const left = Math.floor(getIdealMiddlePortPosition(mainView, overviewWidth)) - (width - 1) / 2;
  return Math.max(0, Math.min(left, overviewWidth - width));
}
