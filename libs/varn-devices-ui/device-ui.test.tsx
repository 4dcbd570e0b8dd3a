// @vitest-environment jsdom
import 'libs/varn-recordings/all-recording-parts';
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { fakeLayout } from 'libs/components/testing/fake-layout';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceSettingsDescriptor } from 'libs/device-manager/device-manager-interfaces';
import { newRecording, type RecordingWithDevices } from 'libs/device-manager/testing/recording-with-devices';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import {
  type DrawingContext,
  setWebGlContextAccess,
  type WebGlContextAccess,
} from 'libs/varn-channels/data-driver/web-gl-context-access';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { makePluginDescriptor } from 'libs/varn-plugins/plugins-util';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CancellableDeviceSettingsView } from './components/cancellable-device-settings-view';
import { updateMultiStepStatus } from './components/device-ui-multi-step-action';
import { makeSearchableListModel } from './components/searchable-list-selector';
import type { DeviceUIArea, DeviceUIElementDescription } from './device-ui-elements';
import { getDeviceUIMatching, hasDeviceSettingsUI, makeDeviceUIArea, VarnDeviceUIFeature } from './device-ui-plugins';
import { CancellableDeviceSettingsViewContent } from './settings-view-content';

// Vitest hoists this call above the imports, so the modules under test load with the logging
// already silenced.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

let engine: TestEngine;
let recording: RecordingWithDevices;
let deviceManager: DeviceManager;
let history: UndoHistory;
let restoreLayout: () => void;

// The order matters: the WebGL access is replaced before the engine starts, the recording is built
// from the devices found on that engine, and the undo history is new for each test so that nothing
// left by another test can be undone. The tests read proxy 0 of the device manager, so they depend
// on a device having been added and settled here.
beforeEach(async () => {
  document.body.innerHTML = '<div id="portal"></div>';
  restoreLayout = fakeLayout();
  // Without a graphics card nothing is drawn.
  const graphics = partialImpl<DrawingContext>({ hasContext: () => false, onRestored: () => () => {} });
  setWebGlContextAccess(partialImpl<WebGlContextAccess>({ getInstance: () => graphics }));
  engine = startEngine();
  const devices = await findHardware(engine);
  recording = await newRecording(engine, devices);
  deviceManager = recording.deviceManager;
  history = new UndoHistory();
  setProjectUndoHistory(history);
  deviceManager.addPhysicalDevices(devices.all.filter(({ info }) => info.serial === 'Q4-0001'));
  await settle();
});
// Panels are unmounted while their recording still exists, and the recording is disposed while its
// engine still runs. Clearing the features store keeps a UI registered by one test from claiming
// the device in the next.
afterEach(async () => {
  cleanup();
  getFeaturesStore().clear();
  await recording.dispose();
  await engine.stop();
  restoreLayout();
});

/**
 * Waits until a change has gone all the way through. The engine is settled a second time because
 * the effects of the device manager may have given it new work.
 */
async function settle(): Promise<void> {
  await engine.settle();
  await deviceManager.completeEffects();
  await engine.settle();
}
/**
 * Read anew on each call, since the device manager is assigned only in `beforeEach`; it throws
 * while no device has been added.
 */
const deviceId = () => deviceManager.deviceProxies[0]!.id;
const getStream = (streamIndex: number): DeviceSettingsDescriptor => ({
  type: 'stream',
  deviceId: deviceId(),
  streamIndex,
});
const settingsOf = (index: number) => recording.dataset.signals.recorded[index]!.streamSettings!;

test('a device is described by the first that claims it, and else as any other', () => {
  const describe = (name: string, matches: unknown) =>
    getFeaturesStore().add(
      new VarnDeviceUIFeature(makePluginDescriptor('test'), {
        name,
        type: 'Device UI',
        // The cast lets a test return something that is truthy but not `true`, as a faulty plugin
        // might.
        matchesDevice: () => matches as boolean,
        describeDeviceSettingsUI: () => ({ elements: [], layout: name }),
      }),
    );
  // No feature is registered yet, so this is the fallback area, which `hasDeviceSettingsUI` does
  // not count as a UI of the device's own.
  const area = makeDeviceUIArea(deviceManager, getStream(0), settingsOf(0))!;
  expect(area.elements.map(({ type }) => type)).toEqual(['header', 'setting', 'setting', 'signal-preview']);
  expect([area.desiredWidthPixels, area.elements[1]]).toMatchObject([650, { disabled: true }]);
  expect(hasDeviceSettingsUI(deviceManager, deviceId())).toBe(false);

  // This one is asked first and returns a truthy object, yet it must not count as a claim. Of the
  // two that return `true`, the one registered earlier wins.
  describe('broken', { type: 'error' });
  describe('first', true);
  describe('second', true);
  expect(getDeviceUIMatching('guid', 'Unit').name).toBe('first');
  expect(getDeviceUIMatching('guid', '').name).toContain('Default');
  expect(hasDeviceSettingsUI(deviceManager, deviceId())).toBe(true);
  const device = { type: 'device', deviceId: deviceId() } as const;
  // Each description uses its own name as the layout, so the layout tells which one made the area.
  expect(makeDeviceUIArea(deviceManager, device, deviceManager)?.layout).toBe('first');
});

test('a setting of a device without signals can be changed and undone', async () => {
  const isPrimary = () => deviceManager.deviceStreamSettings(deviceId())[0]!.enabled.value;
  const device = { type: 'device', deviceId: deviceId() } as const;
  // The device keeps its settings while the dataset reports no signals, so neither the change nor
  // its undo may depend on finding one.
  vi.spyOn(recording.dataset.signals, 'all', 'get').mockReturnValue([]);
  deviceManager.uaUpdateSetting(device, '.streams.0.enabled', false);
  await settle();
  expect([isPrimary(), history.nextUndo?.longDescription]).toEqual([false, 'to off on Quellan Q4 (simulated)']);
  history.undo();
  await settle();
  expect(isPrimary()).toBe(true);
});

test('the panel edits a copy: previews stay, and the hardware hears of the end', async () => {
  const heard: string[] = [];
  // Wraps the real area and notes when the hardware is entered and left. The spread comes first,
  // so these two hooks replace any that the area brings along.
  const makeUIArea = (...args: Parameters<typeof makeDeviceUIArea>): DeviceUIArea => ({
    ...makeDeviceUIArea(...args)!,
    onWillEnterDeviceUI: async () => void heard.push('enter'),
    onDidExitDeviceUI: async () => void heard.push('exit'),
  });
  const clone = settingsOf(1).cloneForPreviewSampling();
  const copy = clone.deviceManager as DeviceManager;
  await copy.completeEffects();
  const content = CancellableDeviceSettingsViewContent.create();
  // Passes changes in the copy on to the panel. The content ignores them unless it is in the
  // editable state, so the subscription can be made this early.
  copy.register(({ type }) => {
    if (type === 'device setting changed') content.deviceSettingChanged(clone.settingsAccess);
  });
  const descriptor = getStream(1);
  const model = {
    content,
    descriptor,
    // A getter, because the content moves on after the first render; a plain value would stay
    // `false` and the controls would never be enabled.
    get ready() {
      return content.activeType === 'editable';
    },
  };
  await act(async () => renderInTheme(<CancellableDeviceSettingsView model={model} />));
  expect(screen.getByRole('progressbar')).toBeTruthy();
  await act(async () => {
    // Showing is not enough to leave the waiting state: the view also needs access to the
    // settings, which the next call delivers. Only then does the type go from "initializing" to
    // "read only".
    content.show(copy.dataset.unwrap(), copy, descriptor, makeUIArea);
    content.deviceSettingsArrived(clone.settingsAccess);
  });
  const range = () => screen.getByLabelText<HTMLSelectElement>('Range');
  expect([content.activeType, range().disabled]).toEqual(['read only', true]);
  // Passes through "init editable", where the enter hook is awaited, and then to "editable" with
  // the same view kept. That is why "enter" is heard just once.
  await act(async () => void (await content.settingsAreEditable()));
  expect([content.activeType, range().disabled, heard]).toEqual(['editable', false, ['enter']]);

  // Looks the element up again on each call, since a changed setting makes the area anew.
  const getPreview = () => content.editable!.area.elements.find(({ type }) => type === 'signal-preview');
  const before = getPreview();
  await act(async () => void fireEvent.change(range(), { target: { value: '2 V' } }));
  await act(async () => {
    await engine.settle();
    await copy.completeEffects();
  });
  expect([range().value, range().disabled]).toEqual(['2 V', false]);
  // The element is a new object but carries the same preview, so a preview that is running
  // survives the edit.
  expect(getPreview()).not.toBe(before);
  expect((getPreview() as { preview?: object }).preview).toBe((before as { preview?: object }).preview);
  // The control shows 2 V, while the recording's own device manager still has 10 for this input:
  // the edit stayed in the copy.
  expect(deviceManager.deviceStreamSettings(deviceId())[1]!.inputSettings.range.value).toBe(10);

  await act(async () => {
    const ended = content.disposeAsync();
    // Checked before the wait on purpose: the panel hides at once, and only the promise waits for
    // the hardware.
    expect(content.activeType).toBe('initializing');
    await ended;
  });
  await clone.dispose();
  expect([heard, copy.disposed]).toEqual([['enter', 'exit'], true]);
});

test('an input without a signal cannot be edited', () => {
  const content = CancellableDeviceSettingsViewContent.create();
  // Input 4 has no signal in this recording, so the switch to editing leaves `settingsEditable`
  // false. No settings access arrives either, so the active view is empty and the size falls back
  // to the default of 370 by 250.
  content.show(recording.dataset, deviceManager, getStream(4), makeDeviceUIArea);
  content.switchToEditableView();
  expect([content.status.settingsEditable, content.desiredSize]).toEqual([false, { width: 370, height: 250 }]);
});

test('actions and values of the hardware report how it went', async () => {
  // Holds the `reject` of the promise that `onChange` returns, so the test decides when the
  // hardware refuses the value.
  let fail: (error: Error) => void = () => {};
  const element: DeviceUIElementDescription = {
    type: 'adjustable-value',
    label: 'Offset',
    defaultValue: 0,
    suffix: ' %',
    latestValueFromHardware: '3',
    onChange: vi.fn(() => new Promise((_, reject) => (fail = reject))),
  };
  const elements: DeviceUIElementDescription[] = [
    element,
    {
      type: 'action',
      buttonText: 'Zero',
      // Reports a start and then fails without reporting an end; the message of the rejection has
      // to reach the warning by itself.
      action: async onStatus => {
        onStatus?.({ type: 'started', options: 'disable all' });
        await Promise.reject(new Error('No answer'));
      },
    },
    { type: 'message', text: 'Hidden', show: () => false },
  ];
  const content = CancellableDeviceSettingsViewContent.create();
  content.show(recording.dataset, deviceManager, getStream(0), () => ({ elements, layout: 'default' }));
  content.deviceSettingsArrived(settingsOf(0));
  await content.settingsAreEditable();
  const model = { content, descriptor: getStream(0), ready: true };
  await act(async () => renderInTheme(<CancellableDeviceSettingsView model={model} />));
  expect(screen.queryByText('Hidden')).toBeNull();
  await act(async () => void fireEvent.click(screen.getByText('Zero')));
  expect(screen.getByLabelText('action-warning').title).toBe('No answer');

  const field = screen.getByLabelText<HTMLInputElement>('Offset');
  await act(async () => {
    // The typed "12" gets its suffix on the way, so both the field and `onChange` have "12 %".
    fireEvent.change(field, { target: { value: '12' } });
    fireEvent.blur(field);
  });
  expect([element.onChange, field.value]).toEqual([expect.anything(), '12 %']);
  expect(element.onChange).toHaveBeenCalledWith('12 %');
  // After the refusal the field returns to the latest value from the hardware, "3 %", not to the
  // default of 0. Its warning is taken at index 0 because the value stands before the action in
  // the list.
  await act(async () => fail(new Error('busy')));
  expect([field.value, screen.getAllByLabelText('action-warning')[0]!.title]).toEqual([
    '3 %',
    'Offset was not changed: busy',
  ]);
});

test('steps follow the reports, and lists read across their columns', () => {
  const status = { activeStepIndex: 0, activeStepStatus: { type: 'not started' as const } };
  const started = updateMultiStepStatus(status, 0, { type: 'started', options: 'disable all' });
  expect(started.activeStepStatus.type).toBe('started');
  // A failure keeps the step and sets it back to "not started" along with the error, so that it
  // can be tried again.
  expect(updateMultiStepStatus(status, 0, { type: 'failed', message: 'Lost' })).toMatchObject({
    activeStepIndex: 0,
    activeStepError: 'Lost',
    activeStepStatus: { type: 'not started' },
  });
  // The next step is counted from the step that reported, not from the active one: step 1 finishes
  // while 0 is active, and 2 follows.
  expect(updateMultiStepStatus(status, 1, { type: 'finished', options: 'refresh all' }).activeStepIndex).toBe(2);

  const items = Array.from({ length: 10 }, (_, value) => ({ value, display: `${value} Hz` }));
  const columns = (search: string) =>
    makeSearchableListModel(items, 4, search, () => {}).columns.map(({ list }) => list.items.map(({ id }) => id));
  // Item i lands in column i % 4, so 9 goes to the second column. The search ignores case, as "hz"
  // finds "Hz".
  expect(columns('hz')).toEqual([
    ['0', '4', '8'],
    ['1', '5', '9'],
    ['2', '6'],
    ['3', '7'],
  ]);
  // Columns are filled after the search: 7 moves from the fourth column to the first, and the
  // empty columns remain.
  expect(columns('7')).toEqual([['7'], [], [], []]);
});

test('what the panel says can be done later, cannot be done to the hardware either', async () => {
  const step = { label: 'Zero', action: vi.fn(async () => {}) };
  const elements = [
    { type: 'multi-step-action', label: 'Zero', steps: [step], latestHardwareStatus: undefined } as const,
  ];
  const content = CancellableDeviceSettingsViewContent.create();
  content.show(recording.dataset, deviceManager, getStream(0), () => ({ elements, layout: 'default' }));
  content.deviceSettingsArrived(settingsOf(0));
  // `ready` is false in both rounds, so the hindrance alone decides whether the button is
  // disabled.
  for (const hindrance of [undefined, 'The recording is sampling.']) {
    const model = { content, descriptor: getStream(0), ready: false, hindrance };
    const { unmount } = renderInTheme(<CancellableDeviceSettingsView model={model} />);
    expect(screen.getByLabelText<HTMLButtonElement>('Zero').disabled).toBe(hindrance !== undefined);
    // Without this the second round would find two elements labelled "Zero", and `getByLabelText`
    // would throw.
    unmount();
  }
});
