import { addMoments, type Moments, momentsOf, noMoments } from 'engine/samples/moments';
import { piecesOf, type RangeSamples } from './range-samples';

/** Each answers undefined when the range has no sample. */
type Statistic = (samples: RangeSamples) => number | undefined;

export const mean: Statistic = samples => {
  const found = momentsIn(samples);
  return found.count > 0 ? found.mean : undefined;
};

export const rootMeanSquare: Statistic = samples => {
  const { count, mean, squares } = momentsIn(samples);
  return count > 0 ? Math.sqrt(squares / count + mean * mean) : undefined;
};

/** Population deviation. */
export const deviation: Statistic = samples => {
  const { count, squares } = momentsIn(samples);
  return count > 0 ? Math.sqrt(squares / count) : undefined;
};

/** From what is kept beside the samples where the signal has that, else from every sample. */
function momentsIn(samples: RangeSamples): Moments {
  const found = noMoments();
  for (const part of samples.parts) {
    const { signal } = part;
    const stored = signal.moments?.(part.first, part.end);
    if (stored) {
      const { factor, offset } = signal;
      const { count, mean, squares } = stored;
      addMoments(found, { count, mean: mean * factor + offset, squares: squares * factor * factor });
    } else {
      for (const { values, count } of piecesOf(part)) addMoments(found, momentsOf(values, 0, count));
    }
  }
  return found;
}

export const largest: Statistic = samples => extremesOf(samples)?.max;
export const smallest: Statistic = samples => extremesOf(samples)?.min;
export const peakToPeak: Statistic = samples => {
  const found = extremesOf(samples);
  return found && found.max - found.min;
};

/** From the coarse levels where the signal has some, else from every sample. */
function extremesOf(samples: RangeSamples): { min: number; max: number } | undefined {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  const widen = (value: number) => {
    if (value < min) min = value;
    if (value > max) max = value;
  };
  for (const { signal, first, end } of samples.parts) {
    const found = signal.extremes?.(first, end);
    if (found) for (const value of [found.min, found.max]) widen(value * signal.factor + signal.offset);
  }
  if (!samples.parts.every(({ signal }) => signal.extremes)) {
    for (const { values, count } of samples.pieces()) {
      for (let i = 0; i < count; i++) widen(values[i]);
    }
  }
  return min <= max ? { min, max } : undefined;
}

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
