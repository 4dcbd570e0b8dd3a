/*
 * Looks each signal up among the service's pieces and answers from what is found there. A
 * reference that finds nothing counts as an empty, finished signal, but `read` throws when
 * calculated results are missing, so callers wait for `need` first.
 */
import { EventMark } from 'engine/functions/run/signal-reader';
import { kCalculatedStore } from 'engine/protocol/calculation-messages';
import type { PieceRef } from 'engine/protocol/sample-messages';
import { noSamples, type SampleSummary } from 'engine/samples/moments';
import { ComputedSeries } from '../calculations/computed-series';
import type { Pieces } from '../samples/pieces';
import type { Known, StoredSamples } from './work';

/** Reads samples where they are kept, in the service's own thread. */
export class StoreAccess implements StoredSamples {
  constructor(private readonly pieces: Pieces) {}

  known(ref: PieceRef | undefined): Known {
    const piece = ref && this.pieces.find(ref)?.piece;
    return piece ? { samples: piece.samples, isFinished: piece.isFinished } : { samples: 0, isFinished: true };
  }

  /** For work that reads many parts of a signal. */
  readTogether<T>(ref: PieceRef | undefined, work: () => T): T {
    const source = ref && this.pieces.find(ref)?.source;
    return source?.readTogether ? source.readTogether(work) : work();
  }

  need(ref: PieceRef, until = Promise.resolve()): Promise<void> {
    // Resolves as soon as the results are there, and hands `until` back to say how long they must
    // stay; the default has already resolved and holds them no longer.
    return new Promise((resolve, reject) => {
      const found = () => {
        resolve();
        return until;
      };
      this.pieces.withComputed([ref], found).catch(reject);
    });
  }

  read(ref: PieceRef, first: number, into: Float32Array): void {
    const items = this.pieces.find(ref)?.piece.read(1, first, into.length, into).items ?? 0;
    // With room for 10 and 6 items found, a recorded signal gets NaN at 6 to 9, while a calculated
    // one throws, since NaN would pass for a gap.
    if (items < into.length && ref.store === kCalculatedStore) {
      throw new Error('Results of a calculation that are needed here are being computed anew.');
    }
    into.fill(Number.NaN, items);
  }

  summary(ref: PieceRef, first: number, end: number): SampleSummary {
    return this.pieces.find(ref)?.piece.summary(first, end) ?? noSamples();
  }

  readMarks(ref: PieceRef, first: number, into: Uint8Array): void {
    const source = this.pieces.find(ref)?.source;
    into.fill(EventMark.kNone);
    if (!(source instanceof ComputedSeries)) return;
    const end = first + into.length;
    const gaps = source.gapsBetween(first, end);
    // Gaps are flat pairs of start and end. With `first` 100, a gap from 90 to 110 fills 0 to 10;
    // unclamped, -10 would count from the array's end.
    for (let i = 0; i < gaps.length; i += 2) {
      into.fill(EventMark.kGap, Math.max(0, (gaps[i] as number) - first), (gaps[i + 1] as number) - first);
    }
    // Written last, so that an event inside a gap keeps its mark.
    for (const event of source.eventsBetween(first, end)) into[event - first] = EventMark.kEvent;
  }
}
