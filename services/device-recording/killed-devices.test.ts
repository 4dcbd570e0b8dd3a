import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import { InputHWType } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { getDevices } from 'libs/varn-devices/devices';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { simulation } from 'libs/zorbel/index';
import { getHost } from 'shell/host/current-host';
import { expect, test, vi } from 'vitest';
import { openStudy } from './testing/open-study';
import { openProjectWindow } from './testing/project-window';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const mainWindow = openProjectWindow();

async function open(engine: TestEngine, folder: string, isNew = false) {
  const study = await openStudy(mainWindow, engine, folder, isNew);
  const { dataset, deviceManager } = study.recording;
  const settle = async () => {
    await deviceManager.completeEffects();
    await engine.settle();
    await deviceManager.completeEffects();
  };
  await settle();
  const set = async (signal: number, key: string, value: number) => {
    dataset.signals.recorded[signal]?.streamSettings?.uaUpdateSetting(undefined, `.inputSettings.${key}`, value);
    await settle();
  };
  const use = async (serial: string) => {
    const device = getDevices().all.find(({ info }) => info.serial === serial);
    const [proxy] = deviceManager.deviceProxies;
    if (!device || !proxy) throw new Error(serial);
    await deviceManager.uaSwitchHardwareForDevice(proxy.id, device.info);
    await settle();
  };
  const getSettings = () => deviceManager.zorbelDeviceManager.getSettings();
  return { ...study, settle, set, use, getSettings };
}

/** Without what is remembered for other hardware. */
const withoutMemory = (settings: unknown) =>
  JSON.parse(JSON.stringify(settings, (key, value) => (['setAside', 'otherInputs'].includes(key) ? undefined : value)));

test.each(['before', 'after'])(
  'a recording has its settings again when the program was killed and its hardware is found %s it opens',
  async when => {
    const folder = `${getHost().facts.documents}/Study ${when}`;
    getHost().makeFolder(folder, 'make');
    const first = startEngine();
    await findHardware(first, getDevices());
    const { workspace, history, settle, set, use, getSettings } = await open(first, folder, true);
    await workspace.save();
    const atFirst = await getSettings();
    await use('Q8-0002');
    await use('T4-0001');
    await history.undo();
    await history.undo();
    await settle();
    expect(await getSettings(), 'nothing is left of hardware that was tried').toEqual(atFirst);
    await history.redo();
    await history.redo();
    await settle();
    const plugFrontEnd = () => simulation.plugFrontEnd('T4-0001', 0, InputHWType.kSpirometer);
    plugFrontEnd();
    await settle();
    await set(0, 'range', 0.2);
    await set(0, 'LPFilter', 50);
    const settings = await getSettings();
    fs.cpSync(folder, `${folder} 2`, { recursive: true });
    await workspace.close();
    await first.stop();

    const second = startEngine();
    getDevices().setAvailable([]);
    plugFrontEnd();
    if (when === 'before') await findHardware(second, getDevices());
    const again = await open(second, `${folder} 2`);
    if (when === 'after') await findHardware(second, getDevices());
    await again.settle();
    expect(withoutMemory(await again.getSettings())).toEqual(withoutMemory(settings));
    await again.workspace.close();
    await second.stop();
  },
);

test.each(['before', 'after'])(
  'signals that were recorded are not doubled when the choice of their devices is done again after a crash, with hardware found %s',
  async when => {
    const folder = `${getHost().facts.documents}/Crash ${when}`;
    getHost().makeFolder(folder, 'make');
    const first = startEngine();
    await findHardware(first, getDevices());
    const { workspace, recording, settle } = await open(first, folder, true);
    const { deviceManager, dataset } = recording;
    await deviceManager.uaClearAllDevices();
    await settle();
    const chosen = deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === 'Q4-0001');
    await deviceManager.uaAddDevices(chosen);
    await settle();
    await deviceManager.setSampling(true);
    await first.clock.advance(2);
    await deviceManager.setSampling(false);
    await settle();
    const names = dataset.signals.recorded.map(({ displayName }) => displayName);
    await first.clock.advance(2);
    fs.cpSync(folder, `${folder} 2`, { recursive: true });
    await workspace.close();
    await first.stop();

    const second = startEngine();
    getDevices().setAvailable([]);
    if (when === 'before') await findHardware(second, getDevices());
    const again = await open(second, `${folder} 2`);
    if (when === 'after') await findHardware(second, getDevices());
    await again.settle();
    expect(again.recording.dataset.signals.recorded.map(({ displayName }) => displayName)).toEqual(names);
    await again.workspace.close();
    await second.stop();
  },
);

test('signals have their names after a kill, also while the hardware that gave them is missing', async () => {
  const folder = `${getHost().facts.documents}/Names`;
  getHost().makeFolder(folder, 'make');
  const first = startEngine();
  await findHardware(first, getDevices());
  const { workspace, recording, settle } = await open(first, folder, true);
  const { deviceManager } = recording;
  await deviceManager.uaClearAllDevices();
  await settle();
  await deviceManager.uaAddDevices(deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === 'Q4-0001'));
  await settle();
  fs.cpSync(folder, `${folder} 2`, { recursive: true });
  await workspace.close();
  await first.stop();

  const second = startEngine();
  getDevices().setAvailable([]);
  const again = await open(second, `${folder} 2`);
  const names = again.recording.dataset.signals.recorded.map(({ displayName }) => displayName);
  expect(names).toEqual(['ECG', 'Respiration', 'Square wave', 'Sine wave']);
  await again.workspace.close();
  await second.stop();
});
