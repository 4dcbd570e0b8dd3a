/*
 * Lays out the signals of one region as lanes of equal height that cannot be edited, and draws
 * them again when an end of the region moves. The time axis from `makeBlocksView` and the region
 * itself both come from the dataset, which has to be a `RegionDataset`. The reaction set up in
 * `init` ties the drawing to the region until `dispose`.
 */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { withChannelsOptions } from 'libs/varn-channels/channels-options';
import { getWebGlContextAccess } from 'libs/varn-channels/data-driver/web-gl-context-access';
import { LaidOutChannels } from 'libs/varn-channels/interactivity/laid-out-channels';
import { withEqualHeightChannelsResize } from 'libs/varn-channels/interactivity/with-lanes-resize';
import { withStandardChannelsCollection } from 'libs/varn-channels/with-channels-collection';
import { compareStructural, reaction } from 'mobx';
import type { RegionDataset } from './region-dataset';
import { RegionLanesData } from './region-lanes-data';
import { RegionsViewBlocksView } from './regions-view-blocks-view';

const RegionLanes = withStandardChannelsCollection()(
  withEqualHeightChannelsResize()(
    withChannelsOptions({
      canEditChannel: false,
      gapBetweenSubjectsYPix: 0,
      minChannelHeight: 0,
      showSubjectName: false,
    })(LaidOutChannels),
  ),
);

/** The lanes of one region in the regions view, one for each of its signals. */
export class RegionsViewChannelsModel extends RegionLanes {
  private stopFollowing: (() => void) | undefined;

  override makeBlocksView(dataset: Dataset): BlocksView {
    return new RegionsViewBlocksView(dataset as RegionDataset);
  }

  override makeData(): RegionLanesData {
    return new RegionLanesData(this, getWebGlContextAccess());
  }

  override init(): void {
    super.init();
    const { region } = this.dataset as RegionDataset;
    // If `init` runs again, the earlier reaction has to end first, or both would draw at a move.
    this.stopFollowing?.();
    this.stopFollowing = reaction(
      () => [region.leftTickPos, region.rightTickPos].map(position => ({ ...position })),
      () => {
        const data = this.data as RegionLanesData | undefined;
        // What was fetched belongs to the old ends of the region, so it is invalidated before
        // fetching.
        data?.invalidate(this.blocksView.width);
        data?.fetchAndDraw();
      },
      { equals: compareStructural },
    );
  }
  override dispose(): void {
    super.dispose();
    this.stopFollowing?.();
  }
}
