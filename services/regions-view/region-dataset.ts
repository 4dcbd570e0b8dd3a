import type { DatasetSys } from 'engine/protocol/types';
import type { Block } from 'libs/chart-dataset/block';
import type { BlockChannel } from 'libs/chart-dataset/block-channel';
import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import type { DatasetEvent } from 'libs/chart-dataset/dataset';
import { Dataset } from 'libs/chart-dataset/dataset';
import type { DatasetAnnotations } from 'libs/chart-dataset/dataset-parts';
import type { DatasetSubjects } from 'libs/chart-dataset/dataset-subjects';
import type { SysEventObserver, SysEventOrder } from 'libs/chart-dataset/recording-device-manager';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { makeTickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import type { Listener } from 'libs/event-listeners/event-listeners';
import { type Maybe, None } from 'libs/utility/maybe';
import { DatasetRegions } from 'libs/varn-regions/dataset-regions';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { RegionDatasetDataAccess } from './region-dataset-data-access';
import { RegionDatasetMetadata } from './region-dataset-metadata';
import { RegionDatasetSignals } from './region-dataset-signals';
import { makeRegionDatasetSys } from './region-dataset-sys';

/**
 * A region as a recording of its own, for lanes that show nothing else: one block over the data and signals of the region, read
 * from the recording that has it. It follows the region, keeps nothing and cannot be edited. Of a region over several blocks it
 * has the part in the first one.
 */
export class RegionDataset extends Dataset {
  private readonly ownAccess = new RegionDatasetDataAccess(this);
  private readonly ownSignals: RegionDatasetSignals;
  private readonly ownMetadata: RegionDatasetMetadata;
  private readonly sys: DatasetSys;

  constructor(readonly region: ReadonlyRegion) {
    super();
    this.id = `RegionDataset${region.id}`;
    this.ownSignals = new RegionDatasetSignals(region);
    this.ownMetadata = new RegionDatasetMetadata(region);
    this.sys = makeRegionDatasetSys(this);
    this.regions = new DatasetRegions(undefined, this);
    this.status = 'ready';
  }

  get origin(): Dataset {
    return this.region.dataset;
  }
  /** Where its data begin: a region that was begun on the line between two blocks has none of the first. */
  get start(): TickPositionRecord {
    const { leftTickPos, blocks } = this.region;
    return blocks.first === leftTickPos.blockIndex ? leftTickPos : makeTickPosition(blocks.first, 0);
  }
  /** Chunks that were fetched name the blocks of the source. */
  getRegionBlockIndex(blockIndex: number): number {
    return blockIndex === 0 ? this.start.blockIndex : blockIndex;
  }

  override get dataAccess(): RegionDatasetDataAccess {
    return this.ownAccess;
  }
  override get signals(): RegionDatasetSignals {
    return this.ownSignals;
  }
  override get metadata(): RegionDatasetMetadata {
    return this.ownMetadata;
  }
  override get subjects(): DatasetSubjects {
    return this.origin.subjects;
  }
  /** They would lie at other places here. */
  override get annotations(): Maybe<DatasetAnnotations> {
    return None();
  }
  override get datasetSys(): DatasetSys {
    return this.sys;
  }
  override get datasetSysSafe(): DatasetSys | undefined {
    return this.origin.datasetSysSafe && this.sys;
  }

  // Blocks

  override get blocks(): readonly Block[] {
    const block = this.getBlock(0);
    return block ? [block] : [];
  }
  override get blockLengths(): readonly number[] {
    const { start: left } = this;
    const { rightTickPos: right } = this.region;
    const isInOneBlock = left.blockIndex === right.blockIndex;
    const end = isInOneBlock ? right.offsetInBlock : (this.origin.blockLengths[left.blockIndex] ?? 0);
    return [end - left.offsetInBlock];
  }
  override get cumulativeBlockLengths(): readonly number[] {
    return [];
  }
  override get blockHeaderTypes(): readonly BlockHeaderType[] {
    return this.origin.blockHeaderTypes.map((type, index) =>
      index === 0 ? BlockHeaderType.FirstBlockInDataset : type,
    );
  }
  override getBlock(blockIndex: number): Block | undefined {
    return this.origin.getBlock(this.getRegionBlockIndex(blockIndex));
  }
  override getFinishedBlockChannel(blockIndex: number, signalId: SignalId): BlockChannel | undefined {
    return this.origin.getFinishedBlockChannel(this.getRegionBlockIndex(blockIndex), signalId);
  }

  // What happens to the data

  override register(listener: Listener<DatasetEvent>): void {
    this.origin.register(listener);
  }
  override unregister(listener: Listener<DatasetEvent>): void {
    this.origin.unregister(listener);
  }
  override registerSysEventObserver(callback: SysEventObserver, order?: SysEventOrder): void {
    this.origin.registerSysEventObserver(callback, order);
  }
  override unregisterSysEventObserver(callback: SysEventObserver): void {
    this.origin.unregisterSysEventObserver(callback);
  }

  override clone(): never {
    throw new Error('The dataset of a region cannot be cloned');
  }
  /** All but its regions is the source's. */
  override release(): void {
    if (this.disposed) return;
    this.regions.dispose();
    this.disposed = true;
  }
}
