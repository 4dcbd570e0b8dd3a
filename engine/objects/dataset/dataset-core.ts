import { kFindPlace } from 'engine/devices/messages';
import { annotationsOn } from 'engine/functions/ranges/comments-in-range';
import { QelEnumDataType, RangeCalcCallbackFlags, SysEventType } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type {
  CommentInfo,
  RecordStart,
  SignalsData,
  SysEventAnnotationInfo,
  SysEventData,
} from 'engine/protocol/event-data';
import { kLoadRecording } from 'engine/protocol/file-messages';
import type { RecordedBlock, RecordedChannel, StoredAnnotation } from 'engine/protocol/records';
import {
  type BlockChange,
  type DatasetEvent,
  kCloseMemory,
  kCompleteComment,
  kDatasetEvent,
  kLevelsMade,
  kOpenMemory,
  kSetNextUnits,
} from 'engine/protocol/sample-messages';
import { kPing } from 'engine/protocol/service-messages';
import type { AnnotationRecord, TickPosition } from 'engine/protocol/types';
import { CalculatedChannels } from '../calculations/calculated-channels';
import type { Connection } from '../connection';
import { Core } from '../core';
import { getConnection } from '../current-connection';
import { RangeCalculations } from '../ranges/range-calculations';
import type { ConnectedManager, DeviceInput, InputToPlace, SampledDataset } from '../sampled-dataset';
import { UnitSysImpl } from '../units/unit';
import { Annotations } from './annotations';
import type { Block, BlockSource, ChannelData } from './block';
import { type Anchor, BlockList } from './block-list';
import { type Channel, Channels, type DataOfChannels } from './channels';
import { EventQueue } from './event-queue';
import { FakeSampling } from './fake-sampling';
import { ItemReader } from './item-reader';
import type { RecordedInputs } from './recorded-inputs';
import { ValueReader } from './sample-requests';

let lastNumber = 0;
let lastMemoryStore = 0;

/** The position whose values are subtracted, against the recorded block itself. */
interface DeltaReference {
  /** Empty: all channels. */
  ids: readonly string[];
  anchor: Anchor;
}

/** Datasets by the stores that the service samples into for them. */
const byStore = new Map<number, DatasetCore>();
const all = new Set<DatasetCore>();

/**
 * The structure of a dataset: blocks, channels, units and annotations. Every call from the page is answered from here; it
 * changes by such a call, or by an event of the service in the turn in which that is delivered.
 */
export class DatasetCore extends Core implements SampledDataset, DataOfChannels {
  /** A recording's path in its project. */
  id: string;
  readonly events = new EventQueue();
  readonly blocks = new BlockList();
  readonly annotations = new Annotations(this.blocks);
  readonly channels: Channels;
  readonly values = new ValueReader(channelIds =>
    this.raise(SysEventType.kOnUpdateChannels, { type: 'signals data', channelIds, appended: true }),
  );
  readonly items = new ItemReader();
  manager: ConnectedManager | undefined;
  /** The highest block number and device comment of the file that were taken over. */
  lastBlock = 0;
  lastComment = 0;
  nextCalculated = 1;
  readonly fake = new FakeSampling(this);
  readonly calculations = new CalculatedChannels(this);
  readonly rangeCalculations = new RangeCalculations();
  /** Of this session: the page sends it again after loading. */
  private delta: DeltaReference | undefined;
  /** Comments of devices that the page has not completed with their subject yet. */
  private readonly uncompleted = new Set<number>();
  private sampledStore: number | undefined;
  /** Found on opening, where it goes on: it will follow the other blocks when somebody listens, with all events behind it. */
  hidden: RecordedBlock | undefined;
  private isHeard = true;
  private readonly early: DatasetEvent[] = [];
  /** Since the recording was opened: a service that dies may not have written all of them. */
  private readonly sampled = new Set<BlockSource>();
  private readonly held: Core[];
  /** The recording that it is part of: who holds one holds the other. */
  private readonly owner: Core | undefined;

  /** Without an id and a store it belongs to no file and is sampled into memory. */
  constructor(options: { id?: string; store?: number; slots?: number; holds?: Core[]; owner?: Core } = {}) {
    super();
    this.owner = options.owner;
    this.id = options.id ?? `memory-${++lastNumber}`;
    this.channels = new Channels(options.slots ?? 0, this);
    this.channels.names.onRenamed = ids =>
      this.rangeCalculations.changed(RangeCalcCallbackFlags.kRangeCalcNameChange, ids);
    // What the samples lie in must stay open as long as they are shown.
    this.held = (options.holds ?? []).map(core => core.retain());
    this.annotations.onChanged = () => this.rangeCalculations.changed(RangeCalcCallbackFlags.kRangeCalcCommentChange);
    if (options.store !== undefined) listen();
    all.add(this);
    if (options.store !== undefined) this.joinStore(options.store);
  }

  get store(): number {
    if (this.sampledStore === undefined) {
      listen();
      all.add(this);
      const store = --lastMemoryStore;
      getConnection().post(kOpenMemory, { store });
      this.joinStore(store);
      return store;
    }
    return this.sampledStore;
  }

  /** It has a file of its own. */
  get isRecorded(): boolean {
    return this.sampledStore !== undefined && this.sampledStore > 0;
  }

  get fillingBlock(): Block | undefined {
    const last = this.blocks.blocks.at(-1);
    return last?.isFilling ? last : undefined;
  }

  raise<Type extends SysEventType>(type: Type, data?: SysEventData<Type>, apply?: () => void): void {
    this.events.raise(type, data, apply);
  }

  afterEvents(work: () => void): void {
    this.events.add(work);
  }

  get slotsWithData(): number {
    return this.blocks.recordedInputs.slotCount;
  }

  recordedAs(id: string): readonly RecordedChannel[] {
    return this.withHidden(id, this.blocks.recordedInputs);
  }

  shownAs(id: string): readonly RecordedChannel[] {
    return this.withHidden(id, this.blocks.shownInputs);
  }

  private withHidden(id: string, inputs: RecordedInputs): readonly RecordedChannel[] {
    const hidden = this.hidden?.channels.find(channel => channel.id === id);
    return hidden ? [...inputs.get(id), hidden] : inputs.get(id);
  }

  isSource(id: string): boolean {
    return this.calculations.dependentsOf([id]).length > 0;
  }

  defaultNameOf(channelId: string): string | undefined {
    return this.channels.find(channelId)?.defaultName;
  }

  unitToCome(channelId: string): UnitSysImpl | undefined {
    const channel = this.channels.find(channelId);
    return channel && UnitSysImpl.from(this.channels.unitToCome(channel).getTwoPointConversionValues());
  }

  setInputs(inputs: readonly (DeviceInput | undefined)[]): void {
    this.channels.setInputs(inputs);
    this.sendUnitsToCome();
    this.rangeCalculations.channelsChanged();
    this.calculations.followDataToCome();
  }

  placeInputs(inputs: readonly InputToPlace[], taken?: Iterable<number>): number[] {
    return this.channels.placeInputs(inputs, taken);
  }

  /** The block, or undefined for an index without one. −1 is the last block. */
  block(index: number): Block | undefined {
    return this.blocks.blocks[index === -1 ? this.blocks.blocks.length - 1 : index];
  }

  data(block: Block, id: string): ChannelData | undefined {
    return this.channels.find(id)?.calculated?.inBlock(block) ?? block.channel(id);
  }

  /** Of every channel that the block has. */
  allData(block: Block): ChannelData[] {
    return [...this.channels.all].flatMap(({ id, calculated }) =>
      calculated?.isHidden ? [] : (this.data(block, id) ?? []),
    );
  }

  /** The samples of a channel between two positions, block by block. −1 is the last block. */
  ranges(id: string, startBlock: number, startOffset: number, endBlock: number, endOffset: number) {
    const last = endBlock === -1 ? this.blocks.blocks.length - 1 : endBlock;
    return this.blocks.blocks.flatMap((block, index) => {
      const data = index >= startBlock && index <= last ? this.data(block, id) : undefined;
      if (!data) return [];
      const sampleAt = (offset: number) =>
        Math.ceil(block.tickAt(offset) * data.samplesPerTick + data.sampleAtTickZero - 1e-9);
      const from = index === startBlock ? Math.max(0, sampleAt(startOffset)) : 0;
      // A position without length still has the sample at it.
      const to = index === last ? Math.min(data.samples, Math.max(sampleAt(endOffset), from + 1)) : data.samples;
      return [{ block, data, from, to }];
    });
  }

  get secsPerTickToCome(): number {
    const rates = [...this.channels.all].flatMap(({ input }) =>
      input?.willSample ? input.settings.samplesPerSec : [],
    );
    const fastest = Math.max(0, ...rates);
    return fastest > 0 ? Number((1 / fastest).toPrecision(15)) : 0.001;
  }

  /** Removes all data of a dataset that is sampled into memory. */
  clear(): void {
    this.fake.clear();
  }

  /** Relative results are differences from the values there, of these channels or, without any, of all. */
  setDelta(ids: readonly string[], index: number, offset: number): void {
    const block = this.block(index);
    const anchor = block && this.blocks.anchor(block, block.tickWithin(offset));
    this.delta = anchor && { ids, anchor };
    this.rangeCalculations.changed(RangeCalcCallbackFlags.kRangeCalcMarkerChange);
  }

  clearDelta(): void {
    if (!this.delta) return;
    this.delta = undefined;
    this.rangeCalculations.changed(RangeCalcCallbackFlags.kRangeCalcMarkerChange);
  }

  /** Where the delta reference of a channel stands now. */
  deltaOf(id: string): { block: Block; offset: number } | undefined {
    const { delta } = this;
    if (!delta || (delta.ids.length > 0 && !delta.ids.includes(id))) return undefined;
    const found = this.blocks.find(delta.anchor);
    return found && { block: found.block, offset: delta.anchor.tick - found.block.first };
  }

  /** Data was deleted or brought back. */
  blocksChanged(): void {
    this.values.forget();
    this.calculations.followBlocks();
    this.rangeCalculations.changed(RangeCalcCallbackFlags.kRangeCalcChangedData);
  }

  /** Tells whether an annotation is on one of these signals. */
  annotationsOn(ids: readonly string[]): (annotation: AnnotationRecord) => boolean {
    const { channels } = this;
    return annotationsOn(
      ids,
      channels.named.map(channel => ({ id: channel.id, subject: channels.subjectOf(channel) })),
    );
  }

  /** The first change to a device's comment completes it; the service stores it with the comment. */
  updateAnnotation(record: AnnotationRecord): void {
    this.annotations.set(record);
    if (!this.uncompleted.delete(record.id) || this.sampledStore === undefined) return;
    const stored = this.annotations.stored(record.id);
    if (!stored) return;
    this.annotations.noteOfService(record.id);
    getConnection().post(kCompleteComment, { store: this.sampledStore, comment: stored });
  }

  /** Behind every event that the service has sent by now. */
  afterServiceEvents(work: () => void): void {
    getConnection().request(kPing, {}, () => this.events.add(work));
  }

  requireChannel(id: string): Channel {
    const channel = this.channels.find(id);
    if (!channel) throw new ZorbelError(`There is no channel "${id}".`, 'CHANNEL');
    return channel;
  }

  outputTypeOf(id: string): number {
    const hasEvents = this.channels.find(id)?.calculated?.hasEvents;
    return hasEvents ? QelEnumDataType.kQelEnumDataTypeEventOrFloatEx : QelEnumDataType.Float;
  }

  /** Units of data to come are those of a block from its beginning, even when the page is dead by then. */
  sendUnitsToCome(): void {
    const units: Record<string, ReturnType<UnitSysImpl['getTwoPointConversionValues']>> = {};
    for (const [id, unit] of this.channels.conversionsToCome()) units[id] = unit.getTwoPointConversionValues();
    if (this.sampledStore !== undefined) getConnection().post(kSetNextUnits, { store: this.sampledStore, units });
  }

  unitsAtRecording({ recorded }: Pick<BlockSource, 'recorded'>): Map<string, UnitSysImpl> {
    const units = new Map<string, UnitSysImpl>();
    for (const { id, unit, basePrefix } of recorded.channels) {
      if (unit) units.set(id, UnitSysImpl.from(unit).withBasePrefix(basePrefix));
    }
    return units;
  }

  setFilling(recorded: RecordedBlock | undefined): void {
    this.hidden = recorded;
    this.isHeard = recorded === undefined;
  }

  announceFilling(): void {
    if (this.isHeard) return;
    this.isHeard = true;
    this.events.add(() => {
      const { hidden } = this;
      if (!hidden) return;
      this.hidden = undefined;
      const { data, comments } = this.begin(hidden);
      this.events.handler(null, SysEventType.kOnRecordStart, data);
      for (const id of comments) {
        const annotationSys = this.annotations.get(id);
        if (annotationSys) this.raise(SysEventType.kOnAnnotationEvent, { annotationSys });
      }
    });
    for (const event of this.early.splice(0)) this.events.add(() => this.carryOut(event));
  }

  /** Values shown before have changed. */
  raiseDataChanged(channelIds: string[]): void {
    this.raise(SysEventType.kOnUpdateChannels, { type: 'signals data', channelIds }, () => this.values.forget());
  }

  /** What the page asked for while there was no service, or had on its way, has failed. It can have that now; what it has holds. */
  serviceReplaced(): void {
    this.rangeCalculations.serviceReplaced();
    // The end of a block makes them look again by itself.
    if (this.fillingBlock) return;
    const data: SignalsData = { type: 'signals data', channelIds: [], appended: true };
    this.raise(SysEventType.kOnUpdateChannels, data, () => {
      data.lostFrom = this.dropUnwritten();
    });
  }

  /**
   * What a service that died had not written is gone with it, like what was only monitored. Answers from where on recorded data are
   * gone: they are written in their order.
   */
  private dropUnwritten(): TickPosition | undefined {
    const monitored = [...this.sampled].filter(({ recorded }) => recorded.number <= 0);
    for (const source of monitored) this.leave(source);
    // Without a service, what the page knows of the others is the best that anybody knows.
    const stored = this.sampled.size > 0 ? this.storedBlocks() : undefined;
    if (!stored) return undefined;
    const ticksOf = ({ recorded }: BlockSource) => stored.find(({ number }) => number === recorded.number)?.ticks;
    const lost = [...this.sampled].filter(source => ticksOf(source) !== source.recorded.ticks);
    if (lost.length === 0) return undefined;
    const { blocks } = this.blocks;
    const leftOf = ({ source, first }: Block) => Math.max(0, (ticksOf(source) ?? 0) - first);
    const blockIndex = blocks.findIndex(block => lost.includes(block.source) && leftOf(block) < block.ticks);
    const firstToGo = blocks[blockIndex];
    const lostFrom = firstToGo && { blockIndex, offsetInBlock: leftOf(firstToGo) };
    for (const source of lost) {
      const ticks = ticksOf(source);
      source.newest = undefined;
      if (ticks === undefined) {
        this.leave(source);
        continue;
      }
      source.recorded.ticks = ticks;
      this.annotations.dropMarksFrom(source, ticks);
    }
    this.values.forget();
    return lostFrom;
  }

  private storedBlocks(): readonly RecordedBlock[] | undefined {
    try {
      return getConnection().ask(kLoadRecording, { file: this.store }).blocks;
    } catch {
      return undefined;
    }
  }

  private leave(source: BlockSource): void {
    this.sampled.delete(source);
    this.blocks.drop(source);
    this.annotations.dropIn(source);
    this.calculations.followBlocks();
  }

  /** The service knows it at once, and before the page hears of these samples. */
  placeSampledAt(date: number): TickPosition | undefined {
    const place = this.findPlace(date);
    const source = place && this.sourceOf(place.block);
    const shown = source && this.blocks.find({ source, tick: place.tick, isAtEnd: false });
    return shown && { blockIndex: shown.index, offsetInBlock: place.tick - shown.block.first };
  }

  private findPlace(date: number): { block: number; tick: number } | undefined {
    try {
      return getConnection().ask(kFindPlace, { store: this.store, date }) ?? undefined;
    } catch {
      return undefined; // It is dead, and samples nothing.
    }
  }

  private sourceOf(block: number): BlockSource | undefined {
    return this.blocks.all.find(({ recorded, store }) => recorded.number === block && store === this.store);
  }

  /** Exact items of a cut block are there; those handed out before were only near. */
  levelsMade(store: number, block: number, place: number, first: number): void {
    const ids = this.blocks.blocks.flatMap(shown => {
      if (shown.source.store !== store || shown.source.recorded.number !== block) return [];
      const id = shown.source.recorded.channels[place]?.id;
      return id !== undefined && shown.channel(id)?.piece.first === first ? [id] : [];
    });
    if (ids.length > 0) this.raiseDataChanged(ids);
  }

  endFilling(): void {
    const block = this.fillingBlock;
    if (!block) return;
    const { source } = block;
    this.raise(SysEventType.kOnRecordEnd, undefined, () => {
      source.recorded.isFilling = false;
      source.newest = undefined;
      const lostFrom = this.dropUnwritten();
      if (lostFrom === undefined) return;
      this.raise(SysEventType.kOnUpdateChannels, { type: 'signals data', channelIds: [], appended: true, lostFrom });
    });
  }

  /** Takes an event of the service, in its turn. */
  receive(event: DatasetEvent): void {
    if (this.isHeard) {
      this.events.deliver(() => this.carryOut(event));
      return;
    }
    // Of a block's growth only the last word counts.
    const [last, now] = [this.early.at(-1)?.change, event.change];
    if (last?.kind === 'grown' && now?.kind === 'grown' && last.block === now.block) this.early.pop();
    this.early.push(event);
  }

  override retain(): this {
    if (this.owner) this.owner.retain();
    else super.retain();
    return this;
  }

  override letGo(): void {
    if (this.owner) this.owner.letGo();
    else super.letGo();
  }

  /** Called by its owner; anybody else lets go. */
  end(): void {
    all.delete(this);
    this.calculations.end();
    if (this.sampledStore !== undefined) {
      byStore.delete(this.sampledStore);
      if (this.sampledStore < 0) getConnection().post(kCloseMemory, { store: this.sampledStore });
    }
    for (const core of this.held) core.letGo();
  }

  static all(): Iterable<DatasetCore> {
    return all;
  }

  private joinStore(store: number): void {
    this.sampledStore = store;
    byStore.set(store, this);
    this.sendUnitsToCome();
  }

  private carryOut({ type, data, change }: DatasetEvent): void {
    const applied = change && this.apply(change);
    if (applied === 'unknown') return;
    this.events.handler(null, type, applied ?? data);
  }

  /** Answers the data of event 1, and the comments made before the page saw the block. */
  private begin(recorded: RecordedBlock): { data: RecordStart; comments: number[] } {
    const source = { store: this.store, recorded, newest: undefined };
    this.sampled.add(source);
    this.addBlock(source);
    this.lastBlock = Math.max(this.lastBlock, recorded.number);
    const blockIndex = this.blocks.blocks.length - 1;
    const comments = this.annotations.adopt(source, blockIndex);
    const { flags, ticks, secsPerTick } = recorded;
    return {
      data: { recordFlags: flags, blockIndex, blockLengthTicks: ticks, blockSecsPerTick: secsPerTick },
      comments,
    };
  }

  /** Changes the structure; answers the event's data, or "unknown" for a block that the page does not show. */
  private apply(change: BlockChange): object | undefined | 'unknown' {
    const number = change.kind === 'begun' ? change.block.number : change.block;
    const source = this.sourceOf(number);
    // An event that was on its way when the recording was opened may tell of a block that was found there.
    if (change.kind === 'begun') return source ? 'unknown' : this.begin(change.block).data;
    if (!source) return 'unknown';
    if (change.kind === 'commented') return this.applyComment(source, change.comment, change.info);
    this.applyTo(source.recorded, change);
    const { ticks, secsPerTick } = source.recorded;
    this.rangeCalculations.grown(this.blocks.blocks.length - 1, ticks * secsPerTick, change.kind === 'ended');
    if (change.kind === 'grown') {
      source.newest = change.newest;
    } else if (!change.isKept) {
      this.leave(source);
    }
    return undefined;
  }

  /** Calculated channels are in it from the beginning, with the units of data to come. */
  private addBlock(source: BlockSource): void {
    const units = this.unitsAtRecording(source);
    const recorded = new Set(source.recorded.channels.map(({ id }) => id));
    for (const [id, unit] of this.channels.conversionsToCome()) if (!recorded.has(id)) units.set(id, unit);
    this.blocks.add(source, units);
    // What is only monitored leaves nothing.
    if (source.recorded.number > 0) this.channels.recordingBegins(source.recorded.channels);
    this.calculations.followBlocks();
  }

  private applyTo(recorded: RecordedBlock, change: BlockChange): void {
    if (change.kind !== 'grown' && change.kind !== 'ended') return;
    recorded.ticks = change.kind === 'ended' ? change.ticks : Math.max(recorded.ticks, change.ticks);
    if (change.kind === 'ended') recorded.isFilling = false;
  }

  private applyComment(
    source: BlockSource,
    comment: StoredAnnotation,
    info: CommentInfo | undefined,
  ): SysEventAnnotationInfo | 'unknown' {
    this.annotations.restore(comment, source);
    this.annotations.onChanged();
    this.lastComment = Math.max(this.lastComment, comment.id);
    this.annotations.noteOfService(comment.id);
    this.uncompleted.add(comment.id);
    const annotationSys = this.annotations.get(comment.id);
    return annotationSys ? { ...info, annotationSys } : 'unknown';
  }
}

let listeningTo: Connection | undefined;

/** Leads the service's events to their datasets. */
function listen(): void {
  const connection = getConnection();
  if (connection === listeningTo) return;
  listeningTo = connection;
  byStore.clear();
  all.clear();
  connection.on(kDatasetEvent, event => byStore.get(event.store)?.receive(event));
  connection.on(kLevelsMade, ({ store, block, place, first }) => {
    for (const dataset of all) dataset.levelsMade(store, block, place, first);
  });
  connection.onReopened(() => {
    for (const [store, dataset] of byStore) {
      if (store < 0) connection.post(kOpenMemory, { store });
      dataset.sendUnitsToCome();
    }
    for (const dataset of all) dataset.serviceReplaced();
  });
}
