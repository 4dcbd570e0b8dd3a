/*
 * Runs the developer checks against a test engine that is started before each test and stopped
 * after it. The host is set up on the engine's folder, since the checks reach their files through
 * the current host.
 */
import { buildPluginThread } from 'engine/testing/build-thread';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { openTestShell } from 'libs/varn-recordings/testing/new-recording';
import { ZorbelProjectImpl } from 'libs/zorbel';
import { setHost } from 'shell/host/current-host';
import { createNodeHost } from 'shell/host/node-host';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { addTestDeviceToWorker } from './add-test-device-to-worker';
import { makeTestRecording } from './make-test-recording';
import { testDataCalculations } from './test-data-calculations';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
openTestShell();

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
  setHost(createNodeHost({ folder: engine.folder }));
});
afterEach(() => engine.stop());

it('makes recordings without a window, but knows no sample file', async () => {
  const project = new ZorbelProjectImpl(engine.folder);
  const { recording, dataset, release } = await makeTestRecording(project, true, await findHardware(engine), 'empty');
  expect([recording.dataset, recording.canSample]).toEqual([dataset, true]);
  await release();
  // Without a file name the default sample is taken. It is not in this folder, so the import fails
  // with an error that names it.
  await expect(makeTestRecording(project, true)).rejects.toThrow('varn813.qelcht');
});

it('calculates over the first ticks of a recording of its own, then over the next ones', async () => {
  engine.clock.speed = 10;
  const said = vi.spyOn(console, 'log').mockImplementation(() => {});
  // The first call stores its promise before it waits, so the second finds it and shares the one
  // calculation instead of starting another. Only the second then moves the range, up to tick 200.
  await Promise.all([testDataCalculations(), testDataCalculations()]);
  expect(said.mock.calls[0]).toEqual(['dataset number of blocks', 1]);
  // Results arrive later through a callback that logs them, so the test waits until the latest
  // logged line starts with a number.
  await vi.waitFor(() => expect(said.mock.lastCall?.[0]).toBeTypeOf('number'));
});

it('brings test devices to the next search', async () => {
  const { script, remove } = await buildPluginThread();
  onTestFinished(remove);
  engine.service.pluginScript = script;
  await addTestDeviceToWorker();
  const names = (await findHardware(engine)).all.map(device => device.displayName);
  expect(names.filter(name => name.startsWith('Test'))).toHaveLength(5);
});
