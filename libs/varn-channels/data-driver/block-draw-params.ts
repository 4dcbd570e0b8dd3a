/** Where the visible part of one block goes. */
export interface BlockDrawParams {
  /** Of the page, so that data are found in the same way on every display. */
  startVPix: number;
  offsetXPixInBlock: number;
  /** Of the canvas. */
  startClientPix: number;
  numPixToDraw: number;
}

/** Nothing when the block lies outside the range; one that only touches it has no pixels to draw. */
export function calcBlockDrawParams(
  blockLeftVPix: number,
  blockDataWidth: number,
  leftClientPix: number,
  leftVPix: number,
  pixToDraw: number,
  devicePixelRatio: number,
): BlockDrawParams | undefined {
  const blockRight = blockLeftVPix + blockDataWidth;
  const rangeRight = leftVPix + pixToDraw;
  if (blockLeftVPix > rangeRight || blockRight < leftVPix) return undefined;
  const offset = leftVPix - blockLeftVPix;
  const startVPix = Math.max(leftVPix, blockLeftVPix);
  return {
    startVPix,
    offsetXPixInBlock: Math.max(offset, 0),
    startClientPix: (leftClientPix - Math.min(offset, 0)) * devicePixelRatio,
    numPixToDraw: (Math.min(blockRight, rangeRight) - startVPix) * devicePixelRatio,
  };
}
