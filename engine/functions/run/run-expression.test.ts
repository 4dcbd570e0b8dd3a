/*
 * Checks running computations in two ways: against listed numbers, and against a second run of the
 * same expression. A table of short signals covers the functions one by one, edges and gaps
 * included. Runs that skip to the middle of a long block must then give the digits of a run from
 * sample 0, or refuse to skip. The last group reveals its sources bit by bit through `samples` and
 * `isFinished`, and compares the joined pieces with a result computed beforehand. That order
 * matters, because the same signal objects are rewound afterwards.
 */
import { describe, expect, it } from 'vitest';
import { butterworth, RunningSection } from '../signals/biquad';
import { calculations, compute, expectClose, RecordedSignal, readAll, start } from '../testing/recorded-signals';

const gap = Number.NaN;
const A = [1, 2, 4, 8, 16];
/**
 * At the default rate one sample lasts 0.1 s, so a window of 0.3 s spans three samples and a shift
 * of 0.2 s moves by two.
 */
const at = (values: readonly number[], samplesPerSec = 10) => new RecordedSignal(values, samplesPerSec).handle;
const step = (before: number, after: number) => [...Array(before).fill(0), ...Array(after).fill(1)];
const {
  Add,
  Arithmetic,
  BandPass,
  Derivative,
  FToShort,
  HighPass,
  Integral,
  LowPass,
  MovingStatistic,
  Notch,
  Shift,
  SmoothSeconds,
  Smoothing,
} = calculations;
/**
 * A quadratic fitted to five neighbouring cubes meets the middle one exactly, so Savitzky-Golay
 * returns 8, 27 and 64 unchanged. One sample from either end the window is cut to four and the fit
 * misses: 0.1 for 1, 125.9 for 125. At the very ends three samples determine the quadratic, which
 * gives 0 and 216 again.
 */
const cubes = [0, 1, 8, 27, 64, 125, 216];

// Windows shrink at the ends and leave gaps out: smoothing starts with (1 + 2) / 2 = 1.5, and 4
// behind a gap becomes (4 + 8) / 2 = 6. The slower signal of a sum is interpolated: 0, 10, 20 at
// half the rate count as 0, 5, 10, 15, 20. Integrals add trapezoids, first (1 + 2) / 2 * 0.1 =
// 0.15. A low-pass starts settled on its first sample and again after a gap, hence the 3 there; an
// order of 3 gives the results of order 4. In the expression the power binds before the minus: -9
// + 3 * 2 = -3.
it.each([
  ['sum of two rates', Add(at(A), at([0, 10, 20], 5)), [1, 7, 14, 23, 36]],
  [
    'sum with a signal that begins later',
    Add(at([1, 2]), new RecordedSignal([5], 10, { startsAt: 0.25 }).handle),
    [6, 7],
  ],
  ['smooth', SmoothSeconds(at(A), 0.3), [1.5, 2.333333, 4.666667, 9.333333, 12]],
  ['smooth with a gap', SmoothSeconds(at([1, 2, gap, 4, 8, 16]), 0.3), [1.5, 1.5, gap, 6, 9.333333, 12]],
  ['triangular', Smoothing(at(A), 'Triangular', 5), [1.833333, 3, 5.444444, 8.25, 11.333333]],
  ['median', Smoothing(at([3, 9, 1, 7, 5]), 'Median', 3), [6, 3, 7, 5, 6]],
  ['Savitzky-Golay', Smoothing(at(cubes), 'Savitzky-Golay', 5), [0, 0.1, 8, 27, 64, 125.9, 216]],
  ['derivative over 3', Derivative(at(A), 3), [10, 15, 30, 60, 80]],
  ['derivative over 5', Derivative(at(A), 5), [15, 23, 36, 46, 60]],
  ['integral', Integral(at(A)), [0, 0.15, 0.45, 1.05, 2.25]],
  ['integral by intervals', Integral(at(A), 'Every interval', 0.2), [0, 0.15, 0, 0.6, 0]],
  [
    'integral from rise to rise',
    Integral(at([-1, 1, 2, -1, -2, 1, 3], 1), 'At each rise through zero'),
    [0, 0, 1.5, 2, 0.5, 0, 2],
  ],
  ['RMS', MovingStatistic(at(A), 'RMS', 0.3), [1.581139, 2.645751, 5.291503, 10.583005, 12.649111]],
  ['deviation', MovingStatistic(at(A), 'Standard deviation', 0.3), [0.5, 1.247219, 2.494438, 4.988877, 4]],
  ['maximum', MovingStatistic(at(A), 'Maximum', 0.3), [2, 4, 8, 16, 16]],
  ['minimum', MovingStatistic(at(A), 'Minimum', 0.3), [1, 1, 2, 4, 8]],
  ['peak to peak', MovingStatistic(at(A), 'Peak to peak', 0.3), [1, 3, 6, 12, 8]],
  ['later', Shift(at(A), 0.2), [gap, gap, 1, 2, 4]],
  ['earlier', Shift(at(A), -0.2), [4, 8, 16, gap, gap]],
  ['whole numbers', FToShort(at([-2.5, 2.4, 40000])), [-3, 2, 32767]],
  ['expression', Arithmetic('-A^2 + max(B, 3) * 2', at([3]), 2), [-3]],
  [
    'low-pass of order 2',
    LowPass(at(step(5, 5), 100), 10),
    [0, 0, 0, 0, 0, 0.06745527, 0.2794659, 0.5613995, 0.7961258, 0.9480308],
  ],
  [
    'low-pass of order 4',
    LowPass(at(step(5, 5), 100), 10, 3),
    [0, 0, 0, 0, 0, 0.004824343, 0.03555306, 0.1261477, 0.2940926, 0.5187338],
  ],
  [
    'low-pass without delay',
    LowPass(at(step(5, 5), 100), 10, 2, 'Zero phase'),
    [-0.03169874, -0.0009742363, 0.07409179, 0.2075082, 0.3950712, 0.602228, 0.7781355, 0.889745, 0.937784, 0.9480308],
  ],
  [
    'high-pass',
    HighPass(at(step(5, 5), 100), 10),
    [0, 0, 0, 0, 0, 0.6389455, 0.09135675, -0.1593387, -0.2198333, -0.1854899],
  ],
  [
    'band-pass',
    BandPass(at(step(5, 5), 100), 5, 20),
    [0, 0, 0, 0, 0, 0.16538, 0.4846537, 0.5364176, 0.2746418, 0.01394754],
  ],
  ['notch', Notch(at(step(4, 4), 1000), 50, 10), [0, 0, 0, 0, 0.9695313, 0.9133421, 0.8688011, 0.8394258]],
  ['low-pass over a gap', LowPass(at([0, 1, gap, 3, 1], 100), 10), [0, 0.06745527, gap, 3, 2.865089]],
  ['slow low-pass of a constant', LowPass(at(Array(4).fill(1000), 100_000), 0.001, 8), Array(4).fill(1000)],
  ['low-pass that cannot be built', LowPass(at(A), 4.9), A],
  ['high-pass that cannot be built', HighPass(at([1, gap, 4]), 4.9), [0, gap, 0]],
])('computes: %s', (_what, symbol, wanted) => {
  expectClose(expect, compute(symbol), wanted);
});

describe('a run that begins in the middle', () => {
  const length = 300_000;
  // The gap before this place covers samples 210,003 to 210,005, so wide windows such as the 500
  // samples of SmoothSeconds still reach it from here.
  const place = 210_123;
  // The sine of a square looks irregular but is the same in every run, so a failure can be
  // repeated.
  const noise = Array.from({ length }, (_, i) => (i % 70_001 < 3 ? gap : Math.fround(40 + Math.sin(i * i) + i / 1e5)));
  const [a, b] = [new RecordedSignal(noise, 1000).handle, new RecordedSignal(noise.toReversed(), 1000).handle];
  // In the nested case each node hands its own first place on to its sources and the earliest one
  // counts, so the skip must reach back far enough for all the functions together.
  it.each([
    ['SmoothSeconds', SmoothSeconds(a, 0.5)],
    ['Triangular', Smoothing(a, 'Triangular', 101)],
    ['Savitzky-Golay', Smoothing(a, 'Savitzky-Golay', 201)],
    ['Median', Smoothing(a, 'Median', 21)],
    ['Standard deviation', MovingStatistic(a, 'Standard deviation', 0.2)],
    ['Derivative', Derivative(a, 7)],
    ['LowPass', LowPass(a, 30, 4)],
    ['HighPass', HighPass(a, 0.5)],
    ['BandPass', BandPass(a, 5, 450, 8)],
    ['Notch', Notch(a, 50, 2)],
    ['BandPass, zero phase', BandPass(a, 5, 450, 8, 'Zero phase')],
    ['nested', Add(Shift(SmoothSeconds(LowPass(a, 10), 0.1), 0.3), Derivative(HighPass(b, 2), 5))],
  ])('%s gives the very results of a whole one', (_name, symbol) => {
    const wanted = compute(symbol).slice(place, place + 9000);
    const run = start(symbol);
    // True only if nothing before sample 210,123 - 200,000 = 10,123 is needed.
    expect(run.skipTo(place, 200_000)).toBe(true);
    expect(readAll(run, 4000).slice(0, 9000)).toEqual(wanted);
  });

  it('changes nothing of a filter, which would otherwise go through the whole block', () => {
    const cutoff = 0.5;
    // Gaps are filled because a filter begins anew behind each one; without them its memory goes
    // back to sample 0.
    const filtered = Float64Array.from(noise, value => (Number.isNaN(value) ? 40 : value));
    // A copy, since the sections below filter in place, each working on the output of the one
    // before.
    const wanted = filtered.slice();
    for (const section of butterworth('high', 2, cutoff, 1000))
      new RunningSection(section).filter(wanted, 0, length, 1);
    const results = compute(HighPass(new RecordedSignal(filtered, 1000).handle, cutoff));
    const differences = results.map((result, i) => Math.abs(result - Math.fround(wanted[i])));
    // Reduced in pairs, as spreading 300,000 values into one call can exceed the engine's argument
    // limit. The bound is two steps of a 32-bit float between 1 and 2.
    expect(differences.reduce((most, one) => Math.max(most, one))).toBeLessThan(2 ** -22); // the last digit
  });

  it.each([
    ['Integral', Integral(a)],
    ['CyclicMeasurement', calculations.CyclicMeasurement(a, 'Rate')],
  ])('is not possible for %s, which needs all samples before', (_name, symbol) => {
    // Both need everything from sample 0, which makes 210,123 samples to compute, more than the
    // 200,000 allowed. For cycles this follows from the events that the result carries.
    expect(start(symbol).skipTo(place, 200_000)).toBe(false);
  });
});

describe('while the sources grow', () => {
  const samplesPerSec = 100;
  const length = 3000;
  const beats = Array.from({ length }, (_, i) => {
    // The second condition only spares the first five samples, so the block begins with signal and
    // its first gap is at 977.
    const isGap = i % 977 < 5 && i > 100;
    return isGap ? gap : Math.fround(5 + Math.sin((2 * Math.PI * i) / 73) + 0.2 * Math.sin(i * i));
  });
  const slow = Array.from({ length: length / 8 }, (_, i) => Math.fround(Math.cos(i / 7)));

  const { CyclicMeasurement, EventRate, Multiply } = calculations;
  // Functions rather than finished expressions, because each test makes its own signals and builds
  // the expression twice, for the whole and for the growing run.
  const cases: [string, (a: unknown, b: unknown) => unknown][] = [
    ['SmoothSeconds', a => SmoothSeconds(a, 0.5)],
    ['Median', a => Smoothing(a, 'Median', 21)],
    ['Triangular', a => Smoothing(a, 'Triangular', 101)],
    ['Derivative', a => Derivative(a, 7)],
    ['Integral', a => Integral(a, 'Every interval', 0.37)],
    ['BandPass, zero phase', a => BandPass(a, 2, 20, 4, 'Zero phase')],
    ['LowPass near half the rate, zero phase', a => LowPass(a, 48, 8, 'Zero phase')],
    ['Notch wider than its frequency, zero phase', a => Notch(a, 10, 30, 'Zero phase')],
    ['Shift to the left', a => Shift(a, -0.5)],
    ['two rates', (a, b) => Multiply(SmoothSeconds(b, 1), a)],
    ['nested look-aheads', a => Add(a, Derivative(SmoothSeconds(LowPass(a, 10, 2, 'Zero phase'), 0.2), 5))],
    ['CyclicMeasurement', a => CyclicMeasurement(a, 'Mean')],
    ['CyclicMeasurement of pulse', a => CyclicMeasurement(a, 'Rate', 'Heart - Pulse')],
    ['CyclicMeasurement by height', a => CyclicMeasurement(a, 'Period', 'General - Height', 1.5)],
    ['CyclicMeasurement over a threshold', a => CyclicMeasurement(a, 'Height', 'General - Peak after threshold', 5.5)],
    ['EventRate', a => EventRate(CyclicMeasurement(a, 'Count', 'General - Simple threshold', 5), 2)],
  ];

  it.each(cases)('%s gives the same as at once', (_name, make) => {
    const fast = new RecordedSignal(beats, samplesPerSec);
    const other = new RecordedSignal(slow, samplesPerSec / 8);
    const wanted = compute(make(fast.handle, other.handle));
    expect(wanted).toHaveLength(length);
    // Without this, results that are mostly gaps would agree with each other and prove little.
    expect(wanted.filter(value => !Number.isNaN(value)).length).toBeGreaterThan(length / 2);

    fast.isFinished = other.isFinished = false;
    fast.samples = other.samples = 0;
    const run = start(make(fast.handle, other.handle));
    const results: number[] = [];
    // Steps of 37 fit neither the reads of 50 nor the 8 fast samples per slow one, so the sources
    // stop at ever different points within both.
    for (let known = 0; known < length; known += 37) {
      fast.samples = known;
      // Both signals reach about the same time: at 37 fast samples there are 4 slow ones, which
      // cover 32.
      other.samples = Math.floor(known / 8);
      results.push(...readAll(run, 50));
    }
    // Results must come while the sources grow, not all be held back until the end.
    expect(results.length).toBeGreaterThan(length / 2);
    expect(run.isFinished).toBe(false);
    // The loop stopped at 2,997 known samples, so the last three arrive only now, together with
    // the news that no more will follow. That releases what functions looking ahead still held
    // back.
    [fast.samples, other.samples] = [length, slow.length];
    fast.isFinished = other.isFinished = true;
    results.push(...readAll(run, 50));
    expect(run.isFinished).toBe(true);
    expectClose(expect, results, wanted);
  });

  it('gives a filter without delay the same digits, however few samples come at a time', () => {
    const noisy = new RecordedSignal(
      Array.from({ length: 20_000 }, (_, i) => (i % 7777 === 99 ? gap : Math.fround(1000 + 5 * Math.sin(i * i)))),
      1000,
    );
    const symbol = BandPass(noisy.handle, 1, 30, 4, 'Zero phase');
    const wanted = compute(symbol);
    noisy.isFinished = false;
    const run = start(symbol);
    const results: number[] = [];
    // The final 50 samples stay unread here: the last pass sees 19,950, and the increment that
    // ends the loop reveals the rest.
    for (noisy.samples = 0; noisy.samples < wanted.length; noisy.samples += 50) results.push(...readAll(run, 777));
    expect(results.length).toBeGreaterThan(5000);
    noisy.isFinished = true;
    results.push(...readAll(run, 777));
    // Exact equality, unlike the tolerance above: where the pieces happen to end must not change
    // even the rounding. `toEqual` counts NaN as equal to NaN, so the gaps are compared too.
    expect(results).toEqual(wanted);
  });
});
