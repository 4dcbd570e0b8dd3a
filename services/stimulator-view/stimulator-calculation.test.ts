import { kCallableFunctions } from 'engine/functions/scripts/run-text';
import { start } from 'engine/functions/testing/recorded-signals';
import { TStimAction } from 'engine/protocol/enums';
import { makePluginDescriptor } from 'libs/varn-plugins/plugins-util';
import { beforeAll, expect, test, vi } from 'vitest';
import { makeWaveformCalculation, makeZeroWaveformCalc } from './stimulator-calculation';
import { addWaveforms, loadShippedWaveformsHere } from './testing/load-waveforms';
import {
  displayNameOf,
  getAllScriptWaveforms,
  kStimulatorWaveformType,
  makeWaveformFeature,
  type ScriptWaveform,
} from './util/stimulator-script-accessors';

beforeAll(loadShippedWaveformsHere);

function play(result: unknown, count = 12, samplesPerSec = 10): number[] {
  const samples = new Float32Array(count);
  start(result, { samplesPerSec }).read(samples);
  return [...samples];
}

test('every shipped waveform plays from its diagram as from its script', () => {
  for (const waveform of getAllScriptWaveforms()) {
    const model = makeWaveformCalculation(waveform.name)!;
    expect([model.getLastError(), model.waveformName], waveform.name).toEqual([undefined, waveform.displayName]);
    const original = model.waveform.apply(model.params, model.calcDefinition.functions[kCallableFunctions]);
    expect(play(model.resultFromApply), waveform.name).toEqual(play(original));
    const names = () => model.calcDefinition.graph.functionNodes.map(({ state }) => state.func.name);
    const before = names();
    model.calcDefinition.refreshFromJs();
    expect(names(), waveform.name).toEqual(before);
    expect(model.calcDefinition.getOuterTrainNode()).toBeDefined();
  }
  expect(play(makeZeroWaveformCalc().resultFromApply, 3)).toEqual([0, 0, 0]);
});

test('what changes goes to the outputs by the quickest way', () => {
  const stimulator = { setOutputScaling: vi.fn(), setParamValue: vi.fn() };
  const model = makeWaveformCalculation('Pulse', stimulator)!;
  model.onInputValueChanged('amplitude', 0, 3);
  model.onInputValueChanged('pulseWidth', 1, 0.2);
  expect(stimulator.setOutputScaling.mock.calls).toEqual([['amplitude', 3]]);
  expect(stimulator.setParamValue.mock.calls).toEqual([['pulseWidth', 0.2]]);
  expect([play(model.resultFromApply, 4), play(model.previewCalculation, 4)]).toEqual([
    [1, 1, 0, 0],
    [3, 3, 0, 0],
  ]);
  model.setOutputRange({ min: -2, max: 2, units: 'V', suggestedPrefix: 0, resolution: 0.1 });
  expect(play(model.previewCalculation, 4)).toEqual([2, 2, 0, 0]);
  model.onPostActionFired(TStimAction.kSetWaveform);
  expect(stimulator.setOutputScaling).toHaveBeenLastCalledWith('amplitude', 3);

  // A preview that plays is not replaced, and follows all the same.
  model.setIsOutputSampling(true);
  const playing = model.previewCalculation;
  model.onInputValueChanged('pulseWidth', 1, 0.3);
  const segment = model.calcDefinition.graph.functionNodes.find(({ state }) => state.displayName === 'Segment1')!;
  model.calcDefinition.setFunctionParameterValueByIndex(segment.state, 0, 0.5);
  expect([model.previewCalculation === playing, play(playing, 4), model.getLastError()]).toEqual([
    true,
    [1.5, 1.5, 1.5, 0],
    undefined,
  ]);
  expect(play(model.resultFromApply, 4)).toEqual([0.5, 0.5, 0.5, 0]);
});

test('a waveform that fails plays nothing and says why', () => {
  const scaling = (name: string) => ({ name, type: 'number', default: 1, properties: ['useOutputScaling'] });
  const make = (name: string, apply: ScriptWaveform['apply']): ScriptWaveform & { type: string } => ({
    type: 'Stimulator Waveform',
    name,
    displayName: name,
    inputs: [scaling('a'), scaling('b')],
    outputs: [{ name: 'Waveform' }],
    apply,
  });
  type Functions = Record<string, (...args: unknown[]) => unknown>;
  addWaveforms({
    features: () => [
      make('TwoScalings', (_, functions) => ({ Waveform: (functions as Functions).Segment!(1, 1, '') })),
      make('Refused', () => ({ descriptor: {}, type: 'error', message: 'Out of order' })),
      make('Forgetful', () => undefined),
      make('Reckoned', ([frequency], functions) => {
        const { Train, Segment } = functions as Functions;
        return { Waveform: Train!(1000, 1, 0, 1 / (frequency as number), 0, Segment!(1, 0.1)) };
      }),
    ],
  });
  const two = makeWaveformCalculation('TwoScalings')!;
  expect([two.getLastError()?.message, two.outputScaling?.name]).toEqual([
    'Only one waveform input parameter can be used to control output scaling',
    'a',
  ]);
  const refused = makeWaveformCalculation('Refused')!;
  expect(refused.getLastError()).toBeInstanceOf(Error);
  expect([refused.resultFromApply, refused.previewCalculation]).toEqual([
    refused.calcDefinition.functions.byName('BadResult'),
    refused.resultFromApply,
  ]);
  expect(makeWaveformCalculation('Forgetful')?.getLastError()?.message).toContain('no waveform');
  // Not the input's default in its place, by which pulses become a constant level.
  expect(makeWaveformCalculation('Reckoned')?.getLastError()?.message).toContain(
    "'Minimum period (s)' must be a number",
  );
  expect(makeWaveformCalculation('None')).toBeUndefined();
});

test('a waveform that the view could not show is refused, with a message for its author', () => {
  const make = (members: object) => {
    const waveform = {
      name: 'Mine',
      type: kStimulatorWaveformType,
      inputs: [{ name: 'a' }],
      apply: () => 1,
      ...members,
    };
    return makeWaveformFeature(makePluginDescriptor('Mine.js'), waveform as never);
  };
  expect(displayNameOf((make({}) as unknown as { feature: ScriptWaveform }).feature)).toBe('Mine');
  expect(() => make({ displayName: {} })).toThrow("'displayName' member that is not a text");
  for (const members of [{ inputs: undefined }, { inputs: [{}] }, { apply: 3 }, { supportsCapabilities: true }]) {
    expect(() => make(members)).toThrow("Stimulator waveform 'Mine': ");
  }
  expect(() => make({ inputs: [{ name: 'a', properties: 'stimulatorAmplitude' }] })).toThrow('inputs[0].properties');
});
