import { ExpressionRun } from 'engine/functions/run/run-expression';
import {
  kCalculatedStore,
  kSeriesGrown,
  type SeriesDescription,
  type SeriesState,
} from 'engine/protocol/calculation-messages';
import { ZorbelError } from 'engine/protocol/error';
import type { PieceRef } from 'engine/protocol/sample-messages';
import type { Level } from 'engine/samples/levels';
import type { SampleSource } from 'engine/samples/sample-source';
import type { Kept, MemoryBudget } from '../memory-budget';
import type { CalculatedHolder, NeededSeries } from '../samples/pieces';
import { ShiftedLevelsMaker } from '../samples/shifted-levels';
import type { Service } from '../service';
import { type Lane, Urgency } from '../workers/lane';
import { PieceReader } from '../workers/piece-reader';
import type { StoreAccess } from '../workers/store-access';
import type { Advanced, Computation } from '../workers/work';
import type { WorkerPool } from '../workers/worker-pool';
import { ComputedSeries } from './computed-series';
import { PartsAhead } from './parts-ahead';
import { ResultRooms } from './result-rooms';
import { ScratchFile } from './scratch-file';
import { type RunOwner, type SeriesRun, SpreadRun, SteadyRun } from './series-run';

/** The page hears of finished blocks no more often than this. */
const kTellEvery = 500;
/** Milliseconds for which results that somebody has looked at do not give way to others that are only looked at. */
const kInUse = 10_000;

/** A computation that needs more memory, for a long window over a fast signal, runs alone. */
const kMuchMemory = 256e6;

type State =
  /** Nobody has wanted it yet, or its results were dropped. */
  | { kind: 'described' }
  | { kind: 'waiting' }
  /** `bytes` is the memory that it needs, for which caches give way. */
  | { kind: 'computing'; run: SeriesRun; bytes: number; room: Kept }
  | { kind: 'finished' }
  /** It has the samples that were computed by then. */
  | { kind: 'failed'; reason: string };

interface Job extends SeriesDescription {
  state: State;
  results: ComputedSeries;
  /** Seconds of the block: what devices have sampled since is not in the results yet. */
  sourcesUntil: number;
  /** Seconds of the block until which the last result may be that of now, whatever the sources have. */
  currentUntil: number;
  /** A thread has died while it was computed there. */
  hasLostThread: boolean;
  usedAt: number;
  /** Questions that wait for its results, or are being answered with them: until then these stay. */
  askers: number;
  whenIdle: (() => void)[];
  ahead: PartsAhead;
}

/**
 * Computes calculated channels, a series for each block: those of growing blocks at once and whenever a source grows, others
 * when somebody wants their samples, one after the other in each thread, so that only few of them need memory. One that fails
 * keeps the samples that it has and says why the rest is missing.
 */
export class SeriesJobs implements CalculatedHolder {
  readonly shifted: ShiftedLevelsMaker;
  private readonly jobs = new Map<number, Job>();
  /** Jobs by the recorded block or the series that they read. */
  private readonly readers = new Map<string, Set<Job>>();
  private readonly scratch: ScratchFile;
  private readonly rooms: ResultRooms;
  /** In the order of their turns. */
  private waiting: Job[] = [];
  /** Somebody has looked at these in this turn of the service. */
  private readonly looked = new Set<Job>();
  /** Whose turn it is in each thread, until it is finished or waits for a source. */
  private readonly inTurn = new Map<Lane, Job>();
  /** Questions that have all results they need. */
  private answering = 0;
  /** The drive does not hold the results of several at once: each is computed when nobody else is at work. */
  private isCramped = false;
  /** Whose results are being put away. */
  private storing: Job | undefined;
  private readonly untold = new Set<Job>();
  private hasToldLately = false;

  constructor(
    private readonly service: Service,
    private readonly pool: WorkerPool,
    private readonly access: StoreAccess,
    private readonly memory: MemoryBudget,
  ) {
    this.shifted = new ShiftedLevelsMaker(undefined, memory);
    this.rooms = new ResultRooms(memory);
    this.scratch = new ScratchFile(memory, () => this.makeRoom());
  }

  get hasToldAll(): boolean {
    return this.untold.size === 0;
  }

  start(description: SeriesDescription): void {
    const { isLive, isWanted } = description;
    const job: Job = {
      ...description,
      state: { kind: 'described' },
      results: new ComputedSeries(this.scratch),
      sourcesUntil: 0,
      currentUntil: Number.POSITIVE_INFINITY,
      hasLostThread: false,
      usedAt: this.service.clock.now(),
      askers: 0,
      whenIdle: [],
      ahead: new PartsAhead(
        this.pool,
        () => {
          const computation = this.describe(job);
          return isComplete(computation) ? computation : undefined;
        },
        () => {
          this.untold.add(job);
          this.tellSoon();
        },
      ),
    };
    this.jobs.set(job.series, job);
    for (const key of sourcesOf(job)) {
      const readers = this.readers.get(key);
      if (readers) readers.add(job);
      else this.readers.set(key, new Set([job]));
    }
    if (isLive) this.begin(job, this.pool.liveLane);
    else if (isWanted) this.queue(job);
  }

  /** Somebody needs samples of it. What is looked at now comes before all that was wanted earlier. */
  want(series: number): void {
    const job = this.jobs.get(series);
    if (!job) return;
    job.usedAt = this.service.clock.now();
    if (job.state.kind === 'described') this.queue(job);
    if (job.state.kind !== 'waiting') return;
    if (this.looked.size === 0) queueMicrotask(() => this.putLookedFirst());
    this.looked.add(job);
  }

  source(series: number): SampleSource | undefined {
    this.want(series);
    return this.jobs.get(series)?.results;
  }

  seriesId(series: number): number {
    return series;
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
    this.leave(job, { kind: 'finished' });
    job.ahead.drop();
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
    for (const job of this.readers.get(`${store}:${block}`) ?? []) {
      if (job.state.kind === 'computing') job.state.run.advance();
    }
  }

  /** A thread has died with everything that it knew. */
  laneLost(lane: Lane): void {
    const runs = new Map([...this.jobs.values()].map(job => [job, job.state.kind === 'computing' && job.state.run]));
    for (const [job, run] of runs) {
      // One that was made from another has begun anew with it.
      const isLost = run && run.lane === lane && job.state.kind === 'computing' && job.state.run === run;
      if (!isLost) continue;
      run.end(true);
      if (job.hasLostThread) this.fail(job, 'The program that computes it has ended unexpectedly.');
      else this.beginAnew(job);
      job.hasLostThread = true;
    }
  }

  async withComputed<T>(needed: readonly NeededSeries[], answer: () => T | Promise<T>): Promise<T> {
    const jobs = needed.flatMap(({ series }) => this.jobs.get(series) ?? []);
    const usedAt = jobs.map(job => job.usedAt);
    for (const job of jobs) job.askers++;
    try {
      await Promise.all(needed.map(({ series, end }) => this.whenComputed(series, end)));
      this.answering++;
      try {
        return await answer();
      } finally {
        this.answering--;
      }
    } finally {
      for (const [place, job] of jobs.entries()) {
        job.askers--;
        // With the answer out nobody looks at them any more.
        job.usedAt = usedAt[place] as number;
      }
      this.beginNext();
    }
  }

  private async whenComputed(series: number, end: number): Promise<void> {
    this.want(series);
    const job = this.jobs.get(series);
    if (!job) return;
    if (!this.isIdle(job)) await new Promise<void>(resolve => job.whenIdle.push(resolve));
    if (job.state.kind === 'failed' && end > job.results.samples) {
      throw new ZorbelError(job.state.reason, 'CALCULATION');
    }
  }

  itemsAhead(series: number, level: Level, first: number, count: number): Float32Array | undefined {
    const job = this.jobs.get(series);
    const isUnderWay = job?.state.kind === 'waiting' || job?.state.kind === 'computing';
    if (!job || job.isLive || !isUnderWay || level === 8000) return undefined;
    return (first + count) * level > job.results.samples ? job.ahead.items(level, first, count) : undefined;
  }

  // The turns

  private queue(job: Job): void {
    job.state = { kind: 'waiting' };
    this.waiting.push(job);
    this.beginNext();
  }

  private putLookedFirst(): void {
    const first = [...this.looked].filter(({ state }) => state.kind === 'waiting');
    this.waiting = [...first, ...this.waiting.filter(job => !this.looked.has(job))];
    this.looked.clear();
  }

  private beginNext(): void {
    for (const lane of this.pool.backgroundLanes) {
      const [next] = this.waiting;
      if (this.isCramped && (this.inTurn.size > 0 || this.areOthersAtWork(undefined))) return;
      if (!next) this.isCramped = false;
      if (!next || this.needsMuch) return;
      if (this.inTurn.has(lane)) continue;
      const plan = this.planOf(next);
      if (plan && plan.bytes > kMuchMemory && this.inTurn.size > 0) return;
      this.waiting.shift();
      this.inTurn.set(lane, next);
      this.begin(next, lane, plan);
    }
  }

  /** One that runs alone is under way. */
  private get needsMuch(): boolean {
    return [...this.inTurn.values()].some(({ state }) => state.kind === 'computing' && state.bytes > kMuchMemory);
  }

  /** It only says what it would need. */
  private planOf({ expression, signals }: Job): ExpressionRun | undefined {
    const readers = new Map(Object.entries(signals).map(([id, signal]) => [id, new PieceReader(signal, this.access)]));
    try {
      return new ExpressionRun(expression, { signal: id => readers.get(id) });
    } catch {
      return undefined; // Its first step will fail, and say why. The others must not wait for it.
    }
  }

  private begin(job: Job, lane: Lane, plan?: ExpressionRun): void {
    const owner: RunOwner = {
      rooms: this.rooms,
      describe: () => this.describe(job),
      sourcesUntil: () => this.sourcesUntil(job),
      take: (results, sourcesUntil) => this.take(job, results, sourcesUntil),
      fail: error => this.fail(job, error.message),
    };
    const run =
      plan && this.isWhole(job) && SpreadRun.canCompute(plan)
        ? new SpreadRun(owner, this.pool, plan)
        : new SteadyRun(owner, lane, job.isLive ? Urgency.kLive : Urgency.kBackground);
    const bytes = plan?.bytes ?? 0;
    job.state = { kind: 'computing', run, bytes, room: this.memory.keep(bytes, () => {}) };
    run.advance();
  }

  private isWhole(job: Job): boolean {
    try {
      return isComplete(this.describe(job));
    } catch {
      return false; // as above: a source that cannot be read is told by the first step
    }
  }

  /** With all that has read its results, as these are gone. */
  private beginAnew(job: Job): void {
    this.forget(job);
    if (job.isLive) this.begin(job, this.pool.liveLane);
    else this.queue(job);
    for (const reader of this.readersOf(job)) if (reader.state.kind === 'computing') this.beginAnew(reader);
  }

  private forget(job: Job, state: State = { kind: 'described' }): void {
    this.leave(job, state);
    job.results.drop();
    job.results = new ComputedSeries(this.scratch);
  }

  /** Ends what is waiting or under way, so that nothing more of it is computed. */
  private leave(job: Job, state: State): void {
    const former = job.state;
    job.state = state;
    if (former.kind === 'waiting') this.waiting = this.waiting.filter(other => other !== job);
    if (former.kind !== 'computing') return;
    former.room.free();
    former.run.end();
    this.endTurn(job);
    // News of others may have waited for this one.
    this.tellSoon();
  }

  private endTurn(job: Job): void {
    for (const [lane, other] of this.inTurn) if (other === job) this.inTurn.delete(lane);
    this.beginNext();
  }

  // The results

  private take(job: Job, results: Advanced, sourcesUntil = Number.POSITIVE_INFINITY): void {
    if (job.state.kind !== 'computing') return;
    const { run, room } = job.state;
    const { samples, isFinished } = results;
    this.storing = job;
    job.results.append(results);
    this.storing = undefined;
    if (job.results.trouble && !isFinished) {
      this.lackRoom(job, job.results.trouble);
      return;
    }
    if (isFinished) {
      job.results.finish();
      room.free();
      job.state = { kind: 'finished' };
      job.ahead.drop();
    }
    job.sourcesUntil = sourcesUntil;
    job.currentUntil = results.currentUntil;
    if (samples.length > 0 || isFinished) this.changed(job);
    // Some functions have nothing to say for long: whoever follows them must know that they are not late.
    else if (job.isLive) this.tell([job, ...this.bringReadersAlong(job)]);
    if (isFinished) job.isLive = false;
    if (!run.isBusy) this.rest(job);
    this.tellSoon();
  }

  /** Without new samples of it they take no step. Those that are not at work have taken what there was, and are as far as it is. */
  private bringReadersAlong(job: Job): Job[] {
    const readers = this.readersOf(job).filter(reader => reader.isLive && !isBusy(reader));
    for (const reader of readers) reader.sourcesUntil = this.sourcesUntil(reader);
    return readers.flatMap(reader => [reader, ...this.bringReadersAlong(reader)]);
  }

  /** It is finished, or can go no further before a source grows. */
  private rest(job: Job): void {
    const reason = job.state.kind === 'computing' ? this.failureOfSources(job) : undefined;
    if (reason !== undefined) {
      this.fail(job, reason);
      return;
    }
    this.endTurn(job);
    if (this.isIdle(job)) this.settle(job);
  }

  private failureOfSources({ signals }: Job): string | undefined {
    for (const { piece } of Object.values(signals)) {
      const state = piece?.store === kCalculatedStore ? this.jobs.get(piece.block)?.state : undefined;
      if (state?.kind === 'failed') return state.reason;
    }
    return undefined;
  }

  private fail(job: Job, reason: string): void {
    this.service.log(`A calculation ended at sample ${job.results.samples}: ${reason}`);
    this.leave(job, { kind: 'failed', reason });
    job.ahead.drop();
    this.changed(job);
    this.settle(job);
    this.tellSoon();
  }

  /** What others are at may be dropped when they are done. */
  private lackRoom(job: Job, reason: string): void {
    if (job.isLive || !this.areOthersAtWork(job)) {
      this.fail(job, reason);
      return;
    }
    this.isCramped = true;
    this.beginAnew(job);
  }

  /** Also those that go on without a turn, as their source grows. What reads this one only waits for it. */
  private areOthersAtWork(job: Job | undefined): boolean {
    if (this.answering > 0) return true;
    return [...this.jobs.values()].some(
      other => other !== job && !other.isLive && isBusy(other) && !(job && this.reads(other, job)),
    );
  }

  private reads(job: Job, source: Job): boolean {
    return this.readersOf(source).some(reader => reader === job || this.reads(job, reader));
  }

  private isAskedFor(job: Job): boolean {
    return job.askers > 0 || this.readersOf(job).some(reader => this.isAskedFor(reader));
  }

  /** Drops the results that were used longest ago. */
  private makeRoom(): boolean {
    const isAskedFor = this.storing !== undefined && this.isAskedFor(this.storing);
    const unusedSince = this.service.clock.now() - (isAskedFor ? 0 : kInUse);
    let oldest: Job | undefined;
    for (const job of this.jobs.values()) {
      const isOver = job.state.kind === 'finished' || job.state.kind === 'failed';
      if (!isOver || job.askers > 0 || job.results.storedBytes === 0) continue;
      if (job.usedAt > (oldest?.usedAt ?? unusedSince)) continue;
      if (!this.readersOf(job).some(({ state }) => state.kind === 'computing')) oldest = job;
    }
    if (!oldest) return false;
    this.forget(oldest, oldest.state.kind === 'failed' ? oldest.state : undefined);
    // Before the answer to anybody who asks for them.
    this.tell([oldest]);
    return true;
  }

  // The news

  private changed(job: Job): void {
    this.grown(kCalculatedStore, job.series);
    this.untold.add(job);
    if (job.isLive) this.tell([job]);
  }

  /** The first news at once, further ones together, the last ones when there is nothing more to wait for. */
  private tellSoon(): void {
    if (this.untold.size === 0 || (this.hasToldLately && this.isBusy)) return;
    setImmediate(() => this.tell([...this.untold]));
    if (this.hasToldLately) return;
    this.hasToldLately = true;
    this.service.clock.after(kTellEvery, () => {
      this.hasToldLately = false;
      this.tellSoon();
    });
  }

  private get isBusy(): boolean {
    for (const job of this.jobs.values()) if (isBusy(job)) return true;
    return false;
  }

  private tell(jobs: readonly Job[]): void {
    const states = jobs.map((job): SeriesState => {
      const { series, state, results } = job;
      const { samples, newest } = results;
      const failure = state.kind === 'failed' ? state.reason : undefined;
      return { series, samples, isFinished: state.kind === 'finished', newest, sourcesUntil: tellsUntil(job), failure };
    });
    for (const job of jobs) this.untold.delete(job);
    if (states.length > 0) this.service.send(kSeriesGrown, states);
  }

  private describe({ expression, signals }: Job): Computation {
    const known = Object.entries(signals).map(([id, { piece }]) => [id, this.access.known(piece)]);
    return { expression, signals, known: Object.fromEntries(known) };
  }

  private sourcesUntil({ signals }: Job): number {
    const ends = Object.values(signals).map(({ piece, startsAt, samplesPerSec }) => {
      if (!piece) return Number.POSITIVE_INFINITY;
      if (piece.store === kCalculatedStore) return tellsUntil(this.jobs.get(piece.block));
      return startsAt + this.access.known(piece).samples / samplesPerSec;
    });
    return Math.min(...ends);
  }

  private readersOf({ series }: Job): Job[] {
    return [...(this.readers.get(`${kCalculatedStore}:${series}`) ?? [])];
  }

  /** Nothing more can be computed before a recorded source grows. */
  private isIdle({ state, signals }: Job): boolean {
    if (state.kind === 'finished' || state.kind === 'failed') return true;
    if (state.kind !== 'computing' || state.run.isBusy) return false;
    return Object.values(signals).every(({ piece }) => {
      const source = piece?.store === kCalculatedStore ? this.jobs.get(piece.block) : undefined;
      return !source || this.isIdle(source);
    });
  }

  private settle(job: Job): void {
    for (const resolve of job.whenIdle.splice(0)) resolve();
    for (const reader of this.readersOf(job)) if (this.isIdle(reader)) this.settle(reader);
  }
}

/** Seconds of the block: behind them its last result says nothing. */
const tellsUntil = (job: Job | undefined): number => (job ? Math.min(job.sourcesUntil, job.currentUntil) : 0);

const isBusy = ({ state }: Job): boolean => state.kind === 'computing' && state.run.isBusy;

/** Nothing more will come from its sources. */
function isComplete({ known }: Computation): boolean {
  return Object.values(known).every(({ isFinished }) => isFinished);
}

function sourcesOf({ signals }: Job): string[] {
  const refs = Object.values(signals).flatMap(({ piece }): PieceRef[] => (piece ? [piece] : []));
  return [...new Set(refs.map(({ store, block }) => `${store}:${block}`))];
}
