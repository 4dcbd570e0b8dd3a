import { SamplingRecordFlags } from 'engine/protocol/enums';
import type { RecordStart } from 'engine/protocol/event-data';
import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import { requireExists } from 'libs/utility/assert';
import { compareStructural, computed, observable, observableRef, observableShallow } from 'mobx';
import { Block } from './block';
import type { BlockChannel } from './block-channel';
import { BlockHeaderType, scaleChanged } from './block-header-type';
import { kPrototypeBlock } from './dataset-interfaces';
import { DatasetSamplingState } from './dataset-sampling-state';
import type { DatasetSysHolder } from './dataset-sys-holder';
import type { SignalId } from './signal-id';
import type { TickPositionRecord } from './types';

/**
 * The blocks of a dataset as the engine had them when it was last asked, with their lengths and headers, so that drawing never
 * asks it. The block being sampled comes last and belongs to the others once it was recorded to its end.
 */
export class DatasetBlocks {
  @observableRef accessor prototype: Block | undefined;
  /** While a block is sampled. */
  @observableRef accessor filling: Block | undefined;
  /** What is only monitored is gone with its end. */
  @observable private accessor keepsFilling = true;
  /** The filling block for those who show how it grows. Stays until sampling stops. */
  @observableRef accessor sampled: DatasetSamplingState | undefined;
  /** Since the recording was opened; also when it is over, or was only monitored. */
  @observableRef accessor latestSampled: DatasetSamplingState | undefined;
  @observableShallow accessor finished: Block[] = [];
  /** In ticks, with that of the filling block. */
  readonly lengths = observable.array<number>([], { deep: false });
  /** Each with those of the blocks before. */
  readonly cumulativeLengths = observable.array<number>([], { deep: false });
  readonly headerTypes = observable.array<BlockHeaderType>([], { deep: false });

  constructor(private readonly getHolder: () => DatasetSysHolder) {}

  @computed get all(): readonly Block[] {
    return this.filling ? [...this.finished, this.filling] : this.finished;
  }

  /** Without one that is only monitored. */
  @computed get recorded(): readonly Block[] {
    return this.keepsFilling ? this.all : this.finished;
  }

  /** The same while another block grows: thousands of regions follow it. */
  @computed({ equals: compareStructural }) get finishedLengths(): readonly number[] {
    return this.lengths.slice(0, this.finished.length);
  }

  get(index: number): Block | undefined {
    if (index === kPrototypeBlock) return this.prototype;
    return this.finished[index] ?? (index === this.finished.length ? this.filling : undefined);
  }

  getChannel(index: number, signalId: SignalId): BlockChannel | undefined {
    return this.get(index)?.getBlockChannel(undefined, signalId);
  }

  /** In ticks from the start of the first block. */
  placeOf({ blockIndex, offsetInBlock }: TickPositionRecord): number {
    return (this.cumulativeLengths[blockIndex - 1] ?? 0) + offsetInBlock;
  }

  /**
   * Those that have a tick between the positions; a single position has its own. Ends that lie on the line between two blocks
   * take no part of the block that they only touch.
   */
  between(left: TickPositionRecord, right: TickPositionRecord): { first: number; last: number } {
    let { blockIndex: first } = left;
    let { blockIndex: last } = right;
    // Only the last block may still grow.
    const length = first < last ? this.finishedLengths[first] : undefined;
    if (length !== undefined && Math.ceil(left.offsetInBlock) >= length) first++;
    if (first < last && right.offsetInBlock <= 0) last--;
    return { first, last };
  }

  /** From the first to the last block, both included. */
  haveData(signalId: SignalId, first: number, last: number, onlyFinished: boolean): boolean {
    const blocks = onlyFinished ? this.finished : this.recorded;
    return blocks
      .slice(first, last + 1)
      .some(block => (block.getBlockChannel(undefined, signalId)?.numberOfSamples ?? 0) > 0);
  }

  /** All blocks and, when there is one, the prototype. */
  *withPrototype(): Generator<Block> {
    yield* this.all;
    if (this.prototype) yield this.prototype;
  }

  makePrototype(signalIds: readonly SignalId[]): void {
    this.prototype?.release();
    this.prototype = new Block(this.getHolder(), kPrototypeBlock, signalIds);
  }

  /** Takes the blocks from the first one on from the engine again. */
  readFrom(first: number, signalIds: readonly SignalId[]): void {
    const holder = this.getHolder();
    const { sys } = holder;
    for (const block of this.finished.splice(first)) block.release();
    this.lengths.length = Math.min(this.lengths.length, first);
    this.cumulativeLengths.length = this.lengths.length;
    this.headerTypes.length = Math.min(this.headerTypes.length, first);
    for (let index = first; index < (sys?.numberOfBlocksSys ?? 0); index++) {
      const length = sys?.getBlockLengthTicks(index) ?? 0;
      this.lengths.push(length);
      this.updateCumulativeBlockLengths(length);
      this.finished.push(new Block(holder, index, signalIds));
    }
  }

  /** With `update` the latest block has got another length, else it is a new one. */
  updateCumulativeBlockLengths(latest: number, update = false): void {
    const totals = this.cumulativeLengths;
    if (totals.length === 0) totals.push(latest);
    else if (update) totals[totals.length - 1] = latest + (totals[totals.length - 2] ?? 0);
    else totals.push(latest + (totals.at(-1) ?? 0));
  }

  // The signals' channels, in the prototype too

  /** Makes those that are missing, as far as the engine has them. */
  addChannels(signalIds: readonly SignalId[]): void {
    const holder = this.getHolder();
    for (const signalId of signalIds) {
      for (const block of this.withPrototype()) block.appendChannelIfMissing(holder, signalId);
    }
  }
  removeChannels(signalId: SignalId): void {
    for (const block of this.withPrototype()) block.removeChannel(signalId);
  }
  /** What was fetched of them is void. */
  refreshChannels(signalId: SignalId): void {
    for (const block of this.withPrototype()) {
      const channel = block.getBlockChannel(undefined, signalId);
      channel?.clearAllCaches();
      channel?.refresh();
    }
  }

  // Sampling

  /** The new block has the channels of the prototype. */
  begin(
    { recordFlags, blockIndex, blockLengthTicks, blockSecsPerTick }: RecordStart,
    signalIdOf: (zorbelId: string) => SignalId | undefined,
  ): void {
    const holder = this.getHolder();
    if (!this.prototype) throw new Error(`Sampling into ${holder.id} began before its dataset was set up`);
    const block = this.prototype.cloneForSampling(holder, this.all.length, signalIdOf);
    this.filling = block;
    this.keepsFilling = (recordFlags & SamplingRecordFlags.kOnlineNotRecordedMask) === 0;
    block.setIsFilling();
    this.headerTypes.push(this.headerOf(block));
    this.lengths.push(blockLengthTicks);
    this.updateCumulativeBlockLengths(blockLengthTicks);
    this.sampled = new DatasetSamplingState(blockIndex, blockSecsPerTick, blockLengthTicks);
    this.latestSampled = this.sampled;
  }

  updateLatestLength(): void {
    const { sampled, lengths } = this;
    if (!sampled) {
      console.error('Dataset sampling update arrived without getting into sampling state');
      return;
    }
    try {
      const { sys } = this.getHolder();
      const length = requireExists(sys, 'The dataset is gone').getBlockLengthTicks(sampled.block);
      sampled.blockLength = length;
      // A word on a block that is not the last one any more comes too late.
      if (sampled.block !== lengths.length - 1) return;
      lengths[sampled.block] = length;
      this.updateCumulativeBlockLengths(length, true);
    } catch (error) {
      console.error(
        `Dataset sampling update arrived after dataset disposed. This is likely a bug caused by failing to wait for sampling to complete before disposing the dataset. Error: ${error}`,
      );
    }
  }

  /**
   * Answers whether the block stays. One that was only monitored goes, and the time with it; so does one that the engine could not
   * write.
   */
  end(): boolean {
    const { filling } = this;
    if (!filling) return false;
    this.filling = undefined;
    if (this.keepsFilling && filling.blockIndex < (this.getHolder().sys?.numberOfBlocksSys ?? 0)) {
      filling.clearIsFilling();
      this.finished.push(filling);
      return true;
    }
    this.lengths.pop();
    this.cumulativeLengths.pop();
    this.headerTypes.pop();
    filling.release();
    return false;
  }

  stop(): void {
    this.sampled = undefined;
  }

  release(): void {
    for (const block of this.withPrototype()) block.release();
    this.finished = [];
    this.filling = undefined;
    this.prototype = undefined;
  }

  // Headers

  refreshHeaderTypes(): void {
    const types = this.all.map(block => this.headerOf(block));
    // All that is placed on the time axis observes them.
    if (!arraysContainSameObjects(types, this.headerTypes)) this.headerTypes.replace(types);
  }

  /** Of the given channels of the block alone; all of them when none are given. */
  headerOf(block: Block, signalIds?: readonly SignalId[]): BlockHeaderType {
    if (block.blockIndex === 0) return BlockHeaderType.FirstBlockInDataset;
    const channels = signalIds
      ? signalIds.map(signalId => block.getBlockChannel(undefined, signalId))
      : block.channels.values();
    for (const channel of channels) {
      if (this.scaleChangedAt(channel)) return BlockHeaderType.ScaleChanged;
    }
    return BlockHeaderType.Default;
  }

  private scaleChangedAt(channel: BlockChannel | undefined): boolean {
    return channel !== undefined && scaleChanged(channel, this.getChannel(channel.blockIndex - 1, channel.channelId));
  }
}
