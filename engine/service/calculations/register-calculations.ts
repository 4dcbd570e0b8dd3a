/*
 * Wires the calculations into the service: one worker pool, reached through one shared access to
 * the stored samples, serves both the series jobs and the range jobs. Messages from the page are
 * routed to one of the two, and growing stores are reported to the series jobs. What comes back
 * lets the caller ask whether work is left, borrow a calculator outside the pool, and shut
 * everything down.
 */
import {
  kCalculateRanges,
  kCancelRanges,
  kDropSeries,
  kReadEvents,
  kStartSeries,
  kWantSeries,
} from 'engine/protocol/calculation-messages';
import type { MemoryBudget } from '../memory-budget';
import type { Pieces } from '../samples/pieces';
import type { Stores } from '../samples/stores';
import type { Service } from '../service';
import { InlineWorker } from '../workers/inline-worker';
import { NotedCalculator } from '../workers/noted-calculator';
import { StoreAccess } from '../workers/store-access';
import { type Calculator, ThreadWorker } from '../workers/thread-worker';
import { type MakeCalculator, WorkerPool } from '../workers/worker-pool';
import { ComputedSeries } from './computed-series';
import { RangeJobs } from './range-jobs';
import { SeriesJobs } from './series-jobs';

export interface Calculations {
  /** Nothing is being computed, and the page knows all results. */
  readonly isIdle: boolean;
  /** Does something long with a calculator of its own, which the next one takes over: it has all libraries loaded. */
  withThread<T>(work: (calculator: Calculator) => Promise<T>): Promise<T>;
  close(): void;
}

/** Calculated channels, their events, and what is worked out for ranges. Without a worker's script it stays in this thread. */
export function registerCalculations(
  service: Service,
  stores: Stores,
  pieces: Pieces,
  memory: MemoryBudget,
): Calculations {
  const { workerScript } = service;
  const access = new StoreAccess(pieces);
  const make: MakeCalculator = onLost =>
    new NotedCalculator(
      workerScript ? new ThreadWorker(workerScript, access, onLost) : new InlineWorker(access),
      service.notes,
    );
  // `series` is declared only on the next line, since each needs the other. This works because the
  // callback reads it when a lane is lost; a call during the pool's construction would throw.
  const pool = new WorkerPool(make, lane => series.laneLost(lane));
  const series = new SeriesJobs(service, pool, access, memory);
  const ranges = new RangeJobs(pool, access, pieces);
  pieces.calculated = series;
  stores.onGrown = (store, block) => series.grown(store, block);

  service.take(kStartSeries, description => series.start(description));
  service.take(kWantSeries, ({ series: number }) => series.want(number));
  service.take(kDropSeries, ({ series: numbers }) => {
    for (const number of numbers) series.drop(number);
  });
  // Only computed series carry events, so a piece that is not found or comes from another kind of
  // source gets an empty array, not an error.
  service.answer(kReadEvents, ({ piece, from, to }) => {
    const source = pieces.find(piece)?.source;
    return source instanceof ComputedSeries ? source.eventsBetween(from, to) : new Float64Array(0);
  });
  service.answer(kCalculateRanges, question => ranges.answer(question));
  service.take(kCancelRanges, ({ id }) => ranges.cancel(id));
  service.onPageGone(() => series.dropAll());

  let spare: Calculator | undefined;
  const withThread = async <T>(work: (calculator: Calculator) => Promise<T>): Promise<T> => {
    // Taking the spare empties its place, so two overlapping calls never share a calculator: the
    // second makes its own. If both succeed, the first to end leaves its calculator as the spare
    // and the other's is stopped.
    const calculator = spare ?? make(() => {});
    spare = undefined;
    try {
      const result = await work(calculator);
      spare ??= calculator;
      return result;
    } finally {
      // What has failed may have left something open.
      if (spare !== calculator) calculator.stop();
    }
  };

  return {
    get isIdle() {
      return pool.isIdle && ranges.isIdle && series.hasToldAll;
    },
    withThread,
    close: () => {
      pool.stop();
      spare?.stop();
      series.close();
    },
  };
}
