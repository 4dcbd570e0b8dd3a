import { BlockPixelMapMode } from 'libs/block-pixel-map/block-pixel-map-mode';
import type { PixelSpan } from 'libs/blocks-view/blocks-view';
import { MainBlocksView } from 'libs/varn-channels/blocks-views/main-blocks-view';
import { compareStructural, reaction } from 'mobx';
import type { RegionDataset } from './region-dataset';

/** The time axis of one region. All of it is always in view, and it follows the ends of the region. */
export class RegionsViewBlocksView extends MainBlocksView {
  private readonly stopFollowing: () => void;

  constructor(regionDataset: RegionDataset) {
    super(regionDataset, { blockHeaderTypesFunc: () => regionDataset.blockHeaderTypes });
    this.setMode(BlockPixelMapMode.RoundDataPixelsUp | BlockPixelMapMode.FitTimeToWindow);
    const { region } = regionDataset;
    this.stopFollowing = reaction(
      () => [region.leftTickPos, region.rightTickPos].map(position => ({ ...position })),
      () => this.blockPixelMap.onWorldLengthChanged(),
      { equals: compareStructural },
    );
  }
  override dispose(): void {
    this.stopFollowing();
    super.dispose();
  }

  // Chunks name places in the recording. Whatever comes, the whole region is drawn again.

  override isRangeVisible(): boolean {
    return true;
  }
  override virtualPixelRangeToClient(): PixelSpan {
    return { left: 0, right: this.blockPixelMap.getWorldLengthInVirtualPixels() };
  }
}
