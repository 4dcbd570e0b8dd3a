import { findRangeClass } from 'engine/functions/ranges/calculate-range';
import type { RangeAnswer, RangeQuestion } from 'engine/protocol/calculation-messages';
import { UnitPrefix } from 'engine/protocol/enums';
import type { Pieces } from '../samples/pieces';
import { Urgency } from '../workers/lane';
import type { StoreAccess } from '../workers/store-access';
import { CancelledError } from '../workers/work';
import type { WorkerPool } from '../workers/worker-pool';

/** Answers what is asked about ranges. One that fails has its error as the answer; a cancelled one an empty text. */
export class RangeJobs {
  /** What ends each of them early; nothing while it waits for samples. */
  private readonly open = new Map<number, (() => void) | undefined>();

  constructor(
    private readonly pool: WorkerPool,
    private readonly access: StoreAccess,
    private readonly pieces: Pieces,
  ) {}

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

  private calculate(question: RangeQuestion): Promise<RangeAnswer> {
    const { id, className, parts, delta, preset } = question;
    const needsCycles = findRangeClass(className).groupName === 'Cyclic Measurements';
    const lane = needsCycles
      ? this.pool.laneFor(JSON.stringify([parts[0]?.signal.piece, preset]))
      : this.pool.freestLane;
    return new Promise((done, failed) => {
      const cancel = lane.add<'range'>({
        urgency: Urgency.kAsked,
        work: () => ({
          kind: 'range',
          question,
          known: parts.map(({ signal }) => this.access.known(signal.piece)),
          knownDelta: delta && this.access.known(delta.signal.piece),
        }),
        done,
        failed,
      });
      this.open.set(id, cancel);
    });
  }
}
