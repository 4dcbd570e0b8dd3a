/** Whatever is done, in whichever order: outputs give what the screen shows, and a stop is silence at once. */
import { UnitPrefix } from 'engine/protocol/enums';
import { afterEach, expect, test, vi } from 'vitest';
import { OutputMode, DeviceOutputConflictResolutionStrategy as Strategy } from './stimulator-enums';
import type { StimulatorProtocol } from './stimulator-protocol';
import { openStimulator, type TestStimulator } from './testing/protocols';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/** The inputs that read the current of the two outputs back. */
const kReadbacks = ['5', '7'];
const kVoltsPerAmpere = 1000;
/** An output drives them with 10 V at most. */
const kMostAmperes = 10 / kVoltsPerAmpere;

/** Of a device that the recording does not have. */
const kAbsent = 9;

let here: TestStimulator;
afterEach(async () => {
  await here.recording.setSampling(false);
  await here.dispose();
});

/** Repeats itself for the same seed. */
function makeRandom(seed: number) {
  let state = seed * 7919;
  const below = (count: number): number => {
    state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32;
    return Math.floor((state / 2 ** 32) * count);
  };
  return { below, pick: <T>(list: readonly T[]): T => list[below(list.length)]! };
}

/** One level, for longer than the test lasts. */
async function playLevel({ activeStage }: StimulatorProtocol): Promise<void> {
  await activeStage.uaSetWaveformCalculation('Constant');
  activeStage.activeWaveformSettings?.get('duration')?.uaSetValue(60);
}

/** In amperes, as protocols show it; nothing while that is no single level. */
function shownLevel(protocols: readonly StimulatorProtocol[], outputIndex: number): number | undefined {
  const playing = protocols.find(({ allOutputProxies }) =>
    allOutputProxies.some(output => output.outputIndex === outputIndex && output.isStimulating),
  );
  if (!playing || playing.isMuted) return 0;
  const { activeStage, activeOutputRange } = playing;
  const [amplitude, duration] = ['amplitude', 'duration'].map(name => activeStage.activeWaveformSettings!.get(name));
  if (!amplitude || amplitude.error || duration?.displayValue !== 60) return undefined;
  const amperes = amplitude.calculationGraphValue / (activeOutputRange.units === 'A' ? 1 : kVoltsPerAmpere);
  return Math.min(kMostAmperes, amperes);
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])('walk %d', async seed => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { below, pick } = makeRandom(seed);
  here = await openStimulator();
  const { engine, history, model, outputs, recording } = here;
  for (const output of outputs) {
    await model.uaCreateNewProtocol();
    const protocol = model.mostRecentProtocol!;
    await protocol.uaTieOutput(output);
    await playLevel(protocol);
    await protocol.uaEnable();
  }

  const amplitudeOf = ({ activeStage }: StimulatorProtocol) => activeStage.activeWaveformSettings!.get('amplitude')!;
  const canChangeHardware = () => !recording.isSampling;
  const steps: Record<string, (protocol: StimulatorProtocol) => unknown> = {
    sample: async () => {
      if (recording.isSampling) return;
      const started = recording.setSampling(true);
      await engine.clock.advance(0);
      await started;
    },
    end: () => below(4) === 0 && recording.setSampling(false),
    enable: one => one.protocolOutputs.enable(pick([Strategy.Cancel, Strategy.Disable, Strategy.Remove])),
    disable: one => one.isEnabled && one.uaDisable(),
    start: one => recording.isSampling && one.isActive && one.startStimulus(),
    restart: one => recording.isSampling && one.isStimulating && one.restartStimulus(),
    stop: one => one.stopStimulus(),
    mute: one => one.muteStimulus(!one.isMuted),
    amplitude: one => amplitudeOf(one).uaSetValue(pick([0.5, 1, 3, 8])),
    variable: ({ variables }) => {
      const [variable] = variables.all;
      if (variable) variable.uaSetValue(pick([500, 2000]));
      else variables.uaCreateVariable({ name: 'Height', units: 'V', unitPrefix: UnitPrefix.kMilli });
    },
    link: one => amplitudeOf(one).uaLinkVariable(pick(['Height', ''])),
    stage: one => (one.stages.length < 3 ? one.uaCreateStage() : one.uaSelectActiveStage(below(3))),
    waveform: one => (below(3) === 0 ? one.activeStage.uaSetWaveformCalculation('Sine') : playLevel(one)),
    mode: one =>
      canChangeHardware() && one.supportedModes.length > 1 && one.uaSetOutputMode(pick(Object.values(OutputMode))),
    range: one => canChangeHardware() && one.uaSetOutputRange(pick(one.compatibleOutputRanges)),
    tie: one => canChangeHardware() && one.canTieOutput(outputs[0]!).possible && one.uaTieOutput(outputs[0]!),
    absent: async one => {
      const own = one.allOutputProxies.find(({ deviceProxyId }) => deviceProxyId.indexInClass === kAbsent);
      if (own) return one.uaUntieOutputs([own]);
      const output = structuredClone(outputs[1]!);
      output.deviceProxyId.indexInClass = kAbsent;
      output.lastUsedPhysicalOutputDescriptor.outputRanges.splice(below(2), 1);
      return one.protocolOutputs.tieOutput(output);
    },
    restartAll: () => recording.isSampling && model.devices.restartStimulus(),
    undo: () => history.undo(),
    redo: () => history.redo(),
  };

  const done: string[] = [];
  for (let i = 0; i < 50; i++) {
    const name = pick(Object.keys(steps));
    done.push(name);
    const result = Promise.resolve(steps[name]!(pick(model.protocols)));
    // Some begin while the one before is still on its way.
    if (below(4) === 0) continue;
    await result;
    await engine.settle();
    if (!recording.isSampling) continue;
    await engine.clock.advance(0.1);
    const { blockLengths, datasetSys } = recording.dataset;
    const block = blockLengths.length - 1;
    kReadbacks.forEach((signal, outputIndex) => {
      const shown = shownLevel(model.protocols, outputIndex);
      if (shown === undefined) return;
      const given = datasetSys.getSignalValue(0, signal, block, blockLengths[block]! - 1);
      expect(given, `output ${outputIndex} after ${done.join(', ')}`).toBeCloseTo(shown, 4);
    });
  }
});
