import fs from 'node:fs';
import path from 'node:path';
import {
  addOpenDeviceJSFile,
  checkDeviceJSFileIntegrity,
  disableMultipleMockSerialPorts,
  enableMultipleMockSerialPorts,
  getAvailableDevices,
  searchForDevices,
} from 'engine/objects/devices/device-functions';
import { QelDataFlags } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { openTestRecording } from 'engine/testing/test-recording';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
});
afterEach(() => engine.stop());

function write(name: string, text: string): string {
  const file = path.join(engine.folder, name);
  fs.writeFileSync(file, text);
  return file;
}

/** A plug-in takes real time to load, on a busy computer many seconds, and the search waits for it. */
async function search(): Promise<string[]> {
  let isDone = false;
  searchForDevices(() => {
    isDone = true;
  }, []);
  await engine.clock.advance(1);
  await vi.waitFor(() => expect(isDone).toBe(true), 50_000);
  return getAvailableDevices(true).map(device => device.getDisplayName());
}

const kCounter = `
  const model = { modelName: 'Counter', serial: 'CNT-1', inputs: [{ kind: 'inputAmp', name: 'Count' }, { name: 'Twice' }] };
  class Counter {
    getDeviceClassName() { return 'CounterClass'; }
    getDeviceModels() { return [model]; }
    sample(input, seconds) {
      if (input === 1 && seconds > 1.5) for (;;);
      return seconds === 0.25 ? 1 / 0 : seconds * (input + 1);
    }
    callFunction(name, json, checkExistsOnly) {
      if (name !== 'reopen') throw new Error('no such function');
      return checkExistsOnly ? '' : JSON.stringify({ connectionError: false });
    }
  }
`;

test('the units of a plug-in sample like all others until the plug-in hangs', async () => {
  addOpenDeviceJSFile(write('broken.js', 'this is no script'));
  addOpenDeviceJSFile(write('counter.js', `${kCounter} exports.getDeviceClasses = () => [new Counter()];`));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await search()).toContain('Counter (simulated)');

  const run = await openTestRecording(engine, ['CNT-1', 'Q4-0001']);
  const [counter] = run.devices.getDeviceProxies();
  const answer = await new Promise(resolve =>
    counter?.callFunction('reopen', '{}', (_error, result) => resolve(result)),
  );
  expect(answer).toBe('{"connectionError":false}');

  void run.sample(true);
  await engine.clock.advance(1);
  const value = (id: string, tick = 500) => run.dataset.getSignalValue(QelDataFlags.kQelDataAtTickRate, id, 0, tick);
  expect([value('0'), value('1'), value('0', 250)]).toEqual([0.5, 1, Number.NaN]);
  await engine.clock.advance(1);
  expect(run.events).toEqual(['13', '1', '6', '8', '2', '12', '14']);
  expect(run.dataset.getBlockLengthTicks(0)).toBe(1500);
  run.close();
});

test('only what the user trusts runs, as it was then, with nothing else that lies on the disk', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const device = (name: string, more = '') => `
    const { half } = require('./half');
    ${more}
    const { InputHWType } = require('zorbel-enums');
    const inputs = [{ kind: InputHWType.kInputAmp, name: require('./names.json')[0] }];
    const getDeviceModels = () => [{ modelName: '${name} ' + half(2), serial: '${name}', inputs }];
    exports.getDeviceClasses = () => [{ getDeviceClassName: () => '${name}', getDeviceModels }];`;
  const offered = new Map<string, string>();
  const offer = (name: string, text: string) => {
    const file = write(name, text);
    offered.set(file, text);
    return file;
  };
  engine.service.offeredFiles = offered;
  write('names.json', '["Count"]');
  offer('half.js', 'exports.half = x => x / 2;');
  const trusted = offer('trusted.js', device('Trusted'));
  fs.mkdirSync(path.join(engine.folder, 'node_modules'));
  write('node_modules/package.js', '');
  write('late.cjs', '');
  const files = [
    trusted,
    write('stranger.js', device('Stranger')),
    offer('packages.js', device('Packages', `require('package');`)),
    offer('late.js', device('Late', `require('./late.cjs');`)),
  ];
  for (const name of ['trusted.js', 'half.js']) write(name, `throw new Error('changed');`);
  for (const file of files) addOpenDeviceJSFile(file);
  const found = await search();
  expect(found.filter(name => /Trusted|Stranger|Packages|Late/.test(name))).toEqual(['Trusted 1 (simulated)']);
  const lines = logged.mock.calls.map(([line]) => String(line));
  for (const text of [
    'stranger.js is not trusted',
    "Cannot find module 'package'",
    "Cannot find module './late.cjs'",
  ]) {
    expect(lines).toContainEqual(expect.stringContaining(text));
  }
});

test('test devices answer on ports that are on, once a plug-in has brought their class', async () => {
  const kTestDevice = 'Test NIBP (simulated)';
  enableMultipleMockSerialPorts();
  expect(await search()).not.toContain(kTestDevice);
  const text = `exports.getDeviceClasses = () => [{ getDeviceClassName: () => 'TestNIBP' }];`;
  addOpenDeviceJSFile(write('test-nibp.js', text));
  expect(await search()).toContain(kTestDevice);
  disableMultipleMockSerialPorts();
  expect(await search()).not.toContain(kTestDevice);
});

test('a plug-in that hangs while it loads is given up, and the search ends', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  addOpenDeviceJSFile(write('hangs.js', 'for (;;);'));
  await engine.settle();
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  expect(await search()).toContain('Quellan Q4 (simulated)');
  expect(logged.mock.lastCall?.[0]).toContain('hangs.js');
});

test('a file is known by its content', async () => {
  const check = (file: string) =>
    new Promise(resolve => checkDeviceJSFileIntegrity(file, (_error, answer) => resolve(answer?.resultOfCheck)));
  expect(await check(write('unknown.js', '1'))).toBe(2);
  expect(await check(path.join(engine.folder, 'missing.js'))).toBe(1);
});
