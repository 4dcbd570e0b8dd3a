import { findRangeClass } from 'engine/functions/ranges/calculate-range';
import {
  type AskedPart,
  type DescribedSignal,
  failedRange,
  kCalculatedStore,
  packAnswers,
  packRanges,
  type RangeAnswer,
  type RangeAnswers,
  type RangeQuestion,
  rangesIn,
} from 'engine/protocol/calculation-messages';
import type { PieceRef } from 'engine/protocol/sample-messages';
import type { Pieces } from '../samples/pieces';
import { Urgency } from '../workers/lane';
import type { StoreAccess } from '../workers/store-access';
import { CancelledError, type Work } from '../workers/work';
import { WorkerCore } from '../workers/worker-core';
import type { WorkerPool } from '../workers/worker-pool';

/** Handing so few over to another thread would take longer than looking at them. */
const kFewSamples = 10_000;
const kFewForQuick = 10_000_000;

/** Some ranges of a question, as a question of their own. */
interface Piece extends RangeQuestion {
  isQuick: boolean;
}

/** What is done about a question. */
interface Job {
  isCancelled: boolean;
  /** End what other threads are at. */
  cancels: (() => void)[];
}

/** Answers what is asked about ranges. One that fails has its error as the answer; a cancelled one an empty text. */
export class RangeJobs {
  /** By the ids of their questions. */
  private readonly open = new Map<number, Job>();
  private readonly own: WorkerCore;

  constructor(
    private readonly pool: WorkerPool,
    private readonly access: StoreAccess,
    private readonly pieces: Pieces,
  ) {
    this.own = new WorkerCore(access, () => {});
  }

  get isIdle(): boolean {
    return this.open.size === 0;
  }

  /** For each class. Between two pieces everything else has its turn. */
  async answer(question: RangeQuestion): Promise<RangeAnswers[]> {
    const { id, classNames } = question;
    const job: Job = { isCancelled: false, cancels: [] };
    this.open.set(id, job);
    const pieces: Promise<RangeAnswer[][]>[] = [];
    for (const piece of piecesOf(question)) {
      if (pieces.length > 0) await new Promise(resolve => setImmediate(resolve));
      pieces.push(this.answerPiece(piece, job));
    }
    const answers = (await Promise.all(pieces)).flat();
    // Another page counts its questions from the start.
    if (this.open.get(id) === job) this.open.delete(id);
    return classNames.map((_, place) => packAnswers(answers.map(ofRange => ofRange[place] as RangeAnswer)));
  }

  cancel(id: number): void {
    const job = this.open.get(id);
    if (!job) return;
    job.isCancelled = true;
    for (const cancel of job.cancels) cancel();
  }

  private async answerPiece(piece: Piece, job: Job): Promise<RangeAnswer[][]> {
    try {
      return await this.pieces.withComputed(piece.signals.some(isCalculated) ? neededOf(piece) : [], () => {
        if (job.isCancelled) throw new CancelledError();
        return piece.isQuick ? this.calculateHere(piece) : this.calculate(piece, job);
      });
    } catch (error) {
      const failed = failedRange(error instanceof CancelledError ? undefined : (error as Error).message);
      return Array.from(rangesIn(piece), () => piece.classNames.map(() => failed));
    }
  }

  private calculateHere(piece: Piece): RangeAnswer[][] {
    const work = () => this.own.do(this.describe(piece)) as RangeAnswer[][];
    return this.access.readTogether(piece.signals[0]?.piece, work);
  }

  /** In another thread. */
  private calculate(piece: Piece, { cancels }: Job): Promise<RangeAnswer[][]> {
    const lane = piece.classNames.some(needsCycles)
      ? this.pool.laneFor(JSON.stringify([piece.signals[0]?.piece, piece.preset]))
      : this.pool.freestLane;
    return new Promise((done, failed) => {
      const cancel = lane.add<'range'>({
        urgency: Urgency.kAsked,
        work: () => this.describe(piece),
        done,
        failed,
      });
      cancels.push(cancel);
    });
  }

  private describe(question: RangeQuestion): Work & { kind: 'range' } {
    return { kind: 'range', question, known: question.signals.map(({ piece }) => this.access.known(piece)) };
  }
}

/**
 * Ranges that are quickly looked at stay together, as long as all of them are a moment's work. Each other one is by itself, and so
 * is each of a signal that is still being computed: it waits for no more samples than its own.
 */
function* piecesOf(question: RangeQuestion): Generator<Piece> {
  const { signals, comments } = question;
  const few = fewFor(question.classNames);
  const isOpen = signals.some(isCalculated);
  let ranges: AskedPart[][] = [];
  let samples = 0;
  let end = 0;
  const takePiece = (): Piece => {
    const first = end - ranges.length;
    const piece = {
      ...question,
      ranges: packRanges(ranges),
      comments: comments?.slice(first, end),
      isQuick: samples <= few,
    };
    ranges = [];
    samples = 0;
    return piece;
  };
  for (const range of rangesIn(question)) {
    const more = samplesIn(range, signals);
    if (ranges.length > 0 && (isOpen || samples + more > few)) yield takePiece();
    ranges.push(range);
    samples += more;
    end++;
  }
  if (ranges.length > 0) yield takePiece();
}

function samplesIn(range: readonly AskedPart[], signals: readonly DescribedSignal[]): number {
  let samples = 0;
  for (const { signal, left, right } of range) samples += (right - left) * (signals[signal]?.samplesPerSec ?? 0);
  return Math.max(0, samples || 0);
}

/** None at all where a whole block is looked at. */
function fewFor(classNames: readonly string[]): number {
  if (classNames.some(needsCycles)) return -1;
  return classNames.every(name => findRangeClass(name).isQuick) ? kFewForQuick : kFewSamples;
}

function needsCycles(className: string): boolean {
  return findRangeClass(className).source === 'cycles';
}

function isCalculated({ piece }: DescribedSignal): boolean {
  return piece?.store === kCalculatedStore;
}

/** What is needed of each signal, up to a time in its block. */
function neededOf(question: RangeQuestion): PieceRef[] {
  const { signals, delta } = question;
  const places = [...rangesIn(question)].flat();
  if (delta) places.push({ signal: delta.signal, left: 0, right: delta.at });
  return places.flatMap(({ signal, right }) => {
    const { piece, startsAt = 0, samplesPerSec = 0 } = signals[signal] ?? {};
    return piece ? [{ ...piece, end: Math.ceil((right - startsAt) * samplesPerSec - 1e-6) }] : [];
  });
}
