/*
 * Runs the finding, copying, trusting and reading of plug-ins against a folder of their own for
 * each test. The host is set up on the engine's folder first, since the paths of plug-ins are
 * asked of it. Tests of storage and trust write real files and hand on the descriptors they get
 * for them. Those of reading and evaluation mostly pass plain objects, or maps of functions, in
 * place of files. What a test leaves in the preferences is shared state and has to go before the
 * next one.
 */
import fs from 'node:fs';
import path from 'node:path';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import type { VarnDeviceUIFeature } from 'libs/varn-devices-ui/device-ui-plugins';
import { getHost, setHost } from 'shell/host/current-host';
import { createNodeHost } from 'shell/host/node-host';
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest';
import { readPlugin } from './load-plugin';
import { evaluateModule, type ModuleFile, type ModuleFunction } from './module-evaluation';
import { VarnPluginFeature } from './plugin';
import { findPublicPluginLib } from './plugin-api-access';
import { instantiatePluginFeature } from './plugin-feature-factory';
import { establishTrustForPlugin, getIntegrityCheckSetting, trustPlugin } from './plugin-integrity';
import {
  copyTypescriptPluginToStaging,
  deleteTypescriptPluginToStaging,
  findCompiledPluginEntryPoint,
  getAllPluginFiles,
  getCompiledPluginPath,
  getPluginEntryPointsInSubfolder,
  getPluginPaths,
  getUserPluginsPath,
} from './plugin-storage';
import { PluginsIO } from './plugins-io';
import { makePluginDescriptor, type PluginDescriptor } from './plugins-util';

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
  // Has to come before the first `write`, which asks the host where the user's plug-ins lie.
  setHost(createNodeHost({ folder: engine.folder }));
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(async () => {
  // Digests of trusted files, the switched-off check and the disabled device classes would
  // otherwise count in the next test.
  getUserPreferencesStore().rxUserPreferences({});
  await engine.stop();
});

/**
 * Takes a path below the user's root, makes the folders that are missing and replaces a file that
 * is there. The descriptor is for the very file written, so only that of an entry file stands for
 * a plug-in.
 */
function write(file: string, text = ''): PluginDescriptor {
  const whole = path.join(getUserPluginsPath(), file);
  fs.mkdirSync(path.dirname(whole), { recursive: true });
  fs.writeFileSync(whole, text);
  return makePluginDescriptor(whole);
}

test('each plug-in folder has one entry file, named as the folder', async () => {
  // Asking for the path is enough to make the three folders.
  expect(fs.readdirSync(getUserPluginsPath()).toSorted()).toEqual(['Calculations', 'Devices', 'Stimulator Waveforms']);
  // `mydevice.ts` counts because names are compared without regard to case, but `shouting.TS` does
  // not, as endings are compared exactly. `loose.js` lies one level too high and `deeper.js` one
  // too low. `TestStimulatorWaveforms.js` is a proper entry file, yet its preference is off by
  // default.
  const files = [
    'Devices/MyDevice/mydevice.ts',
    'Devices/MyDevice/helper.ts',
    'Devices/Shouting/shouting.TS',
    'Devices/TestDevice/TestDevice.ts',
    'Devices/__test__/__test__.js',
    'Devices/loose.js',
    'Calculations/Sum/Sum.js',
    'Calculations/Sum/deeper/deeper.js',
    'Stimulator Waveforms/TestStimulatorWaveforms/TestStimulatorWaveforms.js',
  ];
  for (const file of files) write(file);
  // Only after the files are written: the object keeps the list that it was made with.
  const { pluginFiles } = await PluginsIO.readAll();
  const find = (folder: string) => getPluginEntryPointsInSubfolder(folder, pluginFiles);
  const found = (withTests: boolean) =>
    getAllPluginFiles(find, getPluginPaths(), withTests).map(file => path.basename(file));
  // The built-in root comes first, hence `Waveforms.js` at the head.
  expect(found(false)).toEqual(['Waveforms.js', 'Sum.js', 'mydevice.ts']);
  // One `TestDevice.ts` is the user's, written above; the other comes with the program. The test
  // waveforms stay out even now, because they depend on their own preference.
  expect(found(true).toSorted()).toEqual(
    ['Sum.js', 'TestDevice.ts', 'TestDevice.ts', 'Waveforms.js', '__test__.js', 'mydevice.ts'].toSorted(),
  );
});

test('what is made from a plug-in lies apart from what is made from others, and never outside', () => {
  const device = write('Devices/Same/Same.ts', 'new');
  write('Devices/Same/lib/Same.js');
  // Both plug-ins are called Same, so only the sub-folder in their place, Devices or Calculations,
  // keeps them apart.
  const folders = [device, write('Calculations/Same/Same.ts')].map(getCompiledPluginPath);
  expect(new Set(folders).size).toBe(2);
  fs.mkdirSync(path.join(folders[0]!, 'lib'), { recursive: true });
  // `BaseSame.js` lies nearer to the top and ends in the right letters, but the whole file name
  // has to match.
  for (const file of ['BaseSame.js', 'lib/Same.js']) fs.writeFileSync(path.join(folders[0]!, file), '');
  expect(findCompiledPluginEntryPoint(device)).toBe(path.join(folders[0]!, 'lib', 'Same.js'));
  // Now two files match, and the one with a single path part wins over `lib/Same.js` with two. It
  // is seen at once because each search reads the folder anew.
  fs.writeFileSync(path.join(folders[0]!, 'Same.js'), '');
  expect(findCompiledPluginEntryPoint(device)).toBe(path.join(folders[0]!, 'Same.js'));

  const staged = copyTypescriptPluginToStaging(device);
  // The answer is the copied entry file, so the helper is looked for from its folder: the copy
  // keeps the sub-folders.
  expect([fs.readFileSync(staged, 'utf8'), fs.existsSync(path.join(staged, '../lib/Same.js'))]).toEqual(['new', true]);
  deleteTypescriptPluginToStaging(device);
  expect([fs.existsSync(path.dirname(staged)), fs.existsSync(device.absolutePath)]).toEqual([false, true]);

  // The first path begins with the same text as the root without lying in it; the second climbs
  // out through `..`. Comparing beginnings would let the first pass, so the relative path decides.
  // Both fail before anything is copied.
  const beside = `${getUserPluginsPath()} of others/Devices/Same/Same.ts`;
  for (const file of [beside, `${getUserPluginsPath()}/../Same/Same.ts`]) {
    expect(() => copyTypescriptPluginToStaging(makePluginDescriptor(file))).toThrow('could not detect plugin root');
  }
});

test('a plug-in runs only after the user has said so, for all of its files as they are', async () => {
  const plugin = write('Calculations/Sum/Sum.js', 'require("./helper")');
  write('Calculations/Sum/helper.js', '1');
  // Without an argument nobody can be asked, and files that are not trusted end in a refusal. With
  // one, the function given here answers in place of the user.
  const isTrusted = async (...args: [] | [(reply: (answer: string) => void) => void]) =>
    (await establishTrustForPlugin(plugin, args[0] && ((_plugin, _message, reply) => args[0]?.(reply)))).type;
  expect(await establishTrustForPlugin(plugin)).toMatchObject({
    error: { type: 'authentication', message: expect.stringContaining('authorise it'), stackDetails: '' },
  });
  // A refusal stores nothing, so the plug-in is as unknown afterwards as before.
  expect(await isTrusted(reply => reply('stop'))).toBe('error');
  trustPlugin(plugin);
  expect(await isTrusted()).toBe('trust established');
  // One changed helper is enough, though the entry file still has its trusted digest. Each call
  // reads the files anew, so the change is noticed.
  write('Calculations/Sum/helper.js', '2');
  expect(await isTrusted()).toBe('error');
  // Any answer but "stop" counts as consent, and the digests of all scripts are stored again.
  expect(await isTrusted(reply => reply('run'))).toBe('trust established');
  // Even an empty file has to be known by its path before the plug-in may run.
  write('Calculations/Sum/new.js');
  expect(await isTrusted()).toBe('error');

  const shipped = path.join(getHost().facts.program, 'plugins/Stimulator Waveforms/Waveforms/Waveforms.js');
  expect((await establishTrustForPlugin(makePluginDescriptor(shipped))).type).toBe('trust established');
  // A copy in the user's folder is not built in, and its digest is not the stored one. It passes
  // by the engine's check of the file alone.
  fs.copyFileSync(shipped, plugin.absolutePath);
  // `new.js` was never trusted and would have to pass that check as well.
  for (const file of ['helper.js', 'new.js']) fs.rmSync(path.join(plugin.absolutePath, '..', file));
  expect(await isTrusted()).toBe('trust established');
  write('Calculations/Sum/Sum.js');
  // The emptied entry file matches no stored digest. With the check off, each unknown file is
  // answered as in order without asking the engine.
  getIntegrityCheckSetting().toggleCheck();
  expect(await isTrusted()).toBe('trust established');
});

// Each row holds the type of failure, what the plug-in exports and what else the error must
// contain; empty details leave only the type to be compared. One faulty object fails the whole
// plug-in, as in the row where a nameless one follows `one`. An object without a prototype cannot
// be turned into text, so its message is plain "Error".
it.each<[string, object, object]>([
  ['missing entry point', {}, { message: expect.stringContaining('does not contain a required export') }],
  ['invalid features entry', { features: () => fail('Out of order') }, { stackDetails: expect.any(String) }],
  ['invalid features entry', { features: [{ name: 'one' }] }, {}],
  ['no features found', { features: () => [] }, {}],
  [
    'invalid or incomplete feature',
    { features: () => [{ name: 'one' }, {}], getDeviceClasses: () => [] },
    { message: expect.stringMatching(/^Error: Function plugin is missing required 'name' member/) },
  ],
  ['incomplete device implementation', { getDeviceClasses: () => [{}] }, {}],
  ['error calling function', { getDeviceClasses: () => fail('No port') }, { message: 'Error: No port' }],
  ['error calling function', { getDeviceClasses: () => fail(Object.create(null)) }, { message: 'Error' }],
  ['invalid or incomplete feature', { getDeviceClasses: [] }, {}],
  ['invalid or incomplete feature', { getDeviceUIClasses: () => [{}] }, {}],
])('answers "%s" for %o', (type, exported, details) => {
  const result = readPlugin(makePluginDescriptor('Mine.js'), { ...exported });
  expect(result).toMatchObject({ type: 'error', error: { type, ...details } });
});

/**
 * A text is wrapped in an Error, an object is thrown as it is. The rows above may name this
 * constant before its line only because they call it later, from within functions.
 */
const fail = (thrown: string | object): never => {
  throw typeof thrown === 'string' ? new Error(thrown) : thrown;
};

test('a panel that fails, or forgets to say for which devices it is, gets none', () => {
  const panels = [{ name: 'Throws', matchesDevice: () => fail('No device') }, { name: 'Forgets' }, { name: 'Fits' }];
  Object.assign(panels[2] ?? {}, { matchesDevice: () => true });
  // Neither faulty panel keeps the plug-in from loading; the faults show only when a device is
  // matched.
  const result = readPlugin(makePluginDescriptor('Mine.js'), { getDeviceUIClasses: () => panels });
  const { features } = result.type === 'error' ? expect.fail(result.error.message) : result.plugin;
  expect(features.map(one => (one as VarnDeviceUIFeature).matchesDevice('guid', 'Q4'))).toEqual([false, false, true]);
});

test('functions of plug-ins answer their failures, but for those with "__" in their names', () => {
  class Base {
    name = 'Mine';
    type = 'Stimulator Waveform';
    apply() {
      return fail(`No ${this.name}`);
    }
    raw__apply() {
      return fail('raw');
    }
  }
  // Adds nothing of its own, so `apply` has to be found further up the prototype chain.
  class Derived extends Base {}
  const offered = new Derived();
  // The exports are frozen: reading a plug-in must manage without writing to them.
  const result = readPlugin(makePluginDescriptor('Mine.js'), Object.freeze({ features: () => [offered] }));
  expect(result).toMatchObject({
    type: 'plugin loaded',
    plugin: { features: [{ name: 'Mine', displayName: 'Mine' }] },
  });
  // Called on the plug-in's own object after reading, it now returns the failure instead of
  // throwing. "No Mine" shows that `this` is still that object.
  expect(offered.apply()).toMatchObject({ type: 'error calling function', message: 'Error: No Mine' });
  expect(() => offered.raw__apply()).toThrow('raw');
});

test('classes of devices that are switched off are left out', () => {
  getUserPreferencesStore().setUserPreference('disabled-device-classes-turned-off', [['B', true]], false);
  const classes = ['A', 'B'].map(name => ({ getDeviceClassName: () => name }));
  const result = readPlugin(makePluginDescriptor('Mine.js'), { getDeviceClasses: () => classes });
  // Lists are compared with their length, so this also proves that B is gone.
  expect(result).toMatchObject({ plugin: { features: [{ name: 'A', descriptor: { types: ['Device Class'] } }] } });
  // With no type at all, no registered class can be found and the general one is used.
  expect(instantiatePluginFeature(makePluginDescriptor('a'), { name: 'x', type: [] })).toBeInstanceOf(
    VarnPluginFeature,
  );
});

test('modules load their own files, in rings too, and the libraries, but nothing else', () => {
  const script = (run: ModuleFunction): ModuleFile => ({ type: 'script', run });
  const files = new Map<string, ModuleFile>([
    [
      'Mine.js',
      script((own, _exports, require) => {
        const { half, data } = require('./lib') as { half: number; data: object };
        own.exports = { half, data, enums: require('zorbel-enums') };
      }),
    ],
    [
      'lib/index.js',
      script((_module, exports, require) => {
        // `half` must be set before the ring is entered. `lib/ring.js` asks for this module while
        // it is still running, gets the exports filled so far and halves 2 to 1; the next line
        // then copies that 1 over the 2.
        Object.assign(exports as object, { half: 2, data: require('../data') });
        Object.assign(exports as object, require('./ring'));
      }),
    ],
    [
      'lib/ring.js',
      script((_module, exports, require) => {
        Object.assign(exports as object, { half: (require('.') as { half: number }).half / 2 });
      }),
    ],
    ['data.json', { type: 'data', json: '[1]' }],
    ['outside.js', script((_module, _exports, require) => require('../Other/Other.js'))],
    ['unknown.js', script((_module, _exports, require) => require('electron'))],
    ['broken.js', { type: 'broken', error: new SyntaxError('line 1') }],
  ]);
  // Deriving from a class of a Node module must not fail while the module loads, only once an
  // object is made.
  const derive = script((own, _exports, require) => {
    const { EventEmitter } = require('node:events') as typeof import('node:events');
    own.exports = class extends EventEmitter {};
  });
  const Live = evaluateModule('a.js', new Map([['a.js', derive]]), findPublicPluginLib) as new () => object;
  expect(() => new Live()).toThrow('node:events.EventEmitter is not there in the window');

  // This lookup knows a single library, so `electron` is found neither there nor among the files.
  const run = (entry: string) => evaluateModule(entry, files, name => (name === 'zorbel-enums' ? 'enums' : undefined));
  expect(run('Mine.js')).toEqual({ half: 1, data: [1], enums: 'enums' });
  expect(() => run('outside.js')).toThrow("Cannot find module '../Other/Other.js'");
  expect(() => run('unknown.js')).toThrow("Cannot find module 'electron'");
  // The broken file lay in the same map during the runs before; its error comes out only when it
  // is itself loaded.
  expect(() => run('broken.js')).toThrow('line 1');
});
