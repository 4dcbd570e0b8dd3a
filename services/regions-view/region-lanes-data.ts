/*
 * Lets the lane drawing of the base class work on the recording. The trace drawer gets the
 * recording's data access, so the drawing call must name the recording's block and an offset from
 * its start; changing one without the other would show the wrong samples.
 */
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { LaneTraceDrawer } from 'libs/varn-channels/channels-interfaces';
import { LanesDataImpl } from 'libs/varn-channels/data-driver/lanes-data';
import type { RegionDataset } from './region-dataset';

type DrawArguments = Parameters<LanesDataImpl['drawLanesForBlock']>;

/** Draws the traces of a region out of its recording, whose samples count from the start of the recording's block. */
export class RegionLanesData extends LanesDataImpl {
  private get regionDataset(): RegionDataset {
    // An unchecked cast: these lanes must be given a RegionDataset.
    return this.lanesAccess.dataset as RegionDataset;
  }

  override createTraceDrawer(lane: ChannelView, signalIndex: number): LaneTraceDrawer {
    return this.webGlAccess.createTraceDrawer(lane, signalIndex, this.regionDataset.origin.dataAccess);
  }
  override drawLanesForBlock(...args: DrawArguments): boolean {
    // The fourth argument, the block index, is skipped because the recording's takes its place.
    const [startClientPixel, startVirtualPixel, pixelsToDraw, , pixelOffset, ticksPerPixel, ...rest] = args;
    const { blockIndex, offsetInBlock } = this.regionDataset.start;
    // A region from tick 205 at 5 ticks per pixel moves the offset by 41 pixels.
    const offset = pixelOffset + offsetInBlock / ticksPerPixel;
    return super.drawLanesForBlock(
      startClientPixel,
      startVirtualPixel,
      pixelsToDraw,
      blockIndex,
      offset,
      ticksPerPixel,
      ...rest,
    );
  }
}
