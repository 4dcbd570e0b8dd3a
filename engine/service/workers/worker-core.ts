/*
 * Carries out the work that a thread is given: it computes series step by step, stretches and
 * parts from the middle of a block, and answers for ranges, and it passes exports and writes on.
 * Samples are read through `SampleAccess`, and expressions run over one `PieceReader` per signal.
 * Only `advance` continues a computation from one piece of work to the next, so a series must be
 * begun before it is advanced. Searches for cycles and the database writer also outlive a single
 * piece of work.
 */
import { type BlockCycles, CycleSearch } from 'engine/functions/cycles/find-cycles';
import {
  CalculatedRange,
  calculateRange,
  findRangeClass,
  type RangeOptions,
} from 'engine/functions/ranges/calculate-range';
import type { RangeClass } from 'engine/functions/ranges/range-classes';
import type { RangePart } from 'engine/functions/ranges/range-samples';
import { FoundMarks } from 'engine/functions/run/found-marks';
import { ExpressionRun } from 'engine/functions/run/run-expression';
import { kSamplesAtOnce, readValues, type SignalReader } from 'engine/functions/run/signal-reader';
import { kSamplesInCache } from 'engine/functions/signals/samples';
import { failedRange, type RangeAnswer, type RangeQuestion, rangesIn } from 'engine/protocol/calculation-messages';
import { joinItems } from 'engine/samples/join-items';
import { LevelBuilder } from 'engine/samples/level-builder';
import { coarserLevelsOf, kItemsPerChunk } from 'engine/samples/levels';
import { packMoments } from 'engine/samples/moments';
import { runExport } from '../exports/run-export';
import { BudgetedMap, MemoryBudget } from '../memory-budget';
import { DatabaseWriter } from '../storage/database-writer';
import { PieceReader } from './piece-reader';
import {
  type Advanced,
  CancelledError,
  type Computation,
  type Done,
  type Known,
  type SampleAccess,
  type Summary,
  type Work,
} from './work';

/** A moment's work, with which a part in the middle of a block may begin. */
const kMostBeforePart = 4_000_000;
/** Bytes of cycles that are kept, since all ranges of a table use the same ones: of half a million heart beats. */
const kKeptCycles = 64e6;

/**
 * The readers are kept beside the run because each later step must tell them how many samples have
 * arrived since.
 */
interface Running {
  run: ExpressionRun;
  readers: ReadonlyMap<string, PieceReader>;
}

/** What a worker thread does. It holds no samples, only where each of its computations stands. */
export class WorkerCore {
  /**
   * By series number. An entry lasts from the step that carries `begin` until the run is finished
   * or the series is dropped.
   */
  private readonly running = new Map<number, Running>();
  private readonly writer = new DatabaseWriter();
  private readonly searches = new BudgetedMap<string, CycleSearch>(new MemoryBudget(kKeptCycles));

  constructor(
    private readonly access: SampleAccess,
    private readonly tellProgress: (progress: number) => void,
  ) {}

  /** Carries a piece of work out; throws what went wrong with it. */
  do(work: Work): Done[Work['kind']] | Promise<string> {
    switch (work.kind) {
      case 'advance':
        // Begins without `known`, as `advance` passes it to the readers right afterwards. A series
        // that is begun again replaces its earlier run.
        if (work.begin) this.running.set(work.series, this.begin(work.begin));
        return this.advance(work.series, work.known, work.room);
      case 'stretch':
        return this.stretch(work);
      case 'drop':
        this.running.delete(work.series);
        return undefined;
      case 'part':
        return { samples: this.part(work) };
      case 'range':
        return this.ranges(work.question, work.known);
      case 'export':
        return runExport(work.job, this.access, this.tellProgress);
      case 'write':
        this.writer.take(work.step);
        return undefined;
    }
  }

  /**
   * Makes a reader for each named signal and a run that finds them by id. Nothing is stored here;
   * whether the run is kept is up to the caller.
   */
  private begin({ expression, signals }: Omit<Computation, 'known'>, known: Computation['known'] = {}): Running {
    const readers = new Map(
      Object.entries(signals).map(([id, signal]) => [id, new PieceReader(signal, this.access, known[id])]),
    );
    return { run: new ExpressionRun(expression, { signal: id => readers.get(id) }), readers };
  }

  private advance(series: number, known: Computation['known'], room: Float32Array): Advanced {
    const running = this.running.get(series);
    if (!running) throw new Error('The calculation is not known here.');
    const { run, readers } = running;
    // Must come before reading, or the run would stop at the old end. A signal of which nothing is
    // known counts as empty and finished, so that nothing waits for it.
    for (const [id, reader] of readers) reader.learn(known[id] ?? { samples: 0, isFinished: true });
    const results = this.resultsOf(run, room);
    if (run.isFinished) this.running.delete(series);
    return results;
  }

  private stretch({ from, room, ...computation }: Work & { kind: 'stretch' }): Advanced {
    const { run, readers } = this.begin(computation, computation.known);
    // Set before skipping, since that may read already. The bound lies one batch beyond the
    // stretch: from 10,000 with room for 5,000, it is 15,000 plus `kSamplesAtOnce`.
    for (const reader of readers.values()) reader.readsUpTo = from + room.length + kSamplesAtOnce;
    // No limit on the work before `from`, unlike in `part`, which gives up instead.
    run.skipTo(from, Number.POSITIVE_INFINITY);
    return this.resultsOf(run, room);
  }

  /**
   * Fills the room in steps of at most `kSamplesInCache` until it is full or the run has nothing
   * more for now. The samples returned are a view of the room itself, cut to what was computed.
   */
  private resultsOf(run: ExpressionRun, room: Float32Array): Advanced {
    const before = run.samples;
    const marks = run.hasEvents ? new FoundMarks() : undefined;
    // Progress is taken from the run's own position: begun at 1,000 and now at 1,300, the next
    // results go to index 300.
    for (let done = 0; done < room.length; done = run.samples - before) {
      if (run.read(room.subarray(done, done + kSamplesInCache), marks) === 0) break;
    }
    const samples = room.subarray(0, run.samples - before);
    // Chunks are counted from the start of the block, so a summary fits the stored ones only if
    // the results begin on a chunk boundary. Were a chunk 1,000 items, a start at 2,000 would get
    // one, a start at 2,500 none.
    const summary = before % kItemsPerChunk[1] === 0 ? summaryOf(samples) : undefined;
    return { samples, summary, marks, currentUntil: run.currentUntil, isFinished: run.isFinished };
  }

  private part(work: Work & { kind: 'part' }): Float32Array | undefined {
    const { level, from, to } = work;
    const { run } = this.begin(work, work.known);
    if (!run.skipTo(from, kMostBeforePart)) return undefined;
    const pieces: Float32Array[] = [];
    // The builder reports items of several levels; those of the wanted level alone are kept.
    const builder = new LevelBuilder((made, _position, items) => made === level && pieces.push(items));
    const samples = new Float32Array(kSamplesInCache);
    while (builder.samples < to - from) {
      // Cut so that the builder never gets more than `to - from` samples: for 1,000 to 5,000, the
      // reads add up to 4,000 at most.
      const count = run.read(samples.subarray(0, to - from - builder.samples));
      if (count === 0) break;
      builder.append(samples.subarray(0, count));
    }
    // Comes before joining, so that items which the builder hands over only at the end are
    // included.
    builder.finish();
    return joinItems(pieces);
  }

  /** For each range the answers of all classes. One that fails spoils no other. */
  private ranges(question: RangeQuestion, known: readonly Known[]): RangeAnswer[][] {
    const { signals, comments, delta, preset, detectionValue } = question;
    const kinds = question.classNames.map(findRangeClass);
    const readers = signals.map((signal, i) => new PieceReader(signal, this.access, known[i]));
    const reference = delta && readers[delta.signal];
    // Read once and shared by all ranges; undefined if no delta is asked for or its signal does
    // not exist.
    const valueAtDelta = delta && reference && { value: valueAt(reference, delta.at), unit: reference.unit };
    const cyclesOf = (signal: SignalReader) => {
      const described = signals[readers.indexOf(signal as PieceReader)];
      // While the block fills, its piece has no end yet.
      const piece = { ...described?.piece, end: 0 };
      // With the end set to 0, the key stays the same while the block grows, and the search goes
      // on from where it stood. Another preset or detection value gets a search of its own.
      const key = JSON.stringify([{ ...described, piece }, preset, detectionValue]);
      return this.cyclesOf(key, signal, preset, detectionValue);
    };
    const answers: RangeAnswer[][] = [];
    for (const parts of rangesIn(question)) {
      const range = parts.map(({ signal, left, right }) => ({ signal: readers[signal] as PieceReader, left, right }));
      // `answers.length` is the index of the current range, as its answers are added only
      // afterwards: 2 while the third is computed.
      const options = { comments: comments?.[answers.length], delta: valueAtDelta, cyclesOf };
      answers.push(answersOf(kinds, range, options));
    }
    return answers;
  }

  private cyclesOf(key: string, signal: SignalReader, preset: string, value: number | undefined): BlockCycles {
    const search = this.searches.get(key) ?? new CycleSearch(preset, value);
    const found = search.follow(signal);
    // Stored again after each use, because following the signal may have changed its size, which
    // counts against the budget.
    this.searches.set(key, search, search.bytes);
    return found;
  }
}

function answersOf(kinds: readonly RangeClass[], parts: readonly RangePart[], options: RangeOptions): RangeAnswer[] {
  try {
    const range = new CalculatedRange(parts, options);
    return kinds.map(kind => ({ ...calculateRange(kind, range), isOpen: range.isOpenFor(kind) }));
  } catch (error) {
    // A cancellation must end the whole work; any other error becomes the answer of every class
    // for this range.
    if (error instanceof CancelledError) throw error;
    return kinds.map(() => failedRange((error as Error).message));
  }
}

/** The last sample at or before a time; NaN for none. */
function valueAt(signal: SignalReader, seconds: number): number {
  // The small addition makes up for rounding: 0.29 s at 100 samples per second gives
  // 28.999999999999996, which would become 28 instead of 29. Times after the end take the last
  // sample; an empty signal gives -1 and so NaN.
  const sample = Math.min(Math.floor((seconds - signal.startsAt) * signal.samplesPerSec + 1e-6), signal.samples - 1);
  if (sample < 0) return Number.NaN;
  const value = new Float64Array(1);
  readValues(signal, sample, 1, value);
  return value[0] as number;
}

function summaryOf(samples: Float32Array): Summary {
  const size = kItemsPerChunk[1];
  // Whole chunks only: with a size of 1,000, 2,500 samples give two moments, and the last 500 have
  // none.
  const moments = Array.from({ length: Math.floor(samples.length / size) }, (_, i) =>
    packMoments(samples.subarray(i * size, (i + 1) * size)),
  );
  return { coarser: coarserLevelsOf(samples), moments };
}
