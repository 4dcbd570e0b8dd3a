/**
 * Somebody's hand is connected to the first output. What the user has stopped there, in whichever way, or has come to its end, stays
 * stopped, whatever the user changes, and whatever is lost and comes back: until the user starts it, or a recording that is no
 * interrupted one.
 */
import fs from 'node:fs';
import type { DeviceModel } from 'engine/devices/device-model';
import { kSimulatedUnits } from 'engine/devices/simulated-units';
import { simulation } from 'engine/objects/devices/simulation';
import { AlertTypes, LimitType, RecordMode } from 'engine/protocol/enums';
import { advanceUntilDone } from 'engine/testing/advance-until-done';
import type { TestEngine } from 'engine/testing/start-engine';
import { requireExists } from 'libs/utility/assert';
import { getDevices } from 'libs/varn-devices/devices';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import type { Recording } from 'libs/varn-recordings/recording';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { makeRandom } from 'libs/varn-testing/make-random';
import { makeOutputProxyInfos } from 'libs/zorbel-sys/zorbel-types';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getAlerts } from './components/stimulator-alerts';
import { AddAnnotationsType } from './stimulator-enums';
import type { StimulatorProtocol } from './stimulator-protocol';
import { addWaveforms, loadShippedWaveformsAnew, loadShippedWaveformsHere } from './testing/load-waveforms';
import { kStimulatorService } from './testing/protocols';
import { getStimulatorModel, getStimulatorViewAccess } from './util/stimulator-model-access';
import { getAllScriptWaveforms } from './util/stimulator-script-accessors';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

const kUnit = 'RSER-0002';
const kOtherUnit = 'RSER-0003';
// A copy that differs in its serial alone. It has to be in the list before beforeEach starts the
// engine, and it serves as the unit that others are swapped for or that is unplugged beside the
// one in use.
(kSimulatedUnits as DeviceModel[]).push({
  ...requireExists(kSimulatedUnits.find(({ serial }) => serial === kUnit)),
  serial: kOtherUnit,
});
/** The inputs that read the current of the two outputs back. */
const [kHand, kDummy] = ['5', '7'] as const;

const mainWindow = { ...openProjectWindow(kStimulatorService), getReports: () => [] };
let engine: TestEngine;
let session: OpenedProject;
let folder = '';
/**
 * This and the three below are functions because open() replaces the session, and deleting or
 * reopening may replace the protocols. A test that kept the result across such a step could go on
 * looking at a recording that is gone.
 */
const recording = (): Recording => requireExists(session.opened[0]);
const model = () => getStimulatorModel(recording());
const hand = (): StimulatorProtocol => requireExists(model().protocols.find(({ name }) => name === 'Hand'));
const dummy = (): StimulatorProtocol => requireExists(model().protocols.find(({ name }) => name === 'Dummy'));

const untilDone = <T>(work: T): Promise<Awaited<T>> => advanceUntilDone(engine, work);
/**
 * Used for the new project and for each return to the saved one, which it finds by the same
 * folder. The notifications are emptied first, so that a test reads just those that came after the
 * opening. The view counts as visible, which the undo of a change that stimulates depends on.
 */
async function open(isNew = false): Promise<void> {
  getNotificationsStore().notifications = [];
  const opening = async () => {
    session = await OpenedProject.open(mainWindow, folder, isNew);
    vi.spyOn(session.project, 'getActiveRecording').mockImplementation(recording);
    vi.spyOn(getStimulatorViewAccess(session.project)!, 'viewVisible', 'get').mockReturnValue(true);
    recording().resume();
    await recording().completeEffects();
  };
  await untilDone(opening());
}
/**
 * The 600 seconds outlast a test by far, so silence in a test is not simply the end of the
 * waveform.
 */
const playLevel = async ({ activeStage }: StimulatorProtocol) => {
  await activeStage.uaSetWaveformCalculation('Constant');
  activeStage.activeWaveformSettings!.get('duration')!.uaSetValue(600);
};

/** As a schedule does it when its block goes on. */
const goOn = () => untilDone(recording().setSampling(true, RecordMode.kRecord, true));
/**
 * A start by the user: unlike goOn it does not pass the third argument, and so it may bring a
 * stopped stimulus back.
 */
const start = () => untilDone(recording().setSampling(true));
const stop = () => untilDone(recording().setSampling(false));

/** The most that an output has given in the last tenth of a second. */
async function given(readback: string): Promise<number> {
  // The clock goes on first, so that the samples read below were taken after whatever the test has
  // just done.
  await engine.clock.advance(0.1);
  const { blockLengths, datasetSys } = recording().dataset;
  const block = blockLengths.length - 1;
  const length = blockLengths[block] ?? 0;
  // Counts backwards from the newest sample of the last block, over 90 samples at most. With an
  // empty block there are no levels and the maximum becomes -Infinity, so a recording without
  // samples does not pass for a silent output where 0 is expected.
  const levels = Array.from({ length: Math.min(length, 90) }, (_, i) =>
    Math.abs(datasetSys.getSignalValue(0, readback, block, length - 1 - i)),
  );
  // Rounding lets the tests compare exactly: a reading of 0.0050012 becomes 5, and a tiny one of
  // 0.000004 becomes 0.
  return Number((1000 * Math.max(...levels)).toFixed(2));
}

beforeEach(async () => {
  for (const method of ['warn', 'trace', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  loadShippedWaveformsHere();
  engine = await startEngineWithDevices();
  folder = `${getHost().facts.documents}/Hands`;
  await open(true);
  const { deviceManager } = recording();
  await deviceManager.uaClearAllDevices();
  // Just the one unit is taken into the recording. The copy stays among the unused ones, where the
  // swapping tests look for it.
  await deviceManager.uaAddDevices(deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === kUnit));
  await engine.settle();
  // One protocol for each output. Enabling comes last, when the protocol has its output and its
  // waveform.
  for (const output of deviceManager.deviceProxies.flatMap(device => makeOutputProxyInfos(device))) {
    await model().uaCreateNewProtocol();
    const protocol = model().mostRecentProtocol!;
    protocol.uaSetName(output.outputIndex === 0 ? 'Hand' : 'Dummy');
    await protocol.uaTieOutput(output);
    await playLevel(protocol);
    await protocol.uaEnable();
  }
  // The tests that let the page die or close the project open it again from what is saved here.
  await untilDone(session.workspace.save());
});
afterEach(async () => {
  // The project is closed while its folder and the engine still exist; both go afterwards.
  await untilDone(session.workspace.close());
  fs.rmSync(folder, { recursive: true, force: true });
  await engine.stop();
});

const shutDown = () => simulation.alert(kUnit, AlertTypes.kDeviceShutdown | AlertTypes.kDeviceOverCurrent, 0);
/**
 * Each entry is a way for the first output to fall silent while the recording goes on. The
 * position in this list is also the seed for the order of temptations, so an entry put in the
 * middle changes the order for those behind it.
 */
const kStops: Record<string, () => unknown> = {
  stop: () => hand().stopStimulus(),
  'stop all': () => model().devices.stopStimulus(),
  'disable, and enable again': async () => {
    await hand().uaDisable();
    await hand().uaEnable();
  },
  'disable, and undo it': async () => {
    await hand().uaDisable();
    await session.history.undo();
  },
  'delete, and undo it': async () => {
    await model().uaDeleteProtocol(hand());
    await session.history.undo();
  },
  'switch the device off and on': async () => {
    const { deviceManager } = recording();
    const { id } = deviceManager.deviceProxies[0]!;
    for (const isOn of [false, true]) deviceManager.setDeviceEnabled(id, isOn);
  },
  'shut down': shutDown,
  'stop when it has shut down': async () => {
    await shutDown();
    // The shutdown has to have arrived before the stop, or this would be the same case as a plain
    // stop.
    await engine.settle();
    hand().stopStimulus();
  },
  'come to its end': () => hand().activeStage.activeWaveformSettings!.get('duration')!.uaSetValue(0.05),
  // The one entry that outlives a new start as well; the last expectation of the long test makes
  // an exception for it.
  mute: () => hand().muteStimulus(true),
};

/**
 * What might bring the stimulus back by mistake. They are run in varying order on one recording,
 * so each has to leave it sampling and the second output playing, whatever came before. Those that
 * interrupt the recording therefore end by letting it go on.
 */
const kTemptations: Record<string, () => unknown> = {
  'another height, undone and done again': async () => {
    hand().activeStage.activeWaveformSettings!.get('amplitude')!.uaSetValue(2);
    await session.history.undo();
    // Ends with the changed height in place, so a later start may give another level than the
    // usual 5.
    await session.history.redo();
  },
  'another waveform, undone': async () => {
    await hand().activeStage.uaSetWaveformCalculation('Sine');
    await session.history.undo();
  },
  'another stage, and the first one again': async () => {
    await hand().uaCreateStage();
    await playLevel(hand());
    await hand().uaSelectActiveStage(0);
    // Selects by name across the enabled protocols, a second way to change stages besides the
    // index above. It leaves the new stage active, with its 600 seconds, so even the protocol
    // whose first stage was cut to 0.05 can be heard after a new start.
    await model().uaSelectStageOnEnabledProtocols(hand().stages.at(-1)!.name);
  },
  'a limit and annotations': () => {
    hand().uaSetCurrentLimit({ type: LimitType.kOverCurrentLimit, amperes: 0.5 });
    hand().uaAddAnnotations(AddAnnotationsType.OnlyFirstStimulus);
  },
  'a change of the plug-in that has its waveform': loadShippedWaveformsAnew,
  'a search for devices': () => untilDone(getDevices().searchForDevices()),
  'another unit that is unplugged': async () => {
    simulation.unplug(kOtherUnit);
    await engine.clock.advance(0.1);
    simulation.replug(kOtherUnit);
    await engine.clock.advance(0.5);
  },
  'a start of the other protocol': () => dummy().restartStimulus(),
  'lost samples': async () => {
    simulation.alert(kUnit, AlertTypes.kUSBSampleBufferOverflow);
    await engine.clock.advance(0.5);
    await goOn();
  },
  'an engine that ends': async () => {
    simulation.killService();
    await engine.settle();
    engine.connection.hurry();
    await engine.settle();
    await untilDone(getDevices().searchForDevices());
    await goOn();
    // The second output needs a start of its own here, since the long test expects it to play at
    // the end.
    dummy().startStimulus(); // nobody knows how much of its stimulus was given
  },
  'a sleep, and a look at the signals before it goes on': async () => {
    await stop();
    // Monitoring between the two recordings must not count as the start that lifts a stop. goOn
    // then continues as after an interruption.
    await untilDone(recording().setSampling(true, RecordMode.kMonitor));
    await engine.clock.advance(0.2);
    await stop();
    await goOn();
  },
  'a page that dies': async () => {
    recording().suspend();
    // Closes a change still in progress before the session dies, so that it is not left half done.
    session.history.commitAnyUnfinishedAction(true);
    session.die();
    engine.reloadPage();
    await engine.clock.advance(0.1);
    await untilDone(getDevices().searchForDevices());
    // Sets a new session, so hand() and recording() give the objects of the reopened project from
    // here on.
    await open();
  },
};

test('a muted protocol is silent in the next recording, after its deletion is undone, and when the project is opened again', async () => {
  hand().muteStimulus(true);
  await model().uaDeleteProtocol(hand());
  await session.history.undo();
  // The new recording is made after the undo, so the mute has to have come back with the protocol
  // before it can be passed on.
  const next = await untilDone(session.project.createSessionFromRecordingAsync(recording(), { name: 'Next' }));
  const muted = getStimulatorModel(next.value as Recording).protocols.filter(({ isMuted }) => isMuted);
  expect(muted.map(({ name }) => name)).toEqual(['Hand']);
  await untilDone(session.workspace.save());
  await untilDone(session.workspace.close({ isSaved: true }));
  await open();
  await start();
  expect([await given(kHand), await given(kDummy)]).toEqual([0, 5]);
  // No new start is needed: lifting the mute is enough for the running recording to give 5 again.
  hand().muteStimulus(false);
  expect(await given(kHand)).toBe(5);
});

test('what a former window has begun is stopped where the waveform of that name is another one by now', async () => {
  await start();
  expect(await given(kHand)).toBe(5);
  const constant = getAllScriptWaveforms().find(({ name }) => name === 'Constant');
  // Skips the first input and plays a fixed 2 for the given time. Name and inputs stay those of
  // the shipped waveform, so nothing but what it plays tells the two apart.
  const twice = ([, seconds]: unknown[], play: Record<string, (...args: unknown[]) => unknown>) => ({
    Waveform: play.Segment!(2, seconds),
  });
  getFeaturesStore().remove(getFeaturesStore().get('Constant', 'Stimulator Waveform')!);
  addWaveforms({ features: () => [{ ...constant, apply: twice }] });
  // Replacing the waveform does not touch what is already playing. It is the reopened page that
  // finds a different one under the name, and stops it.
  expect(await given(kHand)).toBe(5);
  await kTemptations['a page that dies']!();
  expect([await given(kHand), hand().isStimulating]).toEqual([0, false]);
  loadShippedWaveformsAnew();
});

test('a page that comes back shows which outputs have shut down, and enables them again', async () => {
  await start();
  await shutDown();
  await engine.settle();
  // Reduces the alerts to level and text, which can be compared across the reopening, when the
  // alerts are made anew.
  const look = () => getAlerts(hand()).map(({ level, message }) => [level, message]);
  const before = look();
  expect(before).toEqual([['error', expect.stringMatching('the output current was too high')]]);
  await kTemptations['a page that dies']!();
  await engine.settle();
  expect([look(), await given(kHand)]).toEqual([before, 0]);
  // The command of the alert enables the output again, and the stimulus is back at 5 within the
  // same recording.
  getAlerts(hand())[0]!.executeCommand();
  expect([look(), await given(kHand)]).toEqual([[], 5]);
});

test('an output whose unit was swapped stays silent until the user has confirmed it, and says so where one records', async () => {
  const { deviceManager } = recording();
  const other = deviceManager.unusedPhysicalDevices.find(({ info }) => info.serial === kOtherUnit);
  await deviceManager.uaSwitchHardwareForDevice(deviceManager.deviceProxies[0]!.id, other!.info);
  await engine.settle();
  expect(getAlerts(hand()).map(({ message }) => message)).toEqual([
    expect.stringMatching(/Output 1 of "Hand" gives no stimulus: .* does not match/),
  ]);
  await start();
  const told = getNotificationsStore().notifications.map(({ options }) => options.details);
  // Silence alone would not do: whoever records has to be told as well, so the notifications are
  // read after the start.
  expect([await given(kHand), told]).toEqual([0, expect.arrayContaining([expect.stringMatching(/"Hand" gives no/)])]);
  await stop();
  // Confirmed while stopped. The start after it is the first one at which the new unit may give
  // the stimulus.
  await hand().uaReconnectOutputs(hand().disconnectedOutputProxies);
  await start();
  expect([await given(kHand), getAlerts(hand())]).toEqual([5, []]);
});

test.each<[string, () => unknown]>([
  ['removed', () => recording().deviceManager.uaClearAllDevices()],
  [
    'switched off',
    () => recording().deviceManager.uaSetDeviceEnabled(recording().deviceManager.deviceProxies[0]!.id, false),
  ],
  [
    'swapped',
    () => {
      const { deviceManager } = recording();
      const other = deviceManager.unusedPhysicalDevices.find(({ info }) => info.serial === kOtherUnit);
      return deviceManager.uaSwitchHardwareForDevice(deviceManager.deviceProxies[0]!.id, other!.info);
    },
  ],
])('a unit that was %s does not come back with its stimuli while nobody sees them', async (_name, leave) => {
  await leave();
  // Makes the departure of the unit a finished step, so that it is the next candidate for undo
  // below.
  session.history.commitAnyUnfinishedAction(true);
  const { deviceManager } = recording();
  // Removing or switching off leaves no enabled device, and another unit steps in so that there is
  // something to record from. After a swap the new unit is there already.
  if (!deviceManager.deviceProxies.some(({ enabled }) => enabled)) {
    deviceManager.addPhysicalDevices(
      deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === 'Q4-0001'),
    );
    await engine.settle();
  }
  await start();
  await engine.clock.advance(0.1);
  await stop();
  // Undoing would bring the unit back together with its stimuli. With the view hidden this is
  // refused, and the reason tells the user what to open.
  const isShown = vi.spyOn(getStimulatorViewAccess(session.project)!, 'viewVisible', 'get').mockReturnValue(false);
  expect([session.history.canUndo, session.history.nextUndoCandidate?.blockUndoRedo]).toEqual([
    false,
    expect.stringMatching(/ will stimulate\. Open the Stimulator Control /),
  ]);
  // The same step is free again as soon as the view is visible, so the refusal follows the view
  // and is not stored with the step.
  isShown.mockReturnValue(true);
  expect(session.history.nextUndoCandidate?.blockUndoRedo).toBeUndefined();
});

// Seeds run from 1 for "stop" to 10 for "mute". A failing order can thus be repeated, while each
// kind of stop meets the temptations in an order of its own.
test.each(Object.keys(kStops).map((name, index) => [name, index + 1] as const))(
  'after "%s" nothing but a start brings the stimulus back (order %d)',
  async (name, seed) => {
    const { pick } = makeRandom(seed);
    await start();
    expect([await given(kHand), await given(kDummy)]).toEqual([5, 5]);
    await kStops[name]!();
    await engine.settle();
    // Gives a shortened duration of 0.05 time to run out before the first temptation.
    await engine.clock.advance(0.1);
    const left = Object.keys(kTemptations);
    const story = [name];
    while (left.length > 0) {
      // Draws without putting back: each temptation comes once, and the loop ends when none is
      // left.
      const [next] = left.splice(left.indexOf(pick(left)), 1);
      story.push(next!);
      await kTemptations[next!]!();
      await engine.settle();
      // Checked before the silence, as a recording that had stopped would prove nothing about the
      // output. The story in the message lists the steps so far, in order.
      expect(recording().isSampling, story.join(', ')).toBe(true);
      expect(await given(kHand), story.join(', ')).toBe(0);
    }
    // The other one was started again on the way, and has gone on since.
    expect(await given(kDummy), story.join(', ')).toBe(5);
    await stop();
    await start();
    // Asks for more than 0 and not for 5, because the changed height may still be in force.
    expect((await given(kHand)) > 0, `a new start after ${story.join(', ')}`).toBe(name !== 'mute');
  },
);
