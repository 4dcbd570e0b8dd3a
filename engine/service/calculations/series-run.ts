import type { ExpressionRun } from 'engine/functions/run/run-expression';
import { kItemsPerChunk } from 'engine/samples/levels';
import { type Lane, Urgency } from '../workers/lane';
import type { Advanced, Computation } from '../workers/work';
import type { WorkerPool } from '../workers/worker-pool';
import type { ResultRooms } from './result-rooms';

const kPiece = kItemsPerChunk[1];
/** Results of one step: some milliseconds of work, so that what is urgent never waits long. Whole pieces are stored as they come. */
const kMostAtOnce = 8 * kPiece;
/** A function that begins anew less often is computed by one thread. */
const kLongestStretch = 16 * kPiece;
/** Results that have come before their turn are kept in memory. */
const kMostStretches = 6;

/** One attempt to compute a series from its first sample to its last. */
export interface SeriesRun {
  /** Something is being computed. */
  readonly isBusy: boolean;
  /** The thread that knows where it stands, if one has to: when it dies, the run begins anew. */
  readonly lane?: Lane;
  /** Begins, or goes on as there is more in its sources. */
  advance(): void;
  /** Nothing more is computed, and nobody hears of it any more. */
  end(isThreadLost?: boolean): void;
}

export interface RunOwner {
  rooms: ResultRooms;
  describe(): Computation;
  /** Seconds of the block for which the sources are there now. */
  sourcesUntil(): number;
  /** Results come in order. What follows them is under way by then. They have all that comes of the sources until then. */
  take(results: Advanced, sourcesUntil?: number): void;
  fail(error: Error): void;
}

let lastRun = 0;

/** Stays in one thread, which knows where it stands, and goes on whenever a source has grown. */
export class SteadyRun implements SeriesRun {
  isBusy = false;
  /** There may be more to compute than the last step saw. */
  private mayAdvance = false;
  /** By which the thread knows it. */
  private readonly id = ++lastRun;
  private isKnown = false;
  private isOver = false;
  private cancelStep = () => {};

  constructor(
    private readonly owner: RunOwner,
    readonly lane: Lane,
    private readonly urgency: Urgency,
  ) {}

  advance(): void {
    this.mayAdvance = true;
    if (!this.isBusy) this.beginStep();
  }

  end(isThreadLost = false): void {
    this.isOver = true;
    this.isBusy = false;
    this.cancelStep();
    if (this.isKnown && !isThreadLost) {
      const ignore = () => {};
      const work = () => ({ kind: 'drop', series: this.id }) as const;
      this.lane.add({ urgency: Urgency.kLive, work, done: ignore, failed: ignore });
    }
    this.isKnown = false;
  }

  private beginStep(): void {
    this.isBusy = true;
    let sourcesUntil = 0;
    this.cancelStep = this.lane.add<'advance'>({
      urgency: this.urgency,
      work: () => {
        sourcesUntil = this.owner.sourcesUntil();
        const { known, ...begin } = this.owner.describe();
        const isNew = !this.isKnown;
        this.isKnown = true;
        this.mayAdvance = false;
        const room = this.owner.rooms.take(kMostAtOnce);
        return { kind: 'advance', series: this.id, begin: isNew ? begin : undefined, known, room };
      },
      done: results => {
        if (this.isOver) return;
        this.isBusy = false;
        const isRoomFull = results.samples.length >= kMostAtOnce;
        if (results.isFinished) this.isKnown = false;
        else if (this.mayAdvance || isRoomFull) this.beginStep();
        this.owner.take(results, isRoomFull ? 0 : sourcesUntil);
        this.owner.rooms.giveBack(results.samples);
      },
      failed: error => this.isOver || this.owner.fail(error),
    });
  }
}

interface Stretch {
  from: number;
  length: number;
  cancel: () => void;
  /** Until those before it have come. */
  results?: Advanced;
}

/** Has stretches of a complete block computed by all threads that are free, where its functions may begin anew. */
export class SpreadRun implements SeriesRun {
  private readonly stretches: Stretch[] = [];
  /** Where the next one begins. */
  private next = 0;

  constructor(
    private readonly owner: RunOwner,
    private readonly pool: WorkerPool,
    private readonly plan: ExpressionRun,
  ) {}

  static canCompute(plan: ExpressionRun): boolean {
    return plan.needsFrom(kLongestStretch) > 0;
  }

  get isBusy(): boolean {
    return this.stretches.length > 0;
  }

  advance(): void {
    while (this.stretches.length < kMostStretches && this.next < Number.POSITIVE_INFINITY) {
      const lane = this.pool.freestLane;
      if (lane.load > 0 && this.stretches.some(({ results }) => !results)) return;
      const from = this.next;
      this.next = this.endOfStretch(from);
      const stretch: Stretch = { from, length: this.next - from, cancel: () => {} };
      this.stretches.push(stretch);
      this.compute(stretch, lane);
    }
  }

  end(): void {
    this.next = Number.POSITIVE_INFINITY;
    for (const { cancel } of this.stretches.splice(0)) cancel();
  }

  private compute(stretch: Stretch, lane: Lane, isSecondTime = false): void {
    const { from, length } = stretch;
    stretch.cancel = lane.add<'stretch'>({
      urgency: Urgency.kBackground,
      work: () => ({ kind: 'stretch', ...this.owner.describe(), from, room: this.owner.rooms.take(length) }),
      done: results => {
        stretch.results = results;
        if (results.isFinished) this.next = Number.POSITIVE_INFINITY;
        this.handOver();
      },
      failed: error => {
        if (!this.stretches.includes(stretch)) return;
        // A thread that dies takes nothing along but the stretch that it was at.
        if (isSecondTime) this.owner.fail(error);
        else this.compute(stretch, this.pool.freestLane, true);
      },
    });
  }

  private handOver(): void {
    this.advance();
    for (let [first] = this.stretches; first?.results; [first] = this.stretches) {
      this.stretches.shift();
      // Those behind the end have nothing.
      if (first.results.isFinished) this.end();
      this.advance();
      this.owner.take(first.results);
      this.owner.rooms.giveBack(first.results.samples);
    }
  }

  /** Between two stored pieces, where least has to be computed twice. */
  private endOfStretch(from: number): number {
    let end = from + kMostAtOnce;
    while (this.plan.needsFrom(end) === this.plan.needsFrom(end - kPiece)) end += kPiece;
    return end;
  }
}
