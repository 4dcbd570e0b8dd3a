import { RunningSection, type Section } from './biquad';
import { kSamplesInCache, type Samples } from './samples';

/** What the sections remember, two numbers each; undefined where they begin afresh. */
type State = Float64Array | undefined;

/** What a run over one cell finds. */
interface Cell {
  /** What it leaves: without a gap, when nothing but zeros lie behind it. */
  left: State;
  hasGap: boolean;
  last: number;
}

/**
 * Runs sections over a signal from its end to its beginning, of which only a part is known at a time. It goes by cells of equal
 * length, counted from the first sample, each of which begins with what a fixed number of cells behind it leave. So a result is
 * the same to the last digit whenever it is worked out. As filters are linear, what some cells leave follows from what each does.
 */
export class BackwardFilter {
  /** How many samples behind a result take part in it, at most. */
  readonly after: number;
  private readonly length: number;
  private readonly cellsBehind: number;
  private readonly sections: readonly RunningSection[];
  private readonly cells = new Map<number, Cell>();
  /** The samples that are being run over. */
  private readonly values: Float64Array;
  private readonly zeros: Float64Array;
  /** What an endless row of ones leaves. */
  private readonly ofOnes: Float64Array;
  /** What is left of each remembered number one cell later. */
  private readonly carried: readonly Float64Array[];
  private sum: Float64Array;
  private nextSum: Float64Array;

  /** After `settling` samples it no longer matters how a run was started. */
  constructor(sections: readonly Section[], settling: number) {
    this.length = Math.min(kSamplesInCache, Math.max(32, Math.ceil(settling / 8)));
    this.cellsBehind = Math.ceil(settling / this.length);
    this.after = (this.cellsBehind + 1) * this.length;
    this.sections = sections.map(section => new RunningSection(section));
    this.values = new Float64Array(this.length).fill(1);
    this.zeros = new Float64Array(2 * sections.length);
    this.sum = this.zeros.slice();
    this.nextSum = this.zeros.slice();
    this.ofOnes = this.filter(1, undefined) as Float64Array;
    this.carried = Array.from(this.zeros, (_, i) => {
      this.values.fill(0);
      return this.filter(this.length, this.zeros.slice().fill(1, i, i + 1)) as Float64Array;
    });
  }

  /** `samples` go on for `after` behind the results `from … to)`, unless the block ends earlier. */
  run(samples: Samples, from: number, to: number, results: Float64Array, at: number): void {
    for (let start = from; start < to; ) {
      const cell = Math.floor(start / this.length);
      this.cells.delete(cell);
      const behind = this.leftBehind(cell, samples);
      const count = this.take(samples, start, cell);
      this.filter(count, behind);
      const taken = Math.min(count, to - start);
      results.set(taken < this.length ? this.values.subarray(0, taken) : this.values, at + start - from);
      start += taken;
    }
  }

  private leftBehind(cell: number, samples: Samples): State {
    const last = Math.min(cell + this.cellsBehind, Math.ceil(samples.end / this.length) - 1);
    let state: State;
    for (let i = last; i > cell; i--) {
      const found = this.cells.get(i) ?? this.runOver(i, samples);
      state = found.hasGap ? found.left : this.carry(state, found);
    }
    return state;
  }

  /** It holds until the next call but one. */
  private carry(behind: State, { left, last }: Cell): Float64Array {
    const { carried, ofOnes, nextSum: sum } = this;
    this.nextSum = this.sum;
    this.sum = sum;
    sum.set(left as Float64Array);
    for (let i = 0; i < sum.length; i++) {
      const part = carried[i];
      const factor = behind ? behind[i] : ofOnes[i] * last;
      for (let j = 0; j < sum.length; j++) sum[j] += factor * part[j];
    }
    return sum;
  }

  private runOver(cell: number, samples: Samples): Cell {
    const count = this.take(samples, cell * this.length, cell);
    const last = this.values[count - 1];
    // The end of the block is like a gap.
    const hasGap = count < this.length || this.values.includes(Number.NaN);
    const found = { left: this.filter(count, hasGap ? undefined : this.zeros), hasGap, last };
    this.cells.set(cell, found);
    return found;
  }

  /** Those from `start` to the end of a cell; answers how many they are. */
  private take({ data, first, end }: Samples, start: number, cell: number): number {
    const stop = Math.min(end, (cell + 1) * this.length);
    this.values.set(data.subarray(start - first, stop - first));
    return stop - start;
  }

  private filter(count: number, behind: State): State {
    const { sections, values } = this;
    const left = new Float64Array(this.zeros.length);
    let isFresh = false;
    for (let i = 0; i < sections.length; i++) {
      const section = sections[i];
      section.isFresh = !behind;
      if (behind) {
        section.band = behind[2 * i];
        section.low = behind[2 * i + 1];
      }
      section.filter(values, count - 1, count, -1);
      isFresh = section.isFresh;
      left[2 * i] = section.band;
      left[2 * i + 1] = section.low;
    }
    return isFresh ? undefined : left;
  }
}
