/**
 * Whatever is done, in whichever order, and whatever is lost on the way: outputs give what the screen shows, and a stop is silence
 * at once.
 */
import type { DeviceModel } from 'engine/devices/device-model';
import { kSimulatedUnits } from 'engine/devices/simulated-units';
import { simulation } from 'engine/objects/devices/simulation';
import { AlertTypes, LimitType, RecordMode, StimulatorStartMode, UnitPrefix } from 'engine/protocol/enums';
import { advanceUntilDone } from 'engine/testing/advance-until-done';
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
import { AddAnnotationsType, OutputMode, DeviceOutputConflictResolutionStrategy as Strategy } from './stimulator-enums';
import type { StimulatorProtocol } from './stimulator-protocol';
import { loadShippedWaveformsHere } from './testing/load-waveforms';
import { kStimulatorService } from './testing/protocols';
import { getStimulatorModel, getStimulatorViewAccess } from './util/stimulator-model-access';

// Vitest moves this call above the imports, so the modules loaded there already get the silent
// log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

const kUnit = 'RSER-0002';
const kSimilarUnit = 'RSER-0003';
// A twin of the first unit under its own serial number, which gives "other unit" something to
// switch to. It is added while the module loads, before beforeEach starts an engine, and stays for
// all walks here.
(kSimulatedUnits as DeviceModel[]).push({
  ...requireExists(kSimulatedUnits.find(({ serial }) => serial === kUnit)),
  serial: kSimilarUnit,
});
/** The inputs that read the current of the two outputs back. */
const kReadbacks = ['5', '7'];
/**
 * Converts between the volts set on an output and the amperes read back: 3 V is expected as 0.003
 * A, and the limit of 10 V below becomes 0.01 A.
 */
const kVoltsPerAmpere = 1000;
/** An output drives them with 10 V at most. */
const kMostAmperes = 10 / kVoltsPerAmpere;
/** Of a device that the recording does not have. */
const kAbsent = 9;

/** One level, for longer than the test lasts. */
async function playLevel({ activeStage }: StimulatorProtocol): Promise<void> {
  await activeStage.uaSetWaveformCalculation('Constant');
  // shownLevel recognises a lasting level by exactly this 60, as set here and in the "duration"
  // step. Change them together, or the samples are no longer compared.
  activeStage.activeWaveformSettings?.get('duration')?.uaSetValue(60);
}

/** In amperes, as protocols show it; nothing while that is no single level. */
function shownLevel(protocols: readonly StimulatorProtocol[], outputIndex: number): number | undefined {
  // Only an output that is stimulating counts; a protocol that is merely tied to it does not
  // decide the level.
  const playing = protocols.find(({ allOutputProxies }) =>
    allOutputProxies.some(output => output.outputIndex === outputIndex && output.isStimulating),
  );
  // Silence is a definite expectation: 0 is compared with the samples, whereas undefined skips
  // them.
  if (!playing || playing.isMuted) return 0;
  const { activeStage, activeOutputRange } = playing;
  const [amplitude, duration] = ['amplitude', 'duration'].map(name => activeStage.activeWaveformSettings!.get(name));
  // A faulty amplitude or a short duration such as 0.05 gives no level that would hold for all
  // samples looked at.
  if (!amplitude || amplitude.error || duration?.displayValue !== 60) return undefined;
  const amperes = amplitude.calculationGraphValue / (activeOutputRange.units === 'A' ? 1 : kVoltsPerAmpere);
  // In volts the current limit caps the level: 3 V gives 0.003 A, but with a limit of 0.002 A the
  // result is 0.002. In amperes the third term is the level itself, so only the general maximum
  // can lower it.
  return Math.min(kMostAmperes, amperes, activeOutputRange.units === 'A' ? amperes : playing.currentLimit.amperes);
}

/** What a protocol does with its outputs, as the user has set it. */
const describeOutputs = (protocols: readonly StimulatorProtocol[]) =>
  protocols
    .map(({ name, isEnabled, activeOutputRange, allOutputProxies }) => ({
      name,
      isEnabled,
      range: activeOutputRange.max + activeOutputRange.units,
      outputs: allOutputProxies.map(({ outputIndex }) => outputIndex),
    }))
    .toSorted((a, b) => a.name.localeCompare(b.name));

const mainWindow = openProjectWindow(kStimulatorService);
/**
 * What was played with a wrong value beside it, nobody can show again: it is stopped, and told. So are outputs that have shut down in a
 * run that goes on.
 */
const windowWithoutStops = {
  ...mainWindow,
  // Only the two kinds of report named above are dropped; the rest still come through.
  getReports: () => mainWindow.getReports().filter(text => !/not the one that the protocol shows|Re-enable/.test(text)),
};
let engine: TestEngine;
/**
 * Replaced whenever a project is opened. Helpers below are therefore functions that look into the
 * present session, and a recording kept from before would belong to the old one.
 */
let session: OpenedProject;
let folder = '';
/** The one that is shown. */
let place = 0;
/**
 * A newly opened project may have fewer recordings open than the one before, so a place beyond the
 * end falls back to the first.
 */
const recording = (): Recording => requireExists(session.opened[place] ?? session.opened[0]);
const protocols = (): StimulatorProtocol[] => getStimulatorModel(recording()).protocols;
/** What samples also when another recording is shown. */
const sampled = (): Recording | undefined => session.opened.find(({ isSampling }) => isSampling);
/**
 * One entry for each readback, in order of output index. While nothing samples, all are undefined.
 */
const shownLevels = (): (number | undefined)[] => {
  const one = sampled();
  return kReadbacks.map((_, outputIndex) => one && shownLevel(getStimulatorModel(one).protocols, outputIndex));
};
/** The numbers of outputs. */
const getPlaying = (): number[] => {
  const one = sampled();
  const all = one ? getStimulatorModel(one).protocols.flatMap(({ allOutputProxies }) => allOutputProxies) : [];
  return all.filter(({ isStimulating }) => isStimulating).map(({ outputIndex }) => outputIndex);
};
const outputs = () => recording().deviceManager.deviceProxies.flatMap(device => makeOutputProxyInfos(device));

async function open(isNew = false): Promise<void> {
  // Those that a former page has shown, such as that of an unplugged device.
  getNotificationsStore().notifications = [];
  // Begun without waiting, so that untilDone can drive the engine while the opening is on its way.
  const opening = (async () => {
    session = await OpenedProject.open(windowWithoutStops, folder, isNew);
    // The function itself is the replacement, so the active recording follows "place" and
    // "session" at each call.
    vi.spyOn(session.project, 'getActiveRecording').mockImplementation(recording);
    vi.spyOn(getStimulatorViewAccess(session.project)!, 'viewVisible', 'get').mockReturnValue(true);
    recording().resume();
    await recording().completeEffects();
  })();
  await untilDone(opening);
}

const untilDone = <T>(work: T): Promise<Awaited<T>> => advanceUntilDone(engine, work);

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  loadShippedWaveformsHere();
  engine = await startEngineWithDevices();
});
afterEach(async () => {
  // The workspace closes while the engine still runs, as closing may need it.
  await untilDone(session.workspace.close());
  await engine.stop();
});

/**
 * The choices come from the seed, and failures list the steps done so far, so a failing walk can
 * be run again with the same seed and length.
 */
async function walk(seed: number, length: number): Promise<void> {
  const { below, pick } = makeRandom(seed);
  folder = `${getHost().facts.documents}/Walk ${seed}`;
  // Module state outlives a test: the walk before may have ended on the second recording.
  place = 0;
  await open(true);
  const { deviceManager } = recording();
  await deviceManager.uaClearAllDevices();
  // Only the first unit is added, which leaves its twin unused for the "other unit" event.
  await deviceManager.uaAddDevices(deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === kUnit));
  // The steps of the walk are about outputs; those that choose the device are not done again after a crash.
  await untilDone(session.workspace.save());
  await engine.settle();
  // Each output begins with an enabled protocol of its own that holds a constant level, so there
  // is something to compare from the first sampling on.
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
  const isUnseen = () => sampled() !== undefined && sampled() !== recording();
  /** The history is that of all recordings. */
  const withoutChangeUnseen = async (step: () => unknown) => {
    const before = isUnseen() ? shownLevels() : undefined;
    await step();
    // Asked again after the step, since the comparison says nothing once the sampling recording is
    // on screen or sampling has ended.
    if (before && isUnseen()) expect(shownLevels(), `not shown, after ${done.join(', ')}`).toEqual(before);
  };
  // Each step gets a protocol picked at random and does nothing where it does not apply. Names are
  // picked from the keys of this object, so adding or removing an entry changes what the seeds
  // walk through.
  const steps: Record<string, (protocol: StimulatorProtocol) => unknown> = {
    sample: async () => {
      // Two could, each with a unit of its own, but only one is looked at.
      if (sampled()) return;
      const started = recording().setSampling(true);
      await engine.clock.advance(0);
      await started;
    },
    // Only one time in four, so that sampling usually lasts over several steps.
    end: () => below(4) === 0 && recording().setSampling(false),
    enable: async one => {
      await engine.settle();
      const isPossible = one.hardwareInCorrectStateToEnable();
      const strategy = pick([Strategy.Disable, Strategy.Remove]);
      // Outputs in conflict are no obstacle, because the strategy settles them; other reasons
      // against enabling skip the step.
      if (!one.isEnabled && (isPossible.possible || 'outputsInConflict' in isPossible)) await one.uaEnable(strategy);
    },
    disable: one => one.isEnabled && one.uaDisable(),
    start: one => isSampling() && one.isActive && one.startStimulus(),
    restart: one => isSampling() && one.isStimulating && one.restartStimulus(),
    stop: one => one.stopStimulus(),
    mute: one => one.muteStimulus(!one.isMuted),
    amplitude: one => amplitudeOf(one)?.uaSetValue(pick([0.5, 1, 3, 8])),
    duration: one => one.activeStage.activeWaveformSettings!.get('duration')?.uaSetValue(pick([0.05, 60])),
    // The first call in a protocol only creates the variable, which starts at 0. Later ones set
    // 500 or 2000 in millivolts, so a linked amplitude becomes 0.5 V or 2 V, which is 0.0005 A or
    // 0.002 A.
    variable: ({ variables }) => {
      const [variable] = variables.all;
      if (variable) variable.uaSetValue(pick([500, 2000]));
      else variables.uaCreateVariable({ name: 'Height', units: 'V', unitPrefix: UnitPrefix.kMilli });
    },
    link: one => amplitudeOf(one)?.uaLinkVariable(pick(['Height', ''])),
    // Stages are created up to three; after that one of the indices 0 to 2 is selected.
    stage: one => (one.stages.length < 3 ? one.uaCreateStage() : one.uaSelectActiveStage(below(3))),
    // Two times in three it goes back to a constant level, because other waveforms mostly leave
    // nothing to compare.
    waveform: one => (below(3) === 0 ? one.activeStage.uaSetWaveformCalculation('Sine') : playLevel(one)),
    mode: one => !sampled() && one.supportedModes.length > 1 && one.uaSetOutputMode(pick(Object.values(OutputMode))),
    range: one => !sampled() && one.compatibleOutputRanges[0] && one.uaSetOutputRange(pick(one.compatibleOutputRanges)),
    tie: async one => {
      // What was begun before may take the output.
      await engine.settle();
      // Starts the list at the first or the second output and takes what comes first; there may be
      // none.
      const [output] = outputs().slice(below(2));
      return !sampled() && output && one.uaTieOutput(output, pick([Strategy.Disable, Strategy.Remove]));
    },
    untie: async one => {
      await engine.settle();
      const [output] = one.allOutputProxies;
      return !sampled() && output && one.uaUntieOutput(output);
    },
    pulse: one => one.activeStage.uaSetWaveformCalculation('Pulse'),
    absent: async one => {
      await engine.settle();
      // Works as a switch: an absent output that is already tied is untied, otherwise one is made
      // and tied.
      const own = one.allOutputProxies.find(({ deviceProxyId }) => deviceProxyId.indexInClass === kAbsent);
      if (own) return one.uaUntieOutputs([own]);
      // A deep copy, because the index and the ranges are changed below and the real output has to
      // keep its own.
      const output = structuredClone(outputs()[1]);
      if (!output) return;
      output.deviceProxyId.indexInClass = kAbsent;
      output.lastUsedPhysicalOutputDescriptor.outputRanges.splice(below(2), 1);
      return one.canTieOutput(output).possible && one.uaTieOutput(output);
    },
    limit: one => {
      const type = pick([LimitType.kOverCurrentLimit, LimitType.kOverCurrentShutdown]);
      // 0.002 A caps the amplitudes of 3 V and 8 V, while 1 A lies far above the 0.01 A an output
      // can give and so changes nothing.
      one.uaSetCurrentLimit({ type, amperes: pick([0.002, 1]) });
    },
    'shut down': () => simulation.alert(kUnit, AlertTypes.kDeviceShutdown | AlertTypes.kDeviceOverCurrent, below(2)),
    'enable again': () => {
      for (const device of recording().deviceManager.deviceProxies) {
        for (const command of device.getCommands()) command.execute();
      }
    },
    annotations: one => one.uaAddAnnotations(pick([AddAnnotationsType.Off, AddAnnotationsType.OnlyFirstStimulus])),
    'same stage': one => getStimulatorModel(recording()).uaSelectStageOnEnabledProtocols(one.activeStage.name),
    'start mode': () =>
      getStimulatorModel(recording()).devices.uaSetStartMode(
        pick([StimulatorStartMode.Manually, StimulatorStartMode.WhenSamplingStarts]),
      ),
    reconnect: one => {
      const { disconnectedOutputProxies: disconnected } = one;
      return !sampled() && disconnected.length > 0 && one.uaReconnectOutputs(disconnected);
    },
    restartAll: () => isSampling() && getStimulatorModel(recording()).devices.restartStimulus(),
    startAll: () => isSampling() && getStimulatorModel(recording()).devices.stimulateAll(),
    undo: () => withoutChangeUnseen(() => session.history.undo()),
    redo: () => withoutChangeUnseen(() => session.history.redo()),
  };
  /** Each waits for what was begun before it, and is waited for. */
  const events: Record<string, () => unknown> = {
    'new protocol': async () => {
      const model = getStimulatorModel(recording());
      // With four protocols one is deleted instead, which keeps the list short.
      if (model.protocols.length > 3) return model.uaDeleteProtocol(pick(model.protocols));
      return below(2) ? model.uaDuplicateProtocol(pick(model.protocols)) : model.uaCreateNewProtocol();
    },
    unplug: async () => {
      // Either unit may be pulled, so this can hit the one in use or one that no recording uses.
      const serial = pick([kUnit, kSimilarUnit]);
      simulation.unplug(serial);
      await engine.clock.advance(0.1);
      simulation.replug(serial);
      await engine.clock.advance(0.5);
    },
    'other unit': async () => {
      const { deviceManager } = recording();
      const [device] = deviceManager.deviceProxies;
      const [other] = deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial.startsWith('RSER-000'));
      if (!sampled() && device && other) await deviceManager.uaSwitchHardwareForDevice(device.id, other.info);
    },
    'lose the page': async () => {
      // A project opens with the recording that samples.
      if (sampled()) place = session.opened.indexOf(sampled()!);
      // Taken before the page goes: the levels that the outputs must keep meanwhile, and the
      // settings that must be there after opening again.
      const [wasSampling, shown, whatWasShown] = [isSampling(), shownLevels(), describeOutputs(protocols())];
      recording().suspend();
      // A page that is gone writes nothing more.
      session.history.commitAnyUnfinishedAction(true);
      session.die();
      engine.reloadPage();
      await engine.clock.advance(0.1);
      // As in the program, the project may be open before its devices are found.
      const found = getDevices().searchForDevices();
      // Half of the time the devices are found before the project opens; otherwise the search is
      // awaited only after it.
      if (below(2) === 0) await untilDone(found);
      await open();
      await untilDone(found);
      expect(describeOutputs(protocols()), `after ${done.join(', ')}`).toEqual(whatWasShown);
      if (!wasSampling) return;
      // Compares the samples with the levels from before the loss, including those that came while
      // no page was there.
      expectOutputs(shown, 'without a page');
      await engine.settle();
      // Only outputs that had a level are compared: from 0.003 and undefined before, and 0.003 and
      // 0.001 now, this makes 0.003 and undefined. A former 0 likewise stays 0.
      const shownAgain = shownLevels().map((level, outputIndex) => shown[outputIndex] && level);
      expect(shownAgain, `shown again after ${done.join(', ')}`).toEqual(shown);
    },
    'other recording': async () => {
      if (session.opened.length < 2) {
        const made = await session.project.createSessionFromRecordingAsync(recording(), { name: 'Another' });
        expect(made.isOk).toBe(true);
      }
      // Swaps between the two: 2 - 1 - 0 is 1, and 2 - 1 - 1 is 0.
      place = session.opened.length - 1 - place;
      recording().resume();
      await recording().completeEffects();
    },
    interruption: async () => {
      const one = sampled();
      const serial = one?.deviceManager.deviceProxies[0]?.lastUsedPhysicalDeviceInfo.serial;
      if (!one || !serial) return;
      simulation.alert(serial, AlertTypes.kUSBSampleBufferOverflow);
      await engine.clock.advance(0.5);
      getNotificationsStore().notifications = [];
      // If the overflow has ended the sampling, it is started again, so that the walk goes on with
      // samples to check.
      if (!one.isSampling) await untilDone(one.setSampling(true, RecordMode.kRecord, true));
    },
    'lose the engine': async () => {
      simulation.killService();
      await engine.settle();
      engine.connection.hurry();
      await engine.settle();
      await untilDone(getDevices().searchForDevices());
      getNotificationsStore().notifications = [];
    },
    reopen: async () => {
      // Saved first, so that the project opened below has what the walk has done so far.
      await untilDone(session.workspace.save());
      await untilDone(session.workspace.close({ isSaved: true }));
      await open();
    },
  };

  // For the messages of failures. The functions above read it too, which works because they first
  // run in the loop below.
  const done: string[] = [];
  /** Of the latest samples, as far as they were looked at. */
  const seen = { recording: 0, block: 0, ticks: 0 };
  function expectOutputs(shown: readonly (number | undefined)[], when = ''): void {
    const { blockLengths, datasetSys } = requireExists(sampled()).dataset;
    const block = blockLengths.length - 1;
    const length = blockLengths[block] ?? 0;
    const of = session.opened.indexOf(sampled()!);
    // Goes on where the last check ended, but only in the same block of the same recording;
    // otherwise it starts at the first sample.
    const first = seen.block === block && seen.recording === of ? seen.ticks : 0;
    // Noted before the comparison and also for outputs without a definite level, so samples passed
    // over now are not held against a later level.
    Object.assign(seen, { recording: of, block, ticks: length });
    kReadbacks.forEach((signal, outputIndex) => {
      const level = shown[outputIndex];
      if (level === undefined) return;
      // It may have begun a moment after the samples.
      let from = first;
      // At the start of a block up to 20 samples of silence are let pass. Later checks allow no
      // such delay.
      while (first === 0 && from < 20 && datasetSys.getSignalValue(0, signal, block, from) === 0) from++;
      for (let tick = from; tick < length; tick++) {
        const given = datasetSys.getSignalValue(0, signal, block, tick);
        // Four digits mean a difference below 0.00005 A, fine enough to tell 0.0005 A from 0.
        expect(given, `output ${outputIndex} ${when} at ${tick} after ${done.join(', ')}`).toBeCloseTo(level, 4);
      }
    });
  }

  /** Nothing else starts what was silent. */
  const starts = ['sample', 'start', 'startAll', 'enable again'];
  let playing = getPlaying();
  // Stays true over steps that were not waited for, until the next check of what plays, as their
  // start may show only then.
  let mayStart = false;
  let begun: Promise<unknown> = Promise.resolve();
  for (let i = 0; i < length; i++) {
    // About one time in twelve; the rest are ordinary steps.
    const isEvent = below(12) === 0;
    const name = pick(Object.keys(isEvent ? events : steps));
    done.push(name);
    mayStart ||= starts.includes(name);
    if (isEvent) {
      await begun;
      await engine.settle();
    }
    const result = Promise.resolve(isEvent ? events[name]!() : steps[name]!(pick(protocols())));
    // Gathers all work begun so far, so that a step nobody waited for is still awaited before the
    // next event or at the end, and its failure comes out there.
    begun = Promise.all([begun, result]);
    // Some begin while the one before is still on its way.
    if (!isEvent && below(4) === 0) continue;
    await result;
    await engine.settle();
    const before = playing;
    playing = getPlaying();
    // Only outputs that were silent at the last check count as started; those that fell silent are
    // no fault here.
    const started = mayStart ? [] : playing.filter(one => !before.includes(one));
    expect(started, `started by ${done.join(', ')}`).toEqual([]);
    mayStart = false;
    if (!sampled()) continue;
    // Taken before the clock moves: an output without a definite level at this point is skipped,
    // even if it has one afterwards.
    const shownBefore = shownLevels();
    await engine.clock.advance(0.1);
    // A wave may have shut down meanwhile: what it gave until then is no single level.
    expectOutputs(
      shownLevels().map((level, outputIndex) => (shownBefore[outputIndex] === undefined ? undefined : level)),
    );
  }
  // Steps that were not waited for must end before afterEach closes the workspace.
  await begun;
}

// The seed stands in the name of the test, so a single walk can be picked out and run alone.
test.each([1, 2, 3, 4, 5, 6, 7, 8, 106])('walk %d', seed => walk(seed, 60));
test('a long walk', () => walk(18, 200));
