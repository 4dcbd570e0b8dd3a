/**
 * Whatever is done, in whichever order, and whatever is lost on the way: outputs give what the screen shows, and a stop is silence
 * at once.
 */
import { simulation } from 'engine/objects/devices/simulation';
import { UnitPrefix } from 'engine/protocol/enums';
import type { TestEngine } from 'engine/testing/start-engine';
import { requireExists } from 'libs/utility/assert';
import { getDevices } from 'libs/varn-devices/devices';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import type { Recording } from 'libs/varn-recordings/recording';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { makeRandom } from 'libs/varn-testing/make-random';
import { makeOutputProxyInfos } from 'libs/zorbel-sys/zorbel-types';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OutputMode, DeviceOutputConflictResolutionStrategy as Strategy } from './stimulator-enums';
import type { StimulatorProtocol } from './stimulator-protocol';
import { loadShippedWaveformsHere } from './testing/load-waveforms';
import { kStimulatorService } from './testing/protocols';
import { getStimulatorModel } from './util/stimulator-model-access';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

const kUnit = 'RSER-0002';
/** The inputs that read the current of the two outputs back. */
const kReadbacks = ['5', '7'];
const kVoltsPerAmpere = 1000;
/** An output drives them with 10 V at most. */
const kMostAmperes = 10 / kVoltsPerAmpere;
/** Of a device that the recording does not have. */
const kAbsent = 9;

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

/** What a protocol does with its outputs, as the user has set it. */
const describeOutputs = (protocols: readonly StimulatorProtocol[]) =>
  protocols.map(({ name, isEnabled, activeOutputRange, allOutputProxies }) => ({
    name,
    isEnabled,
    range: activeOutputRange.max + activeOutputRange.units,
    outputs: allOutputProxies.map(({ outputIndex }) => outputIndex),
  }));

const mainWindow = openProjectWindow(kStimulatorService);
let engine: TestEngine;
let session: OpenedProject;
let folder = '';
const recording = (): Recording => requireExists(session.opened[0]);
const protocols = (): StimulatorProtocol[] => getStimulatorModel(recording()).protocols;
const outputs = () => recording().deviceManager.deviceProxies.flatMap(device => makeOutputProxyInfos(device));

async function open(isNew = false): Promise<void> {
  // Those that a former page has shown, such as that of an unplugged device.
  getNotificationsStore().notifications = [];
  const opening = (async () => {
    session = await OpenedProject.open(mainWindow, folder, isNew);

    recording().resume();
    await recording().completeEffects();
  })();
  await untilDone(opening);
}

/** Some things wait for devices, or for a moment to pass. All steps of the clock end with an update of the samples. */
async function untilDone(work: Promise<unknown>): Promise<void> {
  let isDone = false;
  const done = work.finally(() => {
    isDone = true;
  });
  for (let turn = 0; !isDone; turn++) {
    if (turn === 1200) throw new Error('It takes longer than a minute.');
    await engine.clock.advance(0.05);
  }
  await done;
  await engine.settle();
}

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  loadShippedWaveformsHere();
  engine = await startEngineWithDevices();
});
afterEach(async () => {
  await untilDone(session.workspace.close());
  await engine.stop();
});

async function walk(seed: number, length: number): Promise<void> {
  const { below, pick } = makeRandom(seed);
  folder = `${getHost().facts.documents}/Walk ${seed}`;
  await open(true);
  const { deviceManager } = recording();
  await deviceManager.uaClearAllDevices();
  await deviceManager.uaAddDevices(deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === kUnit));
  // The steps of the walk are about outputs; those that choose the device are not done again after a crash.
  await untilDone(session.workspace.save());
  await engine.settle();
  for (const output of outputs()) {
    const model = getStimulatorModel(recording());
    await model.uaCreateNewProtocol();
    const protocol = model.mostRecentProtocol!;
    await protocol.uaTieOutput(output);
    await playLevel(protocol);
    await protocol.uaEnable();
  }

  const amplitudeOf = ({ activeStage }: StimulatorProtocol) => activeStage.activeWaveformSettings!.get('amplitude');
  const isSampling = () => recording().isSampling;
  const steps: Record<string, (protocol: StimulatorProtocol) => unknown> = {
    sample: async () => {
      if (isSampling()) return;
      const started = recording().setSampling(true);
      await engine.clock.advance(0);
      await started;
    },
    end: () => below(4) === 0 && recording().setSampling(false),
    enable: async one => {
      await engine.settle();
      const isPossible = one.hardwareInCorrectStateToEnable();
      const strategy = pick([Strategy.Disable, Strategy.Remove]);
      if (!one.isEnabled && (isPossible.possible || 'outputsInConflict' in isPossible)) await one.uaEnable(strategy);
    },
    disable: one => one.isEnabled && one.uaDisable(),
    start: one => isSampling() && one.isActive && one.startStimulus(),
    restart: one => isSampling() && one.isStimulating && one.restartStimulus(),
    stop: one => one.stopStimulus(),
    mute: one => one.muteStimulus(!one.isMuted),
    amplitude: one => amplitudeOf(one)?.uaSetValue(pick([0.5, 1, 3, 8])),
    variable: ({ variables }) => {
      const [variable] = variables.all;
      if (variable) variable.uaSetValue(pick([500, 2000]));
      else variables.uaCreateVariable({ name: 'Height', units: 'V', unitPrefix: UnitPrefix.kMilli });
    },
    link: one => amplitudeOf(one)?.uaLinkVariable(pick(['Height', ''])),
    stage: one => (one.stages.length < 3 ? one.uaCreateStage() : one.uaSelectActiveStage(below(3))),
    waveform: one => (below(3) === 0 ? one.activeStage.uaSetWaveformCalculation('Sine') : playLevel(one)),
    mode: one => !isSampling() && one.supportedModes.length > 1 && one.uaSetOutputMode(pick(Object.values(OutputMode))),
    range: one => !isSampling() && one.uaSetOutputRange(pick(one.compatibleOutputRanges)),
    tie: async one => {
      // What was begun before may take the output.
      await engine.settle();
      const [output] = outputs();
      return !isSampling() && output && one.canTieOutput(output).possible && one.uaTieOutput(output);
    },
    absent: async one => {
      await engine.settle();
      const own = one.allOutputProxies.find(({ deviceProxyId }) => deviceProxyId.indexInClass === kAbsent);
      if (own) return one.uaUntieOutputs([own]);
      const output = structuredClone(outputs()[1]!);
      output.deviceProxyId.indexInClass = kAbsent;
      output.lastUsedPhysicalOutputDescriptor.outputRanges.splice(below(2), 1);
      return one.canTieOutput(output).possible && one.uaTieOutput(output);
    },
    restartAll: () => isSampling() && getStimulatorModel(recording()).devices.restartStimulus(),
    undo: () => session.history.undo(),
    redo: () => session.history.redo(),
  };
  /** Each waits for what was begun before it, and is waited for. */
  const events: Record<string, () => unknown> = {
    unplug: async () => {
      simulation.unplug(kUnit);
      await engine.clock.advance(0.1);
      simulation.replug(kUnit);
      await engine.clock.advance(0.5);
    },
    'lose the page': async () => {
      const [before, wasSampling] = [protocols(), isSampling()];
      const shown = kReadbacks.map((_, outputIndex) => shownLevel(before, outputIndex));
      const whatWasShown = describeOutputs(before);
      recording().suspend();
      // A page that is gone writes nothing more.
      session.history.commitAnyUnfinishedAction(true);
      session.history.restoring = true;
      engine.reloadPage();
      await engine.clock.advance(0.1);
      // As in the program, the project may be open before its devices are found.
      const found = getDevices().searchForDevices();
      if (below(2) === 0) await untilDone(found);
      await open();
      await untilDone(found);
      expect(describeOutputs(protocols()), `after ${done.join(', ')}`).toEqual(whatWasShown);
      if (wasSampling) expectOutputs(shown, 'without a page');
    },
    reopen: async () => {
      await untilDone(session.workspace.save());
      await untilDone(session.workspace.close({ isSaved: true }));
      await open();
    },
  };

  const done: string[] = [];
  /** Of the latest samples, as far as they were looked at. */
  const seen = { block: 0, ticks: 0 };
  function expectOutputs(shown: readonly (number | undefined)[], when = ''): void {
    const { blockLengths, datasetSys } = recording().dataset;
    const block = blockLengths.length - 1;
    const length = blockLengths[block] ?? 0;
    const first = seen.block === block ? seen.ticks : 0;
    Object.assign(seen, { block, ticks: length });
    kReadbacks.forEach((signal, outputIndex) => {
      const level = shown[outputIndex];
      if (level === undefined) return;
      for (let tick = first; tick < length; tick++) {
        const given = datasetSys.getSignalValue(0, signal, block, tick);
        expect(given, `output ${outputIndex} ${when} at ${tick} after ${done.join(', ')}`).toBeCloseTo(level, 4);
      }
    });
  }

  for (let i = 0; i < length; i++) {
    const isEvent = below(12) === 0;
    const name = pick(Object.keys(isEvent ? events : steps));
    done.push(name);
    if (isEvent) await engine.settle();
    const result = Promise.resolve(isEvent ? events[name]!() : steps[name]!(pick(protocols())));
    // Some begin while the one before is still on its way.
    if (!isEvent && below(4) === 0) continue;
    await result;
    await engine.settle();
    if (!isSampling()) continue;
    await engine.clock.advance(0.1);
    expectOutputs(kReadbacks.map((_, outputIndex) => shownLevel(protocols(), outputIndex)));
  }
}

test.each([1, 2, 3, 4, 5, 6, 7, 8, 106])('walk %d', seed => walk(seed, 60));
test('a long walk', () => walk(18, 200));
