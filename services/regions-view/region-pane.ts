/*
 * Builds what one region needs to be drawn and takes it down again. The dataset comes first, the
 * channel descriptors are made from it, and the lanes model is given both; only then can the lanes
 * be scaled. Disposal runs the other way, so that no part outlives what it reads from.
 */
import { makeTickPosition } from 'libs/chart-dataset/types';
import type { LaneUserActionHandler } from 'libs/varn-channels/channels-interfaces';
import { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { RegionDataset } from './region-dataset';
import type { RegionsViewBlocksView } from './regions-view-blocks-view';
import { RegionsViewChannelsModel } from './regions-view-channels-model';

/** One region of the regions view, with a lane for each of its signals that its recording still has. */
export class RegionPaneImpl {
  readonly dataset: RegionDataset;
  readonly lanesModel = new RegionsViewChannelsModel();
  private readonly descriptors: DatasetChannelDescriptors;

  constructor(
    readonly region: ReadonlyRegion,
    userActionHandler: LaneUserActionHandler,
  ) {
    this.dataset = new RegionDataset(region);
    this.descriptors = new DatasetChannelDescriptors(this.dataset, 'all signals');
    this.descriptors.onCreate();
    this.lanesModel.setDependencies(this.dataset, this.descriptors, userActionHandler);
    // In ticks of the region, from 0 to its length, not in those of the recording.
    this.lanesModel.autoscaleAll(makeTickPosition(0, 0), makeTickPosition(0, this.dataset.blockLengths[0]));
  }
  dispose(): void {
    this.lanesModel.dispose();
    this.descriptors.dispose();
    this.dataset.dispose();
  }

  get blocksView(): RegionsViewBlocksView {
    // Relies on RegionsViewChannelsModel to have made a view of this type; the cast checks
    // nothing.
    return this.lanesModel.blocksView as RegionsViewBlocksView;
  }
  get lengthInTicks(): number {
    return this.dataset.blockLengths[0] ?? 0;
  }
}
