import type { Dimensions } from './layout-rules';
import type { ResizablePanelBase } from './resizable-panel-base';

/**
 * Makes a layout follow sizes from outside, such as the window's: one pass in each animation frame, with the size of that
 * moment. The whole series is one resize, which `finishResize` commits.
 */
export class Resizer {
  private frameIsPending = false;
  private hasStarted = false;

  constructor(private readonly layout: ResizablePanelBase) {}

  requestResize(
    getNewDimensions: () => Dimensions,
    requestFrame: (callback: () => void) => unknown = callback => requestAnimationFrame(callback),
  ): void {
    if (this.frameIsPending) return;
    this.frameIsPending = true;
    requestFrame(() => {
      this.frameIsPending = false;
      this.resize(getNewDimensions());
    });
  }

  resize(dimensions: Dimensions): void {
    if (this.hasStarted) this.adjustSize(dimensions);
    else this.startResize(dimensions);
  }

  startResize(dimensions: Dimensions): void {
    this.hasStarted = true;
    this.layout.startResize();
    this.adjustSize(dimensions);
  }

  adjustSize({ w, h }: Dimensions): void {
    this.layout.adjustSize(w, h, true);
  }

  finishResize(): void {
    this.hasStarted = false;
    this.layout.finishResize();
  }
}
