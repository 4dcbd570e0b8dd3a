import { kSamplesAtOnce, type SignalReader, ValueReader } from '../run/signal-reader';

/** Sample positions this near to a border are on it. */
const kOnBorder = 1e-6;

/** What a range has of one block, in seconds from the start of the block. */
export interface RangePart {
  signal: SignalReader;
  left: number;
  right: number;
}

/** The same with the samples inside, `first … end)`. */
export interface SampledPart extends RangePart {
  first: number;
  end: number;
}

/** Sees some samples in order; gaps are NaN. `first` is the number in its block of `values[0]`. */
type Visit = (values: Float64Array, count: number, first: number, part: SampledPart) => void;

/**
 * The samples of a range: those at left ≤ position < right. A range that lies between two samples, such as a click without
 * width, has the one before it.
 */
export class RangeSamples {
  readonly parts: readonly SampledPart[];

  constructor(range: readonly RangePart[]) {
    const parts = range.map(part => {
      const { signal, left, right } = part;
      const end = Math.min(signal.samples, firstSampleFrom(signal, right));
      return { ...part, first: Math.min(Math.max(0, firstSampleFrom(signal, left)), end), end };
    });
    const isEmpty = parts.every(({ first, end }) => first >= end);
    this.parts = isEmpty ? parts.slice(0, 1).flatMap(sampleBefore) : parts.filter(({ first, end }) => first < end);
  }

  visit(visit: Visit): void {
    for (const part of this.parts) visitPart(part, visit);
  }

  /** Parts with anything but gaps. */
  get filledParts(): SampledPart[] {
    return this.parts.filter(part => {
      let isFilled = false;
      // Most begin with a sample, so the first look nearly always settles it.
      for (let first = part.first; first < part.end && !isFilled; first += kSamplesAtOnce) {
        visitPart({ ...part, first, end: Math.min(part.end, first + kSamplesAtOnce) }, (values, count) => {
          isFilled = values.subarray(0, count).some(value => !Number.isNaN(value));
        });
      }
      return isFilled;
    });
  }
}

/** Seconds from the start of the block to a sample. */
export function secondsOf({ samplesPerSec, startsAt }: SignalReader, sample: number): number {
  return sample / samplesPerSec + startsAt;
}

function firstSampleFrom({ samplesPerSec, startsAt }: SignalReader, seconds: number): number {
  return Math.ceil((seconds - startsAt) * samplesPerSec - kOnBorder);
}

function sampleBefore(part: SampledPart): SampledPart[] {
  const { samplesPerSec, startsAt, samples } = part.signal;
  const sample = Math.floor((part.left - startsAt) * samplesPerSec + kOnBorder);
  return sample >= 0 && sample < samples ? [{ ...part, first: sample, end: sample + 1 }] : [];
}

function visitPart(part: SampledPart, visit: Visit): void {
  const { signal, end } = part;
  const length = Math.min(kSamplesAtOnce, end - part.first);
  const reader = new ValueReader(signal);
  const values = new Float64Array(length);
  for (let first = part.first; first < end; first += length) {
    const count = Math.min(length, end - first);
    reader.read(first, count, values);
    visit(values, count, first, part);
  }
}
