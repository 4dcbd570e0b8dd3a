import fs from 'node:fs';
import { buildPluginThread } from 'engine/testing/build-thread';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { findDevices, listenTo } from 'engine/testing/test-recording';
import { type ErrorDisplay, setErrorDisplay } from 'libs/varn-errors/error-display';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import {
  addOpenDeviceJSFile,
  gCreateProjectSys,
  getAvailableDevices,
  performDeviceAction,
  QelStorageSysMode,
  reportZorbelResources,
  searchForDevices,
  setMockSerialPortsEnabled,
  useMockProjectSys,
  ZorbelDeviceManager,
  ZorbelProjectImpl,
} from './index';
import { gZorbelResourceTracker } from './zorbel-resource-tracking';

let engine: TestEngine;
let project: ZorbelProjectImpl;
let restoreDisplay: () => void;
const showNotification = vi.fn();
beforeEach(() => {
  engine = startEngine();
  project = new ZorbelProjectImpl(engine.folder);
  restoreDisplay = setErrorDisplay({ showNotification, showFatalError: () => true } satisfies Partial<ErrorDisplay>);
});
afterEach(async () => {
  await project.releaseAsync();
  // Whatever a test did, it gave everything back.
  expect([...gZorbelResourceTracker.resources.keys()]).toEqual([]);
  restoreDisplay();
  vi.restoreAllMocks();
  showNotification.mockClear();
  await engine.stop();
});

const held = () =>
  Object.fromEntries([...gZorbelResourceTracker.resources].map(([key, { numRefs }]) => [key, numRefs]));

async function create() {
  const { id, recording, rootStorage } = await project.createNewRecording();
  if (!recording || !rootStorage) throw new Error('not made');
  return { id, recording, rootStorage };
}

it('counts everything that it hands out until that is given back', async () => {
  const { id, recording, rootStorage } = await create();
  const dataset = recording.getDatasetSys()!;
  const devices = [recording.getDeviceManagerSys()!, recording.getRecordingSys().getDeviceManagerSys()!];
  const stream = rootStorage.openStream('snapshot');
  const second = project.getZorbelRecording(id)!;
  gZorbelResourceTracker.addRef('Q4-0001', 'IDeviceProxySys'); // keeps nothing alive
  expect(held()).toEqual({
    [`ZorbelProject - ${engine.folder}`]: 1,
    [`IQelStorage - ${id}`]: 1,
    [`ZorbelRecording - ${id}`]: 2,
    [`DatasetSys - ${id}`]: 1,
    [`IDeviceManagerSys - ${id}`]: 2,
    [`IQelStream - ${id} snapshot`]: 1,
  });

  const onWarn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  reportZorbelResources();
  const [keys, entries] = onWarn.mock.calls[0] as [string, string];
  expect(keys).toMatch(/^Num resources still held: 6, \['ZorbelProject - .*', 'IQelStorage - .*'\]\n$/);
  expect(entries).toContain(`Resource still held: type: ZorbelRecording, id: ${id}, numRefs: 2, maxRefs: 2\nStacks:\n`);

  // One handle is one reference, however often and in whichever way it is given back.
  devices[0]?.releaseRef();
  devices[0]?.release();
  expect(held()[`IDeviceManagerSys - ${id}`]).toBe(1);
  for (const handle of [devices[1], stream, dataset, second, recording, rootStorage]) handle?.release();
  expect(held()).toEqual({ [`ZorbelProject - ${engine.folder}`]: 1 });
});

it('opens a recording over a storage that is open already, and leaves no false leak after a rename', async () => {
  const { id, recording, rootStorage } = await create();
  recording.release();
  rootStorage.release();

  const storage = project.openRootFileStorage(id, QelStorageSysMode.kQelStgWritableDefault);
  const opened = await project.openRecording(id, storage);
  expect(opened.rootStorage).toBe(storage);
  expect(held()[`IQelStorage - ${id}`]).toBe(1);
  expect(await project.renameRecording(id, 'Recordings/Other.vtxrec')).toBe('Recordings/Other.vtxrec');
  expect(project.getZorbelRecording(id)).toBeUndefined();
  opened.recording?.release();
  storage.release();
});

it.each(['openRecording', 'openRecordingSync'] as const)('%s reports what cannot be opened', async method => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  fs.writeFileSync(`${engine.folder}/Damaged.vtxrec`, 'not a recording');
  await expect(async () => project[method]('Damaged.vtxrec')).rejects.toThrow('Damaged.vtxrec');
  await expect(async () => project[method]('../outside.vtxrec')).rejects.toThrow();
  expect(showNotification).toHaveBeenCalledTimes(2);
  expect(showNotification).toHaveBeenCalledWith(
    'project-errors-service/PROJECT_ERROR',
    expect.objectContaining({
      title: 'Recording cannot be opened',
      details: expect.stringMatching(/^Recording Damaged\.vtxrec cannot be opened: .* $/),
    }),
  );
});

it('samples, copies and reaches the devices of a recording', async () => {
  await findDevices(engine);
  const { id, recording, rootStorage } = await create();
  const raw = {
    recording: recording.getRecordingSys(),
    rootStorage,
    id,
    datasetId: id,
    session: { id, datasetId: id },
  };
  const test = await listenTo(engine, { type: 'SESSION_CREATED', ...raw }, ['Q4-0001']);

  const devices = new ZorbelDeviceManager(recording.getDeviceManagerSys()!);
  expect(devices.isSamplingAvailable()).toBe(true);
  const settings = await devices.getSettings();
  devices.setSettings(JSON.stringify(settings));
  expect(await devices.getSettings()).toEqual(settings);
  const preview = devices.clone();
  preview.release();

  expect(await recording.setSampling(true)).toEqual({ type: 'RECORDING_PENDING' });
  await engine.clock.advance(1);
  expect(await recording.setSampling(false)).toEqual({ type: 'RECORDING_STOPPED' });
  expect(await recording.reconnectToDevices(false)).toEqual({ type: 'RECORDING_AVAILABLE' });

  const copy = recording.clone(true, 'Copy');
  expect(copy.id).toBe('Recordings/Copy.vtxrec');
  const copied = copy.recording?.getDatasetSys();
  expect(copied?.getBlockLengthTicks(0)).toBe(test.dataset.getBlockLengthTicks(0));
  for (const handle of [copied, copy.recording, copy.rootStorage, devices]) handle?.release();
  test.close();
  recording.release();
});

it('gives each of several actions on an input its own answer', async () => {
  await findDevices(engine);
  const { id, recording, rootStorage } = await create();
  const raw = {
    recording: recording.getRecordingSys(),
    rootStorage,
    id,
    datasetId: id,
    session: { id, datasetId: id },
  };
  const test = await listenTo(engine, { type: 'SESSION_CREATED', ...raw }, ['Q8-0001']);
  const [device] = test.devices.getDeviceProxies();
  const input = { deviceManager: test.devices, deviceId: device!.getDeviceProxyId()!, streamIndex: 5 };

  const answers = await Promise.all([
    performDeviceAction(input, 'SetOffset', '12 %', 'SetOffset'),
    performDeviceAction(input, 'SetOffset', '30 %', 'SetOffset'),
    performDeviceAction(input, 'BPZero'),
    performDeviceAction({ ...input, streamIndex: 99 }, 'BPZero').catch((error: Error) => error.message),
  ]);
  expect(answers).toEqual(['12', '30', 'success', 'The input is no longer part of this recording.']);
  test.close();
  recording.release();
});

it('switches the simulated serial ports one by one', async () => {
  const { script, remove } = await buildPluginThread();
  onTestFinished(remove);
  engine.service.pluginScript = script;
  const classes = ['TestOrvelle', 'TestNIBP'].map(name => `{ getDeviceClassName: () => '${name}' }`);
  fs.writeFileSync(`${engine.folder}/serial.js`, `exports.getDeviceClasses = () => [${classes}];`);
  addOpenDeviceJSFile(`${engine.folder}/serial.js`);
  const find = async (...ports: boolean[]) => {
    setMockSerialPortsEnabled(ports);
    const onFound = vi.fn();
    searchForDevices(onFound, []);
    await engine.clock.advance(1);
    // The plug-in takes real time to load, on a busy computer many seconds.
    await vi.waitFor(() => expect(onFound).toHaveBeenCalled(), 50_000);
    const names = getAvailableDevices(true).map(device => device.getDisplayName());
    return names.filter(name => name.startsWith('Test')).sort();
  };
  expect(await find(true, true)).toEqual(['Test NIBP (simulated)', 'Test Orvelle (simulated)']);
  expect(await find(false)).toEqual(['Test NIBP (simulated)']);
  expect(await find()).toEqual(['Test NIBP (simulated)']);
});

it('lets models do without an engine', async () => {
  const restore = useMockProjectSys();
  const mock = gCreateProjectSys('/nowhere');
  expect(await mock.openRecording('a.vtxrec')).toBeUndefined();
  expect(await mock.renameRecording('a', 'b')).toBe('b');
  await expect(mock.releaseAsync()).rejects.toThrow();
  restore();
});
