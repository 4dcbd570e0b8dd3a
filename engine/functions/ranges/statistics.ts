import type { RangeSamples } from './range-samples';

/** Each answers undefined when the range has no sample. */
type Statistic = (samples: RangeSamples) => number | undefined;

export const mean: Statistic = ({ summary: { count, mean } }) => (count > 0 ? mean : undefined);

export const rootMeanSquare: Statistic = ({ summary: { count, mean, squares } }) =>
  count > 0 ? Math.sqrt(squares / count + mean * mean) : undefined;

/** Population deviation. */
export const deviation: Statistic = ({ summary: { count, squares } }) =>
  count > 0 ? Math.sqrt(squares / count) : undefined;

export const largest: Statistic = ({ summary: { min, max } }) => (min <= max ? max : undefined);
export const smallest: Statistic = ({ summary: { min, max } }) => (min <= max ? min : undefined);
export const peakToPeak: Statistic = ({ summary: { min, max } }) => (min <= max ? max - min : undefined);

export const firstValue: Statistic = samples => {
  for (const { values, count } of samples.pieces()) {
    for (let i = 0; i < count; i++) if (!Number.isNaN(values[i])) return values[i];
  }
  return undefined;
};

export const lastValue: Statistic = samples => {
  let last: number | undefined;
  for (const { values, count } of samples.pieces()) {
    let i = count - 1;
    while (i >= 0 && Number.isNaN(values[i])) i--;
    if (i >= 0) last = values[i];
  }
  return last;
};

export const change: Statistic = samples => {
  const first = firstValue(samples);
  const last = lastValue(samples);
  return first === undefined || last === undefined ? undefined : last - first;
};

/** Of the line that fits best, a second; a single sample has none. */
export const slope: Statistic = samples => {
  const [part] = samples.parts;
  if (!part) return undefined;
  const middle = (part.first + part.end) / 2;
  const origin = firstValue(samples) ?? 0;
  let n = 0;
  let t = 0;
  let tt = 0;
  let x = 0;
  let tx = 0;
  for (const { values, count, first } of samples.pieces()) {
    for (let i = 0; i < count; i++) {
      if (Number.isNaN(values[i])) continue;
      const time = first + i - middle;
      const value = values[i] - origin;
      n++;
      t += time;
      tt += time * time;
      x += value;
      tx += time * value;
    }
  }
  return n < 2 ? undefined : ((n * tx - t * x) / (n * tt - t * t)) * part.signal.samplesPerSec;
};

/** Trapezoids between neighbours without a gap between them. */
export const integral: Statistic = samples => {
  let sum = 0;
  let previous = Number.NaN;
  let isEmpty = true;
  for (const {
    values,
    count,
    part: { signal },
  } of samples.pieces()) {
    for (let i = 0; i < count; i++) {
      const value = values[i];
      if (!Number.isNaN(value)) isEmpty = false;
      if (!Number.isNaN(value + previous)) sum += (value + previous) / (2 * signal.samplesPerSec);
      previous = value;
    }
  }
  return isEmpty ? undefined : sum;
};

/** The number in its block of the first sample that is the largest, or the smallest. */
export function placeOfExtreme(samples: RangeSamples, sign: 1 | -1): number | undefined {
  let best = Number.NEGATIVE_INFINITY;
  let place: number | undefined;
  for (const { values, count, first } of samples.pieces()) {
    for (let i = 0; i < count; i++) {
      const value = sign * values[i];
      if (!(value > best)) continue;
      best = value;
      place = first + i;
    }
  }
  return place;
}
