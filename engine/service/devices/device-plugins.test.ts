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
import { QelDataFlags, SysEventType, TMessageSeverity } from 'engine/protocol/enums';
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
  expect(messages(run)).toEqual([expect.stringContaining('Counter: Damaged frame.')]);
  expect(deviceError(run)).toBe('Damaged frame.');
  await run.sample(false);
  expect(deviceError(run)).toBe('');
  void run.sample(true);
  await engine.clock.advance(1);
  expect(run.dataset.getBlockLengthTicks(1)).toBe(1000);
  run.close();
});

test('of two devices that have the same name, the user reads which one has gaps, and which one has ended', async () => {
  const sample = `if (seconds > 0.2) throw new Error('Damaged frame.'); return 1;`;
  const two = `[model, { ...model, serial: 'CNT-2' }]`;
  await load(write('counter.js', counter(sample).replace('[model]', two)));
  const run = await record('CNT-1', 'CNT-2', 'Q4-0001');
  void run.sample(true);
  await engine.clock.advance(1);
  expect(messages(run)).toEqual(['CNT-1', 'CNT-2'].map(serial => expect.stringContaining(`Counter ${serial}: Dam`)));
  await call(run, 'crash');
  await engine.settle();
  const lost = run.data.flatMap(({ type, data }) => (type === SysEventType.kOnDeviceManagerError ? data?.message : []));
  expect(lost).toEqual(['CNT-1', 'CNT-2'].map(serial => expect.stringContaining(`Counter ${serial}: `)));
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

/** The plug-in does not answer until the test lets it. */
const kStandStill = `
  while (!require('node:fs').existsSync(__dirname + '/go')) {
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5);
  }`;

test('an answer that comes late costs a gap; the others go on, and nobody waits twice', async () => {
  await load(write('counter.js', counter(`if (seconds > 1.5) { ${kStandStill} } return seconds;`)));
  const run = await record('CNT-1', 'Q4-0001');
  void run.sample(true);
  const begin = performance.now();
  await engine.clock.advance(3);
  expect(performance.now() - begin).toBeLessThan(10_000);
  expect([value(run, '0', 1000), value(run, '0', 2500)]).toEqual([1, Number.NaN]);
  expect(messages(run)).toEqual([expect.stringContaining('did not answer in time. The samples that are missing')]);
  write('go', '');
  await vi.waitFor(async () => {
    await engine.clock.advance(0.05);
    expect(value(run, '0', run.dataset.getBlockLengthTicks(0) - 1)).toBeGreaterThan(3);
  }, 20_000);
  expect(value(run, '2', 2500)).not.toBeNaN();
  expect(run.events.filter(event => !['5', '6'].includes(event))).toEqual(['13', '1', '9']);
  run.close();
});

test('a plug-in that hangs is stopped; the others go on, and its device can be refreshed', async () => {
  await load(write('counter.js', counter('if (seconds > 1.5 && seconds < 2) for (;;); return seconds;')));
  const run = await record('CNT-1', 'Q4-0001');
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  void run.sample(true);
  await engine.clock.advance(3);
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  await engine.settle();
  expect(run.events.filter(event => !['5', '6'].includes(event))).toEqual(['13', '1', '9', '8']);
  expect(deviceError(run)).toContain('gave no samples for 30 seconds');
  // Whoever dismisses an error ends the run.
  const loss = run.data.find(({ type }) => type === SysEventType.kOnDeviceManagerError)?.data;
  expect(loss?.severity).toBe(TMessageSeverity.kMessageWarn);

  expect(JSON.parse(await call(run, 'reopen'))).toEqual({ connectionError: false, deviceError: '' });
  await engine.clock.advance(1);
  expect(value(run, '0', 3750)).toBe(3.75);
  await run.sample(false);
  run.close();
});

test('a run waits for its first samples, and one that gets none leaves no block behind', async () => {
  await load(write('counter.js', counter(`${kStandStill} return seconds;`)));
  const run = await record('CNT-1');
  void run.sample(true);
  await engine.clock.advance(1);
  write('go', '');
  await vi.waitFor(async () => {
    await engine.clock.advance(0.05);
    expect(run.dataset.numberOfBlocksSys).toBe(1);
  }, 20_000);
  expect([value(run, '0', 0), value(run, '1', 25)]).toEqual([0, expect.closeTo(0.025)]);
  await run.sample(false);

  await load(write('counter.js', counter('for (;;);')));
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  run.events.length = 0;
  void run.sample(true);
  await engine.clock.advance(1);
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  await engine.settle();
  expect(run.events.filter(event => event !== '5')).toEqual(['13', '9', '8', '12', '14']);
  expect(run.dataset.numberOfBlocksSys).toBe(1);
  run.close();
});

test('a run begins though the first answer was late, as of a plug-in that opens its connection', async () => {
  const pause = (milliseconds: string) =>
    `for (const end = performance.now() + ${milliseconds}; performance.now() < end; );`;
  const sample = `${pause('(globalThis.isOpen ? 0.4 : 700)')} globalThis.isOpen = true; return 1;`;
  await load(write('counter.js', counter(sample)));
  const run = await record('CNT-1');
  void run.sample(true);
  await engine.clock.advance(1);
  await vi.waitFor(async () => {
    await engine.clock.advance(0.05);
    expect(run.dataset.numberOfBlocksSys).toBe(1);
  }, 20_000);
  await run.sample(false);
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

  await vi.waitFor(() => expect(deviceError(run)).toBe(''));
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
  expect(await search()).toContain('Counter');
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
    [
      device(`{ ${fields}, serial: 'T-3', outputs: [{ kind: 'analog' }] }`),
      'Thermo: "outputs" is not known and has no',
    ],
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
  expect(found.filter(name => /Trusted|Stranger|Packages|Late/.test(name))).toEqual(['Trusted 1']);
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

test('a plug-in that hangs while it loads keeps nobody waiting, and is given up', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const loading = load(write('hangs.js', 'for (;;);'));
  await load(write('counter.js', counter('return 1;')));
  let isDone = false;
  searchForDevices(() => {
    isDone = true;
  });
  await engine.clock.advance(6);
  expect(isDone).toBe(true);
  expect(getAvailableDevices(true).map(device => device.getDisplayName())).toContain('Counter');
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  expect(await loading).toEqual([expect.stringContaining('did not come to an end')]);
});

test('each search finds what is connected by then, also when that takes long', async () => {
  const text = `
    const { readFileSync } = require('node:fs');
    const list = __dirname + '/list.json';
    const find = async () => {
      const { serials, milliseconds } = JSON.parse(readFileSync(list, 'utf8'));
      await new Promise(resolve => setTimeout(resolve, milliseconds));
      return serials.map(serial => ({ modelName: serial, serial, inputs: [{ name: 'Level' }] }));
    };
    exports.getDeviceClasses = () => [{ getDeviceClassName: () => 'Late', getDeviceModels: find, sample: () => 1 }];`;
  const connect = (serials: string[], milliseconds = 0) =>
    write('list.json', JSON.stringify({ serials, milliseconds }));
  const own = (names: string[]) => names.filter(name => /^[ABC]$/.test(name)).sort();
  connect([]);
  await load(write('late.js', text));
  expect(own(await search())).toEqual([]);
  connect(['A', 'B']);
  expect(own(await search())).toEqual(['A', 'B']);

  // What samples is not asked again.
  const run = await openTestRecording(engine, ['A']);
  void run.sample(true);
  await engine.clock.advance(1);
  connect(['C', 'A'], 300);
  expect(own(await search())).toEqual(['A', 'B']);
  await run.sample(false);
  searchForDevices(() => {});
  await engine.clock.advance(6);
  const available = () => own(getAvailableDevices(true).map(device => device.getDisplayName()));
  expect(available()).toEqual(['A', 'B']);
  await vi.waitFor(() => expect(available()).toEqual(['A', 'C']), 20_000);
  run.close();
});

/** Each probe reads its own voltage. What is found when the plug-in is asked stands in a file. */
const kThermometer = `
  const { readFileSync } = require('node:fs');
  const kVolts = { Rectal: 0.25, Left: 0.5, Right: 0.75, Room: 0.125 };
  let probes;
  exports.getDeviceClasses = () => [{
    getDeviceClassName: () => 'Probes',
    getDeviceModels() {
      probes = JSON.parse(readFileSync(__dirname + '/probes.json', 'utf8'));
      const other = { modelName: 'Other', serial: 'TH-2', inputs: [{ name: 'Leg' }, { name: 'Arm' }], sample: () => 1 };
      return [{ modelName: 'Thermometer', serial: 'TH-1', inputs: probes.map(name => ({ name })) }, other];
    },
    sample: input => kVolts[probes[input]],
    async callFunction(name) {
      if (name === 'crash') setTimeout(() => { throw new Error('Port closed'); });
      if (name === 'crash') await new Promise(() => {});
    },
  }];`;
const connectProbes = (...names: string[]) => write('probes.json', JSON.stringify(names));
async function recordProbes(names: string[], ...others: string[]): Promise<TestRecording> {
  connectProbes(...names);
  await load(write('probes.js', kThermometer));
  const run = await record('TH-1', ...others);
  void run.sample(true);
  await engine.clock.advance(1);
  return run;
}
/** What its signals read at a tick of the last block. */
function readings({ dataset, devices }: TestRecording, tick = 500): string[] {
  const signals = devices.getDeviceProxies()[0]?.getRecordedSignals() ?? [];
  const block = dataset.numberOfBlocksSys - 1;
  return signals.sort().map(signal => {
    const volts = dataset.getSignalValue(QelDataFlags.kQelDataAtTickRate, String(signal), block, tick);
    return `${dataset.getRecordedChannelDefaultName(signal)} ${volts}`;
  });
}

test('each signal keeps its input by name when others come and go, also when the device is added anew', async () => {
  const run = await recordProbes(['Rectal', 'Left', 'Right']);
  await run.sample(false);
  const recordAgain = async (...names: string[]) => {
    connectProbes(...names);
    await search();
    void run.sample(true);
    await engine.clock.advance(1);
    await run.sample(false);
    return readings(run);
  };
  expect(await recordAgain('Left', 'Right')).toEqual(['Rectal NaN', 'Left 0.5', 'Right 0.75']);
  const warning = run.data.findLast(({ type }) => type === SysEventType.kOnDeviceManagerError)?.data;
  expect(warning).toMatchObject({
    severity: TMessageSeverity.kMessageWarn,
    message: expect.stringContaining('Thermometer does not offer "Rectal" at the moment. The recording begins without'),
  });
  const all = ['Rectal 0.25', 'Left 0.5', 'Right 0.75', 'Room 0.125'];
  expect(await recordAgain('Room', 'Right', 'Left', 'Rectal')).toEqual(all);

  run.devices.clearAllDevices(() => {});
  const device = getAvailableDevices(true).find(one => one.getDisplayName() === 'Thermometer');
  if (device) run.devices.addDevice(device);
  expect(await recordAgain('Right', 'Room', 'Rectal', 'Left')).toEqual(all);
  run.close();
});

test('other hardware, and settings from elsewhere, lead no input into the signal of another', async () => {
  const run = await recordProbes(['Rectal', 'Left']);
  const recordAgain = async () => {
    await run.sample(false);
    void run.sample(true);
    await engine.clock.advance(1);
    return readings(run, 50);
  };
  run.devices.setAllChannelsSamplesPerSec(100);
  const settings = await new Promise<string>(resolve => run.devices.getSettings((_error, text = '') => resolve(text)));
  await run.sample(false);
  connectProbes('Room', 'Left', 'Rectal');
  await search();
  const all = ['Rectal 0.25', 'Left 0.5', 'Room 0.125'];
  expect(await recordAgain()).toEqual(all);
  // The new input has not made the others quicker.
  expect(run.dataset.getBlockLengthTicks(1)).toBe(100);

  const [device] = run.devices.getDeviceProxies();
  const exchange = (serial: string) => {
    const unit = getAvailableDevices(true).find(one => one.getPhysicalDeviceInfo()?.serial === serial);
    if (unit) device?.setPhysicalDevice(unit);
  };
  await run.sample(false);
  exchange('TH-2');
  expect(await recordAgain()).toEqual(['Leg 1', 'Arm 1']);
  await run.sample(false);
  exchange('TH-1');
  expect(await recordAgain()).toEqual(all);

  const other = await openTestRecording(engine, ['TH-1']);
  const id = { className: 'Probes', classGuid: '', indexInClass: 0 };
  run.devices.setProxySettings(id, other.devices.proxySettings(id, { path: '' }) ?? {});
  other.close();
  expect(await recordAgain()).toEqual(all);

  await run.sample(false);
  run.devices.setSettings(settings);
  expect(await recordAgain()).toEqual(all);
  run.close();
});

test('a plug-in that is started again while it records may number its inputs anew', async () => {
  const run = await recordProbes(['Rectal', 'Left'], 'Q4-0001');
  connectProbes('Room', 'Left');
  await call(run, 'crash');
  await engine.settle();
  await call(run, 'reopen');
  await engine.clock.advance(1);
  expect(readings(run)).toEqual(['Rectal 0.25', 'Left 0.5']);
  expect(readings(run, 1900)).toEqual(['Rectal NaN', 'Left 0.5']);
  expect(messages(run)).toEqual([expect.stringContaining('The plug-in does not offer "Rectal" any more.')]);
  await run.sample(false);
  void run.sample(true);
  await engine.clock.advance(1);
  expect(readings(run)).toEqual(['Rectal NaN', 'Left 0.5', 'Room 0.125']);
  run.close();
});

test('no signal gets samples of another input when a search ends in the middle of an update', async () => {
  const slow = `
    const kVolts = { Left: 0.5, Right: 0.75 };
    let probes = ['Left', 'Right'];
    let searches = 0;
    let plugIn;
    exports.getDeviceClasses = () => [{
      getDeviceClassName: () => 'Probes',
      async getDeviceModels() {
        if (++searches === 3) {
          await new Promise(resolve => { plugIn = resolve; });
          probes = ['Right', 'Left'];
        }
        return [{ modelName: 'Thermometer', serial: 'TH-1', inputs: probes.map(name => ({ name })) }];
      },
      sample(input) {
        plugIn?.();
        return kVolts[probes[input]];
      },
    }];`;
  await load(write('probes.js', slow));
  const run = await record('TH-1');
  const searching = search();
  await engine.settle();
  void run.sample(true);
  await engine.clock.advance(1);
  await searching;
  await engine.clock.advance(1);
  const values = (id: string) => new Set(Array.from({ length: 1900 }, (_, tick) => value(run, id, tick)));
  expect([values('0'), values('1')]).toEqual([new Set([0.5]), new Set([0.75])]);
  run.close();
});

test('a moment keeps its place in the data while their last samples are waited for', async () => {
  const wait = 'Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);';
  await load(write('counter.js', counter(`if (seconds === 1.01 && input === 0) ${wait} return 1;`)));
  const run = await record('CNT-1');
  void run.sample(true);
  await engine.clock.advance(1.02);
  vi.spyOn(engine.clock, 'since').mockReturnValue(500);
  engine.clock.speed = 1;
  const place = run.dataset.placeSampledAt(Date.now());
  engine.clock.speed = 0;
  expect(place?.offsetInBlock).toBeGreaterThanOrEqual(520);
  expect(place?.offsetInBlock).toBeLessThan(620);
  run.close();
});

test('a file is known by its content', async () => {
  const check = (file: string) =>
    new Promise(resolve => checkDeviceJSFileIntegrity(file, (_error, answer) => resolve(answer?.resultOfCheck)));
  expect(await check(write('unknown.js', '1'))).toBe(2);
  expect(await check(path.join(engine.folder, 'missing.js'))).toBe(1);
});
