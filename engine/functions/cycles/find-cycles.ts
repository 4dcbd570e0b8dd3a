import { kSamplesAtOnce, readValues, type SignalReader } from '../run/signal-reader';
import { type Cycle, CycleFinder } from './cycle-finder';

export interface BlockCycles {
  /** Sample numbers. */
  events: readonly number[];
  cycles: readonly Cycle[];
  /** Whatever follows: before this sample events stay as they are. */
  certain: number;
}

/** The cycles of one whole block, as far as it is known by now. Every range of the block uses the same ones. */
export function findCycles(signal: SignalReader, preset: string, value: number | undefined): BlockCycles {
  return new CycleSearch(preset, value).follow(signal);
}

/** The search for cycles in one block, which is asked again as the block grows and then looks only at what is new. */
export class CycleSearch {
  private finder: CycleFinder | undefined;
  private isOver = false;

  constructor(
    private readonly preset: string,
    private readonly value: number | undefined,
  ) {}

  /** What it keeps, about. */
  get bytes(): number {
    return 16 * (this.finder?.events.length ?? 0) + 120 * (this.finder?.cycles.length ?? 0);
  }

  /** The block counts as ended with what is known of it. */
  follow(signal: SignalReader): BlockCycles {
    const { samples, isFinished, samplesPerSec } = signal;
    const end = this.finder?.end ?? 0;
    // Another part of the block than before.
    if (samples < end || (this.isOver && !(isFinished && samples === end))) this.finder = undefined;
    if (!this.finder) this.isOver = false;
    this.finder ??= new CycleFinder(this.preset, this.value, samplesPerSec);
    const { finder } = this;
    const values = new Float64Array(Math.min(kSamplesAtOnce, samples - finder.end));
    while (finder.end < samples) {
      const count = Math.min(values.length, samples - finder.end);
      readValues(signal, finder.end, count, values);
      finder.take(values, 0, count);
    }
    if (!isFinished) return { ...finder.asIfEnded(), certain: finder.certain };
    if (!this.isOver) finder.finish();
    this.isOver = true;
    return finder;
  }
}
