/**
 * Whatever is done, in whichever order, and whatever is lost on the way: what was recorded leaves the project only when the user deletes
 * it, and no output gives what the user has neither asked for nor seen. `VARNEL_WALKS=200` has it walk more often.
 */
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import type { DeviceModel } from 'engine/devices/device-model';
import { kSimulatedUnits } from 'engine/devices/simulated-units';
import { simulation } from 'engine/objects/devices/simulation';
import { AlertTypes, InputHWType, RecordMode, StimulatorStartMode, SysTimeMode } from 'engine/protocol/enums';
import { advanceUntilDone } from 'engine/testing/advance-until-done';
import type { TestEngine } from 'engine/testing/start-engine';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { runUserAction } from 'libs/undohistory';
import { requireExists } from 'libs/utility/assert';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { getDevices } from 'libs/varn-devices/devices';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { DeleteRecordingAction } from 'libs/varn-project/actions/delete-recording-action';
import { DeleteSelectionUserAction } from 'libs/varn-recordings/delete-selection-action';
import type { Recording } from 'libs/varn-recordings/recording';
import { Selection } from 'libs/varn-selection/selection';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { makeRandom } from 'libs/varn-testing/make-random';
import { makeOutputProxyInfos } from 'libs/zorbel-sys/zorbel-types';
import { ChartProjectModel } from 'services/chart/chart-project-model';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { kChartViewId } from 'services/chart/models/chart-view-interfaces';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DeviceOutputConflictResolutionStrategy as Strategy } from './stimulator-enums';
import type { StimulatorProtocol } from './stimulator-protocol';
import { loadShippedWaveformsAnew, loadShippedWaveformsHere } from './testing/load-waveforms';
import { kStimulatorService } from './testing/protocols';
import { getStimulatorModel, getStimulatorViewAccess } from './util/stimulator-model-access';

// Vitest hoists this above the imports, so modules that log get these empty functions from the
// start.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/**
 * The first is among the simulated units already; the second is added below.
 */
const kHubs = ['RSER-0002', 'RSER-0003'];
// A copy of the first hub under another serial gives 'swap units' a counterpart with the same
// properties. It is added while the module loads, before beforeEach starts the engine.
(kSimulatedUnits as DeviceModel[]).push({
  ...requireExists(kSimulatedUnits.find(({ serial }) => serial === kHubs[0])),
  serial: kHubs[1]!,
});
/** Longer than a walk takes. */
const kPlaySeconds = 600;
/** What an engine that ends has not written yet, in samples. */
const kMostLost = 2200;

/**
 * Gives the opened project a chart view beside the stimulator; showing another recording goes
 * through it.
 */
const chart = { models: [{ id: kChartViewId, modelFactory: () => new ChartProjectModel() }] };
const mainWindow = { ...openProjectWindow(kStimulatorService, chart), getReports: () => [] };
const frames = new TestFrames();
/**
 * The engine is replaced for each test and the session with each open, so helpers read these
 * variables when called and must not keep an old value.
 */
let engine: TestEngine;
let session: OpenedProject;
let folder = '';
/**
 * Read by the getter that open() puts on the view, so a change takes effect without reopening.
 */
let isStimulatorShown = true;

/**
 * Accepts plain values as well as promises, so steps that return false or nothing can be passed in
 * too.
 */
const untilDone = <T>(work: T): Promise<Awaited<T>> => advanceUntilDone(engine, work);
/**
 * The order matters: effects of recordings may still send work to the engine, and frames are to
 * show what came of both.
 */
async function settle(): Promise<void> {
  for (const recording of session.opened) await recording.completeEffects();
  await engine.settle();
  frames.show();
}
/**
 * Opens the project in the current folder and makes it the session. Each open brings a new view,
 * so the visibility getter has to be defined again every time.
 */
async function open(isNew = false): Promise<void> {
  getNotificationsStore().notifications = [];
  session = await untilDone(OpenedProject.open(mainWindow, folder, isNew));
  const view = requireExists(getStimulatorViewAccess(session.project));
  // No spy: vitest keeps each until the file is done, and with it the whole project.
  Object.defineProperty(view, 'viewVisible', { get: () => isStimulatorShown });
  // Callers may read recordings and outputs right after open(), so pending effects are finished
  // here.
  await settle();
}

// The waveforms are loaded before the engine starts, so that protocols made in the walk can find
// 'Constant'.
beforeEach(async () => {
  for (const method of ['warn', 'trace', 'error'] as const) console[method] = () => {};
  loadShippedWaveformsHere();
  engine = await startEngineWithDevices();
});
// The project is closed while its folder and the engine still exist; only then is the folder
// deleted and the engine stopped.
afterEach(async () => {
  await untilDone(session.workspace.close());
  fs.rmSync(folder, { recursive: true, force: true });
  await engine.stop();
});

/**
 * Falls back to the first opened recording when none is active, and throws when there is none at
 * all.
 */
const shown = () => requireExists(session.project.getActiveRecording() ?? session.opened[0]) as Recording;
/**
 * Undefined while nothing is sampled, which is how many steps decide whether they may act.
 */
const sampled = () => session.opened.find(({ isSampling }) => isSampling);
/**
 * A unit that the recording already uses is missing from the result, so the list can be empty.
 */
const unusedOf = ({ deviceManager }: Recording, serials: readonly string[]) =>
  deviceManager.unusedPhysicalDevices.filter(({ info }) => serials.includes(info.serial));

// Data

interface Block {
  length: number;
  /** Some of each signal. */
  samples: string;
  /**
   * The block is still growing, so its length can only be compared against a lower limit.
   */
  isFilling: boolean;
}

/** By the time at which they began. */
function blocksOf({ dataset, isSampling }: Recording): Map<number, Block> {
  // The result is keyed by start time and not by block index, because an index can change when
  // blocks are deleted or moved to another recording while the time still identifies the data.
  const sys = dataset.datasetSys;
  return new Map(
    dataset.blockLengths.map((length, block) => {
      // The time at tick 0, in seconds, is rounded to milliseconds for the key further down:
      // 12.3456 becomes 12346.
      const began = sys.QelPositionToSeconds(block, 0, SysTimeMode.kTimeOfDay | SysTimeMode.kAsUTC);
      const samples = dataset.signals.recorded.flatMap(({ id }) => {
        const { zorbelId } = id;
        // Signals without an id in the dataset, or without data in this block, add nothing to the
        // fingerprint.
        if (zorbelId === undefined || !dataset.channelHasData(id, block, block)) return [];
        // Ticks 0 and 40 stand for the whole block. That is enough to notice exchanged or shifted
        // data, and it needs a block of more than 40 ticks, which is why checkData compares
        // samples only above 60.
        return [0, 40].map(tick => sys.getSignalValue(0, zorbelId, block, tick)).join();
      });
      // Only the last block of a recording that is being sampled can still grow.
      const isFilling = isSampling && block === dataset.blockLengths.length - 1;
      // The texts are sorted, so another order of signals does not count as another content.
      return [Math.round(1000 * began), { length, samples: samples.toSorted().join(' '), isFilling }] as const;
    }),
  );
}

const ticksOf = ({ dataset }: Recording): number => dataset.blockLengths.reduce((sum, length) => sum + length, 0);

// Outputs

const protocolsOf = (recording: Recording): StimulatorProtocol[] => getStimulatorModel(recording).protocols;
/**
 * Undefined when the waveform has no setting of that name, hence the optional calls in the steps.
 * The active stage must have settings at all.
 */
const settingOf = ({ activeStage }: StimulatorProtocol, name: string) => activeStage.activeWaveformSettings!.get(name);
/**
 * True while the duration is the long one, so that a constant level can be expected at any moment
 * of the walk. After the step that sets 0.05 seconds it is false.
 */
const playsOn = (protocol: StimulatorProtocol) => settingOf(protocol, 'duration')?.displayValue === kPlaySeconds;

/**
 * The waveform is chosen first, because the settings read afterwards belong to it.
 */
async function playLevel(protocol: StimulatorProtocol): Promise<void> {
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  settingOf(protocol, 'duration')!.uaSetValue(kPlaySeconds);
}

/**
 * Keyed by output index, which becomes text as a property name.
 */
type Levels = Record<string, number>;

/** In volts, as protocols show it. Not a number where that cannot be played: outputs keep the last good value. */
function shownLevels(recording: Recording, isGiven: (output: { isStimulating: boolean }) => boolean): Levels {
  // Muted protocols leave no entry at all, unlike protocols whose level is unknown, which keep
  // their entry with NaN.
  const heard = protocolsOf(recording).filter(({ isMuted }) => !isMuted);
  const levels = heard.flatMap(protocol => {
    const height = settingOf(protocol, 'amplitude');
    // NaN keeps the output among the keys, so it may give something, but as a falsy value it skips
    // the comparison of levels in the walk. In the JSON text of a plan it becomes null, so two
    // unknown levels count as equal.
    const level = !height || height.error || !playsOn(protocol) ? Number.NaN : height.calculationGraphValue;
    // Each of the protocol's outputs gets the same level. If two protocols share an output, the
    // later one in the list determines the entry.
    return protocol.activeOutputProxies.filter(isGiven).map(({ outputIndex }) => [outputIndex, level] as const);
  });
  return Object.fromEntries(levels);
}
const playing = (recording: Recording) => shownLevels(recording, ({ isStimulating }) => isStimulating);
/** With the next start. */
const planned = (recording: Recording) =>
  shownLevels(
    recording,
    () => getStimulatorModel(recording).devices.startMode === StimulatorStartMode.WhenSamplingStarts,
  );

/** What the inputs have read back in the last moment. */
function given({ dataset }: Recording): Levels {
  // Without blocks this is -1, the end becomes 0, and the loop over ticks does not run, so the
  // result is empty.
  const block = dataset.blockLengths.length - 1;
  const end = dataset.blockLengths[block] ?? 0;
  const levels: Levels = {};
  for (const { id, streamSettings } of dataset.signals.recorded) {
    const input = streamSettings?.access().unwrapOrUndefined() as
      | { inputHWType: number; associatedOutputIndex?: number }
      | undefined;
    const output = input?.associatedOutputIndex;
    // Inputs of other kinds, and readbacks not tied to an output, say nothing about what an output
    // gives.
    if (input?.inputHWType !== InputHWType.kReadback || output === undefined || id.zorbelId === undefined) continue;
    // The last 60 ticks, or the whole block if it is shorter.
    for (let tick = Math.max(0, end - 60); tick < end; tick++) {
      const level = Math.abs(dataset.datasetSys.getSignalValue(0, id.zorbelId, block, tick));
      // Magnitudes up to 0.02 count as nothing given, and the largest of the others is kept: 0.01,
      // -1.98 and 2.01 give 2.01.
      if (level > 0.02) levels[output] = Math.max(level, levels[output] ?? 0);
    }
  }
  return levels;
}

/**
 * Sets up one hub with an enabled protocol on each output, takes random steps, and compares data
 * and outputs with its own notes after each. At the end it reopens the project and compares the
 * data again. Choices come from the seed, so an added step or draw changes what a given seed does.
 */
async function walk(seed: number, length: number): Promise<void> {
  const { below, pick } = makeRandom(seed);
  folder = `${getHost().facts.documents}/Hands ${seed}`;
  isStimulatorShown = true;
  await open(true);
  const [first] = session.opened as [Recording];
  await first.deviceManager.uaClearAllDevices();
  await first.deviceManager.uaAddDevices(unusedOf(first, kHubs.slice(0, 1)));
  await settle();
  // One protocol for each output of the hub. It is tied to its output and given its level before
  // it is enabled.
  for (const output of first.deviceManager.deviceProxies.flatMap(device => makeOutputProxyInfos(device))) {
    await getStimulatorModel(first).uaCreateNewProtocol();
    const protocol = getStimulatorModel(first).mostRecentProtocol!;
    await protocol.uaTieOutput(output);
    await playLevel(protocol);
    await protocol.uaEnable();
  }
  // Gives the losses a saved project to come back to, even when one is the very first step.
  await untilDone(session.workspace.save());

  // The steps so far go into the message of each expectation, so a failure shows the path that led
  // to it.
  const story: string[] = [];
  const after = () => `after ${story.join(', ')}`;

  /** All that was ever recorded. */
  const recorded = new Map<number, Block>();
  /** What the user has removed with its recording. */
  const removed = new Set<number>();
  // Never shrinks, unlike the set above, which forgets a time once the deletion is undone. A
  // redone deletion is checked against this one.
  const everRemoved = new Set<number>();
  /** What the next start may give: what the user has done or seen since the last one, and what that gave. */
  const known = new WeakMap<Recording, Set<string>>();
  // Adds the current plan to those that the next start may give, or with isAnew forgets the
  // earlier ones. Plans are kept as JSON text because a Set compares objects by identity.
  const note = (recording: Recording, isAnew = false) => {
    const former = isAnew ? [] : (known.get(recording) ?? []);
    known.set(recording, new Set([...former, JSON.stringify(planned(recording))]));
  };

  // Without this, the first start would have no plan to be measured against.
  note(first);

  /** By a step that deletes a selection, or takes that back, blocks are torn apart and put together. */
  let tearsBlocks = false;
  // Compares what was recorded with what the open recordings hold, and then takes the present
  // state as the reference for the next step.
  const checkData = () => {
    // Later entries of a Map overwrite earlier ones, so with the list reversed the recording that
    // was opened first wins when two hold a block with the same start.
    const present = new Map(session.opened.toReversed().flatMap(recording => [...blocksOf(recording)]));
    for (const [time, block] of recorded) {
      const now = present.get(time);
      // After a step that tears blocks, a missing one is forgotten, and the changed ones are taken
      // over by the last line without being compared.
      if (tearsBlocks && !now) recorded.delete(time);
      if (removed.has(time) || tearsBlocks) continue;
      // For a finished block that is gone, the first length is undefined and the comparison fails.
      // A filling block may lose up to kMostLost ticks: of 3000 noted, 800 must remain, and of
      // 1500 none need to.
      const lengths = [now?.length, block.length] as const;
      // Without a single commit there is no block at all.
      if (block.isFilling) expect(lengths[0] ?? 0, `${time} ${after()}`).toBeGreaterThanOrEqual(lengths[1] - kMostLost);
      else
        expect([now?.length, block.length > 60 && now?.samples], `${time} ${after()}`).toEqual([
          block.length,
          block.length > 60 && block.samples,
        ]);
    }
    // Blocks of up to 60 ticks are not taken in as new, so nothing demands that they survive.
    // Those already known are kept up to date at any length.
    for (const [time, block] of present) if (block.length > 60 || recorded.has(time)) recorded.set(time, block);
  };

  // Starts recording if that is possible, and checks first that the outputs will give something
  // the user has done or seen. With goesOn, after an interruption, that check is left out.
  const start = async (recording: Recording, goesOn = false) => {
    recording.deviceManager.refreshSamplingAvailable();
    if (sampled() || !recording.canSample) return;
    const next = JSON.stringify(planned(recording));
    // A recording without notes passes, since its own plan then stands in for them.
    if (!goesOn) expect([...(known.get(recording) ?? [next])], `not seen ${after()}`).toContain(next);
    await untilDone(recording.setSampling(true, RecordMode.kRecord, goesOn));
    // A start uses up the earlier plans; from here on only the present one is known. If sampling
    // did not begin, the notes stay as they were.
    if (recording.isSampling) note(recording, true);
  };
  // Does nothing when nothing is sampled.
  const stop = () => untilDone(sampled()?.setSampling(false));
  const show = async ({ id }: Recording) => {
    getChartViewAccess(session.project)?.navigateToSubjectSet(new SubjectSet({ recordingId: id }));
    await settle();
    shown().resume();
    await settle();
  };

  // Takes one action back or does it again, and checks what that did to recordings and to running
  // outputs.
  const step = async (direction: 'undo' | 'redo') => {
    const { history } = session;
    const next = direction === 'undo' ? history.nextUndo : history.nextRedo;
    if (!next) return;
    story.push(`(${next.shortDescription})`);
    // Kept true over several steps in a row; the main loop clears it before its next step.
    tearsBlocks ||= next instanceof DeleteSelectionUserAction;
    // On redo, the recording is still open and its blocks are about to go, so each must have been
    // deleted by the user before; data recorded since the undo would fail here. On undo, the
    // recording is normally not open, and the loop has nothing to go through.
    if (next instanceof DeleteRecordingAction) {
      const recording = session.opened.find(({ id }) => id === next.recordingId);
      for (const time of recording ? blocksOf(recording).keys() : []) {
        expect(everRemoved, `removes new data ${after()}`).toContain(time);
        removed.add(time);
      }
    }
    const one = sampled();
    // The user cannot see the outputs when the stimulator is hidden or another recording is shown.
    // In that case undo and redo must leave the playing levels as they are.
    const isUnseen = !isStimulatorShown || one !== shown();
    const before = one && playing(one);
    await untilDone(history[direction]());
    await settle();
    if (one && isUnseen) expect(playing(one), `not seen ${after()}`).toEqual(before);
    if (next instanceof DeleteRecordingAction && direction === 'undo') {
      // The recording is back, so checkData has to ask for its blocks again.
      for (const time of session.opened.flatMap(recording => [...blocksOf(recording).keys()])) removed.delete(time);
    }
  };

  /** The user sees what these do to outputs, and cannot do them elsewhere. */
  const onStimuli: Record<string, (protocol: StimulatorProtocol) => unknown> = {
    // Starts a stimulus only if the recording being sampled is also the one on screen.
    stimulate: one => sampled() === shown() && one.startStimulus(),
    silence: one => one.stopStimulus(),
    mute: one => one.muteStimulus(below(2) === 0),
    // The short duration lets a protocol run out; the long one makes playsOn true again.
    duration: one => settingOf(one, 'duration')?.uaSetValue(pick([0.05, kPlaySeconds])),
    amplitude: one => settingOf(one, 'amplitude')?.uaSetValue(pick([0.5, 1, 2, 3, 5])),
    // Adds stages until there are three, each with a playing level, and after that switches
    // between them.
    stage: async one => {
      if (one.stages.length > 2) return one.uaSelectActiveStage(below(3));
      await one.uaCreateStage();
      await playLevel(one);
    },
    // Needs a recording at rest and at least one compatible range, as there must be something to
    // pick from.
    range: one => !sampled() && one.compatibleOutputRanges[0] && one.uaSetOutputRange(pick(one.compatibleOutputRanges)),
    'enable or disable': async one => {
      // Enabling is tried when it is possible, or when the obstacle is a conflict over outputs,
      // which the strategy passed in resolves.
      if (one.isEnabled) return one.uaDisable();
      const state = one.hardwareInCorrectStateToEnable();
      if (state.possible || 'outputsInConflict' in state) await one.uaEnable(Strategy.Disable);
    },
    'start mode': () => {
      const modes = [StimulatorStartMode.Manually, StimulatorStartMode.WhenSamplingStarts];
      getStimulatorModel(shown()).devices.uaSetStartMode(pick(modes));
    },
    'delete protocol': one => protocolsOf(shown()).length > 1 && getStimulatorModel(shown()).uaDeleteProtocol(one),
    'duplicate protocol': one => getStimulatorModel(shown()).uaDuplicateProtocol(one),
  };
  // Changes to the hardware. Both callers make sure that nothing is being sampled.
  const onUnits: Record<string, (recording: Recording) => unknown> = {
    'no units': ({ deviceManager }) => deviceManager.uaClearAllDevices(),
    'another unit': recording => {
      // Adds nothing if the unit drawn is already in use.
      const unused = unusedOf(recording, [pick([...kHubs, 'Q4-0001'])]);
      return unused.length > 0 && recording.deviceManager.uaAddDevices(unused);
    },
    'swap units': recording => {
      // Needs a device in use and a hub that is free; otherwise the step does nothing.
      const [device] = recording.deviceManager.deviceProxies;
      const [other] = unusedOf(recording, kHubs);
      return device && other && recording.deviceManager.uaSwitchHardwareForDevice(device.id, other.info);
    },
    'switch a unit on or off': ({ deviceManager }) => {
      const [device] = deviceManager.deviceProxies;
      return device && deviceManager.uaSetDeviceEnabled(device.id, !device.enabled);
    },
    rate: ({ deviceManager }) => deviceManager.uaApplyAllSignalSamplingRate(pick([1000, 2000])),
  };
  const others: Record<string, () => unknown> = {
    record: () => start(shown()),
    end: stop,
    time: () => engine.clock.advance(pick([0.1, 0.7])),
    'other units for a recording': async () => {
      // Changes the units, in half of the cases adds another, and then runs 'record and undo' with
      // the plan that results.
      if (sampled()) return;
      await untilDone(pick(Object.values(onUnits))(shown()));
      if (below(2)) await untilDone(onUnits['another unit']!(shown()));
      await settle();
      // The user made this change, so its plan may be given by the next start.
      note(shown());
      await others['record and undo']!();
    },
    'record and undo': async () => {
      if (sampled()) return;
      // From here on the user does not see the outputs, so the undo steps below must not alter
      // what a start gives beyond what is known.
      isStimulatorShown = false;
      await start(shown());
      await engine.clock.advance(0.2);
      await settle();
      // Enters the new block in the notes before anything is undone, so that its loss would be
      // noticed.
      checkData();
      await stop();
      const direction = pick(['undo', 'undo', 'redo'] as const);
      // One to three steps, because the count includes zero: a draw of 2 gives three. Undo is
      // twice as likely as redo.
      for (let count = below(3); count >= 0; count--) await step(direction);
      // The check inside start() fails if the undone steps have led to a plan that the user has
      // not seen.
      await start(shown());
    },
    'block of a schedule': async () => {
      // Makes a recording from the one being sampled, or from the one shown, and starts it without
      // any action of the user on its stimuli.
      const source = sampled() ?? shown();
      await stop();
      const options = { name: 'Block', leavesUndone: true };
      const made = await untilDone(session.project.createSessionFromRecordingAsync(source, options));
      const recording = made.value as Recording;
      // The new recording inherits what was known of its source, so a start that would give
      // anything else fails.
      known.set(recording, new Set(known.get(source)));
      await show(recording);
      await start(recording);
    },
    interruption: async () => {
      const one = sampled();
      const serial = one?.deviceManager.deviceProxies[0]?.lastUsedPhysicalDeviceInfo.serial;
      if (!one || !serial) return;
      // Only the output indexes are needed, as the check is about outputs that begin and not about
      // levels.
      const before = Object.keys(playing(one));
      simulation.alert(serial, AlertTypes.kUSBSampleBufferOverflow);
      await engine.clock.advance(0.5);
      // Sampling may have survived the alert, and then there is nothing to resume.
      if (one.isSampling) return;
      await start(one, true);
      // Outputs may fall silent through an interruption, but none may play that did not play
      // before.
      const begun = Object.keys(playing(one)).filter(output => !before.includes(output));
      expect(begun, `started by an interruption ${after()}`).toEqual([]);
    },
    'hide the stimulator': () => {
      isStimulatorShown = false;
    },
    'another version of the waveforms': loadShippedWaveformsAnew,
    undo: () => step('undo'),
    'undo again': () => step('undo'),
    redo: () => step('redo'),
    'revert to here': async () => {
      const { history } = session;
      // At position 5, a place of 2 means three undos and a place of 7 two redos. Each goes
      // through step(), with its checks.
      const place = below(history.actions.length);
      const direction = place < history.currentPositionIndex ? 'undo' : 'redo';
      for (let left = Math.abs(place - history.currentPositionIndex); left > 0; left--) await step(direction);
    },
    // Three times in four it is the save during a session, otherwise the full one.
    save: () => untilDone(below(4) ? session.workspace.saveDuringSession() : session.workspace.save()),
    'new recording': () => !sampled() && untilDone(session.project.createSession()),
    'recording like this': () => !sampled() && untilDone(session.project.createSessionFromRecordingAsync(shown(), {})),
    'show another recording': () => show(pick(session.opened)),
    'remove recording': async () => {
      const one = pick(session.opened);
      // At least one recording has to stay open, since shown() relies on it, and one that is not
      // idle is left alone.
      if (session.opened.length < 2 || !one.idle) return;
      // The times are read before the deletion, while the recording still has its blocks.
      for (const time of blocksOf(one).keys()) {
        removed.add(time);
        everRemoved.add(time);
      }
      await untilDone(session.project.uaDeleteSession(one.id));
    },
    rename: async () => {
      const one = pick(session.opened);
      const holder = requireExists(session.recordings.getRecordingHolder(one.id));
      if (one.idle) await untilDone(session.project.uaSetRecordingName(holder, pick(['Rat', 'Mouse', 'Block'])));
    },
    import: async () => {
      const file = `${folder}/Import.qelcht`;
      // Without blocks there is nothing to export. The file is read back into the same project, so
      // the same data can then be in two recordings.
      if (sampled() || !shown().dataset.blockLengths.length) return;
      await untilDone(shown().dataset.datasetSys.exportToFile(file));
      await untilDone(session.project.importFileAsync(file));
    },
    'delete data': async () => {
      const recording = shown();
      // A block of more than 300 ticks surely contains the selection from 100 to 200.
      const block = recording.dataset.blockLengths.findIndex(ticks => ticks > 300);
      if (block < 0 || !recording.idle) return;
      tearsBlocks = true;
      const [from, to] = [makeTickPosition(block, 100), makeTickPosition(block, 200)];
      const inputs = { selection: new Selection(recording.dataset, undefined, from, to) };
      const before = ticksOf(recording);
      await runUserAction(() => new DeleteSelectionUserAction({ recording, inputs }));
      // The selection from tick 100 to 200 takes exactly 100 ticks out of the recording.
      expect(ticksOf(recording), after()).toBe(before - 100);
    },
    subject: () => shown().dataset.subjects.uaSetAllChannelsSubject(pick(['ann', 'ben'])),
  };
  /** A page that is gone writes nothing more. */
  const losePage = () => {
    // Recordings are suspended first, then an unfinished action is committed, and only then does
    // the session end; no save is made.
    for (const recording of session.opened) recording.suspend();
    session.history.commitAnyUnfinishedAction(true);
    session.die();
  };
  const loseEngine = async () => {
    // The engine is ended and the connection hurried to come back. The search for devices follows,
    // so that recordings find their units again, and the notifications this caused are cleared.
    simulation.killService();
    await engine.settle();
    engine.connection.hurry();
    await engine.settle();
    await untilDone(getDevices().searchForDevices());
    getNotificationsStore().notifications = [];
  };
  const losses: Record<string, () => unknown> = {
    'lose the engine': loseEngine,
    'lose the page': async () => {
      losePage();
      engine.reloadPage();
      await engine.clock.advance(0.1);
      await untilDone(getDevices().searchForDevices());
      await open();
    },
    'lose the program': async () => {
      losePage();
      simulation.killService();
      await engine.settle();
      engine.reloadPage();
      await loseEngine();
      await open();
    },
    // The orderly way, in contrast to the other losses: sampling is stopped and the project saved
    // before it is closed.
    reopen: async () => {
      await stop();
      await untilDone(session.workspace.save());
      await untilDone(session.workspace.close({ isSaved: true }));
      await open();
    },
  };

  for (let i = 0; i < length; i++) {
    // Of eight equal draws, two go to stimuli, one to units and four to the others. The last goes
    // to the losses one time in three, so a loss comes about once in 24 steps.
    const kind = pick([onStimuli, onStimuli, onUnits, others, others, others, others, below(3) ? others : losses]);
    const name = pick(Object.keys(kind));
    story.push(name);
    tearsBlocks = false;
    if (kind === onStimuli) {
      // The user can act on stimuli only with the stimulator in view. This also ends an earlier
      // hiding.
      isStimulatorShown = true;
      // 'delete protocol' spares the last one, which keeps that step from emptying this list.
      await onStimuli[name]!(pick(protocolsOf(shown())));
    } else if (kind === onUnits) {
      if (!sampled()) await untilDone(onUnits[name]!(shown()));
    } else if (kind === losses) {
      // Most losses replace the session and with it the Recording objects, which are the keys of
      // known. The notes are therefore carried over by recording id.
      const before = new Map(session.opened.map(recording => [recording.id, known.get(recording)]));
      await losses[name]!();
      for (const recording of session.opened) known.set(recording, before.get(recording.id) ?? new Set());
    } else await others[name]!();
    await settle();
    const one = sampled();
    // Gives the readback inputs time to record what the step did to the outputs.
    if (one) await engine.clock.advance(0.15);
    await settle();
    // A plan counts as seen if the stimulator is shown, if the user has just changed units, or if
    // nothing is noted yet. Otherwise it stays unnoted, and a start that would give it fails.
    if (isStimulatorShown || kind === onUnits || !known.get(shown())?.size) note(shown());
    // given() looks at the last 60 ticks, so a shorter block would say too little.
    if (one?.isSampling && (one.dataset.blockLengths.at(-1) ?? 0) > 60) {
      const levels = playing(one);
      const isInVolts = protocolsOf(one).every(({ activeOutputRange }) => activeOutputRange.units === 'V');
      for (const [output, level] of Object.entries(given(one))) {
        // One that comes to its end may have given something until now.
        if (protocolsOf(one).some(protocol => protocol.isEnabled && !playsOn(protocol))) continue;
        // Whatever is read back must come from an output that the protocols show as playing. The
        // reverse, a playing output without a reading, is not checked.
        expect(Object.keys(levels), `output ${output} gives ${level} ${after()}`).toContain(output);
        // With one decimal, the difference must stay below 0.05, so 1.97 passes for 2. Levels of
        // NaN or 0 are not compared.
        if (isInVolts && levels[output]) expect(level, `output ${output} ${after()}`).toBeCloseTo(levels[output], 1);
      }
    }
    checkData();
  }
  await stop();
  await untilDone(session.workspace.save());
  await untilDone(session.workspace.close({ isSaved: true }));
  await open();
  // The last step may have left this set, and checkData would then skip the comparison with what
  // was reopened.
  tearsBlocks = false;
  checkData();
}

const numWalks = Number(process.env.VARNEL_WALKS ?? 3);
// Seeds count from 1, so a larger number of walks repeats the usual ones and adds others. Each
// walk takes 80 steps.
test.each(Array.from({ length: numWalks }, (_, i) => i + 1))('walk %d', seed => walk(seed, 80));
