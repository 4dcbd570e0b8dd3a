/*
 * Drives a simulated stimulator through the engine and checks what its device proxy reports:
 * notifications, shared alert messages, commands and a short status. Each test gets its own engine
 * and a recording to which the stimulator is added, while the notifications live in a store that
 * has to be emptied between tests. What happens to the simulation reaches the proxy
 * asynchronously, so the engine must settle before anything is expected.
 */
import { AlertTypes } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { getNotificationsStore, resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { simulation } from 'libs/zorbel/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getAlertMessagesForDevice, getAlertMessagesForOutputs } from './device-output-alerts';
import type { DeviceProxy } from './device-proxy';
import { getDeviceOverview } from './device-utilities';
import { newRecording, type RecordingWithDevices } from './testing/recording-with-devices';

// Vitest lifts this call above the imports, so modules that import the log get the stubs from the
// start. The factory therefore cannot use ordinary constants of this file.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
// Not lifted like the mock: it runs after the imports and serves code that looks for `window`
// later.
vi.stubGlobal('window', {});

const { kDeviceOverCurrent, kDeviceOverPower, kDeviceOverTemp, kDeviceShutdown } = AlertTypes;
/**
 * Picks the stimulator out of all hardware found and also addresses it in the simulation.
 */
const kStimulator = 'RSER-0002';

let engine: TestEngine;
let hardware: DevicesImpl;
let recording: RecordingWithDevices;
let proxy: DeviceProxy;

beforeEach(async () => {
  engine = startEngine();
  hardware = await findHardware(engine);
  recording = await newRecording(engine, hardware);
  const { deviceManager } = recording;
  // With the other hardware filtered out, the first proxy can be taken as the stimulator's below.
  deviceManager.addPhysicalDevices(hardware.all.filter(({ info }) => info.serial === kStimulator));
  await deviceManager.completeEffects();
  proxy = deviceManager.deviceProxies[0]!;
});
// The recording goes before the engine it was made with.
afterEach(async () => {
  resetNotificationsStore();
  await recording.dispose();
  await engine.stop();
});

/**
 * `flags` is a set of bits. Over temperature alone comes out as a warning; joined by `|` with the
 * shutdown bit it comes out as an error.
 */
const alert = async (flags: number, outputIndex: number) => {
  simulation.alert(kStimulator, flags, outputIndex);
  await engine.settle();
};
const shown = () => getNotificationsStore().notifications.map(({ options }) => options.title);

test('an output that stops replaces its warning, and says nothing new until it was cleared', async () => {
  await alert(kDeviceOverTemp, 0);
  expect(shown()).toEqual(['Temperature warning']);
  await alert(kDeviceOverTemp | kDeviceShutdown, 0);
  expect(shown()).toEqual(['Over temperature']);
  // Neither call adds a title: output 0 has already stopped for its temperature, and over power
  // without the shutdown bit has no warning of its own.
  await alert(kDeviceOverTemp, 0);
  await alert(kDeviceOverPower, 1);
  expect(shown()).toEqual(['Over temperature']);
  // What the devices are asked for again meanwhile changes nothing.
  recording.deviceManager.refreshDevices();
  proxy.clearDeviceOutputMessages();
  expect(shown()).toEqual([]);
  // The same flag was ignored before the clearing. It counts as new now because clearing also
  // dropped the output's state.
  await alert(kDeviceOverTemp, 0);
  expect(shown()).toEqual(['Temperature warning']);
});

test('outputs with the same alert share a message, whose command re-enables them', async () => {
  expect(getAlertMessagesForDevice(proxy)).toBeUndefined();
  await alert(kDeviceOverCurrent | kDeviceShutdown, 0);
  await alert(kDeviceOverCurrent | kDeviceShutdown, 1);
  expect(getAlertMessagesForOutputs(proxy, [1])).toHaveLength(1);
  const [message, ...others] = getAlertMessagesForDevice(proxy) ?? [];
  expect(others).toEqual([]);
  expect(message).toMatchObject({
    level: 'error',
    actionsText: ['Re-enable stopped outputs'],
    message: expect.stringContaining(
      'Output #1 and Output #2 on the device R-Series Hub (simulated) have been stopped because the output current was too high.',
    ),
  });
  // Both outputs have stopped, so no list gives 2 commands, [1] gives 1, and [5] matches no
  // stopped output and gives 0.
  expect([proxy.getCommands(), proxy.getCommands([1]), proxy.getCommands([5])].map(list => list.length)).toEqual([
    2, 1, 0,
  ]);

  // The message was built while the hardware was there. Its command now fails, and the alerts must
  // survive so that the user can try again.
  simulation.unplug(kStimulator);
  await engine.settle();
  const onWarning = vi.spyOn(console, 'warn').mockImplementation(() => {});
  message!.executeCommand();
  expect(shown()).toContain('Re-enable stopped output failed');
  expect(getAlertMessagesForDevice(proxy)).toHaveLength(1);
  onWarning.mockRestore();
  simulation.replug(kStimulator);
  await engine.settle();
  // The old message still works after replugging, as its commands hold output indices and not the
  // hardware. Success removes commands and alerts together.
  message!.executeCommand();
  expect([proxy.getCommands(), getAlertMessagesForDevice(proxy)]).toEqual([[], undefined]);
});

test('a device says in a few words how it is', async () => {
  const { deviceManager } = recording;
  // Looks the proxy up afresh at each call, so the state is that of the device manager's present
  // list.
  const status = () => getDeviceOverview(deviceManager.deviceProxies[0]!).deviceStatus.state;
  expect(getDeviceOverview(proxy)).toEqual({
    deviceStatus: { state: 'DeviceAvailable', description: 'Device present and available.' },
    deviceName: 'R-Series Hub',
    deviceDetails: '(R-Series Hub (simulated), serial: RSER-0002)',
  });
  // The device stays disabled to the end, so the later steps show precedence: an error outranks
  // disabled, and missing hardware outranks both.
  deviceManager.setDeviceEnabled(proxy.id, false);
  expect(status()).toBe('DeviceDisabled');
  simulation.fail(kStimulator, 'device error', 'Overheated');
  await engine.settle();
  expect(status()).toBe('DeviceError');
  simulation.unplug(kStimulator);
  await engine.settle();
  expect(status()).toBe('DeviceNotConnected');
});
