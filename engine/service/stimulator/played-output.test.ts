import type { PlannedOutput } from 'engine/devices/stimulus-messages';
import { CalcVariableSysImpl } from 'engine/functions/calls/calculation-variable';
import { calculations, expressionOf } from 'engine/functions/testing/recorded-signals';
import { makeRandom } from 'libs/varn-testing/make-random';
import { expect, test } from 'vitest';
import { PlayedOutput, startWaveform } from './played-output';

const { Segment, Train } = calculations;
const kRate = 20_000;

/** Pulses of two phases, 50 a second. */
function plan(height: number, width = 0.001, limits: Partial<PlannedOutput> = {}): PlannedOutput {
  const seconds = new CalcVariableSysImpl({ name: 'width', default: width });
  const phases = [Segment(1, seconds, 'Pulse'), Segment(0, 0.001, 'Gap', 0), Segment(-1, seconds, 'Back', 0)];
  const waveform = expressionOf(Train(-1, 1, 0, 0.02, 0, ...phases, Segment(0, -3, 'Rest', 0)));
  return {
    serial: 'A',
    outputIndex: 0,
    deviceProxyId: { path: [] } as unknown as PlannedOutput['deviceProxyId'],
    settings: {} as PlannedOutput['settings'],
    waveform,
    scaling: height,
    range: { min: -10, max: 10, steps: 65_536, isCurrent: false },
    comments: 'all',
    properties: { height, width },
    ...limits,
  };
}

function begin(planned: PlannedOutput) {
  const output = new PlayedOutput();
  output.adopt(planned);
  output.start(startWaveform(planned)!, 0);
  const volts: number[] = [];
  const comments: { sample: number; properties: Record<string, unknown> }[] = [];
  const advance = (samples: number) => {
    const first = volts.length;
    const made = output.advance((first + samples) / kRate);
    comments.push(...made.map(({ seconds, properties }) => ({ sample: Math.round(seconds * kRate), properties })));
    const stretch = new Float32Array(samples);
    output.readback('voltage', kRate).fill(stretch, samples, first);
    volts.push(...stretch);
  };
  return { output, volts, comments, advance };
}

test('a pulse ends with the numbers with which it began, as its comment tells them, also when another waveform follows', () => {
  const { below, pick } = makeRandom(1);
  const { output, volts, comments, advance } = begin(plan(2));
  for (let i = 0; i < 300; i++) {
    advance(1 + below(300));
    const next = plan(pick([2, 4, 6]), pick([0.001, 0.003, 0.005]));
    const isAnother = below(4) === 0;
    if (isAnother) output.finishPulse();
    output.adopt(next);
    if (isAnother) output.start(startWaveform(next)!, 0, output.freeFrom);
  }
  const whole = comments.filter(({ sample }) => sample + 400 < volts.length);
  expect(whole.length).toBeGreaterThan(40);
  for (const { sample, properties } of whole) {
    const count = Math.round(Number(properties.width) * kRate);
    const pulse = volts.slice(sample, sample + 2 * count + 20);
    expect(pulse.filter(value => Math.abs(value - Number(properties.height)) < 0.001)).toHaveLength(count);
    expect(pulse.filter(value => Math.abs(value + Number(properties.height)) < 0.001)).toHaveLength(count);
  }
  advance(400 - (volts.length % 400) + 10);
  output.adopt(plan(0));
  advance(10);
  expect(volts.slice(-11).map(Math.round)).toEqual([expect.any(Number), ...Array(10).fill(0)]);
});

test('what waited for the end of a pulse when its run ended begins at its start in the next one', () => {
  const { output, advance } = begin(plan(2));
  advance(10);
  output.finishPulse();
  const next = plan(4);
  output.adopt(next);
  output.start(startWaveform(next)!, 0, output.freeFrom);
  advance(10);
  const again = new PlayedOutput(output);
  again.adopt(next);
  expect(again.goOn(next)).toBe(true);
  expect(again.advance(30 / kRate)).toMatchObject([{ seconds: 0, properties: { height: 4 } }]);
});

test('nobody waits for the end of a pulse to get nothing, also where no amplitude scales it', () => {
  const level = (height: number) => {
    const volts = new CalcVariableSysImpl({ name: 'level', default: height });
    return { ...plan(1), waveform: expressionOf(Train(-1, 1, 0, 0, 0, Segment(volts, 0.4))) };
  };
  const { output, volts, advance } = begin(level(5));
  advance(10);
  output.adopt(level(4));
  advance(1);
  output.adopt(level(0));
  advance(1);
  expect(volts.slice(-2).map(Math.round)).toEqual([5, 0]);
});

test('what is longer than a pulse follows at once', () => {
  const level = (height: number) => ({ ...plan(height), waveform: expressionOf(Segment(1, -1)) });
  const { output, volts, advance } = begin(level(2));
  advance(10);
  output.adopt(level(3));
  advance(1);
  expect(volts.slice(-2).map(Math.round)).toEqual([2, 3]);
});

test('no comment stands where an output that has shut down gave nothing', () => {
  const { output, comments, volts, advance } = begin(plan(1, 0.001, { shutsDownAt: 0.0015 }));
  advance(410); // in the second pulse
  output.adopt(plan(2, 0.001, { shutsDownAt: 0.0015 }));
  advance(4000);
  expect([output.hasShutDown, volts.slice(800).some(value => value !== 0)]).toEqual([true, false]);
  expect(comments.map(({ sample }) => sample)).toEqual([0, 400]);
});

test.each([
  [2, false],
  [2.1, true],
])('with a limit of 2 mA, %s V at 1 kΩ are held back: %s', (height, isClipped) => {
  const { output, volts, advance } = begin(plan(height, 0.001, { mostAmperes: 0.002 }));
  advance(100);
  expect([output.hasClipped, Math.max(...volts)]).toEqual([isClipped, 2]);
});
