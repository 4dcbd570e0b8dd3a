import { getThemeFromId } from 'app/theme/active-theme';
import type { GlColor } from 'app/theme/theme-interfaces';
import { cover, PixelFrame } from '../../drawers/stroke-line';
import { headerFlag, kEventTextureDataOffset } from './event-texture';
import type { EventsFrame, PaintsEvents } from './events-painter';

/** On either side of an event, in pixels. */
const kRingReach = 3;
const kRingRadius = 3;
/** Above the first row of the lane's data. */
const kRingMiddle = 4.5;
const kRingRows = 9;

/** Draws the same marks as the graphics card would, from the same bytes, where there is none. */
export class PixelEventsPainter implements PaintsEvents {
  private readonly frame = new PixelFrame();
  private lastFrame = '';
  /** Pixels of the screen for one of the page. */
  private scale = 1;
  /** As they were when they were complete: new ones are written while the former still show. */
  private readonly events: Uint8Array;

  constructor(
    private readonly canvas: HTMLCanvasElement,
    private readonly context: CanvasRenderingContext2D,
    private readonly bytes: Uint8Array,
  ) {
    this.events = bytes.slice(kEventTextureDataOffset);
  }

  uploadChannelSection(): void {
    this.lastFrame = '';
  }
  uploadDataSection(): void {
    this.events.set(this.bytes.subarray(kEventTextureDataOffset));
    this.lastFrame = '';
  }
  dispose(): void {}

  draw({ mouse, xOffset, stride, themeId }: EventsFrame): void {
    const { canvas, context, frame, bytes, events } = this;
    const { clientWidth: width, clientHeight: height } = canvas;
    const scale = Math.max(1, Math.round(canvas.ownerDocument.defaultView?.devicePixelRatio ?? 1));
    const now = [...mouse, xOffset, stride, themeId, width, height, scale].join();
    if (now === this.lastFrame) return;
    this.lastFrame = now;
    this.scale = scale;
    if (canvas.width !== width * scale) canvas.width = width * scale;
    if (canvas.height !== height * scale) canvas.height = height * scale;

    frame.begin(width * scale, height * scale);
    const { eventMarkerColor, eventMarkerFocusColor } = getThemeFromId(themeId);
    const isMouseHere = mouse[1] > 0 && mouse[1] < height;
    for (let row = 0; row < Math.min(height, kEventTextureDataOffset); row++) {
      const lane = bytes[row] as number;
      if (lane === headerFlag) continue;
      const isFirstRow = row === 0 || bytes[row - 1] !== lane;
      if (!isFirstRow && row % 5 > 2) continue;
      for (let column = 0; column < width; column++) {
        const strength = (events[lane * stride + column] as number) / 255;
        if (strength === 0) continue;
        const x = Math.round((column - xOffset) * scale) / scale;
        const isFocused = isMouseHere && Math.abs(mouse[0] - column - 0.5) < 2.5;
        const color = isFocused ? eventMarkerFocusColor : eventMarkerColor;
        if (isFirstRow) this.ring(x, row, strength, color);
        if (row % 5 < 3) this.stem(x, row, strength, color);
      }
    }
    const image = frame.image();
    if (image) context.putImageData(image, 0, 0);
  }

  /** One pixel of the page, which the screen may have several for. */
  private stem(x: number, row: number, strength: number, color: GlColor): void {
    const { scale } = this;
    for (let dy = 0; dy < scale; dy++) {
      for (let dx = 0; dx < scale; dx++) this.cover(x * scale + dx, row * scale + dy, strength, color);
    }
  }

  /** Above the first row of a lane's data. */
  private ring(x: number, firstRow: number, strength: number, color: GlColor): void {
    const { scale } = this;
    for (let dy = 1; dy <= Math.min(kRingRows, firstRow) * scale; dy++) {
      for (let dx = -kRingReach * scale; dx < (kRingReach + 1) * scale; dx++) {
        const across = (dx + 0.5) / scale - 0.5;
        const above = (dy - 0.5) / scale - kRingMiddle;
        const fromRing = Math.abs(Math.hypot(across, above) - kRingRadius);
        this.cover(x * scale + dx, firstRow * scale - dy, 1.1 * strength * (1 - Math.min(1, fromRing)), color);
      }
    }
  }

  private cover(x: number, row: number, strength: number, [r, g, b, alpha]: GlColor): void {
    const { frame } = this;
    if (x < 0 || x >= frame.width) return;
    const color = (Math.round(b * 255) << 16) | (Math.round(g * 255) << 8) | Math.round(r * 255);
    cover(frame.pixels, row * frame.width + x, strength * alpha, color);
  }
}
