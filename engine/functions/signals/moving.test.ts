/*
 * Compares the moving-window functions with slow, direct formulas on one noisy signal with gaps
 * and an outlier. `byFormula` gathers the valid samples around each place and hands them to the
 * formula, while the function under test reads the same signal through its handle. Each formula
 * runs with three window lengths.
 */
import { describe, expect, it } from 'vitest';
import { calculations, expectClose, RecordedSignal, readAll, start } from '../testing/recorded-signals';

const { Derivative, MovingStatistic, SmoothSeconds, Smoothing } = calculations;

/**
 * A valid sample of a window, with its distance from the middle as `place`, from -half to half.
 */
interface Point {
  place: number;
  value: number;
}
const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
const valuesOf = (points: readonly Point[]) => points.map(point => point.value);

/** Least squares by Gaussian elimination; the value and the slope at place 0. */
function fitPolynomial(points: readonly Point[], degree: number): number[] {
  const size = degree + 1;
  // The normal equations, each divided by the number of points, with the right-hand side as last
  // column.
  const rows = Array.from({ length: size }, (_, row) => [
    ...Array.from({ length: size }, (_, column) => mean(points.map(({ place }) => place ** (row + column)))),
    mean(points.map(({ place, value }) => value * place ** row)),
  ]);
  // Clears the column in all other rows, above and below, so that one division for each row
  // remains at the end. Rows are never exchanged, so a pivot must not be 0; the callers therefore
  // treat windows with fewer points than coefficients apart.
  for (let column = 0; column < size; column++) {
    const pivot = rows[column];
    for (const row of rows) {
      if (row === pivot) continue;
      const factor = row[column] / pivot[column];
      for (let i = column; i <= size; i++) row[i] -= factor * pivot[i];
    }
  }
  return rows.map((row, i) => row[size] / row[i]);
}

function byFormula(signal: readonly number[], half: number, formula: (window: Point[]) => number): number[] {
  return signal.map((own, k) => {
    const points = signal
      .map((value, i) => ({ place: i - k, value }))
      .filter(({ place, value }) => Math.abs(place) <= half && !Number.isNaN(value));
    return Number.isNaN(own) ? own : formula(points);
  });
}

/** Noise on an offset, with single gaps, long ones and short islands between them. */
const noisy = Array.from({ length: 900 }, (_, i) => {
  // Repeatable noise between -1 and 1, as `%` keeps the sign.
  const random = (Math.sin(i * 12.9898) * 43758.5453) % 1;
  // The two long gaps leave an island of 11 samples, 420 to 430, narrower than the windows of 41
  // and 201.
  const isGap = i % 97 === 0 || (i > 300 && i < 420) || (i > 430 && i < 560);
  return isGap ? Number.NaN : Math.fround(50 + Math.sin(i / 9) + random);
});
// Large enough that a sum which added it and later subtracted it could keep a visible rounding
// error.
noisy[700] = 4e6;

// Both columns mean the same window at 1000 samples per second: 0.0031 s gives a half of 1, thus 3
// samples, and 0.2 s a half of 100, thus 201.
describe.each([
  [3, 0.0031],
  [41, 0.041],
  [201, 0.2],
])('over %i samples', (samples, seconds) => {
  const source = new RecordedSignal(noisy, 1000);
  const half = samples >> 1;
  it.each<[string, unknown, (points: Point[]) => number]>([
    ['mean', SmoothSeconds(source.handle, seconds), points => mean(valuesOf(points))],
    [
      'triangular',
      Smoothing(source.handle, 'Triangular', samples),
      points => {
        // For 3 samples the weights are 1, 2, 1. Dividing by the mean weight of the valid points
        // makes up for gaps.
        const weights = points.map(({ place }) => half + 1 - Math.abs(place));
        return mean(points.map(({ value }, i) => value * weights[i])) / mean(weights);
      },
    ],
    [
      'median',
      Smoothing(source.handle, 'Median', samples),
      points => {
        const sorted = valuesOf(points).toSorted((a, b) => a - b);
        // With an odd number both indices are the same; with 4 values they are 1 and 2.
        return (sorted[(sorted.length - 1) >> 1] + sorted[sorted.length >> 1]) / 2;
      },
    ],
    [
      'parabola',
      Smoothing(source.handle, 'Savitzky-Golay', samples),
      points => (points.length < 3 ? mean(valuesOf(points)) : fitPolynomial(points, 2)[0]),
    ],
    [
      'slope',
      Derivative(source.handle, samples),
      points => (points.length < 2 ? Number.NaN : 1000 * fitPolynomial(points, 1)[1]),
    ],
    [
      'deviation',
      MovingStatistic(source.handle, 'Standard deviation', seconds),
      points => {
        const middle = mean(valuesOf(points));
        return Math.sqrt(mean(points.map(({ value }) => (value - middle) ** 2)));
      },
    ],
    [
      'range',
      MovingStatistic(source.handle, 'Peak to peak', seconds),
      points => Math.max(...valuesOf(points)) - Math.min(...valuesOf(points)),
    ],
  ])('%s follows its formula, also behind an outlier', (_name, symbol, formula) => {
    const results = readAll(start(symbol), 130);
    const wanted = byFormula(noisy, half, formula);
    // The widest window meets the outlier at 700 from 600 to 800, so the middle stretch holds
    // every result it touches, and the last one shows whether it left a trace.
    expectClose(expect, results.slice(0, 580), wanted.slice(0, 580));
    expectClose(expect, results.slice(580, 810), wanted.slice(580, 810));
    expectClose(expect, results.slice(810), wanted.slice(810));
  });
});
