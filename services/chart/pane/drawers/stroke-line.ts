/** Pixels as canvases have them, of which only a part is drawn on. */
export class PixelFrame {
  pixels = new Uint32Array(0);
  width = 0;
  height = 0;
  // What may be drawn on; the ends are outside.
  left = 0;
  right = 0;
  top = 0;
  bottom = 0;
  private lastImage: ImageData | undefined;

  /** All transparent. */
  begin(width: number, height: number): void {
    this.width = width;
    this.height = height;
    const size = width * height;
    if (this.pixels.length < size) this.pixels = new Uint32Array(size);
    else this.pixels.fill(0, 0, size);
    this.limitTo(0, width, 0, height);
  }

  limitTo(left: number, right: number, top: number, bottom: number): void {
    this.left = Math.max(0, left);
    this.right = Math.min(this.width, right);
    this.top = Math.max(0, top);
    this.bottom = Math.min(this.height, bottom);
  }

  /** Over the same memory, valid until the next frame. */
  image(): ImageData | undefined {
    const { pixels, width, height, lastImage: last } = this;
    if (width === 0 || height === 0) return undefined;
    if (last?.width === width && last.height === height && last.data.buffer === pixels.buffer) return last;
    this.lastImage = new ImageData(new Uint8ClampedArray(pixels.buffer, 0, 4 * width * height), width, height);
    return this.lastImage;
  }
}

/** How lines look. */
export interface Pen {
  /** How far from the line's middle a pixel is still touched; those nearer by one or more are covered whole. */
  reach: number;
  /** As the pixels have it, without alpha. */
  color: number;
}

/** Each pixel gets the colour, and as alpha how much of it is covered, unless it was covered more before. */
export function cover(pixels: Uint32Array, place: number, covered: number, color: number): void {
  if (covered <= 0) return;
  const alpha = covered >= 1 ? 255 : (covered * 255 + 0.5) | 0;
  const before = (pixels[place] as number) >>> 24;
  pixels[place] = (Math.max(alpha, before) << 24) | color;
}

/** With round ends. Draws nothing between places that are no numbers. */
export function strokeLine(frame: PixelFrame, x0: number, y0: number, x1: number, y1: number, pen: Pen): void {
  const { pixels, width, left, right, top, bottom } = frame;
  const { reach, color } = pen;
  const wayX = x1 - x0;
  const wayY = y1 - y0;
  const length = Math.sqrt(wayX * wayX + wayY * wayY);
  if (!(length < kTooFar)) return;
  const alongX = length > 0 ? wayX / length : 1;
  const alongY = length > 0 ? wayY / length : 0;
  const firstRow = Math.max(top, Math.ceil(Math.min(y0, y1) - reach - 0.5));
  const endRow = Math.min(bottom, Math.floor(Math.max(y0, y1) + reach + 0.5));
  const lowX = Math.min(x0, x1) - reach;
  const highX = Math.max(x0, x1) + reach;
  const isLevel = Math.abs(alongY) < 1e-4;
  // In one row of pixels the line touches those so far on either side of where it crosses the row's middle.
  const halfWidth = isLevel ? 0 : reach / Math.abs(alongY);
  const columnsPerRow = isLevel ? 0 : wayX / wayY;

  for (let row = firstRow; row < endRow; row++) {
    const fromY = row + 0.5 - y0;
    const crossing = x0 + fromY * columnsPerRow;
    const low = isLevel ? lowX : Math.max(lowX, crossing - halfWidth);
    const high = isLevel ? highX : Math.min(highX, crossing + halfWidth);
    const firstColumn = Math.max(left, Math.ceil(low - 0.5));
    const endColumn = Math.min(right, Math.floor(high + 0.5));
    let along = (firstColumn + 0.5 - x0) * alongX + fromY * alongY;
    let across = (firstColumn + 0.5 - x0) * alongY - fromY * alongX;
    for (let place = row * width + firstColumn; place < row * width + endColumn; place++) {
      const beyond = along < 0 ? along : Math.max(0, along - length);
      const distance = beyond === 0 ? Math.abs(across) : Math.sqrt(across * across + beyond * beyond);
      cover(pixels, place, reach - distance, color);
      along += alongX;
      across += alongY;
    }
  }
}

/** A piece of a line that is about a pixel wide, in which it may go up and down many times. */
export interface DensePiece {
  /** Its middle and its width. */
  x: number;
  width: number;
  // Where it begins and ends, and how far it goes.
  start: number;
  end: number;
  top: number;
  bottom: number;
  // How far the line goes here and in the pieces beside this one.
  topNearby: number;
  bottomNearby: number;
}

/**
 * Draws on the one column of pixels in which the middle of the piece lies. A line that only rises or falls looks there as
 * `strokeLine` draws it; of others, all is covered that they sweep over.
 */
export function strokeDensePiece(frame: PixelFrame, piece: DensePiece, { reach, color }: Pen): void {
  const { x, start, end, top, bottom } = piece;
  const column = Math.floor(x + kRounding);
  const rise = Math.abs(end - start);
  const half = (bottom - top) / 2;
  // From 0 for a line that goes on one way to 1 for one that turns back, here or beside: that fills all between its extremes.
  const beyond = top - piece.topNearby + piece.bottomNearby - bottom;
  const filled = Math.min(1, Math.max(0, bottom - top - rise, rise - beyond - 1));
  const slope = (end - start) / piece.width;
  const middle = (top + bottom) / 2 + (1 - filled) * slope * (column + 0.5 - x);
  const solid = half - ((1 - filled) * rise) / 2;
  const steepness = filled + (1 - filled) / Math.sqrt(1 + slope * slope);
  if (!(half < kTooFar && Math.abs(middle) < kTooFar)) return;

  // Thick lines are seen in the columns beside theirs, too.
  const beside = filled * (reach - 1);
  if (beside > kLeastSeen) {
    fillColumn(frame, column - 1, top, bottom, beside, color);
    fillColumn(frame, column + 1, top, bottom, beside, color);
  }
  if (column < frame.left || column >= frame.right) return;
  const { pixels, width } = frame;
  const touched = solid + reach / steepness;
  const highest = Math.max(middle - touched, piece.topNearby - reach);
  const lowest = Math.min(middle + touched, piece.bottomNearby + reach);
  const endRow = Math.min(frame.bottom, Math.floor(lowest + 0.5));
  // Most of them are covered whole, which needs no second look.
  const whole = solid + (reach - 1) / steepness;
  const wholeTop = Math.ceil(Math.max(middle - whole, piece.topNearby - reach + 1) - 0.5);
  const wholeEnd = Math.min(endRow, Math.floor(Math.min(middle + whole, piece.bottomNearby + reach - 1) + 0.5));
  const opaque = 0xff000000 | color;
  for (let row = Math.max(frame.top, Math.ceil(highest - 0.5)); row < endRow; row++) {
    if (row >= wholeTop && row < wholeEnd) {
      for (let place = row * width + column; row < wholeEnd; row++, place += width) pixels[place] = opaque;
      if (row >= endRow) break;
    }
    const y = row + 0.5;
    const outside = Math.max(0, piece.topNearby - y, y - piece.bottomNearby);
    const distance = Math.max(outside, (Math.abs(y - middle) - solid) * steepness);
    cover(pixels, row * width + column, reach - distance, color);
  }
}

/** What is meant to lie on the border of a pixel may miss it by so much. */
const kRounding = 1e-6;
const kLeastSeen = 0.2;
const kTooFar = 1e9;

function fillColumn(frame: PixelFrame, column: number, top: number, bottom: number, covered: number, color: number) {
  if (column < frame.left || column >= frame.right) return;
  const endRow = Math.min(frame.bottom, Math.round(bottom));
  for (let row = Math.max(frame.top, Math.round(top)); row < endRow; row++) {
    cover(frame.pixels, row * frame.width + column, covered, color);
  }
}
