/*
 * Checks what a SamplePiece answers about a stretch of a MemorySeries against values worked out
 * directly from the raw samples. One helper feeds the samples through the incremental level
 * building, another derives the expected items bin by bin, and a third turns a read into plain
 * arrays that can be compared. A long shared signal with regular gaps drives the larger cases,
 * which cover levels, shifted starts, extremes and summaries; small handmade series cover short
 * bins and discarded samples.
 */
import { expect, test } from 'vitest';
import type { Level } from './levels';
import { MemorySeries } from './memory-series';
import { SamplePiece } from './sample-piece';

function seriesOf(samples: Float32Array, isFinished = true): MemorySeries {
  // 777 is no multiple of a bin or a stored piece, so appends end inside both and the builder must
  // carry the rest over.
  const series = new MemorySeries();
  // In odd portions, as devices deliver them.
  for (let at = 0; at < samples.length; at += 777) series.append(samples.subarray(at, at + 777));
  if (isFinished) series.finish();
  return series;
}

/** The levels as they are defined, without any short cut. */
function itemsOf(samples: Float32Array, level: 10 | 200 | 8000): number[] {
  const items: number[] = [];
  // Each level is taken straight from the samples, while the builder goes through the finer level.
  // The last bin may be short, which matches a finished series only.
  for (let at = 0; at < samples.length; at += 2 * level) {
    const bin = samples.subarray(at, at + 2 * level);
    // Math.min and Math.max answer NaN as soon as one value is NaN, so gaps must go first.
    const numbers = bin.filter(value => !Number.isNaN(value));
    const min = numbers.reduce((a, b) => Math.min(a, b), Number.POSITIVE_INFINITY);
    const max = numbers.reduce((a, b) => Math.max(a, b), Number.NEGATIVE_INFINITY);
    if (numbers.length === 0) items.push(Number.NaN, Number.NaN);
    else items.push(...(bin.indexOf(min) <= bin.indexOf(max) ? [min, max] : [max, min]));
  }
  return items;
}

function read(piece: SamplePiece, level: Level, first = 0, count = piece.itemCount(level) - first) {
  const into = new Float32Array(count);
  const { items, isExact, hitDiscarded } = piece.read(level, first, count, into);
  // Copied to a plain array, as toEqual does not take a Float32Array for an equal number[].
  return { items: [...into.subarray(0, items)], isExact, hitDiscarded };
}

/**
 * Ten full pieces of 64,000 and an open one of 60,123. Each gap of 450 covers whole bins of 20
 * samples, but never one of 16,000.
 */
const kNoise = Float32Array.from({ length: 700_123 }, (_, i) =>
  i % 5000 < 450 ? Number.NaN : Math.sin(i / 900) * 10 + ((i * 7919) % 101) / 50,
);

test('a bin gives its extremes in the order of time, and the last one counts when the series is finished', () => {
  const samples = Float32Array.from({ length: 46 }, (_, i) => (i < 20 ? i : 100 - i));
  samples[45] = Number.NaN;
  // The bins are samples 0–19, 20–39 and 40–45. The second falls from 80 to 61, so its maximum
  // comes first; the third ends at 56 because sample 45 is a gap.
  expect(read(new SamplePiece(seriesOf(samples), 0, undefined), 10).items).toEqual([0, 19, 80, 61, 60, 56]);
  expect(read(new SamplePiece(seriesOf(samples, false), 0, undefined), 10).items).toEqual([0, 19, 80, 61]);
  expect(read(new SamplePiece(seriesOf(samples), 0, undefined), 10, 1, 3).items).toEqual([19, 80, 61]);
  expect(read(new SamplePiece(seriesOf(new Float32Array(3)), 0, undefined), 8000).items).toEqual([0, 0]);
  expect(read(new SamplePiece(seriesOf(new Float32Array(3).fill(Number.NaN)), 0, undefined), 10).items).toEqual([
    Number.NaN,
    Number.NaN,
  ]);
});

test.each([10, 200, 8000] as const)('level %i of a long series is what its definition says', level => {
  const whole = new SamplePiece(seriesOf(kNoise), 0, undefined);
  expect(read(whole, level).items).toEqual(itemsOf(kNoise, level));
  // 32,000 is a multiple of 16,000, the widest bin, so the bins of the cut coincide with those of
  // the series at every level.
  const cut = new SamplePiece(seriesOf(kNoise), 32_000, 333_333);
  expect(read(cut, level)).toMatchObject({ items: itemsOf(kNoise.slice(32_000, 333_333), level), isExact: true });
});

test('a piece that begins inside a bin misses no extreme before its own levels are there, and is exact then', () => {
  const source = seriesOf(kNoise);
  const [from, to] = [10_001, 654_321];
  const exact = itemsOf(kNoise.slice(from, to), 200);
  const early = read(new SamplePiece(source, from, to), 200);
  expect(early.isExact).toBe(false);
  for (let i = 0; i < exact.length; i += 2) {
    const [a, b] = [exact[i] as number, exact[i + 1] as number];
    // A bin of gaps has no extremes to miss.
    if (Number.isNaN(a)) continue;
    const found = [early.items[i] as number, early.items[i + 1] as number];
    expect(Math.min(...found)).toBeLessThanOrEqual(Math.min(a, b));
    expect(Math.max(...found)).toBeGreaterThanOrEqual(Math.max(a, b));
  }

  const shifted = seriesOf(kNoise.slice(from));
  const late = new SamplePiece(source, from, to, { get: () => shifted });
  expect(read(late, 200)).toMatchObject({ items: exact, isExact: true });
  expect(read(late, 10).items).toEqual(itemsOf(kNoise.slice(from, to), 10));
});

test('the extremes of any range are those of its samples', () => {
  const piece = new SamplePiece(seriesOf(kNoise), 100, 600_000);
  for (const [from, to] of [
    [0, 599_900],
    [450, 460],
    [4999, 500_001],
    [16_000, 32_000],
  ] as const) {
    // Ranges count from the start of the piece, hence the 100. Each must hold a number, since
    // reduce without a start value throws on an empty array.
    const numbers = kNoise.slice(100 + from, 100 + to).filter(value => !Number.isNaN(value));
    const [min, max] = [numbers.reduce((a, b) => Math.min(a, b)), numbers.reduce((a, b) => Math.max(a, b))];
    expect(piece.extremes(from, to)).toEqual({ min, max });
  }
  expect(piece.extremes(5000, 5000)).toEqual({ min: Number.NaN, max: Number.NaN });
});

test('a series that keeps only its newest samples answers gaps for what is gone', () => {
  // 100,000 rounds up to two pieces, and one more stays: storing piece 9 drops piece 6. Sample
  // 540,000 lies in piece 8, while the sample count never shrinks.
  const series = new MemorySeries(100_000);
  for (let i = 0; i < 10; i++) series.append(new Float32Array(64_000).fill(i));
  const piece = new SamplePiece(series, 0, undefined);
  expect(piece.samples).toBe(640_000);
  expect(read(piece, 1, 0, 2)).toMatchObject({ items: [Number.NaN, Number.NaN], hitDiscarded: true });
  expect(read(piece, 1, 540_000, 2)).toMatchObject({ items: [8, 8], hitDiscarded: false });
});

test.each([
  [10_001, 654_321, 0, 644_320],
  [0, undefined, 64_000, 128_000],
  [0, undefined, 63_999, 700_123],
  [3, undefined, 100_000, 100_007],
  // Nothing but a gap.
  [0, undefined, 5000, 5400],
])('the summary of a stretch is that of its samples: from %i to %s, %i to %i', (first, end, from, to) => {
  // The offset makes the mean large against the spread, where a plain sum of squares would lose
  // digits.
  const far = kNoise.map(value => value + 1000);
  const valid = [...far.subarray(first + from, first + to)].filter(value => !Number.isNaN(value));
  const mean = valid.reduce((sum, value) => sum + value, 0) / (valid.length || 1);
  const squares = valid.reduce((sum, value) => sum + (value - mean) ** 2, 0);
  for (const isFinished of [true, false]) {
    const found = new SamplePiece(seriesOf(far, isFinished), first, end).summary(from, to);
    expect(found.count).toBe(valid.length);
    expect(found.mean).toBeCloseTo(mean, 9);
    // Compared as a ratio, since the sum grows with the stretch; without valid samples both sides
    // are 0.
    expect(found.squares / (squares || 1)).toBeCloseTo(squares && 1, 9);
    expect(found.min).toBe(valid.reduce((a, b) => Math.min(a, b), Number.POSITIVE_INFINITY));
    expect(found.max).toBe(valid.reduce((a, b) => Math.max(a, b), Number.NEGATIVE_INFINITY));
  }
});
