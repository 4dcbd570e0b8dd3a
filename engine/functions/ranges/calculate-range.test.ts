import { UnitPrefix } from 'engine/protocol/enums';
import type { AnnotationRecord } from 'engine/protocol/types';
import { describe, expect, it } from 'vitest';
import { findCycles } from '../cycles/find-cycles';
import { RecordedSignal } from '../testing/recorded-signals';
import { CalculatedRange, calculateRange, findRangeClass, type RangeOptions } from './calculate-range';
import { annotationsOn, commentsInRange } from './comments-in-range';
import type { RangePart } from './range-samples';

const A = new RecordedSignal([1, 2, 4, 8, 16], 10);
const part = (signal: RecordedSignal, left = 0, right = signal.samples) => ({
  signal,
  left: left / signal.samplesPerSec,
  right: right / signal.samplesPerSec,
});
const calculate = (name: string, range: RangePart[], options?: RangeOptions) =>
  calculateRange(findRangeClass(name), new CalculatedRange(range, options));
const valueIn = (name: string, ...range: RangePart[]) => calculate(name, range).value;

it.each([
  ['', 6.2, 'V'],
  ['Median', 4, 'V'],
  ['Maximum', 16, 'V'],
  ['Minimum', 1, 'V'],
  ['Peak to Peak', 15, 'V'],
  ['Standard Deviation', 5.455273, 'V'],
  ['RMS', 8.258329, 'V'],
  ['Slope', 36, 'V/s'],
  ['Integral', 2.25, 'V·s'],
  ['Start Value', 1, 'V'],
  ['End Value', 16, 'V'],
  ['Change', 15, 'V'],
  ['Region Duration', 0.5, 's'],
  ['Start Time', 0, 's'],
  ['Time of Maximum', 0.4, 's'],
  ['Time of Minimum', 0, 's'],
])('%s of a whole block', (name, value, unit) => {
  const result = calculate(name, [part(A)]);
  expect(result.value).toBeCloseTo(value, 5);
  expect(result.unit).toBe(unit);
});

it('takes samples from the left border up to the right one, and for a click the one before', () => {
  expect(valueIn('Mean', part(A, 1, 3))).toBe(3);
  expect(valueIn('Mean', part(A, 2, 2))).toBe(4);
  expect(valueIn('Mean', part(A, 2.5, 2.7))).toBe(4);
  expect(valueIn('Mean', part(A, 2.5, 4.1))).toBe(12);
  expect(valueIn('Mean', part(new RecordedSignal([1, Number.NaN, 2], 10), 1, 2))).toBe('');
  expect(valueIn('Slope', part(A, 2, 3))).toBe('');
  expect(valueIn('Mean')).toBe('');
});

it('tells times in the range alone, without the noise of subtracting', () => {
  expect(valueIn('Time of Maximum', part(A, 2.5, 2.7))).toBe('');
  expect(valueIn('Time of Minimum', part(A, 2.5, 4.1))).toBe(0.05);
  expect(valueIn('Region Duration', { signal: A, left: 4, right: 4.038 })).toBe(0.038);
});

it('joins blocks where that makes sense', () => {
  const next = new RecordedSignal([10, 20], 10);
  const inAmperes = new RecordedSignal([10, 20], 10, { unit: 'A' });
  const nothing = new RecordedSignal([Number.NaN], 10, { unit: 'A' });
  expect(valueIn('Mean', part(A), part(next))).toBeCloseTo(8.714286, 6);
  expect(valueIn('Median', part(A), part(next))).toBe(8);
  expect(valueIn('Slope', part(A), part(next))).toBe('Discontinuous');
  expect(valueIn('Slope', part(A), part(nothing))).toBeCloseTo(36);
  expect(calculate('Mean', [part(A), part(inAmperes)])).toMatchObject({ value: 'Multiple Units', unit: '' });
  expect(valueIn('Slope', part(A), part(inAmperes))).toBe('Multiple Units');
  expect(valueIn('Region Duration', part(A), part(inAmperes))).toBeCloseTo(0.7);
});

it('takes nothing from a block in which the signal has only gaps', () => {
  const gaps = part(new RecordedSignal([Number.NaN, Number.NaN], 1, { unit: 'A' }));
  expect(calculate('Slope', [gaps, part(A)])).toMatchObject({ value: expect.closeTo(36), unit: 'V/s' });
  expect(valueIn('Time of Maximum', gaps, part(A))).toBeCloseTo(0.4);
});

it('gives the value at the delta reference where that is comparable, and leaves the result as it is', () => {
  const options = { delta: { value: 2, unit: 'V' } };
  expect(calculate('Mean', [part(A)], options)).toMatchObject({ value: 6.2, unit: 'V', reference: 2 });
  expect(calculate('Peak to Peak', [part(A)], options)).toMatchObject({ value: 15, reference: undefined });
  expect(calculate('Mean', [part(A)], { delta: { value: 2, unit: 'A' } })).toMatchObject({ reference: undefined });
});

it('shows results with the prefix of the signal where that keeps its meaning', () => {
  const flow = new RecordedSignal([60, 60, 60], 1, { unit: 'L/min', prefix: UnitPrefix.kMilli });
  expect(calculate('Integral', [part(flow)])).toMatchObject({ value: 2, unit: 'L', prefix: UnitPrefix.kNoPrefix });
  expect(calculate('Mean', [part(flow)])).toMatchObject({ unit: 'L/min', prefix: UnitPrefix.kMilli });
});

it('finds the median of many values of both signs', () => {
  const values = Array.from({ length: 200_001 }, (_, i) => Math.fround(Math.sin(i * i) * 10 ** (i % 7)));
  const sorted = values.toSorted((a, b) => a - b);
  expect(valueIn('Median', part(new RecordedSignal(values, 1000)))).toBe(sorted[100_000]);
  const [a, b] = sorted.slice(100_000, 100_002);
  const even = new RecordedSignal([...values, sorted[200_000]], 1000);
  expect(valueIn('Median', part(even))).toBeCloseTo((a + b) / 2, 6);
});

describe('cycles', () => {
  const triangle = new RecordedSignal(
    Array.from({ length: 60 }, (_, k) => Math.min(k % 12, 12 - (k % 12))),
    10,
  );
  const spikes = new RecordedSignal(
    Array.from({ length: 60 }, (_, k) => Number([5, 15, 27, 38, 51].includes(k))),
    10,
  );

  it('count when both their events lie in the range', () => {
    expect(valueIn('Cycle Count', part(triangle, 10, 45))).toBe(3);
    expect(valueIn('Cycle Mean', part(triangle, 10, 45))).toBe(3);
    expect(valueIn('Cycle Rate', part(triangle, 10, 25))).toBe('');
    expect(valueIn('Cycle Count', part(triangle, 7, 9))).toBe(0);
    expect(valueIn('Cycle Count', part(triangle, 18, 18))).toBe(0);
  });

  it.each([
    ['Cycle Period', 1.15],
    ['Cycle Rate', 52.17391],
    ['Cycle Frequency', 0.8695652],
    ['Cycle Period SD', 0.1118034],
    ['Cycle Period RMSSD', 0.1732051],
    ['Cycle Count', 5],
  ])('%s', (name, value) => {
    const cycles = findCycles(spikes, 'General - Simple threshold', 0.5);
    expect(calculate(name, [part(spikes)], { cyclesOf: () => cycles }).value).toBeCloseTo(value, 5);
  });
});

it('lists the comments that concern the signal', () => {
  const comment = (id: number, offsetInBlock: number, channelId: string, subject?: string) => {
    const properties = { tags: [], colorIndex: 0, subject };
    return { id, blockIndex: 0, offsetInBlock, channelId, name: id === 6 ? '' : `n${id}`, flags: 0, properties };
  };
  const annotations: AnnotationRecord[] = [
    comment(2, 50, 'ALL'),
    comment(4, 10, '0'),
    comment(6, 20, '0'),
    comment(8, 30, '1'),
    comment(10, 30, 'ALL', 'Rat 1'),
    comment(12, 30, 'ALL', 'Rat 2'),
    comment(14, 9, 'ALL'),
    comment(16, 40, 'ALL'),
    // Of a signal and a subject that have gone.
    comment(18, 35, '7'),
    comment(20, 36, 'ALL', 'Rat 3'),
  ];
  const signals = [
    { id: '0', subject: 'Rat 1' },
    { id: '1', subject: 'Rat 2' },
  ];
  const texts = (right: number) =>
    commentsInRange(
      annotations.filter(annotationsOn(['0'], signals)),
      { blockIndex: 0, offsetInBlock: 10 },
      { blockIndex: 0, offsetInBlock: right },
      () => 50,
    );
  expect(calculate('Full Comment Text', [], { comments: texts(40) }).value).toBe('n4; n10; n18; n20');
  expect(calculate('Comment Count', [], { comments: texts(50) }).value).toBe(7);
});

it('knows its classes by name', () => {
  expect(() => findRangeClass('Region Metadata')).toThrow('There is no range calculation "Region Metadata".');
});
