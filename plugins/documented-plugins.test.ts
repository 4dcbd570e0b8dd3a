/** The examples of docs/plug-ins.md, as they stand there. */
import { EventEmitter } from 'node:events';
import fs from 'node:fs';
import net, { type AddressInfo } from 'node:net';
import path from 'node:path';
import vm from 'node:vm';
import { kCatalogue } from 'engine/functions/catalogue/catalogue';
import { calculations, expectClose, start } from 'engine/functions/testing/recorded-signals';
import { addOpenDeviceJSFile } from 'engine/objects/devices/device-functions';
import { buildPluginThread } from 'engine/testing/build-thread';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { findDevices, openTestRecording } from 'engine/testing/test-recording';
import type { CalculationPluginFeature } from 'libs/signal-calculation-plugins/calculation-function-plugin';
import { isPluginDeviceUI } from 'libs/varn-devices-ui/device-ui-plugins';
import { readPlugin } from 'libs/varn-plugins/load-plugin';
import { findPublicPluginLib } from 'libs/varn-plugins/plugin-api-access';
import { makePluginDescriptor } from 'libs/varn-plugins/plugins-util';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';

const page = fs.readFileSync('docs/plug-ins.md', 'utf8');
const examples = new Map(
  [...page.matchAll(/^`[^`]*\/(\w+)\.js`\n\n```js\n(.*?)^```$/gms)].map(([, name = '', text = '']) => [name, text]),
);
const textOf = (name: string) => examples.get(name) ?? expect.fail(`The page has no example "${name}".`);

/** As the window loads it. */
function load(name: string) {
  const module = { exports: {} };
  const run = vm.runInThisContext(`(function (module, exports, require) {${textOf(name)}\n})`);
  run(module, module.exports, findPublicPluginLib);
  const result = readPlugin(makePluginDescriptor(`${name}.js`), module.exports);
  return result.type === 'error' ? expect.fail(result.error.message) : result.plugin.features;
}

interface LiveDevice {
  getDeviceModels(): unknown;
  sample(input: number, seconds: number): number;
}
interface LampPanel {
  elements: [
    field: { latestValueFromHardware?: string; onChange(text: string): Promise<void> },
    button: { action(): Promise<void> },
  ];
  onWillEnterDeviceUI(): Promise<void>;
}

let engine: TestEngine;
beforeEach(async () => {
  const { script, remove } = await buildPluginThread();
  onTestFinished(remove);
  engine = startEngine({ pluginScript: script });
});
afterEach(() => engine.stop());

/** As the engine runs it. */
async function record(name: string, text = textOf(name)) {
  const file = path.join(engine.folder, `${name}.js`);
  fs.writeFileSync(file, text);
  const problems = await new Promise(resolve => addOpenDeviceJSFile(file, resolve));
  expect(problems).toEqual([]);
  await findDevices(engine);
  const run = await openTestRecording(engine, [`${name.toUpperCase()}-1`]);
  void run.sample(true);
  await engine.clock.advance(1);
  onTestFinished(() => run.close());
  return { run, valueAt: (tick: number) => run.dataset.getSignalValue(0, '0', 0, tick) };
}

test('the function and the waveform compute what the page says', () => {
  const apply = (name: string, ...params: unknown[]) => {
    const [{ feature }] = load(name) as unknown as [{ feature: CalculationPluginFeature }];
    const [result] = Object.values(feature.apply(params, calculations) as Record<string, never>);
    const samples = new Float32Array(4);
    start(result, { samplesPerSec: 10 }).read(samples);
    return [...samples];
  };
  expectClose(expect, apply('Blip', 2, 0.2), [2, 2, 0, 0]);
  expectClose(expect, apply('Triple', calculations.Segment(2, 0.2, 'Two'), 3), [6, 6, 0, 0]);
});

test('the page has every function, with its inputs, defaults and choices', () => {
  const kNotForPlugins = ['BadResult', 'FToShort', 'CreateVariable'];
  for (const { name, inputs } of kCatalogue.values()) {
    if (kNotForPlugins.includes(name)) continue;
    const row = page.split('\n').find(line => line.startsWith(`| \`${name}(`)) ?? expect.fail(`${name} is missing.`);
    // Inputs that are numbered through stand there as the first and the last one.
    const isOneOfMany = (input: string) => /^([B-G]|Segment ([2-9]|1[01]))$/.test(input) && row.includes('…');
    for (const { name: input, default: value, options = [] } of inputs.filter(one => !isOneOfMany(one.name))) {
      const text = typeof value === 'string' ? `'${value}'` : value;
      expect(row).toContain(value === undefined ? input : `${input} = ${text}`);
      for (const option of options) expect(row).toContain(`'${option.name}'`);
    }
  }
});

test('the shortest device records', async () => {
  expect(load('Tide').map(({ name }) => name)).toEqual(['Tide']);
  const { valueAt } = await record('Tide');
  expect([valueAt(250), valueAt(750)]).toEqual([expect.closeTo(1), expect.closeTo(-1)]);
});

test('each of two instruments records its own samples', async () => {
  const { valueAt } = await record('Pair');
  expect(valueAt(500)).toBe(1);
  const other = await openTestRecording(engine, ['PAIR-2']);
  void other.sample(true);
  await engine.clock.advance(1);
  expect(other.dataset.getSignalValue(0, '0', 0, 500)).toBe(2);
  other.close();
});

test('the live device records what comes from its socket, also after that was away', async () => {
  const lines = Array.from({ length: 100 }, (_, index) => `${index / 100}\n`).join('');
  const sockets: net.Socket[] = [];
  const server = net.createServer(socket => sockets.push(socket)).listen(0, '127.0.0.1');
  onTestFinished(() => {
    for (const socket of sockets) socket.destroy();
    server.close();
  });
  await new Promise(resolve => server.once('listening', resolve));
  expect(load('Live').map(({ name }) => name)).toEqual(['Live']);
  const port = String((server.address() as AddressInfo).port);
  const { run, valueAt } = await record('Live', textOf('Live').replace('7000', port));
  const [proxy] = run.devices.getDeviceProxies();
  let tick = 0;
  for (const connection of [1, 2]) {
    // It connects by itself, also again.
    await vi.waitFor(() => expect(sockets).toHaveLength(connection), { timeout: 20_000 });
    // A row asks for its button; that alone opens nothing.
    const isThere = new Promise(resolve => proxy?.callFunction('reopen', '{}', error => resolve(!error), true));
    expect(await isThere).toBe(true);
    sockets.at(-1)?.write(lines);
    await vi.waitFor(
      async () => {
        await engine.clock.advance(0.05);
        expect(valueAt(run.dataset.getBlockLengthTicks(0) - 1)).not.toBeNaN();
      },
      { timeout: 20_000 },
    );
    await engine.clock.advance(2);
    while (Number.isNaN(valueAt(tick))) tick++;
    const recorded = Array.from({ length: 100 }, (_, index) => valueAt(tick + 2 + 10 * index));
    expectClose(expect, recorded, lines.trim().split('\n').map(Number));
    tick += 1000;
    expect(valueAt(tick)).toBeNaN();
    sockets.at(-1)?.end();
    await vi.waitFor(async () => {
      await engine.clock.advance(0.05);
      expect(proxy?.getPhysicalDeviceInfo().deviceError).toBe('The source has closed the connection.');
    });
  }
  await new Promise(resolve => proxy?.callFunction('reopen', '{}', resolve));
  expect(proxy?.getPhysicalDeviceInfo().deviceError).toBe('');
});

/** Without an engine, and with a socket that sends what it is told. */
function openLive() {
  const socket = Object.assign(new EventEmitter(), { setTimeout: () => {} });
  const module = { exports: {} as { getDeviceClasses(): LiveDevice[] } };
  const run = vm.runInThisContext(`(function (module, exports, require) {${textOf('Live')}\n})`);
  run(module, module.exports, () => ({ connect: () => socket }));
  const [live = expect.fail('There is no device.')] = module.exports.getDeviceClasses();
  live.getDeviceModels();
  return { live, socket };
}

test('when the line stood still, the live device records what comes from then on, and not all that is late', () => {
  const { live, socket } = openLive();
  let sent = 0;
  const lags: number[] = [];
  for (let tick = 0; tick < 2500; tick++) {
    const stands = tick > 1000 && tick < 1600;
    for (; !stands && sent <= tick; sent++) socket.emit('data', `${sent}\n`);
    lags.push((tick - live.sample(0, tick / 100)) / 100);
  }
  expect([lags[900], lags[1300], lags[1700]]).toEqual([expect.closeTo(0.5, 1), Number.NaN, expect.closeTo(0.5, 1)]);
});

test.each([0, 0.001, -0.001])('the live device keeps up for a day with a clock that is %d too fast', tooFast => {
  const { live, socket } = openLive();
  let sent = 0;
  let last = Number.NaN;
  let oddSteps = 0;
  for (let second = 0; second < 86_400; second++) {
    // As the engine asks: twenty times a second for all that are due.
    for (let part = 1; part <= 20; part++) {
      const isSent = Math.floor((second + part / 20) * 100 * (1 + tooFast));
      let lines = '';
      while (sent < isSent) lines += `${sent} ${sent++}\n`;
      const times = Array.from({ length: 5 }, (_, i) => second + (part - 1) / 20 + i / 100);
      const ask = (input: number) => times.map(seconds => live.sample(input, seconds));
      // The source does not wait until all inputs have been asked.
      const first = ask(0);
      if (lines) socket.emit('data', lines);
      const other = ask(1);
      if (other.some((value, i) => !Object.is(value, first[i]))) expect.fail(`${first} are recorded beside ${other}`);
      for (const [i, value] of first.entries()) {
        const seconds = times[i] ?? Number.NaN;
        if (Number.isNaN(value) && seconds < 0.5) continue;
        const step = value - last;
        if (step !== 1 && !Number.isNaN(last)) oddSteps++;
        if (!(step >= 0 && step <= 2) && !Number.isNaN(last)) expect.fail(`${last} is followed by ${value}`);
        last = value;
      }
    }
    const lag = (sent - last) / 100;
    if (second > 0 && !(lag > 0.2 && lag < 0.8)) expect.fail(`It lags behind by ${lag} s after ${second} s.`);
  }
  // No more than the clocks have come apart.
  expect(oddSteps).toBeLessThanOrEqual(Math.abs(tooFast) * 8_640_000);
});

test('the device with a panel does what its button says', async () => {
  const settings = path.join(engine.folder, 'home');
  fs.mkdirSync(settings);
  const text = textOf('Lamp').replace('os.homedir()', JSON.stringify(settings));
  const { run, valueAt } = await record('Lamp', text);
  const [proxy] = run.devices.getDeviceProxies();
  const id = proxy?.getDeviceProxyId();
  const panel = load('Lamp').find(feature => isPluginDeviceUI(feature as never)) as never as {
    matchesDevice(classGuid: string, name: string): boolean;
    describeDeviceSettingsUI(...args: unknown[]): LampPanel;
  };
  expect(panel.matchesDevice(id?.classGuid ?? '', 'Lamp')).toBe(true);
  const callFunction = (name: string, json: string) =>
    new Promise(resolve => proxy?.callFunction(name, json, (error, answer) => resolve(error ?? answer)));
  const open = async () => {
    const area = panel.describeDeviceSettingsUI({}, id, undefined, { callFunction });
    await area.onWillEnterDeviceUI();
    return area.elements;
  };
  const [field, button] = await open();
  expect(field.latestValueFromHardware).toBe('1');
  await field.onChange('3.5 V');
  expect([field.latestValueFromHardware, (await open())[0].latestValueFromHardware]).toEqual(['3.5', '3.5']);
  await engine.clock.advance(1);
  expect(fs.readFileSync(path.join(settings, 'lamp.json'), 'utf8')).toBe('3.5');
  await button.action();
  await engine.clock.advance(1);
  expect([valueAt(500), valueAt(1500), valueAt(2500)]).toEqual([1, 3.5, 0]);
});
