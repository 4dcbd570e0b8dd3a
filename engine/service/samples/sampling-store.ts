import { DeviceEvent, SamplingRecordFlags, SysEventType, TMessageFlags, TMessageSeverity } from 'engine/protocol/enums';
import type { SysEventData } from 'engine/protocol/event-data';
import type { BlockSetup, RecordedBlock } from 'engine/protocol/records';
import { type BlockChange, kDatasetEvent } from 'engine/protocol/sample-messages';
import type { UnitValues } from 'engine/protocol/types';
import { samplesBeforeTick } from 'engine/samples/levels';
import { completeTicks, MemorySeries, type PutAway } from 'engine/samples/memory-series';
import { SamplePiece } from 'engine/samples/sample-piece';
import type { SampleSource } from 'engine/samples/sample-source';
import type { ScratchFile } from '../calculations/scratch-file';
import type { Service } from '../service';
import type { BlockWriter, DeviceComment, SamplingStore } from './block-writer';
import type { FileBlocks, FillingBlock } from './file-blocks';
import { ShiftedLevelsMaker } from './shifted-levels';

const kSecondsKept = 600;

type WritableSeries = SampleSource & { append(samples: Float32Array): void; finish(): void };

/** Samples into a recording's file. Of what is not recorded only the newest minutes are kept, for this run. */
export class Store implements SamplingStore {
  onWriteFailure: ((message: string) => void) | undefined;
  /** Called behind the event that tells the page. */
  onGrown: (block: number) => void = () => {};
  /** Set by the page for data to come; the units of a block are those at its beginning. */
  units: Record<string, UnitValues> = {};
  /** Said again with each block: whoever starts a run takes the messages of the former one from the user. */
  lastingWarning: string | undefined;
  readonly shifted: ShiftedLevelsMaker;
  private readonly inMemory = new Map<number, MemorySeries[]>();
  private lastInMemory = 0;
  private lastCommentInMemory = -1;
  private filling: RecordedBlock | undefined;
  private holders = 0;

  constructor(
    readonly number: number,
    private readonly service: Service,
    private readonly scratch: ScratchFile,
    /** Its path changes when it is renamed. */
    private readonly file: { readonly path: string } | undefined,
    readonly blocks: FileBlocks | undefined,
    shifted?: ShiftedLevelsMaker,
    private readonly onLetGo: () => void = () => {},
  ) {
    this.shifted = shifted ?? new ShiftedLevelsMaker(undefined);
  }

  get filePath(): string | undefined {
    return this.file?.path;
  }

  /** The block being sampled, for a page that comes while one fills. */
  get fillingBlock(): RecordedBlock | undefined {
    return this.filling;
  }

  get isHeld(): boolean {
    return this.holders > 0;
  }

  close(): void {
    for (const block of [...this.inMemory.keys()]) this.drop(block);
  }

  hold(): () => void {
    this.holders++;
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      if (--this.holders === 0) this.onLetGo();
    };
  }

  begin(setup: BlockSetup): BlockWriter {
    const channels = setup.channels.map(channel => {
      const unit = this.units[channel.id];
      return unit ? { ...channel, unit } : channel;
    });
    const isRecorded = (setup.flags & SamplingRecordFlags.kOnlineNotRecordedMask) === 0;
    const inFile = isRecorded ? this.blocks?.begin({ ...setup, channels }) : undefined;
    const block = inFile?.block ?? { ...setup, channels, number: --this.lastInMemory, ticks: 0, isFilling: true };
    const series =
      inFile?.series ?? channels.map(channel => this.memorySeries(setup.secsPerTick, channel.samplesPerTick));
    if (!inFile) this.inMemory.set(block.number, series as MemorySeries[]);
    this.filling = block;
    this.tell(SysEventType.kOnRecordStart, { kind: 'begun', block });
    if (this.lastingWarning) this.warn(this.lastingWarning);
    return new Writer(this, block, series, inFile, isRecorded);
  }

  raise<Type extends SysEventType>(type: Type, data?: SysEventData<Type>): void {
    this.service.send(kDatasetEvent, { store: this.number, type, data });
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

  tell(type: SysEventType, change: BlockChange): void {
    this.service.send(kDatasetEvent, { store: this.number, type, change });
    if (change.kind === 'grown' || change.kind === 'ended') this.onGrown(change.block);
  }

  /** The block has ended; unless it is kept, its samples are gone. */
  ended(block: RecordedBlock, isKept: boolean): void {
    this.filling = undefined;
    if (!isKept) this.drop(block.number);
    this.tell(SysEventType.kOnRecordEnd, { kind: 'ended', block: block.number, ticks: block.ticks, isKept });
  }

  nextCommentNumber(): number {
    this.lastCommentInMemory += 2;
    return this.blocks?.nextCommentNumber() ?? this.lastCommentInMemory;
  }

  source(block: number, place: number): SampleSource | undefined {
    return block < 0 ? this.inMemory.get(block)?.[place] : this.blocks?.source(block, place);
  }

  /** Names a series among those of this store. */
  seriesId(block: number, place: number): number {
    return block < 0 ? block * 1000 - place : (this.blocks?.seriesId(block, place) ?? 0);
  }

  private memorySeries(secsPerTick: number, samplesPerTick: number): MemorySeries {
    return new MemorySeries(Math.ceil((kSecondsKept / secsPerTick) * samplesPerTick), items => this.putAway(items));
  }

  private putAway(items: Float32Array): PutAway {
    try {
      const stored = this.scratch.put(items);
      return { read: () => this.scratch.get(stored), remove: () => this.scratch.remove(stored) };
    } catch {
      // Without room it counts as older than what is kept; whoever samples goes on.
      return { read: () => undefined, remove: () => {} };
    }
  }

  private drop(block: number): void {
    for (const one of this.inMemory.get(block) ?? []) one.drop();
    this.inMemory.delete(block);
  }
}

class Writer implements BlockWriter {
  private readonly rates: number[];

  constructor(
    private readonly store: Store,
    readonly block: RecordedBlock,
    private readonly series: readonly WritableSeries[],
    private readonly inFile: FillingBlock | undefined,
    private readonly isRecorded: boolean,
  ) {
    this.rates = block.channels.map(({ samplesPerTick }) => samplesPerTick);
  }

  append(channel: number, samples: Float32Array): void {
    this.series[channel]?.append(samples);
  }

  publish(): void {
    const ticks = completeTicks(this.series, this.rates);
    if (ticks <= this.block.ticks) return;
    this.block.ticks = ticks;
    const newest = Float32Array.from(this.series, (source, place) =>
      new SamplePiece(source, 0, undefined).sample(samplesBeforeTick(ticks, this.rates[place] as number) - 1),
    );
    this.store.tell(SysEventType.kOnSamplingUpdate, { kind: 'grown', block: this.block.number, ticks, newest });
  }

  comment({ tick, deviceInfo, ...made }: DeviceComment): void {
    if (!this.isRecorded) return;
    const id = this.store.nextCommentNumber();
    const comment = { ...made, id, blockIndex: 0, offsetInBlock: tick, block: this.block.number, tick };
    this.store.blocks?.writeComment(comment);
    const info = deviceInfo && { deviceInfo };
    this.store.tell(SysEventType.kOnAnnotationEvent, { kind: 'commented', block: this.block.number, comment, info });
  }

  end(): void {
    if (this.inFile) {
      try {
        this.store.blocks?.end(this.inFile);
      } catch {
        // The samples wait for their file, as before.
      }
    } else {
      for (const one of this.series) one.finish();
      this.block.ticks = completeTicks(this.series, this.rates);
      this.block.isFilling = false;
    }
    this.store.ended(this.block, this.isRecorded);
  }
}
