import { findRangeClass } from 'engine/functions/ranges/calculate-range';
import {
  type DescribedSignal,
  kCalculatedStore,
  type RangeAnswer,
  type RangeQuestion,
} from 'engine/protocol/calculation-messages';
import { UnitPrefix } from 'engine/protocol/enums';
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

/** Answers what is asked about ranges. One that fails has its error as the answer; a cancelled one an empty text. */
export class RangeJobs {
  /** What ends each of them early; nothing while it waits for samples. */
  private readonly open = new Map<number, (() => void) | undefined>();
  private readonly own: WorkerCore;

  constructor(
    private readonly pool: WorkerPool,
    private readonly access: StoreAccess,
    private readonly pieces: Pieces,
  ) {
    this.own = new WorkerCore(access, () => {});
  }

  /** At once, where only a few recorded samples have to be looked at. */
  answer(question: RangeQuestion): RangeAnswer | Promise<RangeAnswer> {
    const { parts, delta } = question;
    const isCalculated = ({ signal }: { signal: DescribedSignal }) => signal.piece?.store === kCalculatedStore;
    if (!isQuicklyDone(question) || parts.some(isCalculated) || (delta && isCalculated(delta))) {
      return this.answerLater(question);
    }
    try {
      return this.own.do(this.describe(question)) as RangeAnswer;
    } catch (error) {
      return failed((error as Error).message);
    }
  }

  private async answerLater(question: RangeQuestion): Promise<RangeAnswer> {
    const { id, parts, delta } = question;
    this.open.set(id, undefined);
    try {
      const places = [...parts, ...(delta ? [{ signal: delta.signal, right: delta.at }] : [])];
      await this.pieces.whenComputed(places.flatMap(({ signal, right }) => pieceUpTo(signal, right) ?? []));
      // Cancelled meanwhile.
      if (!this.open.has(id)) throw new CancelledError();
      return await this.calculate(question);
    } catch (error) {
      return failed(error instanceof CancelledError ? undefined : (error as Error).message);
    } finally {
      this.open.delete(id);
    }
  }

  cancel(id: number): void {
    const cancel = this.open.get(id);
    this.open.delete(id);
    cancel?.();
  }

  private calculate(question: RangeQuestion): RangeAnswer | Promise<RangeAnswer> {
    if (isQuicklyDone(question)) return this.own.do(this.describe(question)) as RangeAnswer;
    const { id, className, parts, preset } = question;
    const lane = needsCycles(className)
      ? this.pool.laneFor(JSON.stringify([parts[0]?.signal.piece, preset]))
      : this.pool.freestLane;
    return new Promise((done, failed) => {
      const cancel = lane.add<'range'>({
        urgency: Urgency.kAsked,
        work: () => this.describe(question),
        done,
        failed,
      });
      this.open.set(id, cancel);
    });
  }

  private describe(question: RangeQuestion): Work & { kind: 'range' } {
    const { parts, delta } = question;
    return {
      kind: 'range',
      question,
      known: parts.map(({ signal }) => this.access.known(signal.piece)),
      knownDelta: delta && this.access.known(delta.signal.piece),
    };
  }
}

function needsCycles(className: string): boolean {
  return findRangeClass(className).groupName === 'Cyclic Measurements';
}

function isQuicklyDone({ className, parts }: RangeQuestion): boolean {
  const samples = parts.reduce((sum, { signal, left, right }) => sum + (right - left) * signal.samplesPerSec, 0);
  return !needsCycles(className) && samples <= (findRangeClass(className).isQuick ? kFewForQuick : kFewSamples);
}

function failed(error: string | undefined): RangeAnswer {
  return { value: '', unit: '', prefix: UnitPrefix.kNoPrefix, isDelta: false, error };
}

/** What is needed of a signal up to a time in its block. */
function pieceUpTo({ piece, startsAt, samplesPerSec }: DescribedSignal, seconds: number): PieceRef | undefined {
  return piece && { ...piece, end: Math.ceil((seconds - startsAt) * samplesPerSec - 1e-6) };
}
