import { addSummary, noSamples, type SampleSummary } from 'engine/samples/moments';
import { kSamplesAtOnce, readValues, type SignalReader } from '../run/signal-reader';

/** Sample positions this near to a border are on it. */
const kOnBorder = 1e-6;

/** A signal of which ranges are asked. */
export interface RangeSignal extends SignalReader {
  /** Of the samples `first … end)` as they are stored, found without reading all of a long range. */
  summary(first: number, end: number): SampleSummary;
}

/** What a range has of one block, in seconds from the start of the block. */
export interface RangePart {
  signal: RangeSignal;
  left: number;
  right: number;
}

/** The same with the samples inside, `first … end)`. */
export interface SampledPart extends RangePart {
  first: number;
  end: number;
}

/** Some samples in their order; gaps are NaN. The next piece stands in the same array. */
interface Piece {
  values: Float64Array;
  count: number;
  /** The number in its block of `values[0]`. */
  first: number;
  part: SampledPart;
}

/**
 * The samples of a range: those at left ≤ position < right. A range that lies between two samples, such as a click without
 * width, has the one before it.
 */
export class RangeSamples {
  /** Of several blocks only those in which the signal has more than gaps: the others say nothing, not even its unit. */
  readonly parts: readonly SampledPart[];
  /** The parts hold the sample before the range. */
  readonly isBetween: boolean;
  private known: SampleSummary | undefined;

  constructor(range: readonly RangePart[]) {
    const parts = range.map(({ signal, left, right }) => {
      const end = Math.min(signal.samples, firstSampleFrom(signal, right));
      const first = Math.min(Math.max(0, firstSampleFrom(signal, left)), end);
      return { signal, left, right, first, end };
    });
    const inside = parts.filter(({ first, end }) => first < end);
    this.isBetween = inside.length === 0;
    if (this.isBetween) this.parts = parts.slice(0, 1).flatMap(sampleBefore);
    else this.parts = inside.length > 1 ? inside.filter(isFilled) : inside;
  }

  /** In the unit shown, unprefixed. Most statistics follow from it, so that the samples are looked at once for all of them. */
  get summary(): SampleSummary {
    this.known ??= this.summariseParts();
    return this.known;
  }

  *pieces(): Generator<Piece> {
    for (const part of this.parts) yield* piecesOf(part);
  }

  private summariseParts(): SampleSummary {
    const found = noSamples();
    for (const { signal, first, end } of this.parts) {
      const { factor, offset } = signal;
      const { count, mean, squares, min, max } = signal.summary(first, end);
      const ends = [min * factor + offset, max * factor + offset] as const;
      addSummary(found, {
        count,
        mean: mean * factor + offset,
        squares: squares * factor * factor,
        min: factor < 0 ? ends[1] : ends[0],
        max: factor < 0 ? ends[0] : ends[1],
      });
    }
    return found;
  }
}

function isFilled({ signal, first, end }: SampledPart): boolean {
  const { min, max } = signal.summary(first, end);
  return min <= max;
}

/** Seconds from the start of the block to a sample. */
export function secondsOf({ samplesPerSec, startsAt }: SignalReader, sample: number): number {
  return sample / samplesPerSec + startsAt;
}

export function firstSampleFrom({ samplesPerSec, startsAt }: SignalReader, seconds: number): number {
  return Math.ceil((seconds - startsAt) * samplesPerSec - kOnBorder);
}

function sampleBefore(part: SampledPart): SampledPart[] {
  const { samplesPerSec, startsAt, samples } = part.signal;
  const sample = Math.floor((part.left - startsAt) * samplesPerSec + kOnBorder);
  return sample >= 0 && sample < samples ? [{ ...part, first: sample, end: sample + 1 }] : [];
}

/** Kept from range to range: making such a large array takes longer than filling it. */
let spare: Float64Array | undefined;

export function* piecesOf(part: SampledPart): Generator<Piece> {
  const { signal, end } = part;
  const values = spare ?? new Float64Array(kSamplesAtOnce);
  spare = undefined;
  try {
    for (let first = part.first; first < end; first += values.length) {
      const count = Math.min(values.length, end - first);
      readValues(signal, first, count, values);
      yield { values, count, first, part };
    }
  } finally {
    spare = values;
  }
}
