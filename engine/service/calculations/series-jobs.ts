import type { Expression } from 'engine/functions/calls/expression';
import {
  type DescribedSignal,
  kCalculatedStore,
  kSeriesGrown,
  type SeriesState,
} from 'engine/protocol/calculation-messages';
import type { PieceRef } from 'engine/protocol/sample-messages';
import { kItemsPerChunk, type Level } from 'engine/samples/levels';
import type { SampleSource } from 'engine/samples/sample-source';
import type { CalculatedHolder } from '../samples/pieces';
import { ShiftedLevelsMaker } from '../samples/shifted-levels';
import type { Service } from '../service';
import { type Lane, Urgency } from '../workers/lane';
import type { StoreAccess } from '../workers/store-access';
import type { Advanced, Known } from '../workers/work';
import type { WorkerPool } from '../workers/worker-pool';
import { ComputedSeries } from './computed-series';
import { ScratchFile } from './scratch-file';

/** Results of one step: some milliseconds of work, so that what is urgent never waits long. */
const kMostAtOnce = 131_072;
/** The page hears of finished blocks no more often than this. */
const kTellEvery = 500;

/** Parts of a series that are worked out ahead: a view at its worst zoom needs nine. Those of places left behind make room. */
const kMostAhead = 12;

interface PartAhead {
  /** Until it is there, and when it cannot be had. */
  items: Float32Array | undefined;
  cancel: () => void;
}

interface Job {
  series: number;
  expression: Expression;
  results: ComputedSeries;
  signals: Record<string, DescribedSignal>;
  lane: Lane;
  isLive: boolean;
  /** A step is under way. */
  isBusy: boolean;
  /** There may be more to compute than the last step saw. */
  mayAdvance: boolean;
  waiting: (() => void)[];
  /** By level and position. */
  ahead: Map<string, PartAhead>;
}

/**
 * Computes calculated channels, a series for each block: in steps, while others wait their turn, and further whenever a
 * source grows. One that fails ends with the samples that it has; the others go on. What somebody looks at comes first where
 * it can be computed by itself.
 */
export class SeriesJobs implements CalculatedHolder {
  readonly shifted = new ShiftedLevelsMaker(undefined);
  private readonly jobs = new Map<number, Job>();
  /** Jobs by the recorded block or the series that they read. */
  private readonly readers = new Map<string, Set<Job>>();
  private readonly scratch = new ScratchFile();
  private readonly untold = new Set<Job>();
  private hasToldLately = false;
  /** Jobs on finished blocks with a step under way. */
  private busy = 0;

  constructor(
    private readonly service: Service,
    private readonly pool: WorkerPool,
    private readonly access: StoreAccess,
  ) {}

  get hasToldAll(): boolean {
    return this.untold.size === 0;
  }

  source(series: number): SampleSource | undefined {
    return this.jobs.get(series)?.results;
  }

  seriesId(series: number): number {
    return series;
  }

  start(series: number, expression: Expression, signals: Record<string, DescribedSignal>, isLive: boolean): void {
    const lane = isLive ? this.pool.liveLane : this.pool.freestLane;
    const results = new ComputedSeries(this.scratch);
    const job: Job = {
      ...{ series, expression, results, signals, lane, isLive },
      ...{ isBusy: false, mayAdvance: true, waiting: [], ahead: new Map() },
    };
    this.jobs.set(series, job);
    this.setBusy(job, true);
    for (const key of sourcesOf(job)) {
      const readers = this.readers.get(key);
      if (readers) readers.add(job);
      else this.readers.set(key, new Set([job]));
    }
    lane.add({
      urgency: this.urgencyOf(job),
      work: () => ({ kind: 'start', series, expression, signals }),
      done: () => {
        this.setBusy(job, false);
        this.advance(job);
      },
      failed: error => this.fail(job, error),
    });
  }

  drop(series: number): void {
    const job = this.jobs.get(series);
    if (!job) return;
    this.jobs.delete(series);
    this.untold.delete(job);
    for (const key of sourcesOf(job)) {
      const readers = this.readers.get(key);
      readers?.delete(job);
      if (readers?.size === 0) this.readers.delete(key);
    }
    if (!job.results.isFinished) {
      const ignore = () => {};
      job.lane.add({ urgency: Urgency.kLive, work: () => ({ kind: 'drop', series }), done: ignore, failed: ignore });
    }
    dropAhead(job);
    job.results.drop();
    this.settle(job);
  }

  dropAll(): void {
    for (const series of [...this.jobs.keys()]) this.drop(series);
  }

  close(): void {
    this.scratch.close();
  }

  /** More samples of a block are there, or its last ones. */
  grown(store: number, block: number): void {
    for (const job of this.readers.get(`${store}:${block}`) ?? []) this.mayGoOn(job);
  }

  /** A thread has died with everything that it knew. */
  laneLost(lane: Lane): void {
    for (const job of [...this.jobs.values()]) {
      if (job.lane === lane && !job.results.isFinished) this.fail(job, new Error('its thread has ended.'));
    }
  }

  whenComputed(series: number): Promise<void> {
    const job = this.jobs.get(series);
    if (!job || this.isIdle(job)) return Promise.resolve();
    return new Promise(resolve => job.waiting.push(resolve));
  }

  /**
   * Somebody looks at a place that the computation has not reached yet. Where results follow from the samples near them, they
   * are computed at once, and the page hears of it as of other new results.
   */
  itemsAhead(series: number, level: Level, first: number, count: number): Float32Array | undefined {
    const job = this.jobs.get(series);
    if (!job || job.isLive || job.results.isFinished || level === 8000) return undefined;
    if ((first + count) * level <= job.results.samples) return undefined;
    const position = Math.floor(first / kItemsPerChunk[level]);
    const part = job.ahead.get(`${level}:${position}`) ?? this.beginAhead(job, level, position);
    const start = first - position * kItemsPerChunk[level];
    return part?.items?.subarray(start, start + count);
  }

  private beginAhead(job: Job, level: Level, position: number): PartAhead | undefined {
    const known = this.knownTo(job);
    if (Object.values(known).some(({ isFinished }) => !isFinished)) return undefined;
    const key = `${level}:${position}`;
    const { expression, signals, ahead } = job;
    const samples = kItemsPerChunk[level] * level;
    const place = { known, level, from: position * samples, to: (position + 1) * samples };
    const part: PartAhead = { items: undefined, cancel: () => {} };
    ahead.set(key, part);
    part.cancel = this.pool.freestLane.add({
      urgency: Urgency.kAsked,
      work: () => ({ kind: 'part', expression, signals, ...place }),
      done: ({ samples: items }) => {
        if (!items || ahead.get(key) !== part) return;
        part.items = items;
        this.untold.add(job);
        this.tellSoon();
      },
      // Its turn comes with all others.
      failed: () => {},
    });
    // What was looked at before is not waited for any more.
    const [oldest] = ahead.keys();
    if (ahead.size > kMostAhead && oldest !== undefined) {
      ahead.get(oldest)?.cancel();
      ahead.delete(oldest);
    }
    return part;
  }

  private mayGoOn(job: Job): void {
    job.mayAdvance = true;
    this.advance(job);
  }

  private advance(job: Job): void {
    if (job.isBusy || !job.mayAdvance || job.results.isFinished) return;
    this.setBusy(job, true);
    job.lane.add({
      urgency: this.urgencyOf(job),
      work: () => {
        job.mayAdvance = false;
        return { kind: 'advance', series: job.series, known: this.knownTo(job), most: kMostAtOnce };
      },
      done: advanced => this.take(job, advanced),
      failed: error => this.fail(job, error),
    });
  }

  private take(job: Job, { samples, marks, isFinished }: Advanced): void {
    this.setBusy(job, false);
    if (!this.jobs.has(job.series)) {
      // What others have become meanwhile waits for this job too.
      this.tellSoon();
      return;
    }
    try {
      job.results.append(samples, marks);
      if (isFinished) job.results.finish();
    } catch (error) {
      this.fail(job, error as Error);
      return;
    }
    if (samples.length >= kMostAtOnce) job.mayAdvance = true;
    if (isFinished) dropAhead(job);
    if (samples.length > 0 || isFinished) this.changed(job);
    this.advance(job);
    this.tellSoon();
    if (this.isIdle(job)) this.settle(job);
  }

  private fail(job: Job, error: Error): void {
    this.setBusy(job, false);
    if (!this.jobs.has(job.series) || job.results.isFinished) return;
    dropAhead(job);
    this.service.log(`A calculation ended at sample ${job.results.samples}: ${error.message}`);
    try {
      job.results.finish();
    } catch {
      // The scratch file is full: what it has is what there is.
    }
    this.changed(job);
    this.tellSoon();
    this.settle(job);
  }

  private changed(job: Job): void {
    this.grown(kCalculatedStore, job.series);
    this.untold.add(job);
    if (job.isLive) this.tell([job]);
  }

  /** The first news at once, further ones together, the last ones when there is nothing more to wait for. */
  private tellSoon(): void {
    if (this.untold.size === 0 || (this.hasToldLately && this.busy > 0)) return;
    setImmediate(() => this.tell([...this.untold]));
    if (this.hasToldLately) return;
    this.hasToldLately = true;
    this.service.clock.after(kTellEvery, () => {
      this.hasToldLately = false;
      this.tellSoon();
    });
  }

  private tell(jobs: readonly Job[]): void {
    const states = jobs.map(({ series, results }): SeriesState => {
      const { samples, isFinished, newest } = results;
      return { series, samples, isFinished, newest };
    });
    for (const job of jobs) this.untold.delete(job);
    if (states.length > 0) this.service.send(kSeriesGrown, states);
  }

  private knownTo({ signals }: Job): Record<string, Known> {
    return Object.fromEntries(Object.entries(signals).map(([id, { piece }]) => [id, this.access.known(piece)]));
  }

  private setBusy(job: Job, isBusy: boolean): void {
    if (job.isBusy !== isBusy && !job.isLive) this.busy += isBusy ? 1 : -1;
    job.isBusy = isBusy;
  }

  private urgencyOf({ isLive }: Job): Urgency {
    return isLive ? Urgency.kLive : Urgency.kBackground;
  }

  /** Nothing more can be computed before a source grows. */
  private isIdle(job: Job): boolean {
    if (job.results.isFinished) return true;
    return !job.isBusy && !job.mayAdvance && sourcesOf(job).every(key => this.isSourceIdle(key));
  }

  private isSourceIdle(key: string): boolean {
    const [store, series] = key.split(':').map(Number);
    const job = store === kCalculatedStore && series !== undefined ? this.jobs.get(series) : undefined;
    return !job || this.isIdle(job);
  }

  private settle(job: Job): void {
    for (const resolve of job.waiting.splice(0)) resolve();
    for (const reader of this.readers.get(`${kCalculatedStore}:${job.series}`) ?? []) {
      if (this.isIdle(reader)) this.settle(reader);
    }
  }
}

function dropAhead({ ahead }: Job): void {
  for (const { cancel } of ahead.values()) cancel();
  ahead.clear();
}

function sourcesOf({ signals }: Job): string[] {
  const refs = Object.values(signals).flatMap(({ piece }): PieceRef[] => (piece ? [piece] : []));
  return [...new Set(refs.map(({ store, block }) => `${store}:${block}`))];
}
