import type { Expression } from 'engine/functions/calls/expression';
import {
  type DescribedSignal,
  kCalculatedStore,
  kDropSeries,
  kSeriesGrown,
  kStartSeries,
  kWantSeries,
  type SeriesState,
} from 'engine/protocol/calculation-messages';
import type { RecordedChannel } from 'engine/protocol/records';
import type { PieceRef } from 'engine/protocol/sample-messages';
import { samplesBeforeTick } from 'engine/samples/levels';
import { SamplePiece } from 'engine/samples/sample-piece';
import type { SampleSource } from 'engine/samples/sample-source';
import type { Connection } from '../connection';
import { getConnection } from '../current-connection';
import type { Block, ChannelData, Range } from '../dataset/block';

/** Seconds by which results that are made while their block is recorded may be behind, and still be called those of now. */
const kLate = 1;

/** What the results of a calculation are like in one block, known before any is computed. */
export interface ResultLook {
  setup: RecordedChannel;
  sampleAtTickZero: number;
  range: Range;
}

/** The results of a calculation in one block. The service computes them; the page knows how many there will be. */
export class ComputedData implements ChannelData {
  private readonly series = ++lastSeries;
  private computed = 0;
  private isComputed = false;
  private last = Number.NaN;
  private sourcesUntil = 0;
  private failure: string | undefined;

  constructor(
    private readonly block: Block,
    private readonly look: ResultLook,
    /** Of the source at whose samples the results stand. */
    private readonly lead: ChannelData,
    private readonly expression: Expression,
    private readonly signals: Record<string, DescribedSignal>,
    /** Its samples are made although nobody has asked for them yet. */
    private isWanted: boolean,
    private readonly tell: {
      /** More is there, from the turn on in which the page may say so. */
      grown(apply: () => void): void;
      failed(reason: string): void;
    },
  ) {
    listen();
    bySeries.set(this.series, this);
    this.start();
  }

  get setup(): RecordedChannel {
    return this.look.setup;
  }

  get range(): Range {
    return this.look.range;
  }

  /** Final when the block is, or nobody would ask for what comes later. */
  get samples(): number {
    return this.block.isFilling ? Math.min(this.computed, this.lead.samples) : this.lead.samples;
  }

  get hasData(): boolean {
    return this.lead.hasData;
  }

  get isFilling(): boolean {
    return this.block.isFilling || !this.isComputed;
  }

  get samplesPerTick(): number {
    return this.look.setup.samplesPerTick;
  }

  get sampleAtTickZero(): number {
    return this.look.sampleAtTickZero;
  }

  get piece(): PieceRef {
    return { store: kCalculatedStore, block: this.series, place: 0, first: 0 };
  }

  get local(): undefined {
    return undefined;
  }

  get newest(): number | undefined {
    return this.computed > 0 && this.computed === this.samples ? this.last : undefined;
  }

  /** What was recorded last is not in it yet, as while the drive is slow or the heart stands still: its end says nothing about now. */
  get isLate(): boolean {
    const { isFilling, ticks, secsPerTick } = this.block;
    return isFilling && !this.isComputed && ticks * secsPerTick - this.sourcesUntil > kLate;
  }

  get hasValues(): boolean {
    return this.computed > 0 || this.isComputed;
  }

  get hasFailed(): boolean {
    return this.failure !== undefined;
  }

  start(): void {
    const { series, expression, signals, isWanted } = this;
    getConnection().post(kStartSeries, { series, expression, signals, isLive: this.block.isFilling, isWanted });
  }

  /** In a new service, which has no results. */
  startAgain(): void {
    this.computed = 0;
    this.isComputed = false;
    this.sourcesUntil = 0;
    this.failure = undefined;
    this.start();
  }

  /** For whoever needs a value and cannot wait for it. */
  want(): void {
    if (this.isWanted) return;
    this.isWanted = true;
    getConnection().post(kWantSeries, { series: this.series });
  }

  grown({ samples, isFinished, newest, sourcesUntil, failure }: SeriesState): void {
    const isDropped = samples < this.computed;
    this.isWanted = !isDropped;
    const apply = () => {
      this.computed = samples;
      // Nobody asks for more of what has failed.
      this.isComputed = isFinished || failure !== undefined;
      this.last = newest;
      this.sourcesUntil = sourcesUntil;
    };
    // While the block fills, its own events tell of new samples, unless somebody may have asked for late ones in vain. What was
    // dropped is computed again for whoever asks.
    if ((this.block.isFilling && (!this.isLate || samples === this.computed)) || isDropped) apply();
    else this.tell.grown(apply);
    if (failure !== undefined && !this.hasFailed) this.tell.failed(failure);
    this.failure = failure;
  }

  drop(): void {
    bySeries.delete(this.series);
    getConnection().post(kDropSeries, { series: [this.series] });
  }
}

/** Stands for a result that has no value anywhere. What it is like may be known later, as when its devices are found. */
export class GapData implements ChannelData, SampleSource {
  readonly samplesPerTick = 1;
  readonly sampleAtTickZero = 0;
  readonly hasValues = true;
  readonly hasFailed = false;
  readonly isLate = false;
  readonly newest = Number.NaN;
  readonly piece = { store: kCalculatedStore, block: 0, place: 0, first: 0 };
  readonly isFinished = true;

  constructor(
    private readonly block: Block,
    private readonly getLook: () => Pick<ResultLook, 'setup' | 'range'>,
  ) {}

  get setup(): RecordedChannel {
    return this.getLook().setup;
  }

  get range(): Range {
    return this.getLook().range;
  }

  get samples(): number {
    return samplesBeforeTick(this.block.ticks, 1);
  }

  get hasData(): boolean {
    return this.samples > 0;
  }

  get isFilling(): boolean {
    return this.block.isFilling;
  }

  get local(): SamplePiece {
    return new SamplePiece(this, 0, undefined);
  }

  chunk(): Float32Array {
    return kGaps;
  }

  want(): void {}

  drop(): void {}
}

const kGaps = new Float32Array(64_000).fill(Number.NaN);

let lastSeries = 0;
const bySeries = new Map<number, ComputedData>();
let listeningTo: Connection | undefined;

function listen(): void {
  const connection = getConnection();
  if (connection === listeningTo) return;
  listeningTo = connection;
  bySeries.clear();
  connection.on(kSeriesGrown, states => {
    for (const state of states) bySeries.get(state.series)?.grown(state);
  });
  connection.onReopened(() => {
    for (const data of bySeries.values()) data.startAgain();
  });
}
