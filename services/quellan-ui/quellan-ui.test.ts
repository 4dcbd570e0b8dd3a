/*
 * Runs the panels against simulated hardware, from finding the units to pressing the buttons. Each
 * test gets a new engine, recording and undo history, which the helpers share through variables of
 * the module. `describe` gives the elements an input shows at present, `nameOf` turns them into
 * short text, and `press` does what a click would do. Because elements ask the hardware as they
 * are made, the tests describe an input again to see what the hardware has kept.
 */
import { InputHWType } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { newRecording, type RecordingWithDevices } from 'libs/device-manager/testing/recording-with-devices';
import { ModalUndoHistory } from 'libs/undohistory/modal-undo-history';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { getUndoHistory, setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import type {
  ActionStatus,
  DeviceUIActionElement,
  DeviceUIElementDescription,
  DeviceUIMultiStepActionElement,
} from 'libs/varn-devices-ui/device-ui-elements';
import { simulation } from 'libs/zorbel/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DCOffsetElement } from './hardware-elements';
import type { PodAction } from './pod-action';
import { addCommonQuellanUI, QuellanSettingsUI } from './quellan-settings-ui';

// Vitest moves this above the imports, so the modules under test already load with the silent log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
vi.stubGlobal('window', {});

let engine: TestEngine;
let recording: RecordingWithDevices;
let deviceManager: DeviceManager;

// The order matters: the recording needs the engine and the hardware found, and the history is in
// place before devices are added. The device numbers in the tests are indexes into
// `deviceProxies`.
beforeEach(async () => {
  engine = startEngine();
  const devices = await findHardware(engine);
  recording = await newRecording(engine, devices);
  deviceManager = recording.deviceManager;
  setProjectUndoHistory(new UndoHistory());
  const units = ['Q8-0001', 'Q8-0002', 'RSER-0002'];
  deviceManager.addPhysicalDevices(devices.all.filter(({ info }) => units.includes(info.serial)));
  await settle();
});
// The recording goes first, since it was built on the engine.
afterEach(async () => {
  await recording.dispose();
  await engine.stop();
});

async function settle(): Promise<void> {
  // Settled on both sides of the effects, because these may give the engine new work.
  await engine.settle();
  await deviceManager.completeEffects();
  await engine.settle();
}

/**
 * Actions and steps stand in brackets, so '[Zero]' is a button and 'Zeroing' a message. Settings
 * go by their name, and the remaining elements by their label, or by their type if they have none.
 */
const nameOf = (element: DeviceUIElementDescription): string => {
  const isLocked = 'disabled' in element && element.disabled ? ' (locked)' : '';
  if (element.type === 'setting') return element.setting.settingName + isLocked;
  if (element.type === 'action') return `[${element.buttonText}]`;
  if (element.type === 'multi-step-action') return element.steps.map(({ label }) => `[${label}]`).join(' ');
  return 'label' in element ? `${element.label}` : element.type;
};
/** What the input has besides its name, rate, range and preview. */
function describe(device: number, streamIndex: number): DeviceUIElementDescription[] {
  const { id } = deviceManager.deviceProxies[device]!;
  const stream = deviceManager.deviceStreamSettings(id)[streamIndex]!;
  const { elements } = new QuellanSettingsUI().describeStreamSettingsUI(stream, id, deviceManager);
  // Leaves out the four common elements and then what `show` hides for the present settings. An
  // element without `show` counts as shown.
  return elements.slice(4).filter(({ show }) => show?.(stream) ?? true);
}
const press = async ({ action }: DeviceUIActionElement | DeviceUIMultiStepActionElement['steps'][number]) => {
  const reports: ActionStatus['type'][] = [];
  const pressed = action(({ type }) => void reports.push(type));
  // The action is started but not awaited until the clock has moved, since work that waits for the
  // clock could not end otherwise.
  await engine.clock.advance(1);
  await pressed;
  return reports;
};

// Each row names a device, an input and the elements expected in panel order. Input 0.0 is a
// digital front end and 1.0 is not, which is why only the second has 'Mains notch'. Neither Zero
// nor 'Manual offset' stands in the first row, because its filter does not let direct current
// through. Input 2.4 adds nothing.
test.each([
  [
    0,
    0,
    'Low pass, High pass, EEG mode, [DC Restore], Right-leg drive, Headphone output, Mains filter, Invert, Anti-alias',
  ],
  [0, 1, 'Low pass, &High Pass, EEG mode, Mains notch, Mains filter, Invert, Anti-alias, [DC Restore]'],
  [0, 2, 'Differential, Low pass, AC coupled, Mains filter (locked), Invert'],
  [0, 3, 'Low pass, Mains filter (locked), Invert'],
  [0, 4, 'Lower limit, Anti-alias, Zeroing, [Zero]'],
  [0, 5, 'Low pass, Manual offset, [Automatic Zero], Invert, Mains filter (locked), Anti-alias'],
  [0, 6, 'Anti-alias, Abs. Conductivity, Zeroing, [Open Circuit] [Subject]'],
  [0, 7, 'Low pass, [Zero], Invert, Anti-alias'],
  [1, 0, 'Low pass, High pass, EEG mode, Mains notch, Mains filter, Invert, Anti-alias'],
  [1, 1, 'Alarm, Offset, x10 Gain, Anti-alias, [Zero]'],
  [1, 2, 'Low pass, Invert, Anti-alias'],
  [1, 3, 'Low pass, Invert'],
  [1, 4, 'Low pass, Default units, Relative O2, [Zero]'],
  [1, 6, 'Low pass, Default units, Relative temperature'],
  [2, 4, ''],
])('input %d.%d offers what is plugged into it', (device, stream, expected) => {
  expect(describe(device, stream).map(nameOf).join(', ')).toBe(expected);
});

test('direct current has an offset, which the hardware keeps', async () => {
  const { id } = deviceManager.deviceProxies[0]!;
  // Choice 0 lets direct current through, which brings up the offset and Zero.
  deviceManager.updateSetting('.deviceClasses.QuellanClass.devices.0.streams.0.inputSettings.HPFilter', 0);
  await settle();
  // Describes the input anew at each call, so its offset holds what the hardware says now.
  const find = () => {
    const elements = describe(0, 0);
    return {
      zero: elements.find(element => nameOf(element) === '[Zero]') as DeviceUIActionElement,
      offset: elements.find(element => nameOf(element) === 'Manual offset') as DCOffsetElement,
    };
  };
  // Both come from one description, so this button refreshes this very offset.
  const { zero, offset } = find();
  const changed = offset.onChange('12 %');
  await engine.clock.advance(1);
  await changed;
  // The first value shows that the element was refreshed in place, the second that the hardware
  // has kept the offset.
  expect([offset.latestValueFromHardware, find().offset.latestValueFromHardware]).toEqual(['12', '12']);
  await getUndoHistory().undo();
  await settle();
  // Read from a new element, since undoing does not refresh the old one, which still says '12'.
  expect(find().offset.latestValueFromHardware).toBe('0');
  expect(await press(zero)).toEqual(['started', 'finished']);
  // The old element has lost its '12', so zeroing has read the hardware again for it.
  expect(offset.latestValueFromHardware).not.toBe('12');

  // `reportAction` warns on the console about the failure that follows, which would clutter the
  // output of the test.
  vi.spyOn(console, 'warn').mockReturnValue();
  simulation.fail('Q8-0001', 'stream action', 'Overheated');
  await engine.settle();
  // A failure is the last report: 'finished' must not follow it.
  expect(await press(zero)).toEqual(['started', 'failed']);
  expect(deviceManager.findProxyFromId(id)).toBeDefined();
});

test('a front end that has to be zeroed tells how far it is', async () => {
  simulation.plugFrontEnd('Q8-0001', 6, InputHWType.kPelmora);
  await settle();
  // Found anew each time, so the step comes from the hardware and not from an element that was
  // pressed. The zeroing is the last element of this panel.
  const steps = () => describe(0, 6).at(-1) as DeviceUIMultiStepActionElement;
  const seen = [steps().latestHardwareStatus?.activeStepIndex];
  for (const index of [0, 1]) {
    await press(steps().steps[index]!);
    seen.push(steps().latestHardwareStatus?.activeStepIndex);
  }
  // Step 0 before anything is pressed, 1 after the open circuit zero, and 2, the number of steps,
  // when both are done.
  expect(seen).toEqual([0, 1, 2]);
});

test('a button of a pod is remembered, to be pressed again on the recording', async () => {
  // Once started, this history receives the actions of the panel, as when a user has it open.
  const history = new ModalUndoHistory(() => undefined);
  history.start();
  const zero = describe(1, 5).at(-1) as DeviceUIActionElement;
  expect(await press(zero)).toEqual(['started', 'finished']);
  history.discard();
  // The list of actions can still be read after the panel's history was discarded.
  const action = history.actions[0] as PodAction;
  expect([action.actionId, action.value, action.streamDesc.streamIndex]).toEqual(['PodCtrl_12', '0', 5]);
  const stream = deviceManager.deviceStreamSettings(deviceManager.deviceProxies[1]!.id)[5]!;
  // A copy, so that switching to absolute measurement leaves the input itself alone.
  const absolute = structuredClone(stream);
  Object.assign(absolute.inputSettings['Δ CO2'] as object, { value: 0 });
  // The button is valid with the relative measurement on and not with it off. The element answers
  // by the same rule in the next check.
  expect([stream, absolute].map(settings => action.validAction(settings))).toEqual([true, false]);
  expect(zero.calcDisabled?.(absolute)).toBe(true);
});

test('all inputs hear once that the panel opens, and that it closes', async () => {
  const heard: string[] = [];
  // Fails at every call, which shows that an input's error neither stops the others nor reaches
  // the caller.
  const perform = async ({ streamIndex }: { streamIndex: number }, type: string) => {
    heard.push(`${type} ${streamIndex}`);
    throw new Error('ignored');
  };
  const input = { deviceManager, deviceId: deviceManager.deviceProxies[0]!.id, streamIndex: 1 };
  // Two empty objects are enough, as only their number counts. The index 1 of the input is
  // replaced by 0 and 1 in turn.
  const area = addCommonQuellanUI({ elements: [], layout: 'default' }, [{}, {}], input, perform);
  // Closing before opening is heard by nobody, and neither is the second opening. That leaves two
  // calls for the opening and two for the closing.
  await area.onDidExitDeviceUI?.();
  await area.onWillEnterDeviceUI?.();
  await area.onWillEnterDeviceUI?.();
  await area.onDidExitDeviceUI?.();
  expect(heard).toEqual([
    'EnterSamplingPreview 0',
    'EnterSamplingPreview 1',
    'ExitSamplingPreview 0',
    'ExitSamplingPreview 1',
  ]);
});
