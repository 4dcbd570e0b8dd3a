/*
 * Plays the waveforms of the plugin script through the real calculation code and changes their
 * variables on the way. Random numbers come from a seed, which is the number of the loop, so a
 * failing case can be repeated. The first test compares how much is still given after a change
 * with a fresh start, the second compares reading in pieces with reading at once, and the third
 * counts pulses and waves while their rate changes.
 */
import fs from 'node:fs';
import { makeRandom } from 'libs/varn-testing/make-random';
import { expect, test } from 'vitest';
import { CalcVariableSysImpl } from '../calls/calculation-variable';
import { calculations, start } from '../testing/recorded-signals';

interface ShippedWaveform {
  name: string;
  inputs: { name: string }[];
  apply(parameters: unknown[], play: typeof calculations): { Waveform: unknown };
}

function readShippedWaveforms(): ShippedWaveform[] {
  const script = fs.readFileSync('plugins/Stimulator Waveforms/Waveforms/Waveforms.js', 'utf8');
  const loaded = { exports: {} as { features(libraries: object): ShippedWaveform[] } };
  // The script is run as the body of a function with `module` as its parameter, so what it assigns
  // to `module.exports` lands in `loaded`.
  new Function('module', script)(loaded);
  return loaded.exports.features({ 'zorbel-enums': { LegacyIsoStimulators: {}, UnitPrefix: {} } });
}

const kRates = [0.5, 2, 10, 25];
const kCounts = [1, 3, 10];
const kSeconds = [0.02, 0.1, 1];
const kChoices: Record<string, readonly number[]> = { frequency: kRates, pulses: kCounts, commonRepeats: kCounts };
const isLevel = (name: string) => /amplitude|level|current/i.test(name);
/**
 * Levels are fixed at 1, so that samples other than 0 can be counted; an input that is neither
 * listed nor a level is taken for a duration.
 */
const choicesOf = (name: string) => kChoices[name] ?? (isLevel(name) ? [1] : kSeconds);

test('whatever is changed while a stimulus plays, it goes on for no longer than one that begins with these numbers', () => {
  const all = readShippedWaveforms();
  const samplesPerSec = 100;
  const begin = ({ inputs, apply }: ShippedWaveform, numbers: ReadonlyMap<string, number>) => {
    const variables = inputs.map(({ name }) => new CalcVariableSysImpl({ name, default: numbers.get(name) }));
    return start(apply(variables, calculations).Waveform, { samplesPerSec });
  };
  const countGiven = (run: ReturnType<typeof begin>) => {
    // At 100 samples per second this is 250 s, read in pieces of half a second.
    const samples = new Float32Array(25_000);
    for (let at = 0; at < samples.length; at += 50) run.read(samples.subarray(at, at + 50));
    return samples.filter(sample => sample !== 0).length;
  };
  for (let seed = 0; seed < 200; seed++) {
    const { below, pick } = makeRandom(seed);
    const waveform = pick(all);
    const numbers = new Map(waveform.inputs.map(({ name }) => [name, pick(choicesOf(name))]));
    const run = begin(waveform, numbers);
    const story = [waveform.name, JSON.stringify([...numbers])];
    // Counts down to 0 inclusive, so there is at least one change even when 0 is drawn.
    for (let changes = below(3); changes >= 0; changes--) {
      const samples = 1 + below(400);
      run.read(new Float32Array(samples));
      const { name } = pick(waveform.inputs);
      const number = pick(choicesOf(name));
      // The map follows each change, since the fresh run below has to begin with the numbers that
      // hold at the end.
      numbers.set(name, number);
      run.setVariable(name, number);
      story.push(`after ${samples} samples ${name} ${number}`);
    }
    // What was played before the last change went into other arrays, so only the samples after it
    // are compared with a whole new stimulus.
    expect(countGiven(run), story.join(', ')).toBeLessThanOrEqual(countGiven(begin(waveform, numbers)));
  }
});

test('without a change it plays the same, in whatever pieces it is read', () => {
  const all = readShippedWaveforms();
  for (let seed = 0; seed < 60; seed++) {
    const { below, pick } = makeRandom(seed);
    const { name, inputs, apply } = pick(all);
    // Few of these durations are whole samples, and waves may end halfway.
    const numbers = inputs.map(one =>
      isLevel(one.name) ? 1 : one.name === 'pulses' ? 1 + below(9) : 0.01 + below(999) / 99,
    );
    const begin = () => {
      const variables = inputs.map((one, i) => new CalcVariableSysImpl({ name: one.name, default: numbers[i] }));
      return start(apply(variables, calculations).Waveform, { samplesPerSec: 100 });
    };
    const wanted = new Float32Array(4000);
    begin().read(wanted);
    const run = begin();
    const given = new Float32Array(wanted.length);
    for (let at = 0, end: number; at < given.length; at = end) {
      // May reach past the end of the array; `subarray` cuts it there, so the last piece is just
      // shorter.
      end = at + 1 + below(5);
      run.read(given.subarray(at, end));
    }
    expect(given, `${name}, ${numbers}`).toEqual(wanted);
  }
});

test.each([
  ['DoublePulse', { frequency: 0.1, commonRepeats: 1 }, 2],
  ['PulseTrain', { pulses: 20, trainInterval: 5, commonRepeats: 2 }, 40],
  ['Sine', { commonRepeats: 20 }, 20],
  ['Triangle', { commonRepeats: 20 }, 20],
])('%s gives as many as its number says, however often their rate is changed', (name, fixed, wanted) => {
  const { inputs, apply } = readShippedWaveforms().find(one => one.name === name)!;
  const rate = name === 'DoublePulse' ? 'interval' : 'frequency';
  for (let seed = 0; seed < 30; seed++) {
    const { below, pick } = makeRandom(seed);
    const pickRate = () => (rate === 'interval' ? pick([0.02, 0.05, 0.3]) : pick([3, 7, 10, 20]));
    const numbers: Record<string, number> = { pulseWidth: 0.01, delay: 0, [rate]: pickRate(), ...fixed };
    const variables = inputs.map(one => new CalcVariableSysImpl({ name: one.name, default: numbers[one.name] ?? 1 }));
    const run = start(apply(variables, calculations).Waveform, { samplesPerSec: 1000 });
    const given: number[] = [];
    while (given.length < 20_000) {
      const samples = new Float32Array(1 + below(400));
      run.read(samples);
      given.push(...samples);
      // Changes stop after 8000 samples, which leaves at least 12 s at the last rate for the rest
      // to be played.
      if (given.length < 8000) run.setVariable(rate, pickRate());
    }
    // A rise is a sample above the threshold after one that is not; before the first sample counts
    // as 0. The threshold keeps rounding errors near 0 from counting as waves.
    const rises = given.filter((value, i) => value > 0.001 && !((given[i - 1] ?? 0) > 0.001));
    expect(rises, `seed ${seed}`).toHaveLength(wanted);
    const last = given.findLast(value => value !== 0) ?? 0;
    // The last wave has to be complete. At 20 Hz a wave has 50 samples, and the last of a sine is
    // sin(2π · 0.98), about -0.125.
    if (rate === 'frequency' && name !== 'PulseTrain') expect(Math.abs(last), `seed ${seed}`).toBeLessThan(0.2);
  }
});
