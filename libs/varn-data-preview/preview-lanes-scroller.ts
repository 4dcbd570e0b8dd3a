/*
 * Runs a loop of animation frames that widens and moves the visible range until it reaches the end
 * of the data. It keeps running there, so data that arrive later are followed too, until
 * endReveal() or dispose() stops it.
 */
import type { LaidOutChannels } from 'libs/varn-channels/interactivity/laid-out-channels';

const kZoomPerFrame = 1.01;
const kAutoscalePeriodMs = 50;

/** Moves a preview slowly on to the end of its data, and shows a little more of it with every frame. */
export class PreviewLanesScrollerImpl {
  private revealIncrements = 0;
  private nextAutoscaleLaneIndex = 0;
  private previousUpdateTime = performance.now();
  private raf: number | undefined;

  constructor(private readonly lanes: LaidOutChannels) {}

  beginReveal(): void {
    // A second call while a frame is pending starts no second loop.
    this.raf ??= requestAnimationFrame(this.reveal);
  }

  endReveal(): void {
    if (this.raf !== undefined) cancelAnimationFrame(this.raf);
    this.raf = undefined;
    if (this.lanes.scrollable) this.revealIncrements = 0;
  }

  dispose(): void {
    this.endReveal();
  }

  private readonly reveal = (): void => {
    this.raf = undefined;
    const { scrollable, lanes } = this.lanes;
    if (!scrollable) return;
    const { blockPixelMap, leftEdgeVirtualPixel, width } = scrollable;
    const worldLength = blockPixelMap.getWorldLengthInVirtualPixels();
    if (worldLength > leftEdgeVirtualPixel + width) {
      const { leftTickPos } = scrollable;
      scrollable.zoomAndScrollToTick(blockPixelMap.ticksPerPixel * kZoomPerFrame, leftTickPos, 0);
      // After 150 steps in a world of 1000 pixels this is min(2.5, 5), thus 2. A world under 200
      // pixels gives 0, and only the zoom shows more.
      const step = Math.floor(Math.min(1 + this.revealIncrements++ / 100, worldLength / 200));
      scrollable.setLeftEdge(scrollable.leftEdgeVirtualPixel + step);
    }
    const now = performance.now();
    if (now - this.previousUpdateTime > kAutoscalePeriodMs && lanes.length > 0) {
      this.previousUpdateTime = now;
      // One lane at a time, in turn, which spreads the work over frames.
      this.nextAutoscaleLaneIndex = (this.nextAutoscaleLaneIndex + 1) % lanes.length;
      lanes[this.nextAutoscaleLaneIndex]?.autoScale(scrollable.leftTickPos, scrollable.rightTickPos);
    }
    this.raf = requestAnimationFrame(this.reveal);
  };
}
