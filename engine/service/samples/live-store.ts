import { DeviceEvent, SamplingRecordFlags, SysEventType, TMessageFlags, TMessageSeverity } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { SysEventData } from 'engine/protocol/event-data';
import type { BlockSetup, RecordedBlock } from 'engine/protocol/records';
import { type BlockChange, kDatasetEvent, type NewestValues, type PieceRef } from 'engine/protocol/sample-messages';
import type { UnitValues } from 'engine/protocol/types';
import { kItemsPerChunk, kLevels, type Level, samplesBeforeTick } from 'engine/samples/levels';
import { completeTicks, MemorySeries } from 'engine/samples/memory-series';
import { SamplePiece } from 'engine/samples/sample-piece';
import type { Sampled } from '../files-thread/messages';
import type { Service } from '../service';
import type { BlockWriter, DeviceComment, SamplingStore } from './block-writer';

/** What a view that follows a recording asks for is seldom older. At least two pieces of each level are kept, a minute at 1 kHz. */
const kSecondsKept = 10;
/** What readouts show for itself is the mean of the newest samples. */
const kSecondsOfMean = 0.1;
/** Of a channel: what has not been handed over by then is still here. */
const kMostAtOnce = kItemsPerChunk[1];

/** The highest that a file has had: no number comes twice. */
export interface StoredNumbers {
  block: number;
  comment: number;
}

export interface StoredFile {
  readonly path: string;
  /** Why nothing can be recorded into it, if so. Known without asking the drive. */
  readonly refusal?: string | undefined;
  readonly last?: StoredNumbers;
}

/** To whoever has the files. */
export type HandOver = (message: Sampled, transferred?: ArrayBuffer[]) => void;

export interface LiveStoreOwner {
  readonly service: Service;
  handOver: HandOver;
  whyNotToBegin(): Promise<string | undefined>;
  /** A block of the store has ended. */
  ended(store: LiveStore, block: number): void;
}

/** Tells the page of everything that is sampled into a store, as it happens, and hands it over to whoever has the files. */
export class LiveStore implements SamplingStore {
  onWriteFailure: ((message: string) => void) | undefined;
  /** Set by the page for data to come; the units of a block are those at its beginning. */
  units: Record<string, UnitValues> = {};
  filePath: string | undefined;
  private readonly stored: StoredNumbers | undefined;
  private readonly refusal: string | undefined;
  /** Of the block that was sampled last. */
  private newest: { block: number; series: readonly MemorySeries[] } | undefined;
  private lastInMemory = 0;
  private lastComment: number;

  constructor(
    readonly number: number,
    readonly owner: LiveStoreOwner,
    /** Without one nothing of it is ever in a file. */
    file?: StoredFile,
  ) {
    this.filePath = file?.path;
    this.refusal = file?.refusal;
    this.stored = file?.last;
    this.lastComment = this.stored?.comment ?? -1;
  }

  async whyNotToBegin(): Promise<string | undefined> {
    return this.refusal ?? this.owner.whyNotToBegin();
  }

  begin(setup: BlockSetup): BlockWriter {
    const channels = setup.channels.map(channel => {
      const unit = this.units[channel.id];
      return unit ? { ...channel, unit } : channel;
    });
    const isRecorded = (setup.flags & SamplingRecordFlags.kOnlineNotRecordedMask) === 0;
    if (isRecorded && this.refusal) throw new ZorbelError(this.refusal);
    const number = isRecorded && this.stored ? ++this.stored.block : --this.lastInMemory;
    const block: RecordedBlock = { ...setup, channels, number, ticks: 0, isFilling: true };
    const series = channels.map(
      ({ samplesPerTick }) => new MemorySeries(Math.ceil((kSecondsKept / setup.secsPerTick) * samplesPerTick)),
    );
    this.newest = { block: number, series };
    this.tell(SysEventType.kOnRecordStart, { kind: 'begun', block });
    this.owner.handOver({ kind: 'begin block', store: this.number, block: { ...block }, isRecorded });
    return new LiveWriter(this, this.owner, block, series, isRecorded);
  }

  hold(): () => void {
    this.owner.handOver({ kind: 'hold', store: this.number });
    let isHeld = true;
    return () => {
      if (isHeld) this.owner.handOver({ kind: 'let go', store: this.number });
      isHeld = false;
    };
  }

  raise<Type extends SysEventType>(type: Type, data?: SysEventData<Type>): void {
    this.owner.service.send(kDatasetEvent, { store: this.number, type, data });
  }

  tell(type: SysEventType, change: BlockChange): void {
    this.owner.service.send(kDatasetEvent, { store: this.number, type, change });
  }

  /** The user is told beside the recording, whether or not it is being sampled, in place of what is no longer so. */
  warn(message: string, takesBack?: string): void {
    this.raise(SysEventType.kOnDeviceEvent, {
      type: 'device event',
      flags: TMessageFlags.kMessageDeviceError,
      severity: TMessageSeverity.kMessageWarn,
      deviceEvent: DeviceEvent.kNoDeviceEvent,
      alertFlags: 0,
      message,
      deviceName: '',
      streamInDevice: {},
      onceOnly: message,
      takesBack,
    });
  }

  /** Unless another block has begun since. From now on they are only where the files are. */
  forgetNewest(block: number): void {
    if (this.newest?.block === block) this.newest = undefined;
  }

  /** Odd, since the page gives the even ones. */
  nextCommentNumber(): number {
    this.lastComment = (this.lastComment + 1) | 1;
    return this.lastComment;
  }

  /** Nothing when some of it is only where the files are. */
  read({ block, place, first, end }: PieceRef, level: Level, from: number, count: number): Float32Array | undefined {
    const series = this.newest?.block === block ? this.newest.series[place] : undefined;
    // The coarse levels of a piece from a block's middle are made where the files are.
    if (!series || first > 0) return undefined;
    const piece = new SamplePiece(series, 0, end);
    const items = new Float32Array(Math.max(0, Math.min(count, piece.itemCount(level) - from)));
    return piece.read(level, from, items.length, items).hitDiscarded ? undefined : items;
  }

  readAround(ref: PieceRef, sample: number, reach: number): { start: number; samples: Float32Array } | undefined {
    const start = Math.max(0, sample - reach);
    const samples = this.read(ref, 1, start, sample + reach + 1 - start);
    return samples && { start, samples };
  }
}

class LiveWriter implements BlockWriter {
  private readonly rates: number[];
  /** Of each channel the items of each level that were handed over. Levels are made once. */
  private readonly handed: number[][];

  constructor(
    private readonly store: LiveStore,
    private readonly owner: LiveStoreOwner,
    readonly block: RecordedBlock,
    private readonly series: readonly MemorySeries[],
    private readonly isRecorded: boolean,
  ) {
    this.rates = block.channels.map(({ samplesPerTick }) => samplesPerTick);
    this.handed = series.map(() => kLevels.map(() => 0));
  }

  append(channel: number, samples: Float32Array): void {
    const series = this.series[channel];
    const handed = this.handed[channel];
    if (!series || !handed) return;
    for (let at = 0; at < samples.length; at += kMostAtOnce) {
      series.append(samples.subarray(at, at + kMostAtOnce));
      if (series.samples - (handed[0] as number) >= kMostAtOnce) this.handOver();
    }
  }

  publish(): void {
    const ticks = completeTicks(this.series, this.rates);
    if (ticks > this.block.ticks) {
      this.block.ticks = ticks;
      const newest = this.newestAt(ticks);
      this.store.tell(SysEventType.kOnSamplingUpdate, { kind: 'grown', block: this.block.number, ticks, newest });
    }
    this.handOver();
  }

  private newestAt(ticks: number): NewestValues {
    const last = new Float32Array(this.series.length);
    const mean = new Float32Array(this.series.length);
    for (const [place, series] of this.series.entries()) {
      const rate = this.rates[place] as number;
      const end = samplesBeforeTick(ticks, rate);
      const count = Math.max(1, Math.round((kSecondsOfMean / this.block.secsPerTick) * rate));
      const piece = new SamplePiece(series, 0, undefined);
      last[place] = piece.sample(end - 1);
      const recent = piece.summary(end - count, end);
      mean[place] = recent.count > 0 ? recent.mean : Number.NaN;
    }
    return { last, mean };
  }

  comment({ tick, deviceInfo, ...made }: DeviceComment): void {
    if (!this.isRecorded) return;
    const id = this.store.nextCommentNumber();
    const comment = { ...made, id, blockIndex: 0, offsetInBlock: tick, block: this.block.number, tick };
    const info = deviceInfo && { deviceInfo };
    this.store.tell(SysEventType.kOnAnnotationEvent, { kind: 'commented', block: this.block.number, comment, info });
    this.owner.handOver({ kind: 'comment', store: this.store.number, comment });
  }

  end(): void {
    this.handOver();
    for (const one of this.series) one.finish();
    const { block } = this;
    block.ticks = completeTicks(this.series, this.rates);
    block.isFilling = false;
    const { number, ticks } = block;
    this.store.tell(SysEventType.kOnRecordEnd, { kind: 'ended', block: number, ticks, isKept: this.isRecorded });
    this.owner.handOver({ kind: 'end block', store: this.store.number });
    this.owner.handOver({ kind: 'write samples', store: this.store.number });
    this.owner.ended(this.store, number);
  }

  private handOver(): void {
    const parts = this.series.flatMap((series, channel) => {
      const handed = this.handed[channel] as number[];
      return kLevels.map((level, i) => {
        const items = series.itemsFrom(level, handed[i] as number);
        handed[i] = (handed[i] as number) + items.length;
        return items;
      });
    });
    const counts = parts.map(({ length }) => length);
    const items = new Float32Array(counts.reduce((sum, count) => sum + count, 0));
    if (items.length === 0) return;
    let at = 0;
    for (const part of parts) {
      items.set(part, at);
      at += part.length;
    }
    this.owner.handOver({ kind: 'samples', store: this.store.number, counts, items }, [items.buffer]);
  }
}
