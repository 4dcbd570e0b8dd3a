import type { Canvas } from 'libs/varn-canvas/canvas';
import type { ClientArea } from 'libs/varn-channels/channels-interfaces';
import type { DrawingContext } from 'libs/varn-channels/data-driver/web-gl-context-access';
import { PixelFrame } from './stroke-line';

/**
 * Draws traces without a graphics card: their few pixels are worked out here and put onto the layer. Where software has to
 * stand in for a card, that takes a small part of the time that WebGL needs there, and it works without WebGL too.
 *
 * The picture is the same: pixels hold the trace's colour and, as alpha, how much of the pixel the trace covers.
 */
export class PixelContext implements DrawingContext {
  readonly maxHeight = Number.POSITIVE_INFINITY;
  readonly frame = new PixelFrame();
  /** Where the frame lies on the lanes' canvas. */
  left = 0;
  top = 0;

  hasContext(): boolean {
    return true;
  }
  resizeBiggerIfNeeded(): void {}
  /** Nothing takes this context away. */
  onRestored(): () => void {
    return () => {};
  }

  prepareForNewFrame({ leftPix, topPix, width, height }: ClientArea): void {
    this.left = leftPix;
    this.top = topPix;
    this.frame.begin(width, height);
  }

  /** In pixels of the lanes' canvas. What is drawn next stays within these columns and the rows of the lane. */
  limitTo(firstColumn: number, columns: number, { topPix, height }: ClientArea): void {
    const top = Math.round(topPix) - this.top;
    this.frame.limitTo(
      Math.floor(firstColumn) - this.left,
      Math.ceil(firstColumn + columns) - this.left,
      top,
      top + Math.round(height),
    );
  }

  copyOntoLayer(layer: Canvas): void {
    const image = this.frame.image();
    if (image) layer.getContext('2d')?.putImageData(image, this.left, this.top);
  }
}
