import { kSamplesAtOnce, readValues, type SignalReader } from '../run/signal-reader';
import { type Cycle, CycleFinder } from './cycle-finder';

export interface BlockCycles {
  /** Sample numbers. */
  events: readonly number[];
  cycles: readonly Cycle[];
}

/** The cycles of one whole block, as far as it is known by now. Every range of the block uses the same ones. */
export function findCycles(signal: SignalReader, preset: string, value: number | undefined): BlockCycles {
  const finder = new CycleFinder(preset, value, signal.samplesPerSec);
  const values = new Float64Array(Math.min(kSamplesAtOnce, signal.samples));
  for (let first = 0; first < signal.samples; first += values.length) {
    const count = Math.min(values.length, signal.samples - first);
    readValues(signal, first, count, values);
    finder.take(values, 0, count);
  }
  finder.finish();
  return finder;
}
