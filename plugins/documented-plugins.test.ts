/** The examples of docs/plug-ins.md, as they stand there. */
import fs from 'node:fs';
import net, { type AddressInfo } from 'node:net';
import path from 'node:path';
import vm from 'node:vm';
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
  expectClose(expect, apply('Blip', 0.2), [1, 1, 0, 0]);
  expectClose(expect, apply('Triple', calculations.Segment(2, 0.2, 'Two'), 3), [6, 6, 0, 0]);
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
    await vi.waitFor(() => expect(sockets).toHaveLength(connection));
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
    await new Promise(resolve => proxy?.callFunction('reopen', '{}', resolve));
    expect(proxy?.getPhysicalDeviceInfo().deviceError).toBe('');
  }
});

test('the device with a panel does what its button says', async () => {
  const { run, valueAt } = await record('Lamp');
  const [proxy] = run.devices.getDeviceProxies();
  const id = proxy?.getDeviceProxyId();
  const panel = load('Lamp').find(feature => isPluginDeviceUI(feature as never)) as never as {
    matchesDevice(classGuid: string, name: string): boolean;
    describeDeviceSettingsUI(...args: unknown[]): { elements: { action(): Promise<unknown> }[] };
  };
  expect(panel.matchesDevice(id?.classGuid ?? '', 'Lamp')).toBe(true);
  const callFunction = (name: string, json: string) =>
    new Promise(resolve => proxy?.callFunction(name, json, (error, answer) => resolve(error ?? answer)));
  const { elements } = panel.describeDeviceSettingsUI({}, id, undefined, { callFunction });
  expect(await elements[0]?.action()).toBe('true');
  await engine.clock.advance(1);
  expect([valueAt(500), valueAt(1500)]).toEqual([0, 1]);
});
