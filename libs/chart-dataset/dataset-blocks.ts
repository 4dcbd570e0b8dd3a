import { computed, observable, observableRef, observableShallow } from 'mobx';
import { Block } from './block';
import type { BlockChannel } from './block-channel';
import { BlockHeaderType, scaleChanged } from './block-header-type';
import { kPrototypeBlock } from './dataset-interfaces';
import type { DatasetSysHolder } from './dataset-sys-holder';
import type { SignalId } from './signal-id';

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

  get(index: number): Block | undefined {
    if (index === kPrototypeBlock) return this.prototype;
    return this.finished[index] ?? (index === this.finished.length ? this.filling : undefined);
  }

  getChannel(index: number, signalId: SignalId): BlockChannel | undefined {
    return this.get(index)?.getBlockChannel(undefined, signalId);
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

  // Sampling

  begin(block: Block, length: number, isRecorded: boolean): void {
    this.filling = block;
    this.keepsFilling = isRecorded;
    block.setIsFilling();
    this.headerTypes.push(this.headerOf(block));
    this.lengths.push(length);
    this.updateCumulativeBlockLengths(length);
  }

  /** A word on a block that is not the last one any more comes too late. */
  setLatestLength(blockIndex: number, length: number): void {
    if (blockIndex !== this.lengths.length - 1) return;
    this.lengths[blockIndex] = length;
    this.updateCumulativeBlockLengths(length, true);
  }

  /** Answers whether the block stays. One that was only monitored goes, and the time with it. */
  end(): boolean {
    const { filling } = this;
    if (!filling) return false;
    this.filling = undefined;
    if (this.keepsFilling) {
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

  release(): void {
    for (const block of this.withPrototype()) block.release();
    this.finished = [];
    this.filling = undefined;
    this.prototype = undefined;
  }

  // Headers

  refreshHeaderTypes(): void {
    this.headerTypes.replace(this.all.map(block => this.headerOf(block)));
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
