/*
 * Drives the settings panel of a simulated device without a window: a change and its undo, a panel
 * closed before the hardware is ready, and a device that refuses. All three panels share one
 * recording, one device and one registered plug-in object, whose description is replaced between
 * them. At the end the recording must still be alive.
 */
import 'libs/varn-recordings/all-recording-parts';
import type { StreamRecord } from 'engine/devices/settings-tree';
import { startEngine } from 'engine/testing/start-engine';
import { newRecording } from 'libs/device-manager/testing/recording-with-devices';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { type DeviceUI, VarnDeviceUIFeature } from 'libs/varn-devices-ui/device-ui-plugins';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { makePluginDescriptor } from 'libs/varn-plugins/plugins-util';
import { expect, test, vi } from 'vitest';
import { DeviceSettingsModel } from './device-settings-model';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

test('a setting that a plug-in describes for a device is changed in the recording, which outlives the panel', async () => {
  // Node has no window, so the global object stands in for code that reads one.
  (globalThis as { window?: unknown }).window ??= globalThis;
  const engine = startEngine();
  const devices = await findHardware(engine);
  const recording = await newRecording(engine, devices);
  const { deviceManager } = recording;
  const history = new UndoHistory();
  // Set before the change is made, so that history.undo() below can take it back.
  setProjectUndoHistory(history);
  // With just this device added, the first device proxy is the one to configure.
  deviceManager.addPhysicalDevices(devices.all.filter(({ info }) => info.serial === 'Q4-0001'));
  // The engine is settled again at the end, because the effects of the device manager may have
  // given it new work.
  const settle = async () => {
    await engine.settle();
    await deviceManager.completeEffects();
    await engine.settle();
  };
  await settle();
  const describeDeviceSettingsUI: DeviceUI['describeDeviceSettingsUI'] = settings => {
    const [first] = (settings as { streams: StreamRecord[] }).streams;
    const setting = first?.inputSettings.range;
    return { elements: setting ? [{ type: 'setting', controlType: 'list', setting }] : [], layout: 'default' };
  };
  const offered: DeviceUI = { name: 'Q4', type: 'Device UI', matchesDevice: () => true, describeDeviceSettingsUI };
  getFeaturesStore().add(new VarnDeviceUIFeature(makePluginDescriptor('Q4'), offered));

  const deviceId = deviceManager.deviceProxies[0]?.id ?? expect.fail('no device');
  const panel = new DeviceSettingsModel({ deviceId, deviceManager });
  panel.onDidFirstShow();
  await vi.waitFor(() => expect(panel.ready).toBe(true));
  // Looks the setting up at each call, as the elements may be replaced after a change.
  const range = () => {
    const [element] = panel.content.editable?.area.elements ?? [];
    return element?.type === 'setting' ? element.setting : expect.fail('no setting');
  };
  const before = range().value;
  panel.content.editable?.onDidSettingChange(range(), 2);
  await settle();
  // The old value must not be 2 already, or the change would prove nothing.
  expect([before === 2, range().value]).toEqual([false, 2]);
  history.undo();
  await settle();
  expect(range().value).toBe(before);

  // Closed while the hardware gets ready.
  const heard: string[] = [];
  let isReady = () => {};
  // Changes the registered object in place, so panels opened from here on get the new description.
  Object.assign(offered, {
    describeDeviceSettingsUI: () => ({
      elements: [],
      layout: 'default',
      // Stays pending until the test calls isReady. Nothing is awaited before that call, so the
      // hook must run during onDidFirstShow; otherwise the empty isReady would be called and the
      // promise would stay open.
      onWillEnterDeviceUI: () => new Promise<void>(resolve => (isReady = resolve)).then(() => heard.push('ready')),
      onDidExitDeviceUI: async () => heard.push('left'),
    }),
  });
  const hasty = new DeviceSettingsModel({ deviceId, deviceManager });
  hasty.onDidFirstShow();
  const closed = hasty.disposeAsync();
  expect(hasty.content.activeType).toBe('initializing');
  isReady();
  await closed;
  // Closing has to wait for the entry to finish: the device is left after it was ready, not
  // before.
  expect(heard).toEqual(['ready', 'left']);

  // An instrument that is switched off.
  const onWillEnterDeviceUI = () => Promise.reject(new Error('The lamp does not answer.'));
  Object.assign(offered, {
    describeDeviceSettingsUI: () => ({ elements: [], layout: 'default', onWillEnterDeviceUI }),
  });
  const failing = new DeviceSettingsModel({ deviceId, deviceManager });
  failing.onDidFirstShow();
  // The rejection comes later than the show, so the test waits until its message appears in the
  // content.
  await vi.waitFor(() => expect(failing.content.error?.reason).toBe('The lamp does not answer.'));
  await failing.disposeAsync();

  await panel.disposeAsync();
  // Closing a panel resets its content but must not dispose of the device manager, which belongs
  // to the recording.
  expect([panel.content.activeType, deviceManager.disposed]).toEqual(['initializing', false]);
  await recording.dispose();
  await engine.stop();
});
