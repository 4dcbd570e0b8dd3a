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
import { QelDataFlags, SysEventType } from 'engine/protocol/enums';
import { buildPluginThread } from 'engine/testing/build-thread';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { openTestRecording, type TestRecording } from 'engine/testing/test-recording';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

let thread: Awaited<ReturnType<typeof buildPluginThread>>;
beforeAll(async () => {
  thread = await buildPluginThread();
});
afterAll(() => thread.remove());

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine({ pluginScript: thread.script });
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => engine.stop());

function write(name: string, text: string): string {
  const file = path.join(engine.folder, name);
  fs.writeFileSync(file, text);
  return file;
}

/** What is wrong with it. */
const load = (file: string) => new Promise<readonly string[]>(resolve => addOpenDeviceJSFile(file, resolve));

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

/** `sample` is the body of its function; what it does when it loads stands in `more`. */
const counter = (sample: string, more = '') => `
  ${more}
  const model = { modelName: 'Counter', serial: 'CNT-1', inputs: [{ kind: 'inputAmp', name: 'Count' }, { name: 'Twice' }] };
  exports.getDeviceClasses = () => [{
    getDeviceClassName: () => 'CounterClass',
    getDeviceModels: () => [model],
    sample(input, seconds) { ${sample} },
    async callFunction(name, json, checkExistsOnly) {
      if (name === 'crash') setTimeout(() => { throw new Error('No server'); });
      if (name === 'crash') await new Promise(() => {});
      if (name !== 'reopen') throw new Error('no such function');
      return checkExistsOnly ? '' : JSON.stringify({ connectionError: false });
    },
  }];
`;

async function record(...serials: string[]): Promise<TestRecording> {
  await search();
  return openTestRecording(engine, serials);
}
const call = (run: TestRecording, name: string) =>
  new Promise<string>(resolve =>
    run.devices
      .getDeviceProxies()[0]
      ?.callFunction(name, '{}', (error, result = '') => resolve(error?.message ?? result)),
  );
const value = (run: TestRecording, id: string, tick: number) =>
  run.dataset.getSignalValue(QelDataFlags.kQelDataAtTickRate, id, 0, tick);
const messages = (run: TestRecording) =>
  run.data.flatMap(({ type, data }) => (type === SysEventType.kOnDeviceEvent ? (data?.message as string) : []));
const deviceError = (run: TestRecording) => run.devices.getDeviceProxies()[0]?.getPhysicalDeviceInfo()?.deviceError;

test('samples that a plug-in cannot give are gaps, and the user reads why', async () => {
  const sample = `
    if (seconds === 0.25) return 1 / 0;
    if (seconds === 0.3) return null;
    if (seconds === 0.35) throw new Error('Damaged frame.');
    return seconds * (input + 1);`;
  expect(await load(write('counter.js', counter(sample)))).toEqual([]);
  const run = await record('CNT-1');
  expect(await call(run, 'reopen')).toBe('{"connectionError":false}');

  void run.sample(true);
  await engine.clock.advance(1);
  expect([value(run, '0', 500), value(run, '1', 500)]).toEqual([0.5, 1]);
  const missing = [250, 300, 350, 351].filter(tick => Number.isNaN(value(run, '0', tick)));
  expect(missing).toEqual([250, 300, 350]);
  expect(messages(run)).toEqual([expect.stringContaining('Counter (simulated): Damaged frame.')]);
  expect(deviceError(run)).toBe('Damaged frame.');
  await run.sample(false);
  expect(deviceError(run)).toBe('');
  void run.sample(true);
  await engine.clock.advance(1);
  expect(run.dataset.getBlockLengthTicks(1)).toBe(1000);
  run.close();
});

test('failures that follow one another are told once, and a new one after a calm while again', async () => {
  const sample = "if (seconds < 1 || seconds > 70) throw new Error('Frame ' + seconds); return 1;";
  await load(write('counter.js', counter(sample)));
  const run = await record('CNT-1');
  void run.sample(true);
  await engine.clock.advance(2);
  expect(messages(run)).toEqual([expect.stringContaining('Frame 0.')]);
  expect(deviceError(run)).toMatch(/^Frame 0\.9/);
  await engine.clock.advance(70);
  expect(messages(run)).toEqual([expect.anything(), expect.stringContaining('Frame 70.')]);
  run.close();
});

test('an input is zeroed at its last sample, also in a gap, and not without any', async () => {
  const sample = `if (seconds > 0.2 && seconds < 0.8) return 0.002; throw new Error('Damaged frame.');`;
  const text = counter(sample).replace('inputAmp', 'tessaly');
  await load(write('counter.js', text));
  const run = await record('CNT-1');
  const id = run.devices.getDeviceProxies()[0]?.getDeviceProxyId() ?? expect.fail('There is no device.');
  const zero = () =>
    new Promise(done => run.devices.performStreamAction(id, 0, 'BPZero', '', error => done(error?.message)));
  expect(await zero()).toContain('gives no samples at the moment');
  void run.sample(true);
  await engine.clock.advance(1);
  expect(await zero()).toBeUndefined();
  expect(run.devices.getStreamStatus(id, 0, 'SetOffset')).toBe('-40');
  run.close();
});

test('a plug-in that hangs is stopped; the others go on, and its device can be refreshed', async () => {
  await load(write('counter.js', counter('if (seconds > 1.5 && seconds < 2) for (;;); return seconds;')));
  const run = await record('CNT-1', 'Q4-0001');
  void run.sample(true);
  await engine.clock.advance(3);
  expect(run.events.filter(event => !['5', '6'].includes(event))).toEqual(['13', '1', '8']);
  expect(run.dataset.getBlockLengthTicks(0)).toBe(3000);
  expect([value(run, '0', 1000), value(run, '0', 2500)]).toEqual([1, Number.NaN]);
  expect(value(run, '2', 2500)).not.toBeNaN();

  expect(JSON.parse(await call(run, 'reopen'))).toEqual({ connectionError: false, deviceError: '' });
  await engine.clock.advance(1);
  expect(value(run, '0', 3750)).toBe(3.75);
  await run.sample(false);
  run.close();
});

test('a device that gives no first samples leaves no block behind', async () => {
  await load(write('counter.js', counter('for (;;);')));
  const run = await record('CNT-1');
  void run.sample(true);
  await engine.clock.advance(1);
  expect(run.events.filter(event => event !== '5')).toEqual(['13', '8', '12', '14']);
  expect(run.dataset.numberOfBlocksSys).toBe(0);
  run.close();
});

test('a plug-in that ends itself while it samples is said to have done so', async () => {
  await load(write('counter.js', counter('if (seconds > 0.5) process.exit(); return 1;')));
  const run = await record('CNT-1', 'Q4-0001');
  void run.sample(true);
  await engine.clock.advance(1);
  expect(deviceError(run)).toContain('It has ended: process.exit() was called.');
  await run.sample(false);
  run.close();
});

test('a plug-in that has ended answers at once with the reason, and a search starts it again', async () => {
  await load(write('counter.js', counter('return seconds;')));
  const run = await record('CNT-1');
  void run.sample(true);
  await engine.clock.advance(1);
  expect(await call(run, 'crash')).toContain('No server');
  await engine.settle();
  // Nobody else gives samples.
  expect(run.events.slice(-4)).toEqual(['8', '2', '12', '14']);
  expect(deviceError(run)).toContain('No server');
  expect(await call(run, 'other')).toContain('No server');
  expect(await run.sample(true)).toMatchObject({ reason: expect.stringContaining('No server') });

  await search();
  expect(deviceError(run)).toBe('');
  void run.sample(true);
  await engine.clock.advance(1);
  expect(run.dataset.getBlockLengthTicks(1)).toBe(1000);
  run.close();
});

test('a plug-in that is asked for again goes on as it is; one that has changed waits for the end of sampling', async () => {
  const file = write('counter.js', counter('return 1;'));
  await load(file);
  const run = await record('CNT-1');
  void run.sample(true);
  await engine.clock.advance(1);
  await load(file);
  write('counter.js', counter('return 2;'));
  await load(file);
  await engine.clock.advance(1);
  expect(run.dataset.getBlockLengthTicks(0)).toBe(2000);
  expect(value(run, '0', 1900)).toBe(1);
  await run.sample(false);

  await load(file);
  void run.sample(true);
  await engine.clock.advance(1);
  expect(run.dataset.getSignalValue(QelDataFlags.kQelDataAtTickRate, '0', 1, 500)).toBe(2);
  run.close();
});

test('every engine runs the plug-ins that the page wants', async () => {
  await load(write('counter.js', counter('return 1;')));
  const run = await record('CNT-1', 'Q4-0001');
  engine.service.die();
  await engine.settle();
  // Rather than to record without it, while the plug-in is still being loaded.
  expect(await run.sample(true)).toMatchObject({ reason: expect.stringContaining('Its plug-in does not run') });
  expect(await search()).toContain('Counter (simulated)');
  void run.sample(true);
  await engine.clock.advance(1);
  expect(run.dataset.getBlockLengthTicks(0)).toBe(1000);
  run.close();
});

test('an author reads what is wrong with a device', async () => {
  const device = (model: string, more = '') =>
    `${more} exports.getDeviceClasses = () => [{ getDeviceClassName: () => 'A', getDeviceModels: () => [${model}] }];`;
  const fields = `modelName: 'Thermo', inputs: [{ name: 'Temperature', unit: '°C' }]`;
  const cases = [
    ['this is no script', 'Unexpected identifier'],
    [device(`{ modelName: 'Thermo' }`), 'serial'],
    [device(`{ ${fields}, serial: 'T-1' }`), 'Thermo: "inputs.0.unit" is not known and has no effect.'],
    [device(`{ ${fields}, serial: 'T-2' }`), 'Thermo: there is no function sample() for its inputs.'],
    [device(`{ ${fields}, serial: 'Q4-0001' }`), 'another device has the serial number "Q4-0001" already'],
  ] as const;
  for (const [index, [text, problem]] of cases.entries()) {
    expect((await load(write(`${index}.js`, text))).join('\n')).toContain(problem);
  }
  const libraries = `
    const { kUnitPrefixes } = require('zorbel-enums');
    if (kUnitPrefixes.getPrefixNameForEnum(kUnitPrefixes.getEnumForPrefixName('m')) !== 'm') throw new Error('prefix');
    if (new (require('zorbel-sys').USBTimePoint)().latestUSBFrame !== -1) throw new Error('time point');
    require('node:net').connect;`;
  expect(await load(write('libraries.js', device('', libraries)))).toEqual([]);
});

test('only what the user trusts runs, as it was then, with nothing else that lies on the disk', async () => {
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
  const lines = (await Promise.all(files.map(load))).flat();
  const found = await search();
  expect(found.filter(name => /Trusted|Stranger|Packages|Late/.test(name))).toEqual(['Trusted 1 (simulated)']);
  for (const text of [
    'The engine was not told that the user trusts it.',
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
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const loading = load(write('hangs.js', 'for (;;);'));
  await engine.settle();
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  expect(await loading).toEqual([expect.stringContaining('did not come to an end')]);
  expect(await search()).toContain('Quellan Q4 (simulated)');
});

test('a file is known by its content', async () => {
  const check = (file: string) =>
    new Promise(resolve => checkDeviceJSFileIntegrity(file, (_error, answer) => resolve(answer?.resultOfCheck)));
  expect(await check(write('unknown.js', '1'))).toBe(2);
  expect(await check(path.join(engine.folder, 'missing.js'))).toBe(1);
});
