import { describe, expect, it } from 'vitest';
import { calculations, compute, expectClose, RecordedSignal } from '../testing/recorded-signals';
import { CycleFinder } from './cycle-finder';
import { type BlockCycles, CycleSearch, findCycles } from './find-cycles';

function findEvents(values: readonly number[], samplesPerSec: number, preset: string, value?: number): number[] {
  const finder = new CycleFinder(preset, value, samplesPerSec);
  finder.take(Float64Array.from(values), 0, values.length);
  finder.finish();
  return finder.events;
}
const every = (first: number, step: number, last: number) =>
  Array.from({ length: (last - first) / step + 1 }, (_, i) => first + i * step);
const record = (samplesPerSec: number, seconds: number, valueAt: (t: number) => number) =>
  Array.from({ length: samplesPerSec * seconds }, (_, k) => valueAt(k / samplesPerSec));

const pickCycles = ({ events, cycles }: BlockCycles) => ({ events, cycles });

const bell = (t: number, width: number) => Math.exp(-((t / width) ** 2) / 2);
/** R and T waves at these times; `size` scales their shape in time. */
const ecg =
  (beats: readonly number[], size: number, tWave = 0.3) =>
  (t: number) =>
    beats.reduce((sum, b) => sum + bell(t - b, 0.01 * size) + tWave * bell(t - b - 0.28 * size, 0.045 * size), 0);

const triangle = Array.from({ length: 60 }, (_, k) => Math.min(k % 12, 12 - (k % 12)));
const breaths = record(20, 60, t => Math.sin(2 * Math.PI * 0.25 * t));

it.each<[string, number | undefined, readonly number[], number, number[]]>([
  ['General - Peak after threshold', 2, [0, 1, 3, 2, 0, 0, 5, 4, 6, 1, 0], 1, [2, 8]],
  ['General - Height', 3, [0, 3, 1, 2, 0, 5, 4, 6, 0, 1, 0], 1, [1, 7]],
  ['General - Simple threshold', 3, triangle, 10, every(3, 12, 51)],
  ['General - Peak after threshold', 3, triangle, 10, every(6, 12, 54)],
  ['General - Height', 4, triangle, 10, every(6, 12, 54)],
  ['General - Peaks', undefined, triangle, 10, every(6, 12, 54)],
  [
    'Heart - ECG',
    undefined,
    record(
      200,
      12,
      ecg(
        every(0, 1, 15).map(i => 0.5 + 0.8 * i),
        1,
      ),
    ),
    200,
    every(100, 160, 2340),
  ],
  [
    'Heart - ECG (small animal)',
    undefined,
    record(
      2000,
      5,
      ecg(
        every(0, 1, 40).map(i => 0.05 + 0.125 * i),
        0.15,
      ),
    ),
    2000,
    every(100, 250, 9850),
  ],
  [
    'Heart - Arterial pressure',
    undefined,
    record(100, 12, t => 90 + 20 * Math.sin(2 * Math.PI * 1.25 * t)),
    100,
    every(100, 80, 1140),
  ],
  ['Breathing - Respiration', undefined, breaths, 20, every(20, 80, 1140)],
  ['General - Peaks', undefined, breaths, 20, every(100, 80, 1140)],
  ['General - Height', 1.9, breaths, 20, every(100, 80, 1140)],
  ['General - Height', 2.1, breaths, 20, []],
  ['a preset from the future', undefined, breaths, 20, every(100, 80, 1140)],
  ['General - Peaks', undefined, Array(3000).fill(Math.fround(0.1)), 100, []],
  ['Heart - ECG', undefined, Array(3000).fill(Math.fround(0.1)), 100, []],
])('%s, %s', (preset, value, signal, samplesPerSec, events) => {
  expect(findEvents(signal, samplesPerSec, preset, value)).toEqual(events);
});

describe('with the initial values', () => {
  let seed = 1;
  const noise = () => {
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647 - 0.5;
  };
  const regular = (perMinute: number, seconds: number) =>
    every(0, 1, Math.floor((seconds * perMinute) / 60) - 2).map(i => 0.4 + (60 * i) / perMinute);

  const isFourth = (_beat: number, i: number) => i % 4 === 3;
  it.each<[string, perMinute: number, { sign?: -1; isBroad?: typeof isFourth; pause?: number; tWave?: number }]>([
    ['45 beats a minute', 45, {}],
    ['60 beats a minute', 60, {}],
    ['90 beats a minute', 90, {}],
    ['150 beats a minute', 150, {}],
    ['210 beats a minute', 210, {}],
    ['beats that point down', 90, { sign: -1 }],
    ['broad beats among others', 60, { isBroad: isFourth }],
    ['broad beats that point down', 60, { isBroad: isFourth, sign: -1 }],
    ['no beats in a pause', 60, { pause: 4.5 }],
    ['T waves higher than the beats', 60, { tWave: 1.5 }],
  ])('finds each heart beat in noise and drift, and nothing else: %s', (_, perMinute, given) => {
    const { sign = 1, isBroad = () => false, pause = 0, tWave } = given;
    const size = perMinute > 120 ? 0.6 : 1;
    const beats = regular(perMinute, 60 - pause).map(beat => (beat < 30 ? beat : beat + pause));
    const clean = ecg(beats, size, tWave);
    const broad = beats.filter(isBroad);
    // In place of the narrow R wave.
    const widen = (t: number) =>
      broad.reduce((sum, beat) => sum + bell(t - beat, 0.05 * size) - bell(t - beat, 0.01 * size), 0);
    const signal = record(500, 60, t => sign * (clean(t) + widen(t)) + 0.1 * noise() + 2 * Math.sin(t / 5));
    const events = findEvents(signal, 500, 'Heart - ECG');
    expect(events).toHaveLength(beats.length);
    const farthest = Math.max(...events.map((event, i) => Math.abs(event / 500 - beats[i])));
    expect(farthest).toBeLessThan(broad.length > 0 ? 0.04 : 0.01);
  });

  it.each([45, 75, 150])('counts a pulse with a second wave once, at %i a minute', perMinute => {
    const beats = regular(perMinute, 60);
    const size = Math.min(1, 75 / perMinute);
    const pulse = (t: number) =>
      beats.reduce((sum, b) => sum + bell(t - b, 0.09 * size) + 0.5 * bell(t - b - 0.3 * size, 0.09 * size), 0);
    const signal = record(200, 60, t => pulse(t) * (1 + 0.2 * Math.sin(1.5 * t)) + 0.05 * noise() + Math.sin(t / 2));
    expect(findEvents(signal, 200, 'Heart - Pulse')).toHaveLength(beats.length);
  });

  it.each([40, 75, 180])('finds %i pulses a minute in arterial pressure', perMinute => {
    const rate = perMinute / 60;
    const pulse = (t: number) => Math.sin(2 * Math.PI * rate * t) + 0.3 * Math.sin(4 * Math.PI * rate * t + 0.5);
    const signal = record(200, 60, t => 95 + 20 * pulse(t) + 2 * noise() + 5 * Math.sin(t / 4));
    const events = findEvents(signal, 200, 'Heart - Arterial pressure');
    expect(Math.abs(events.length - perMinute)).toBeLessThanOrEqual(1);
  });

  it.each([6, 15, 40])('finds %i breaths a minute', perMinute => {
    const signal = record(100, 120, t => Math.sin((2 * Math.PI * perMinute * t) / 60) + 0.1 * noise() + t / 60);
    const events = findEvents(signal, 100, 'Breathing - Respiration');
    expect(Math.abs(events.length - 2 * perMinute)).toBeLessThanOrEqual(1);
  });
});

describe('cyclic measurements', () => {
  const { CyclicMeasurement, EventRate, Shift } = calculations;
  const source = new RecordedSignal(triangle, 10).handle;

  it.each([
    ['Period', 1.2],
    ['Rate', 50],
    ['Maximum', 6],
    ['Minimum', 0],
    ['Mean', 3],
    ['Height', 6],
  ])('%s', (measurement, value) => {
    const wanted = triangle.map((_, k) => (k >= 6 && k < 54 ? value : Number.NaN));
    expectClose(expect, compute(CyclicMeasurement(source, measurement)), wanted);
  });

  it('does not measure across a gap', () => {
    const signal = triangle.with(26, Number.NaN);
    const periods = compute(CyclicMeasurement(new RecordedSignal(signal, 10).handle, 'Count', 'General - Height', 3));
    const wanted = triangle.map((_, k) => (k >= 6 && k < 18 ? 1 : k >= 30 && k < 54 ? (k < 42 ? 3 : 4) : Number.NaN));
    expectClose(expect, periods, wanted);
  });

  const spikes = Array.from({ length: 60 }, (_, k) => Number([5, 15, 27, 38, 51].includes(k)));
  it('counts events in a window', () => {
    const events = CyclicMeasurement(new RecordedSignal(spikes, 10).handle, 'Rate', 'General - Simple threshold', 0.5);
    const rates = compute(EventRate(events, 2));
    expectClose(
      expect,
      [0, 10, 30, 59].map(k => rates[k]),
      [0.9090909, 0.952381, 0.952381, 0.9090909],
    );
    expect(compute(EventRate(Shift(events, 1), 0.1))[15]).toBe(10);
  });
});

it.each(['Heart - ECG', 'Heart - Pulse', 'General - Peak after threshold', 'Breathing - Respiration'])(
  'a growing block has at each moment the cycles that it would have if it ended there: %s',
  preset => {
    const beats = every(0, 1, 40).map(i => 0.5 + 0.8 * i);
    const values = record(200, 30, ecg(beats, 1, 1.5)).map((value, i) => (i % 2500 === 2499 ? Number.NaN : value));
    const signal = new RecordedSignal(values, 200);
    const search = new CycleSearch(preset, undefined);
    signal.isFinished = false;
    for (signal.samples = 0; signal.samples < values.length; signal.samples += 331) {
      const { events, cycles } = search.follow(signal);
      expect({ events, cycles }).toEqual(pickCycles(findCycles(signal, preset, undefined)));
    }
    signal.samples = values.length;
    signal.isFinished = true;
    expect(pickCycles(search.follow(signal))).toEqual(pickCycles(findCycles(signal, preset, undefined)));
    // The end of the block was deleted.
    signal.samples = 2000;
    expect(pickCycles(search.follow(signal))).toEqual(pickCycles(findCycles(signal, preset, undefined)));
  },
);
