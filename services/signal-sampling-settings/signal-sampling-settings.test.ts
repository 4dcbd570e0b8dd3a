/*
 * Takes sampling settings through their whole course in one test, against a started engine.
 * Changes are made on a copy of the recording's first signal, undone and redone in a modal
 * history, gathered into descriptions and packed into one composite action. That action is written
 * to JSON, read back, done and undone on the recording. A last part repeats do and undo with
 * zeros, with and without recorded data. The steps build on each other's values, so their order
 * matters, and each change is settled before anything is read.
 */
import 'libs/varn-recordings/all-recording-parts';
import type { DeviceRecord } from 'engine/devices/settings-tree';
import { startEngine } from 'engine/testing/start-engine';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { newRecording } from 'libs/device-manager/testing/recording-with-devices';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { ModalUndoHistory } from 'libs/undohistory/modal-undo-history';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { readSimpleUserAction, writeUserAction } from 'libs/undohistory/user-action-read';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { expect, onTestFinished, test, vi } from 'vitest';
import { SignalSamplingSettingsCompositeAction } from './composite-action';
import { gatherUniqueDeviceSettingChanges } from './device-setting-changes';
import { determineActionsToPerform } from './one-off-actions';

// Vitest lifts this call above the imports, so the modules under test already load with the silent
// log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
vi.stubGlobal('window', {});

test('what was tried out on a copy is one action of the recording, told from first to last value', async () => {
  const engine = startEngine();
  const devices = await findHardware(engine);
  const recording = await newRecording(engine, devices);
  onTestFinished(async () => {
    await recording.dispose();
    await engine.stop();
  });
  const { deviceManager, dataset } = recording;
  // The engine is settled on both sides of the manager's effects, so that work which the effects
  // hand to it is finished too before a value is read.
  const settle = async (manager: DeviceManager) => {
    await engine.settle();
    await manager.completeEffects();
    await engine.settle();
  };
  deviceManager.addPhysicalDevices(devices.all.slice(0, 1));
  await settle(deviceManager);
  setProjectUndoHistory(new UndoHistory());
  // A second history, apart from the project's: it has to be started before the first change,
  // because its actions are what the descriptions are gathered from.
  const history = new ModalUndoHistory(() => undefined);
  history.start();

  const clone = dataset.signals.recorded[0]!.streamSettings!.cloneForPreviewSampling();
  const copy = clone.deviceManager as DeviceManager;
  await settle(copy);
  const change = async (path: string, value: number) => {
    clone.settingsAccess.uaUpdateSetting(undefined, `.inputSettings.${path}`, value);
    await settle(copy);
  };
  // Range is set twice with Invert in between, so that the gathering has something to merge: 5 mV
  // to 2 mV and 2 mV to 1 mV become one entry from 5 mV to 1 mV, in the place of the first.
  await change('range', 0.002);
  await change('Invert', 1);
  await change('range', 0.001);
  // Reads deviceId, which is declared on the next line; that works because the function is first
  // called after it.
  const range = (manager: DeviceManager) => manager.deviceStreamSettings(deviceId)[0]!.inputSettings.range.value;
  const deviceId = deviceManager.deviceProxies[0]!.id;
  // The copy has the new range while the recording still has its own 0.005: trying out must not
  // leak.
  expect([range(copy), range(deviceManager)]).toEqual([0.001, 0.005]);
  history.undo();
  await settle(copy);
  expect(range(copy)).toBe(0.002);
  history.redo();
  await settle(copy);
  // The actions can still be read after the discard, and the next step relies on it.
  history.discard();

  const changes = gatherUniqueDeviceSettingChanges(history.actions);
  expect(changes).toEqual(['Range: 5 mV => 1 mV', 'Invert: off => on']);
  const button = (streamIndex: number, isValid: boolean) => ({
    actionId: 'PodCtrl_1',
    streamDesc: { streamIndex },
    value: '0',
    validAction: () => isValid,
  });
  // Of the three presses only the one for stream 1 is kept: stream 2 calls itself invalid, and
  // index 99 is dropped although it calls itself valid. The setting changes in the same list yield
  // no entry.
  const pressed = [...history.actions, button(1, true), button(2, false), button(99, true)];
  expect(determineActionsToPerform(pressed, copy, deviceId)).toEqual([
    { actionId: 'PodCtrl_1', streamIndex: 1, value: '0' },
  ]);

  // The settings become a string while the copy still exists. The copy is disposed right
  // afterwards, so what follows shows that the action can do without it.
  const action = new SignalSamplingSettingsCompositeAction({
    recording,
    inputs: {
      deviceId,
      newSettings: JSON.stringify(copy.proxySettings(deviceId, { path: '' })),
      signalName: 'ECG',
      changesDescription: changes.join(', '),
    },
  });
  await clone.dispose();
  const { shortDescription, longDescription } = action;
  expect([shortDescription, longDescription]).toEqual([
    'Update sampling settings for ECG',
    'Range: 5 mV => 1 mV, Invert: off => on',
  ]);
  // The JSON round trip leaves only plain data, so the action that is read back must be given its
  // recording before it can be done.
  const record = JSON.parse(JSON.stringify(writeUserAction(action, new PersistenceContextImpl())));
  const read = readSimpleUserAction(record) as SignalSamplingSettingsCompositeAction;
  read.setActionSubject(recording);
  await read.do();
  expect(range(deviceManager)).toBe(0.001);
  // What was set since stays.
  const path = `${deviceManager.deviceProxies[0]!.pathToDeviceSettings}.streams.1.inputSettings.range`;
  // Changes the second stream after the action was done, to see that undo takes back only what the
  // action itself changed: the first stream returns to 0.005, the second keeps this value.
  deviceManager.updateSetting(path, 0.002);
  await settle(deviceManager);
  const other = () => deviceManager.deviceStreamSettings(deviceId)[1]!.inputSettings.range.value;
  const setSince = other();
  // Were the two values equal, the check after the undo could not tell a kept value from a
  // restored one.
  expect(setSince).not.toBe(JSON.parse(read.original).streams[1].inputSettings.range.value);
  await read.undo();
  expect([range(deviceManager), other()]).toEqual([0.005, setSince]);

  // Zeros too, once data were recorded with them.
  const present = () => deviceManager.proxySettings(deviceId, { path: '' }) as DeviceRecord;
  const zeros = { Bridge: { offset: 0.1, zeroing: 'done' as const } };
  // Cloned, so that the edits below stay out of the record that the manager returned.
  const newSettings = structuredClone(present());
  newSettings.streams[0]!.zeros = zeros;
  newSettings.streams[0]!.inputSettings.range.value = 0.001;
  const inputs = { deviceId, newSettings: JSON.stringify(newSettings), signalName: 'ECG', changesDescription: '' };
  const zeroed = new SignalSamplingSettingsCompositeAction({ recording, inputs });
  // The same action is done and undone twice. The range goes back to 0.005 both times, but the
  // zeros are removed only in the first round, where no data must be left; in the second they
  // stay. The first round's undo also clears the way for the second.
  for (const hasData of [false, true]) {
    setProjectUndoHistory(Object.assign(new UndoHistory(), { mustLeaveData: () => hasData }));
    await zeroed.do();
    expect([range(deviceManager), present().streams[0]!.zeros]).toEqual([0.001, zeros]);
    await zeroed.undo();
    expect([range(deviceManager), present().streams[0]!.zeros]).toEqual([0.005, hasData ? zeros : undefined]);
  }
});
