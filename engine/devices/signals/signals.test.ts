/*
 * Plays simulated signals and input electronics and judges them by what can be measured in the
 * samples: counted beats, extremes, rms or exact equality. Samples come from SignalSource, a
 * formula or a short list, pass through InputFilters, alone or inside FilteredSignal, and reach
 * amplify where offset, gain or clipping matter. Filters change samples in place and carry state,
 * so runs that are compared with each other each get new ones.
 */
import { describe, expect, test } from 'vitest';
import { amplify, conditioningOf, InputFilters } from './conditioning';
import { FilteredSignal } from './filtered-signal';
import type { SignalName } from './signal-cycles';
import { SignalSource } from './signal-source';

function play(signal: SignalName, samplesPerSec: number, seconds: number): Float32Array {
  const samples = new Float32Array(samplesPerSec * seconds);
  new SignalSource(signal, 'Q8-0001', 0, samplesPerSec).fill(samples, samples.length, 0);
  return samples;
}
/**
 * Gives indexes, which at 1000 samples a second are milliseconds. A run that starts above the
 * level counts no rise at its first sample.
 */
function risesThrough(samples: Float32Array, level: number): number[] {
  return [...samples.keys()].filter(i => i > 0 && samples[i - 1]! < level && samples[i]! >= level);
}

describe('the simulated subject', () => {
  test('has 72 heart beats a minute, each followed by its pulse wave', () => {
    // Only R peaks get this high: they reach about 1.08 * 0.0025 = 0.0027 V, while the two humps
    // of the T wave add up to less than 0.34 * 0.0025 = 0.00085 V.
    const beats = risesThrough(play('ecg', 1000, 60), 0.0015);
    const pulses = risesThrough(play('pulse', 1000, 60), 0.02);
    expect(beats).toHaveLength(72);
    expect(Math.abs(pulses.length - 72)).toBeLessThanOrEqual(1);
    for (const pulse of pulses) {
      // The serial decides where in the cycle the run starts, so the first pulse may belong to a
      // beat before it. Such a pulse counts as 260 ms late, inside the limits below.
      const sinceBeat = pulse - (beats.findLast(beat => beat < pulse) ?? pulse - 260);
      expect(sinceBeat).toBeGreaterThan(200);
      expect(sinceBeat).toBeLessThan(320);
    }
  });

  test('has an arterial pressure of 120 over 80 mmHg', () => {
    // 20 s are one whole heart cycle, so both extremes occur wherever the run starts.
    const pressure = play('arterialPressure', 1000, 20).map(volts => volts * 300);
    expect(Math.max(...pressure)).toBeCloseTo(120, 0);
    expect(Math.min(...pressure)).toBeCloseTo(80, 0);
  });
});

test('the same run gives the same samples, however it is cut', () => {
  const whole = play('emg', 20_000, 1);
  const source = new SignalSource('emg', 'Q8-0001', 0, 20_000);
  const pieces = new Float32Array(whole.length);
  for (let from = 0; from < whole.length; from += 777) {
    // A view, so filling it writes into `pieces`. The last one is cut to the 575 samples that
    // remain, hence `piece.length` as the count.
    const piece = pieces.subarray(from, from + 777);
    source.fill(piece, piece.length, from);
  }
  expect(pieces).toEqual(whole);
});

test('a filter does the same at every sampling rate, however the run is cut', () => {
  const kOwnRate = 4000;
  const conditioning = conditioningOf({ LPFilter: 50 }, { offset: 0 }, 1);
  const filtered = (samplesPerSec: number, piece: number) => {
    // Built for the signal's own rate, not the one asked for: at 100 samples a second a 50 Hz low
    // pass would be over the limit of 45 Hz and be left out.
    const filters = new InputFilters(conditioning, kOwnRate);
    const source = new SignalSource('emg', 'Q8-0002', 0, kOwnRate);
    const signal = new FilteredSignal(source, filters, kOwnRate / samplesPerSec);
    const samples = new Float32Array(15 * samplesPerSec);
    for (let from = 0; from < samples.length; from += piece) {
      const part = samples.subarray(from, from + piece);
      signal.fill(part, part.length, from);
    }
    return samples;
  };
  const rms = (samples: Float32Array) =>
    Math.sqrt(samples.reduce((sum, value) => sum + value ** 2, 0) / samples.length);
  const reference = filtered(10_000, 8192);
  expect(filtered(10_000, 77)).toEqual(reference);
  // Different rates pick different instants, so only the strength over the whole 15 s cycle can be
  // compared, to within 0.05.
  for (const rate of [100, 200, 1000]) expect(rms(filtered(rate, 50)) / rms(reference)).toBeCloseTo(1, 1);
});

describe('electronics', () => {
  const run = (values: Record<string, number>, offset = 0, hertz = 5): Float32Array => {
    const samples = Float32Array.from({ length: 4000 }, (_, i) => 0.5 + Math.sin((2 * Math.PI * hertz * i) / 1000));
    const conditioning = conditioningOf({ range: 10, ...values }, { offset }, 1);
    new InputFilters(conditioning, 1000).apply(samples);
    amplify(samples, samples.length, conditioning);
    // Only the last second counts; by then the filters have got over the start of the sine.
    return samples.subarray(3000);
  };
  const middle = (samples: Float32Array) => (Math.max(...samples) + Math.min(...samples)) / 2;
  const height = (samples: Float32Array) => (Math.max(...samples) - Math.min(...samples)) / 2;

  // Columns are name, settings, offset, hertz and expected result. The input swings from -0.5 to
  // 1.5 V. A range of 1 cuts that to -0.5 to 1, so middle 0.25 and height 0.75. The offset of -0.5
  // comes before the gain, so the tenfold sine just fits the range of 10.
  test.each([
    ['nothing', {}, 0, 5, { middle: 0.5, height: 1 }],
    ['offset', {}, 0.25, 5, { middle: 0.75, height: 1 }],
    ['inversion', { Invert: 1 }, 0.25, 5, { middle: -0.75, height: 1 }],
    ['high pass, which an offset does not pass', { HPFilter: 0.5 }, 0.25, 5, { middle: 0, height: 1 }],
    ['gain after a zero', { 'x10 Gain': 1 }, -0.5, 5, { middle: 0, height: 10 }],
    ['low pass', { LPFilter: 10 }, 0, 100, { middle: 0.5, height: 0.01 }],
    ['mains notch', { MainsNotch: 1 }, 0, 50, { middle: 0.5, height: 0 }],
    ['clipping', { range: 1 }, 0, 5, { middle: 0.25, height: 0.75 }],
  ])('%s', (_name, values, offset, hertz, expected) => {
    const samples = run(values, offset, hertz);
    expect(middle(samples)).toBeCloseTo(expected.middle, 1);
    expect(height(samples)).toBeCloseTo(expected.height, 1);
  });

  test('a lower limit moves the window of clipping, and no value in it', () => {
    const samples = Float32Array.from([-3, -0.9, 0.5, 1.1, 3]);
    amplify(samples, samples.length, conditioningOf({ range: 1 }, { offset: 0, lowLimit: 0.25 }, 100));
    // The window runs from 0.25 - 1 to 0.25 + 1 V, times 100. So 1.1 V stays 110, though it is
    // above the range itself.
    expect([...samples].map(Math.round)).toEqual([-75, -75, 50, 110, 125]);
  });

  test('a value that no signal has stays in no filter', () => {
    const signal = Float32Array.from({ length: 1000 }, (_, i) => 0.001 * Math.sin(i / 16));
    const [clean, disturbed] = [undefined, 9999].map(value => {
      const samples = signal.slice();
      samples[500] = value ?? 0;
      new InputFilters(conditioningOf({ HPFilter: 0.5, LPFilter: 100 }, { offset: 0 }, 1), 1000, 1).apply(samples);
      return samples;
    });
    expect(disturbed?.[500]).toBe(9999);
    // The runs differ slightly even so: the clean one filters a 0 at 500, where the other filters
    // nothing. A 9999 let into the filters would leave far more behind.
    const error = disturbed?.map((value, i) => (i === 500 ? 0 : Math.abs(value - (clean?.[i] ?? 0)))) ?? [];
    expect(Math.max(...error)).toBeLessThan(0.0005);
  });

  test('filters leave out what is missing and settle anew behind it', () => {
    const filters = new InputFilters(conditioningOf({ LPFilter: 10, MainsNotch: 1 }, { offset: 0 }, 1), 1000);
    const stretches = [[1, Number.NaN, 2, 2], [Number.NaN], [3, 3]].map(stretch => {
      const samples = Float32Array.from(stretch);
      filters.apply(samples);
      return [...samples].map(value => Math.round(1000 * value) / 1000);
    });
    // Both filters pass a steady level unchanged once settled on it. Without settling anew after
    // NaN, the 2s and 3s would creep up from the level before.
    expect(stretches).toEqual([[1, Number.NaN, 2, 2], [Number.NaN], [3, 3]]);
  });
});
