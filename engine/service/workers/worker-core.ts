import { type BlockCycles, CycleSearch } from 'engine/functions/cycles/find-cycles';
import {
  CalculatedRange,
  calculateRange,
  findRangeClass,
  type RangeOptions,
} from 'engine/functions/ranges/calculate-range';
import type { RangeClass } from 'engine/functions/ranges/range-classes';
import type { RangePart } from 'engine/functions/ranges/range-samples';
import { ExpressionRun } from 'engine/functions/run/run-expression';
import { EventMark, kSamplesAtOnce, readValues, type SignalReader } from 'engine/functions/run/signal-reader';
import { failedRange, type RangeAnswer, type RangeQuestion, rangesIn } from 'engine/protocol/calculation-messages';
import { joinItems } from 'engine/samples/join-items';
import { LevelBuilder } from 'engine/samples/level-builder';
import { binsOf, kItemsPerChunk } from 'engine/samples/levels';
import { packMoments } from 'engine/samples/moments';
import type { Marks } from '../calculations/computed-series';
import { runExport } from '../exports/run-export';
import { BudgetedMap, MemoryBudget } from '../memory-budget';
import { DatabaseWriter } from '../storage/database-writer';
import { PieceReader } from './piece-reader';
import {
  type Advanced,
  CancelledError,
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

interface Running {
  run: ExpressionRun;
  readers: ReadonlyMap<string, PieceReader>;
}

/** What a worker thread does. It holds no samples, only where each of its computations stands. */
export class WorkerCore {
  private readonly running = new Map<number, Running>();
  private readonly writer = new DatabaseWriter();
  /** Where results are written first. */
  private room = new Float32Array(0);
  private readonly searches = new BudgetedMap<string, CycleSearch>(new MemoryBudget(kKeptCycles));

  constructor(
    private readonly access: SampleAccess,
    private readonly tellProgress: (progress: number) => void,
  ) {}

  /** Carries a piece of work out; throws what went wrong with it. */
  do(work: Work): Done[Work['kind']] | Promise<string> {
    switch (work.kind) {
      case 'advance':
        if (work.begin) this.begin(work.series, work.begin);
        return this.advance(work.series, work.known, work.most);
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

  private begin(series: number, { expression, signals }: (Work & { kind: 'advance' })['begin'] & object): void {
    const readers = new Map(Object.entries(signals).map(([id, signal]) => [id, new PieceReader(signal, this.access)]));
    this.running.set(series, { run: new ExpressionRun(expression, { signal: id => readers.get(id) }), readers });
  }

  private advance(series: number, known: Record<string, Known>, most: number): Advanced {
    const running = this.running.get(series);
    if (!running) throw new Error('The calculation is not known here.');
    const { run, readers } = running;
    for (const [id, reader] of readers) reader.learn(known[id] ?? { samples: 0, isFinished: true });

    const before = run.samples;
    if (this.room.length < most) this.room = new Float32Array(most);
    const marks = run.hasEvents ? new MarkCollector(before) : undefined;
    while (run.samples - before < most) {
      const done = run.samples - before;
      const samples = this.room.subarray(done, Math.min(most, done + kSamplesAtOnce));
      const count = run.read(samples, marks?.room(samples.length));
      if (count === 0) break;
      marks?.take(count);
    }
    if (run.isFinished) this.running.delete(series);
    const samples = this.room.slice(0, run.samples - before);
    const summary = before % kItemsPerChunk[1] === 0 ? summaryOf(samples) : undefined;
    return { samples, summary, marks: marks?.collected(), isFinished: run.isFinished };
  }

  private part(work: Work & { kind: 'part' }): Float32Array | undefined {
    const { expression, signals, known, level, from, to } = work;
    const run = new ExpressionRun(expression, {
      signal: id => {
        const signal = signals[id];
        return signal && new PieceReader(signal, this.access, known[id]);
      },
    });
    if (!run.skipTo(from, kMostBeforePart)) return undefined;
    const pieces: Float32Array[] = [];
    const builder = new LevelBuilder((made, _position, items) => made === level && pieces.push(items));
    const samples = new Float32Array(kSamplesAtOnce);
    while (builder.samples < to - from) {
      const count = run.read(samples.subarray(0, to - from - builder.samples));
      if (count === 0) break;
      builder.append(samples.subarray(0, count));
    }
    builder.finish();
    return joinItems(pieces);
  }

  /** For each range the answers of all classes. One that fails spoils no other. */
  private ranges(question: RangeQuestion, known: readonly Known[]): RangeAnswer[][] {
    const { signals, comments, delta, preset, detectionValue } = question;
    const kinds = question.classNames.map(findRangeClass);
    const readers = signals.map((signal, i) => new PieceReader(signal, this.access, known[i]));
    const reference = delta && readers[delta.signal];
    const valueAtDelta = delta && reference && { value: valueAt(reference, delta.at), unit: reference.unit };
    const cyclesOf = (signal: SignalReader) => {
      const described = signals[readers.indexOf(signal as PieceReader)];
      // While the block fills, its piece has no end yet.
      const piece = { ...described?.piece, end: 0 };
      const key = JSON.stringify([{ ...described, piece }, preset, detectionValue]);
      return this.cyclesOf(key, signal, preset, detectionValue);
    };
    const answers: RangeAnswer[][] = [];
    for (const parts of rangesIn(question)) {
      const range = parts.map(({ signal, left, right }) => ({ signal: readers[signal] as PieceReader, left, right }));
      const options = { comments: comments?.[answers.length], delta: valueAtDelta, cyclesOf };
      answers.push(answersOf(kinds, range, options));
    }
    return answers;
  }

  private cyclesOf(key: string, signal: SignalReader, preset: string, value: number | undefined): BlockCycles {
    const search = this.searches.get(key) ?? new CycleSearch(preset, value);
    const found = search.follow(signal);
    this.searches.set(key, search, search.bytes);
    return found;
  }
}

function answersOf(kinds: readonly RangeClass[], parts: readonly RangePart[], options: RangeOptions): RangeAnswer[] {
  try {
    const range = new CalculatedRange(parts, options);
    return kinds.map(kind => calculateRange(kind, range));
  } catch (error) {
    if (error instanceof CancelledError) throw error;
    return kinds.map(() => failedRange((error as Error).message));
  }
}

/** The last sample at or before a time; NaN for none. */
function valueAt(signal: SignalReader, seconds: number): number {
  const sample = Math.min(Math.floor((seconds - signal.startsAt) * signal.samplesPerSec + 1e-6), signal.samples - 1);
  if (sample < 0) return Number.NaN;
  const value = new Float64Array(1);
  readValues(signal, sample, 1, value);
  return value[0] as number;
}

function summaryOf(samples: Float32Array): Summary {
  const size = kItemsPerChunk[1];
  const moments = Array.from({ length: Math.floor(samples.length / size) }, (_, i) =>
    packMoments(samples.subarray(i * size, (i + 1) * size)),
  );
  return { bins: binsOf(samples), moments };
}
/** Turns a mark for each sample into the few events and gaps that there are. */
class MarkCollector {
  private bytes = new Uint8Array(0);
  private readonly events: number[] = [];
  private readonly gaps: number[] = [];

  constructor(private next: number) {}

  room(length: number): Uint8Array {
    if (this.bytes.length < length) this.bytes = new Uint8Array(length);
    return this.bytes;
  }

  take(count: number): void {
    const { bytes, events, gaps } = this;
    for (let i = 0; i < count; i++, this.next++) {
      if (bytes[i] === EventMark.kEvent) events.push(this.next);
      else if (bytes[i] !== EventMark.kGap) continue;
      else if (gaps.at(-1) === this.next) gaps[gaps.length - 1] = this.next + 1;
      else gaps.push(this.next, this.next + 1);
    }
  }

  collected(): Marks {
    return { events: Float64Array.from(this.events), gaps: Float64Array.from(this.gaps) };
  }
}
