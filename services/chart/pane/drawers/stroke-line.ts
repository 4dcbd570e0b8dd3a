import { kLeastSeen } from './signal-drawer';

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
  if (Number.isNaN(length)) return;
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

/** A column of pixels that is filled from one height to another, and the rows of it that are covered whole. */
class FilledColumn {
  column = Number.NaN;
  top = 0;
  bottom = 0;
  firstWhole = 0;
  endWhole = 0;
}

/**
 * Fills columns of pixels, from left to right. Thick lines are seen in the columns beside theirs, too, but most of what they
 * touch there is covered whole by those columns themselves, and drawn only once.
 */
export class ColumnFiller {
  private now = new FilledColumn();
  private before = new FilledColumn();

  constructor(
    private readonly frame: PixelFrame,
    private readonly pen: Pen,
  ) {}

  /** What is filled of the same column in a row becomes one. */
  fill(column: number, from: number, to: number): void {
    const top = from < to ? from : to;
    const bottom = from < to ? to : from;
    if (column !== this.now.column) {
      this.drawColumn();
      this.now.column = column;
      this.now.top = top;
      this.now.bottom = bottom;
    } else {
      if (top < this.now.top) this.now.top = top;
      if (bottom > this.now.bottom) this.now.bottom = bottom;
    }
  }

  end(): void {
    this.drawColumn();
    this.drawRest(this.before, this.before.column + 1, this.now);
  }

  private drawColumn(): void {
    const { frame, now, before } = this;
    const { reach, color } = this.pen;
    const { column } = now;
    now.firstWhole = Math.max(frame.top, Math.ceil(now.top - reach + 0.5));
    now.endWhole = Math.min(frame.bottom, Math.floor(now.bottom + reach - 0.5));
    if (column >= frame.left && column < frame.right) {
      const { pixels, width } = frame;
      const opaque = 0xff000000 | color;
      const end = now.endWhole * width + column;
      for (let place = now.firstWhole * width + column; place < end; place += width) pixels[place] = opaque;
    }
    this.drawRest(now, column, now);
    this.drawRest(now, column - 1, before);
    this.drawRest(before, before.column + 1, now);
    this.now = before;
    this.before = now;
  }

  /** What a filled column covers of itself or of one beside it, but for the rows that are covered whole there. */
  private drawRest({ column, top, bottom }: FilledColumn, x: number, there: FilledColumn): void {
    const { frame } = this;
    const { reach, color } = this.pen;
    const aside = x === column ? 0 : 1;
    if (!(x >= frame.left && x < frame.right) || reach - aside < kLeastSeen) return;
    const { pixels, width } = frame;
    const endRow = Math.min(frame.bottom, Math.floor(bottom + reach + 0.5));
    for (let row = Math.max(frame.top, Math.ceil(top - reach - 0.5)); row < endRow; row++) {
      if (x === there.column && row >= there.firstWhole && row < there.endWhole) row = there.endWhole;
      if (row >= endRow) return;
      const beyond = Math.max(0, top - row - 0.5, row + 0.5 - bottom);
      cover(pixels, row * width + x, reach - Math.sqrt(aside + beyond * beyond), color);
    }
  }
}
