import { findRangeClass } from 'engine/functions/ranges/calculate-range';
import type { RangeAnswer, RangeQuestion } from 'engine/protocol/calculation-messages';
import { UnitPrefix } from 'engine/protocol/enums';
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

  async answer(question: RangeQuestion): Promise<RangeAnswer> {
    const { id, parts, delta } = question;
    this.open.set(id, undefined);
    try {
      await this.pieces.whenComputed([...parts, ...(delta ? [delta] : [])].flatMap(({ signal }) => signal.piece ?? []));
      // Cancelled meanwhile.
      if (!this.open.has(id)) throw new CancelledError();
      return await this.calculate(question);
    } catch (error) {
      const text = error instanceof CancelledError ? undefined : (error as Error).message;
      return { value: '', unit: '', prefix: UnitPrefix.kNoPrefix, isDelta: false, error: text };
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
    const { id, className, parts, preset } = question;
    const { groupName, isQuick } = findRangeClass(className);
    const needsCycles = groupName === 'Cyclic Measurements';
    const samples = parts.reduce((sum, { signal, left, right }) => sum + (right - left) * signal.samplesPerSec, 0);
    const isShort = samples <= (isQuick ? kFewForQuick : kFewSamples);
    if (!needsCycles && isShort) return this.own.do(this.describe(question)) as RangeAnswer;
    const lane = needsCycles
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
