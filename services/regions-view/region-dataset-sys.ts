/*
 * Puts an object in front of the engine's dataset that speaks in the region's block 0 and in ticks
 * from its start. Most methods turn the block, and where needed the tick, into those of the
 * recording and then ask its engine object. The proxy made at the end looks for a name here first
 * and goes to the recording for what it does not find.
 */
import { QelRangeCalcFlags, SysTimeMode } from 'engine/protocol/enums';
import type { DatasetSys, TickPosition } from 'engine/protocol/types';
import type { RegionDataset } from './region-dataset';

type CreateRangeCalculation = Parameters<DatasetSys['createRangeCalculation']>;

/** What a region's dataset answers in place of the engine's. Its one block begins with the region. */
class RegionDatasetSys {
  constructor(private readonly dataset: RegionDataset) {}

  private get source(): DatasetSys {
    return this.dataset.origin.datasetSys;
  }
  private blockIndex(block: number): number {
    return this.dataset.getRegionBlockIndex(block);
  }
  private get leftOffset(): number {
    // Whole ticks for the engine: an offset of 204.6 counts as 205.
    return Math.round(this.dataset.start.offsetInBlock);
  }

  getIdInProject(): string {
    return this.dataset.id;
  }
  get numberOfBlocksSys(): number {
    return 1;
  }
  getBlockLengthTicks(block: number): number {
    // There is one length, for block 0; other blocks count as empty.
    return this.dataset.blockLengths[block] ?? 0;
  }
  secsPerTick(block: number): number {
    return this.source.secsPerTick(this.blockIndex(block));
  }

  /** From the start of the block means from the start of the region. */
  QelPositionToSeconds(block: number, tickIndex: number, timeMode: number): number {
    const { source, leftOffset } = this;
    const sourceBlock = this.blockIndex(block);
    // With a region from tick 205 and 1 ms per tick, tick 500 is asked for as 705. From the start
    // of the block that is 0.705 s, and taking off the 0.205 s of the region's start leaves 0.5 s.
    // The other modes do not depend on where the region begins, so their answer is returned as it
    // is.
    const seconds = source.QelPositionToSeconds(sourceBlock, tickIndex + leftOffset, timeMode);
    if (timeMode !== SysTimeMode.kFromStartOfBlock) return seconds;
    return seconds - source.QelPositionToSeconds(sourceBlock, leftOffset, timeMode);
  }
  QelPositionToDate(block: number, tickIndex: number, timeMode: number): string {
    return this.source.QelPositionToDate(this.blockIndex(block), tickIndex + this.leftOffset, timeMode);
  }
  BlockSecondsToQelPositionSys(_flags: number, blockIndex: number, seconds: number): TickPosition {
    // Calculated without the engine: 0.5 s at 1 ms per tick is offset 500, counted from the start
    // of the region. Block index and offset are both the region's, and the offset may be a
    // fraction.
    return { blockIndex, offsetInBlock: seconds / this.secsPerTick(blockIndex) };
  }

  /** The positions are those of the recording. */
  createRangeCalculation(...args: CreateRangeCalculation) {
    // Spelled out so that the flags can be given a default: 0 or undefined becomes
    // kRangeCalcDefault. Blocks and offsets must not be shifted here, or the region's start would
    // be added twice.
    const [manager, id, callback, channel, recorded, subject, startBlock, start, endBlock, end, flags] = args;
    return this.source.createRangeCalculation(
      manager,
      id,
      callback,
      channel,
      recorded,
      subject,
      startBlock,
      start,
      endBlock,
      end,
      flags || QelRangeCalcFlags.kRangeCalcDefault,
    );
  }

  getUnit(id: string, block: number) {
    return this.source.getUnit(id, this.blockIndex(block));
  }
  getBlockChannelSys(block: number, id: string) {
    return this.source.getBlockChannelSys(this.blockIndex(block), id);
  }
  getBlockChannelDefaultYRange(block: number, id: string) {
    return this.source.getBlockChannelDefaultYRange(this.blockIndex(block), id);
  }
  getSignalValue(flags: number, id: string, block: number, offset: number): number {
    return this.source.getSignalValue(flags, id, this.blockIndex(block), offset + this.leftOffset);
  }
  isValueLate(id: string, block: number): boolean {
    return this.source.isValueLate(id, this.blockIndex(block));
  }

  // What would change the recording, or let go of it

  setEventHandler(): void {}
  deleteDataSys(): void {}
  undoDeleteDataSys(): void {}
  setUnitSys(): void {}
  release(): void {}
}

/** All else is asked of the recording. */
export function makeRegionDatasetSys(dataset: RegionDataset): DatasetSys {
  const sys = new RegionDatasetSys(dataset);
  return new Proxy(sys, {
    get(_target, name) {
      // Whatever the class declares wins, its private helpers included, so a helper must not share
      // its name with an engine member that callers need. The empty methods are there for this
      // check: without them the call would go through to the recording. An engine method that
      // changes the recording has to be added to the class to be held back.
      if (name in sys) return Reflect.get(sys, name);
      const source = dataset.origin.datasetSys;
      const member = Reflect.get(source, name);
      // Bound, because called through the proxy the method would otherwise run with the proxy as
      // its this. Each access gives a new function, so two reads of one method are not equal.
      return typeof member === 'function' ? member.bind(source) : member;
    },
  }) as unknown as DatasetSys;
}
