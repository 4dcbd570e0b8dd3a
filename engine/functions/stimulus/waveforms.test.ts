import { describe, expect, it } from 'vitest';
import { CalcVariableSysImpl } from '../calls/calculation-variable';
import { calculations, expectClose, RecordedSignal, readAll, start } from '../testing/recorded-signals';
import { toOutput } from './output';

const { BadResult, Clip, Divide, Multiply, Ramp, Segment, Sine, SmoothSeconds, Train, Triangle } = calculations;

const rest = () => Segment(0, -3, 'Rest', 0);
const pulse = (width: unknown, frequency: unknown, repeats: number, delay = 0) =>
  Train(repeats, 1, 0, Divide(1, frequency), 1, Segment(0, delay, 'Delay', 0), Segment(1, width, 'Pulse'), rest());
const pulseTrain = () =>
  Train(
    2,
    1,
    0,
    1,
    1,
    Segment(0, 0.1, 'Delay', 0),
    Segment(Train(3, 1, 0, 0.2, 0, Segment(1, 0.1, 'Pulse', 0), rest()), -2, 'Train'),
    rest(),
  );
const pulseTrainOf = (pulses: unknown) =>
  Train(-1, 1, 0, 0.6, 0, Segment(Train(pulses, 1, 0, 0.2, 0, Segment(1, 0.1), rest()), -2), rest());
const variable = (name: string, value: number) => new CalcVariableSysImpl({ name, default: value });
const kEndless = 1e9;

function play(symbol: unknown, samples: number, samplesPerSec = 10, piece = 7): number[] {
  const run = start(symbol, { samplesPerSec });
  const results: number[] = [];
  while (results.length < samples) {
    const into = new Float32Array(Math.min(piece, samples - results.length));
    const count = run.read(into);
    if (count === 0) break;
    results.push(...into.subarray(0, count));
  }
  return results;
}

it.each<[string, unknown, number[], number?]>([
  ['pulses', pulse(0.2, variable('frequency', 2), 2, 0.3), [0, 0, 0, 1, 1, 0, 0, 0, 1, 1, 0, 0, 0, 0]],
  ['a period of 2.5 samples', pulse(0.1, variable('f', 4), kEndless), [1, 0, 0, 1, 0, 1, 0, 0, 1, 0, 1, 0, 0, 1, 0, 1]],
  ['a third of a second', pulse(0.1, variable('f', 3), -1), [1, 0, 0, 1, 0, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 1]],
  ['pulses longer than the period', pulse(0.6, variable('f', 2), 2), [...Array(12).fill(1), 0, 0]],
  ['trains in a train', pulseTrain(), [0, 1, 0, 1, 0, 1, 0, 0, 0, 0, 0, 1, 0, 1, 0, 1, 0, 0, 0, 0]],
  [
    'ramp and hold',
    Train(1, 1, 0, 0, 0, Segment(Ramp(0, 5, 0.5), -2, 'Ramp'), Segment(5, 0.2, 'Hold', 0)),
    [0, 1, 2, 3, 4, 5, 5, 0, 0],
  ],
  ['offset and scale', Train(1, 2, 1, 0, 0, Segment(1, 0.2), Segment(-1, 0.2)), [4, 4, 0, 0, 0, 0]],
  [
    'one wave of a sine',
    Multiply(Train(1, 1, 0, 0, 0, Segment(Sine(1, 0), Divide(1, variable('f', 1)))), 2),
    [0, Math.SQRT2, 2, Math.SQRT2, 0, -Math.SQRT2, -2, -Math.SQRT2, 0, 0],
    8,
  ],
  ['one wave of a triangle', Segment(Triangle(1), 1), [0, 0.5, 1, 0.5, 0, -0.5, -1, -0.5, 0], 8],
  [
    'a computed part that begins anew',
    Train(2, 1, 0, 0, 0, Segment(Multiply(Ramp(0, 1, 0.2), 4), -2), Segment(SmoothSeconds(Ramp(0, 3, 0.3), 0.2), 0.3)),
    [0, 2, 0.5, 1, 1, 0, 2, 0.5, 1, 1, 0, 0],
  ],
  ['nothing', BadResult, [0, 0, 0]],
  ['a million empty passes', Train(1e8, 1, 0, 0, 0, Segment(1, 0)), [0, 0]],
  ['an endless train without samples', Train(-1, 1, 0, 0, 0, Segment(1, 0)), []],
])('plays %s', (_what, symbol, wanted, samplesPerSec) => {
  expectClose(expect, play(symbol, Math.max(2, wanted.length), samplesPerSec), wanted);
});

describe('while it plays', () => {
  it('takes levels from the next sample on, shorter durations at once and longer ones from the next segment', () => {
    const symbol = Multiply.create?.([
      { Waveform: Train(-1, 1, 0, 0, 0, Segment(variable('level', 1), variable('width', 0.3)), Segment(0, 0.1)) },
      variable('amplitude', 1),
    ]);
    const clipped = Clip.create?.([symbol, -5, 5]) as NonNullable<typeof symbol>;
    const run = start(clipped, { samplesPerSec: 10 });
    const next = (count: number) => {
      const into = new Float32Array(count);
      run.read(into);
      return [...into];
    };
    expect(next(2)).toEqual([1, 1]);
    expect(run.setVariable('level', 3)).toBe(true);
    expect(run.setVariable('width', 0.1)).toBe(true);
    expect(next(4)).toEqual([0, 3, 0, 3]);
    expect(run.setVariable('width', 0.2)).toBe(true);
    expect(next(4)).toEqual([0, 3, 3, 0]);
    expect(run.setVariable('amplitude', 2)).toBe(true);
    expect(next(3)).toEqual([5, 5, 0]);
    expect(run.setVariable('width', -7)).toBe(false);
    expect(run.setVariable('unknown', 1)).toBe(false);
    expect(next(2)).toEqual([5, 5]);
  });

  const wave = (cycles: unknown) =>
    Train(1, 1, 0, 0, 0, Segment(Triangle(2.5, 90), Divide(cycles, variable('f', 2.5))));
  it.each<[string, (changed: unknown) => unknown, number, number, number[]]>([
    ['a wave of all cycles has had enough', wave, kEndless, 1, [0, 0, 0]],
    ['a wave still has some to give', wave, kEndless, 2, [1, 0, -1, 0, 0, 0]],
    ['a level', width => Segment(1, width), 600, 0.1, [0, 0]],
    [
      'a level before another one',
      width => Train(-1, 1, 0, 0, 0, Segment(1, width), Segment(2, 0.2)),
      600,
      0.1,
      [2, 2, 1, 2, 2],
    ],
    ['a pause', seconds => pulse(0.1, Divide(1, seconds), -1), 3600, 0.3, [1, 0, 0, 1]],
    ['a pause without a segment', seconds => Train(-1, 1, 0, seconds, 0, Segment(1, 0.1)), 3600, 0.3, [1, 0, 0, 1]],
    ['what a train in a train has left', pulses => pulseTrainOf(pulses), 1000, 2, [0, 0, 1, 0, 1, 0]],
  ])('ends at once what was made shorter than it has played: %s', (_what, make, former, now, wanted) => {
    const run = start(make(variable('changed', former)), { samplesPerSec: 10 });
    readSome(run, 4);
    expect(run.setVariable('changed', now)).toBe(true);
    const samples = new Float32Array(wanted.length);
    run.read(samples);
    expectClose(expect, [...samples], wanted);
  });

  const ramp = (to: unknown, seconds: unknown) =>
    Train(1, 1, 0, 0, 0, Segment(Ramp(0, to, seconds), -2), Segment(to, 0.1));
  it.each<[string, (changed: unknown) => unknown, number, number, number[]]>([
    ['a shorter ramp', seconds => ramp(8, seconds), 0.8, 0.4, [4, 6, 8, 0]],
    ['a longer ramp', seconds => ramp(8, seconds), 0.8, 1.6, [4, 4.5, 5, 5.5, 6, 6.5, 7, 7.5, 8, 0]],
    ['a ramp that is computed', seconds => Segment(Multiply(Ramp(0, 8, seconds), 2), -2), 0.8, 0.4, [8, 12, 0]],
    ['a ramp over what a segment lasts', seconds => Segment(Ramp(0, 8), seconds), 0.8, 0.4, [4, 6, 0]],
    ['a ramp to a greater height', height => ramp(height, 0.8), 8, 12, [4, 6, 8, 10, 12, 0]],
    ['but to a lower one at once', height => ramp(height, 0.8), 8, 0, [0, 0, 0, 0, 0, 0]],
  ])('goes on from where it stands: %s', (_what, make, former, now, wanted) => {
    const run = start(make(variable('changed', former)), { samplesPerSec: 10 });
    readSome(run, 4);
    run.setVariable('changed', now);
    const samples = new Float32Array(wanted.length);
    run.read(samples);
    expectClose(expect, [...samples], wanted);
  });

  it.each<[string, (typed: unknown) => unknown, number, number[], number[]]>([
    ['a frequency', frequency => pulse(0.1, frequency, -1), 5, [0, 0, 0, 0, 0], [1, 0, 1, 0]],
    ['a period', period => Train(-1, 1, 0, period, 0, Segment(1, 0.1)), 0.2, [0, 0, 0, 0, 0], [1, 0, 1, 0]],
    ['the frequency of a wave', frequency => Sine(frequency), 2.5, [0, 0, 0, 0, 0], [0, 1, 0, -1]],
    ['a count', total => Train(Divide(total, 0.1), 1, 0, 0.2, 0, Segment(1, 0.1)), 1, [0, 0, 0, 0, 0], [0, 0]],
    ['a length', cycles => Segment(1, Divide(cycles, 1)), 1, [0, 0, 0, 0, 0], [0, 0]],
  ])('becomes no constant level while %s is 0 or less, as while 0.5 is typed', (_what, make, number, pause, after) => {
    for (const typed of [0, -1, -2, -3]) {
      const run = start(make(variable('typed', number)), { samplesPerSec: 10 });
      readSome(run, 2);
      run.setVariable('typed', typed);
      readSome(run, 1); // of the period that has begun
      const [during, then] = [pause, after].map(({ length }) => new Float32Array(length));
      run.read(during);
      run.setVariable('typed', number);
      run.read(then);
      expectClose(expect, [...during, ...then], [...pause, ...after]);
    }
  });

  it('takes what the script has written for "endless" from nobody else', () => {
    const endless = start(Train(variable('times', -1), 1, 0, 0, 0, Segment(1, 0.1)), { samplesPerSec: 10 });
    readSome(endless, 100);
    expect([endless.isSilent, endless.setVariable('times', 1), endless.setVariable('times', -1)]).toEqual([
      false,
      true,
      true,
    ]);
    const typed = start(Train(variable('times', 3), 1, 0, 0, 0, Segment(1, variable('width', 1))));
    expect([typed.setVariable('times', -1), typed.setVariable('width', -1)]).toEqual([false, false]);
    const [times, width] = [variable('times', 3), variable('width', 1)];
    times.value = -1;
    width.value = -1;
    expect(() => Train(times, 1, 0, 0, 0, Segment(1, 1))).toThrow('Repeats');
    expect(() => Segment(1, width)).toThrow('Duration');
  });

  it('makes nothing of an endless train while its segments have no length', () => {
    const run = start(Train(-1, 1, 0, 0, 0, Segment(1, variable('width', 0))), { samplesPerSec: 10 });
    const read = () => run.read(new Float32Array(3));
    expect([read(), read(), run.setVariable('width', 1), read()]).toEqual([0, 0, true, 3]);
  });

  it('reports segments that ask for a comment, at most 20 in a second', () => {
    const run = start(pulseTrain(), { samplesPerSec: 10 });
    readSome(run, 30);
    expect(run.takeMarkers()).toEqual([
      { sample: 1, name: 'Train' },
      { sample: 11, name: 'Train' },
    ]);
    const fast = start(pulse(0.001, variable('f', 100), -1), { samplesPerSec: 1000 });
    readSome(fast, 2000);
    expect(fast.takeMarkers()).toHaveLength(40);
  });
});

it('accompanies a recorded signal', () => {
  const source = new RecordedSignal([1, 2, 3, 4], 4).handle;
  expectClose(expect, readAll(start(Multiply(Sine(1), source))), [0, 2, 0, -4]);
});

it('puts values on the steps of an output', () => {
  const values = new Float32Array([1, 0, 20, -20, Number.NaN]);
  toOutput(values, 1, { min: -10, max: 10, steps: 65_536 });
  expectClose(expect, [...values], [1.000061, 0, 10, -10, 0]);
});

function readSome(run: ReturnType<typeof start>, count: number): void {
  run.read(new Float32Array(count));
}
