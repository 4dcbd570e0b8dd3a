import fs from 'node:fs';
import vm from 'node:vm';
import { calculations, expectClose, start } from 'engine/functions/testing/recorded-signals';
import * as enums from 'engine/protocol/enums';
import { expect, it } from 'vitest';

interface Waveform {
  name: string;
  inputs: { name: string; default: number }[];
  apply(params: unknown[], functions: object): { Waveform: unknown };
  supportsCapabilities(output: object): { supported: boolean };
}

const file = 'plugins/Stimulator Waveforms/Waveforms/Waveforms.js';
const module = { exports: {} as { features(libs: object): Waveform[] } };
vm.runInThisContext(`(function (module) {${fs.readFileSync(file, 'utf8')}\n})`)(module);
const waveforms = module.exports.features({ 'zorbel-enums': enums });

function play(name: string, given: Record<string, number>, count: number, samplesPerSec = 10): number[] {
  const { inputs, apply } = waveforms.find(one => one.name === name) as Waveform;
  // Parameters are variables, as in a protocol.
  const params = inputs.map(input => calculations.CreateVariable(input.name, given[input.name] ?? input.default));
  const samples = new Float32Array(count);
  start(apply(params, calculations), { samplesPerSec }).read(samples);
  return [...samples];
}

it.each<[string, Record<string, number>, number[], number?]>([
  [
    'Pulse',
    { delay: 0.3, pulseWidth: 0.2, frequency: 2, commonRepeats: 2 },
    [0, 0, 0, 1, 1, 0, 0, 0, 1, 1, 0, 0, 0, 0],
  ],
  ['Pulse', { pulseWidth: 0.1, frequency: 4, commonRepeats: 1e9 }, [1, 0, 0, 1, 0, 1, 0, 0, 1, 0, 1, 0, 0, 1, 0, 1]],
  ['IsolatedPulse', { pulseWidth: 0.6, frequency: 2, commonRepeats: 2 }, [...Array(12).fill(1), 0, 0]],
  [
    'DoublePulse',
    { pulseWidth: 0.1, interval: 0.3, frequency: 1, commonRepeats: 2 },
    [1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1, 0],
  ],
  [
    'PulseTrain',
    { delay: 0.1, pulseWidth: 0.1, frequency: 5, pulses: 3, trainInterval: 1, commonRepeats: 2 },
    [0, 1, 0, 1, 0, 1, 0, 0, 0, 0, 0, 1, 0, 1, 0, 1, 0, 0, 0],
  ],
  ['BiphasicPulse', { pulseWidth: 0.2, gap: 0.1 }, [1, 1, 0, -1, -1, 0, 0, 0, 0, 0, 0]],
  ['Step', { firstDuration: 0.2, secondLevel: 3, secondDuration: 0.1, commonRepeats: 2 }, [0, 0, 3, 0, 0, 3, 0, 0]],
  ['Ramp', { endLevel: 5, duration: 0.5, hold: 0.2 }, [0, 1, 2, 3, 4, 5, 5, 0]],
  ['Sine', { commonRepeats: 1 }, [0, Math.SQRT1_2, 1, Math.SQRT1_2, 0, -Math.SQRT1_2, -1, -Math.SQRT1_2, 0], 8],
  ['Triangle', { commonRepeats: 1 }, [0, 0.5, 1, 0.5, 0, -0.5, -1, -0.5, 0], 8],
  ['Constant', { duration: 0.2, delay: 0.1 }, [0, 1, 1, 0]],
])('%s plays as its parameters %o say', (name, given, wanted, samplesPerSec) => {
  expectClose(expect, play(name, given, wanted.length, samplesPerSec), wanted);
});

it('offers outputs the waveforms that they can play', () => {
  const playedBy = (output: object) =>
    waveforms.filter(one => one.supportsCapabilities(output).supported).map(({ name }) => name);
  const plain = { type: 0, internalIsoStim: false, outputRanges: [{ min: 0 }, { min: -10 }] };
  expect(playedBy(plain)).toHaveLength(9);
  expect(playedBy({ ...plain, outputRanges: [{ min: 0 }] })).not.toContain('Sine');
  expect(playedBy({ ...plain, internalIsoStim: true })).toEqual(['IsolatedPulse']);
  expect(playedBy({ ...plain, type: enums.LegacyIsoStimulators.QelStim })).toEqual(['IsolatedPulse']);
});
