import { kCalculatedStore } from 'engine/protocol/calculation-messages';
import type { PieceRef } from 'engine/protocol/sample-messages';
import type { Level } from 'engine/samples/levels';
import { SamplePiece } from 'engine/samples/sample-piece';
import type { SampleSource } from 'engine/samples/sample-source';
import type { ShiftedLevelsMaker } from './shifted-levels';
import type { Stores } from './stores';

/** What holds series of samples, recorded or computed. */
export interface SampleHolder {
  source(block: number, place: number): SampleSource | undefined;
  /** Names a series among those of this holder. */
  seriesId(block: number, place: number): number;
  readonly shifted: ShiftedLevelsMaker;
  /** Items that are known although the source has not come so far. */
  itemsAhead?(series: number, level: Level, first: number, count: number): Float32Array | undefined;
}

export interface CalculatedHolder extends SampleHolder {
  /**
   * Answers when everything has been computed that can be from what is recorded by now; until then, and until the answer is
   * out, the results stay. Fails with the reason when samples before an `end` will never come.
   */
  withComputed<T>(needed: readonly NeededSeries[], answer: () => T | Promise<T>): Promise<T>;
}

export interface NeededSeries {
  series: number;
  end: number;
}

export interface FoundPiece {
  piece: SamplePiece;
  source: SampleSource;
  holder: SampleHolder;
  series: number;
}

/** Finds the samples that a message names. */
export class Pieces {
  /** What calculations make; set by the part that computes. */
  calculated: CalculatedHolder | undefined;

  constructor(private readonly stores: Stores) {}

  /** Nothing when they are gone, as those of a monitored block that has ended. */
  find(ref: PieceRef): FoundPiece | undefined {
    const holder = ref.store === kCalculatedStore ? this.calculated : this.stores.find(ref.store);
    const source = holder?.source(ref.block, ref.place);
    if (!holder || !source) return undefined;
    const series = holder.seriesId(ref.block, ref.place);
    return {
      piece: new SamplePiece(source, ref.first, ref.end, holder.shifted.of(source, series)),
      source,
      holder,
      series,
    };
  }

  /** An answer about a whole range needs all of its samples, also those that are still being computed. */
  async withComputed<T>(refs: readonly PieceRef[], answer: () => T | Promise<T>): Promise<T> {
    const needed = refs.flatMap(({ store, block, end = Number.POSITIVE_INFINITY }) =>
      store === kCalculatedStore ? { series: block, end } : [],
    );
    return this.calculated && needed.length > 0 ? this.calculated.withComputed(needed, answer) : answer();
  }
}
