import { isEmptyRange, PixelRangeSTL } from 'libs/chart-dataset/types';
import type { ChannelView } from './channel-view';
import type { DrawInBlock, LaneTraceDrawer, MakesTraceDrawers } from './channels-interfaces';

const kWholeLane = new PixelRangeSTL(0, Number.MAX_SAFE_INTEGER);

/** What of a lane still has to be drawn, in one range of pixels of the lanes area, and who draws it. */
export class ChannelViewData {
  drawers: readonly LaneTraceDrawer[] = [];
  private drawersOf: { lane: ChannelView; dataAccess: unknown } | undefined;
  dirtyRangeClientPix = new PixelRangeSTL(kWholeLane.left, kWholeLane.right);

  /** One for each signal. They ask the lane for what they draw, so they serve for as long as it has as many. */
  createDrawers(driver: MakesTraceDrawers, lane: ChannelView): void {
    const { dataAccess } = driver;
    const { length } = lane.signals;
    const { drawersOf: known } = this;
    if (known?.lane === lane && known.dataAccess === dataAccess && this.drawers.length === length) return;
    this.drawers = lane.signals.map((_, index) => driver.createTraceDrawer(lane, index));
    this.drawersOf = { lane, dataAccess };
  }

  invalidateClientPixelRange(range: PixelRangeSTL = kWholeLane): void {
    if (isEmptyRange(range)) return; // also one without numbers
    const dirty = this.dirtyRangeClientPix;
    dirty.left = Math.min(range.left, dirty.left);
    dirty.right = Math.max(range.right, dirty.right);
  }
  validateWholeClientPixelRange(): void {
    this.dirtyRangeClientPix.left = Number.MAX_SAFE_INTEGER;
    this.dirtyRangeClientPix.right = -1;
  }
  isDirty(): boolean {
    return this.dirtyRangeClientPix.left < this.dirtyRangeClientPix.right;
  }

  /** What lacks data becomes dirty again. False when the fetches lag too far behind for every signal. */
  drawForBlock(...place: DrawInBlock): boolean {
    let fetcherOk = false;
    for (const drawer of this.drawers) {
      const undrawn = drawer.drawInBlock(...place);
      this.invalidateClientPixelRange(undrawn);
      if (undrawn.fetcherOk) fetcherOk = true;
    }
    return fetcherOk;
  }
}
