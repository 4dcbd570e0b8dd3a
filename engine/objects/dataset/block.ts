import { kNoise } from 'engine/functions/calls/describe-result';
import { TTickIndexConsts } from 'engine/protocol/enums';
import type { RecordedBlock, RecordedChannel } from 'engine/protocol/records';
import type { NewestValues, PieceRef } from 'engine/protocol/sample-messages';
import type { YRange } from 'engine/protocol/types';
import { itemCount, type Level, samplesBeforeTick } from 'engine/samples/levels';
import type { SamplePiece } from 'engine/samples/sample-piece';
import { prefixValue, UnitSysImpl } from '../units/unit';

/** A block as it was recorded, shared by all datasets that show some of it. `recorded.ticks` grows while it fills. */
export interface BlockSource {
  readonly store: number;
  readonly recorded: RecordedBlock;
  /** Of the samples that came last; the service sends them along. */
  newest: NewestValues | undefined;
  /** For blocks that the page computes and keeps itself. */
  readonly local?: (place: number, first: number, end: number | undefined) => SamplePiece;
}

/**
 * The samples of one channel in one block, wherever they come from: recorded by a device, or made by a calculation into a
 * store of its own.
 */
export interface ChannelData {
  /** Live while the block fills. */
  readonly samples: number;
  /** Samples are there, or will be computed from those that are. */
  readonly hasData: boolean;
  readonly isFilling: boolean;
  readonly samplesPerTick: number;
  readonly sampleAtTickZero: number;
  readonly setup: RecordedChannel;
  /** Names the samples in messages. */
  readonly piece: PieceRef;
  /** Answers at once, when the page has the samples. */
  readonly local: SamplePiece | undefined;
  /** The last value, when it is known without asking. */
  readonly newest: number | undefined;
  /** Its end is not that of the block: what should follow is still to come. */
  readonly isLate: boolean;
  /** The y range at first, in the unit of the samples. */
  readonly range: Range;
}

export interface Range {
  min: number;
  max: number;
  /** The part of it that may be mere noise; 0 where the range says nothing about the size of the values. */
  noise: number;
}

/** What a dataset shows as one block: the whole of a recorded one, or what deletions left of it. */
export class Block {
  private readonly places: ReadonlyMap<string, number>;

  constructor(
    readonly source: BlockSource,
    /** In ticks of the recorded block. */
    readonly first: number,
    /** Absent: up to the recorded end, which may still move. */
    readonly end: number | undefined,
    /** Units set for this block; other channels have their base units. */
    readonly units: Map<string, UnitSysImpl>,
  ) {
    this.places = new Map(source.recorded.channels.map(({ id }, place) => [id, place]));
  }

  /** The whole of it. */
  get recorded(): RecordedBlock {
    return this.source.recorded;
  }

  get ticks(): number {
    return (this.end ?? this.source.recorded.ticks) - this.first;
  }

  get isFilling(): boolean {
    return this.end === undefined && this.source.recorded.isFilling;
  }

  /** Exactly `kRecordEndOffset` stands for the end, however long the block is by now; any other offset is a tick. */
  tickAt(offset: number): number {
    return offset === TTickIndexConsts.kRecordEndOffset ? this.ticks : offset;
  }

  /** The nearest tick of the block. */
  tickWithin(offset: number): number {
    return Math.min(Math.max(0, this.tickAt(offset)), this.ticks);
  }

  get secsPerTick(): number {
    return this.source.recorded.secsPerTick;
  }

  /** Milliseconds since 1970. */
  get startUtc(): number {
    return this.source.recorded.startUtc + this.first * this.secsPerTick * 1000;
  }

  get zoneMinutes(): number {
    return this.source.recorded.zoneMinutes;
  }

  channel(id: string): RecordedData | undefined {
    const place = this.places.get(id);
    return place === undefined ? undefined : new RecordedData(this, place);
  }
}

class RecordedData implements ChannelData {
  readonly isLate = false;
  readonly setup: RecordedChannel;
  private readonly firstSample: number;

  constructor(
    private readonly block: Block,
    private readonly place: number,
  ) {
    this.setup = block.source.recorded.channels[place] as RecordedChannel;
    // A sample counts until the next one, so the piece begins with the one that was in force.
    const atFirst = block.first * this.setup.samplesPerTick;
    this.firstSample = Math.floor(atFirst + atFirst * 1e-14 + 1e-12);
  }

  get samplesPerTick(): number {
    return this.setup.samplesPerTick;
  }

  get sampleAtTickZero(): number {
    const offset = this.block.first * this.samplesPerTick - this.firstSample;
    return Math.abs(offset) < 1e-9 ? 0 : offset;
  }

  get samples(): number {
    const { end, source } = this.block;
    return Math.max(0, samplesBeforeTick(end ?? source.recorded.ticks, this.samplesPerTick) - this.firstSample);
  }

  get hasData(): boolean {
    return this.samples > 0;
  }

  get isFilling(): boolean {
    return this.block.isFilling;
  }

  get piece(): PieceRef {
    const { store, recorded } = this.block.source;
    return { store, block: recorded.number, place: this.place, first: this.firstSample, end: this.endSample };
  }

  get local(): SamplePiece | undefined {
    return this.block.source.local?.(this.place, this.firstSample, this.endSample);
  }

  get newest(): number | undefined {
    return this.newestValues?.last[this.place];
  }

  /** Of the last tenth of a second that came in. */
  get recentMean(): number | undefined {
    return this.newestValues?.mean[this.place];
  }

  private get newestValues(): NewestValues | undefined {
    return this.block.end === undefined ? this.block.source.newest : undefined;
  }

  get range(): Range {
    return rangeOf(this.setup.fullScale);
  }

  private get endSample(): number | undefined {
    return this.isFilling ? undefined : this.firstSample + this.samples;
  }
}

export function availableItems(data: ChannelData, level: Level): number {
  return itemCount(level, data.samples, !data.isFilling);
}

/** The unit in which a block shows a channel. A conversion of another unit than that of the data says nothing about them. */
export function unitIn(block: Block, { setup }: ChannelData): UnitSysImpl {
  const unit = block.units.get(setup.id);
  return unit?.baseName === setup.baseUnit ? unit : UnitSysImpl.ofBase(setup.baseUnit, setup.basePrefix);
}

/** Full scale on both sides. */
export function rangeOf(fullScale: number): Range {
  return { min: -fullScale, max: fullScale, noise: kNoise };
}

/** In the unit shown; the smaller value first, also when the unit turns the signal round. */
export function defaultYRange(unit: UnitSysImpl, { min, max }: Range): YRange {
  const { factor, offset } = unit.line();
  const ends = [offset + min * factor, offset + max * factor];
  return { min: Math.min(...ends), max: Math.max(...ends), scaleToUnits: prefixValue(unit.shownPrefix) };
}
