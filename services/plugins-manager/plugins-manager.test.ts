/*
 * Tries the loading of plug-ins with real files in the folder of a test engine. The tests write
 * plug-ins there, load them through the manager's model or the functions beneath it, and look at
 * what is listed, registered or compiled. Before each test the engine and the host are set up anew
 * and the page's way of loading scripts is replaced; afterwards the preferences are emptied and
 * the engine is stopped. Authorisation belongs to the text of a file, so the order of writing,
 * authorising and loading matters throughout.
 */
import fs from 'node:fs';
import path from 'node:path';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import type { VarnPluginCalculationFunction } from 'libs/signal-calculation-plugins/calculation-function-plugin';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import type { ModuleFunction } from 'libs/varn-plugins/module-evaluation';
import { pageScripts } from 'libs/varn-plugins/offered-plugins';
import {
  establishTrustForPlugin,
  PluginIntegrity,
  rememberTrial,
  trustPlugin,
} from 'libs/varn-plugins/plugin-integrity';
import { getUserPluginsPath } from 'libs/varn-plugins/plugin-storage';
import { PluginsIO } from 'libs/varn-plugins/plugins-io';
import { makePluginDescriptor } from 'libs/varn-plugins/plugins-util';
import { getHost, setHost } from 'shell/host/current-host';
import { createNodeHost } from 'shell/host/node-host';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import 'services/channel-functions/channel-functions-service';
import { compileTypescript, kHashHeader } from './compile-typescript';
import { PluginsManagerModel } from './plugins-manager-model';
import { leaveOutHungPlugin, registerPluginClasses } from './register-plugins';

let engine: TestEngine;
beforeEach(() => {
  // Only where the environment has no window of its own.
  (globalThis as { window?: unknown }).window ??= globalThis;
  engine = startEngine();
  const host = createNodeHost({ folder: engine.folder });
  setHost(host);
  // As the page does, but for the server between them.
  pageScripts.load = async address => {
    // Evaluates the offered script in this process. It is expected to leave its module function in
    // the global __offered, under the address by which it is fetched in the next statement.
    new Function(host.offered.get(address)?.script ?? '')();
    return (globalThis as unknown as { __offered: Record<string, ModuleFunction> }).__offered[
      address
    ] as ModuleFunction;
  };
  // Answered by name, because running Loops.js here to find out would hang the test itself.
  pageScripts.endsInTime = async entry => entry !== 'Loops.js';
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(async () => {
  // The names of faulty plug-ins are kept in the preferences. Left there, they would keep the list
  // from opening by itself in a later test.
  getUserPreferencesStore().rxUserPreferences({});
  await engine.stop();
});

/**
 * What is given as `more` comes last in the object and so wins over what stands before it: with
 * 'apply: () => hang()' the first apply is replaced. Without it a trailing comma is left, which is
 * valid.
 */
const feature = (name: string, more = '') =>
  `{ name: '${name}', type: 'Channel Calculation Function', inputs: [], apply: () => 1, ${more} }`;
/**
 * The template joins the features with commas; without any the plug-in offers an empty list.
 */
const offering = (...features: string[]) => `exports.features = () => [${features}];`;

function write(name: string, text: string, isTrusted = true, kind = 'Calculations'): string {
  // Each plug-in has a folder of its own name: 'Works.js' goes to Calculations/Works/Works.js.
  const file = path.join(getUserPluginsPath(), kind, path.parse(name).name, name);
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(file, text);
  // After the writing, since it is the present content that is authorised. With isTrusted false,
  // an earlier authorisation stays but does not fit a changed text.
  if (isTrusted) trustPlugin(makePluginDescriptor(file));
  return file;
}

const plugins = ({ plugins }: PluginsManagerModel) => plugins.map(({ descriptor }) => descriptor.name);
/**
 * Those of the last pass and those that the engine has reported, as the list shows them.
 */
const errors = ({ pluginsWithErrors }: PluginsManagerModel) =>
  pluginsWithErrors.map(({ descriptor, type }) => `${descriptor.name}: ${type}`);

test('each plug-in that fails is listed, and the others are loaded', async () => {
  write('Works.js', offering(feature('Works')));
  write('Throws.js', `throw new Error('Out of order');`);
  // Not valid JavaScript, so it fails before any of it runs.
  write('NoScript.js', 'exports.features = ( => 3;');
  write('Loops.js', 'for (;;);');
  // Fails only when its features are read, and with null, which has no message to show.
  write('Getter.js', `Object.defineProperty(exports, 'features', { enumerable: true, get() { throw null; } });`);
  write('Stranger.js', offering(feature('Stranger')), false);
  const model = new PluginsManagerModel();
  await model.loadPlugins();
  // Waveforms is not written by this test and is loaded all the same.
  expect(plugins(model).toSorted()).toEqual(['Waveforms', 'Works']);
  expect(errors(model).toSorted()).toEqual([
    'Getter: unknown',
    'Loops: unknown',
    'NoScript: unknown',
    'Stranger: authentication',
    'Throws: unknown',
  ]);
  expect(model.pluginsPopup.showing).toBe(true);
  expect(getCalculationFunctionsCollection().byName('Works').name).toBe('Works');

  // Only what is new opens the list.
  model.pluginsPopup.show(false);
  // The same five names are in the preferences since the first pass, so none of them is new and
  // the list stays closed.
  await model.loadPlugins();
  expect([errors(model).length, model.pluginsPopup.showing]).toEqual([5, false]);
  // A plug-in that offers no features counts as an error: the sixth, and a new name, which opens
  // the list.
  write('Another.js', offering());
  await model.loadPlugins();
  expect([errors(model).length, model.pluginsPopup.showing]).toEqual([6, true]);

  // Another project of the same window has them, too. What has changed is loaded anew.
  write('Works.js', offering(feature('Works', `description: 'Better'`), feature('More')));
  const next = new PluginsManagerModel();
  await next.loadPlugins();
  // Plug-ins are listed by their own names and not by their features, so More does not appear
  // here.
  expect(plugins(next).toSorted()).toEqual(['Waveforms', 'Works']);
  expect(getFeaturesStore().get('Works')).toMatchObject({ description: 'Better' });
  expect(getFeaturesStore().get('More')).toBeDefined();

  // Changed without a word, and back again.
  const file = write('Works.js', offering(feature('Works')));
  await next.loadPlugins();
  // The new text was not authorised. The plug-in becomes an error and leaves the list of loaded
  // ones, although its former version had been loaded.
  write('Works.js', 'exports.features = () => [];', false);
  await next.loadPlugins();
  expect(plugins(next)).toEqual(['Waveforms']);
  // Written without authorising it again: this text was authorised before, and that counts once
  // more.
  fs.writeFileSync(file, offering(feature('Works')));
  await next.loadPlugins();
  expect(plugins(next).toSorted()).toEqual(['Waveforms', 'Works']);

  // Broken, and back again: the engine was given the broken one.
  write('Works.js', 'exports.features = ( => 3;');
  await next.loadPlugins();
  write('Works.js', offering(feature('Works')));
  // Set only after the broken pass, so that the calls it sees belong to the pass that follows.
  const offer = vi.spyOn(getHost(), 'offerScript');
  await next.loadPlugins();
  // The script has to be offered again although its text is one that was loaded earlier.
  expect(offer.mock.calls).toContainEqual([file, expect.any(String)]);

  getUserPreferencesStore().setUserPreference('loadplugins', false, false);
  // Stands in for the whole registration, which must not even be started when the preference is
  // off.
  const none = vi.fn();
  await next.loadPlugins(none);
  expect(none).not.toHaveBeenCalled();
});

test('while the list is open no row takes the place of another one', async () => {
  const first = write('First.js', offering(feature('First')), false);
  write('Second.js', offering(feature('Second')), false);
  const model = new PluginsManagerModel();
  await model.loadPlugins();
  const { pluginsPopup: list } = model;
  const rows = () => list.errorRows.map(({ descriptor, error }) => `${descriptor.name} ${error?.type ?? 'loaded'}`);
  expect(rows()).toEqual(['First authentication', 'Second authentication']);
  trustPlugin(makePluginDescriptor(first));
  write('Earlier.js', offering(), false);
  await model.loadPlugins();
  // First keeps its row as loaded although its error is gone, and Earlier is added at the end in
  // spite of its name.
  expect(rows()).toEqual(['First loaded', 'Second authentication', 'Earlier authentication']);
  list.show(false);
  list.show(true);
  // Opening the list again makes the rows anew: the loaded one is gone and Earlier comes before
  // Second.
  expect(rows()).toEqual(['Earlier authentication', 'Second authentication']);
});

test('a plug-in in which the window hung is left out until it has changed', async () => {
  const notes = new Map<string, string>();
  // Storage backed by a map, so that the test can take a copy of the notes and put them back.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => notes.get(key) ?? null,
    setItem: (key: string, text: string) => notes.set(key, text),
    removeItem: (key: string) => notes.delete(key),
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  // One start of the window: files read anew, the plug-in that hung left out, the rest registered.
  // It reads `file`, which is set further down but before the first call.
  const load = async () => {
    const io = await PluginsIO.readAll();
    leaveOutHungPlugin(io);
    const result = await registerPluginClasses([file], io, establishTrustForPlugin, () => false);
    return result.pluginsWithErrors.map(({ message }) => message);
  };
  // All that is left when the window ends in the middle of a call.
  const hang = vi.fn(() => [...notes]);
  vi.stubGlobal('hang', hang);
  const file = write('Hangs.js', offering(feature('Hangs', 'apply: () => hang()')));
  expect(await load()).toEqual([]);
  (getFeaturesStore().get('Hangs') as VarnPluginCalculationFunction).apply([], {});
  // The call has returned, so nothing is left that would blame the plug-in.
  expect(notes.size).toBe(0);

  getHost().facts.restartedAfter = 'hang';
  // Puts back the notes from the middle of the call, as if the window had never come out of it.
  for (const [key, note] of hang.mock.results[0]?.value ?? []) notes.set(key, note);
  // Twice, because the first start must not use up what is known about the plug-in: it stays out
  // at the next one, too.
  for (let start = 0; start < 2; start++) expect(await load()).toEqual([expect.stringContaining('come to an end')]);
  // Another text, and so no longer the plug-in that hung.
  write('Hangs.js', offering(feature('Hangs')));
  expect(await load()).toEqual([]);
});

test('TypeScript is compiled when it has changed, and only then', async () => {
  const compile = vi.spyOn(getHost(), 'compilePlugin');
  const load = async () => {
    const model = new PluginsManagerModel();
    await model.loadPlugins();
    return model.pluginsWithErrors.map(({ message }) => message);
  };
  const text = (type: string) => `const count: ${type} = 1; export const features = () => [${feature('Typed')}];`;
  write('Typed.ts', text('string'));
  expect(await load()).toEqual([expect.stringMatching(/^Typed\.ts\(1,7\): error TS2322: /)]);
  // The same message without another compilation: it was stored with the hash of these sources.
  expect(await load()).toHaveLength(1);
  expect(compile).toHaveBeenCalledTimes(1);

  const source = write('Typed.ts', text('number'));
  expect(await load()).toEqual([]);
  expect(compile).toHaveBeenCalledTimes(2);
  expect(getFeaturesStore().get('Typed')).toBeDefined();
  // The second argument of compilePlugin is the folder for the output.
  const [, output = ''] = compile.mock.lastCall ?? [];
  const compiled = path.join(output, 'Typed.js');
  // Two parts mean that the header is there exactly once; a second header would give three.
  expect(fs.readFileSync(compiled, 'utf8').split(kHashHeader)).toHaveLength(2);
  // The copy made for the compiler must be gone when it has finished.
  expect(
    fs.existsSync(path.join(output, '..', '..', '..', '..', 'plugins-staging', 'User', 'Calculations', 'Typed')),
  ).toBe(false);

  // As at the next start, and then with a compiled file that somebody has changed.
  expect((await compileTypescript(makePluginDescriptor(source))).entryPoint).toBe(compiled);
  expect(compile).toHaveBeenCalledTimes(2);
  // The first line with the hash of the sources stays as it was, so only the record of the first
  // run can tell that the file has changed. It is compiled again, which removes the addition.
  fs.appendFileSync(compiled, 'exports.features = () => [];');
  expect((await compileTypescript(makePluginDescriptor(source))).errors).toEqual([]);
  expect(compile).toHaveBeenCalledTimes(3);
  expect(fs.readFileSync(compiled, 'utf8')).not.toContain('=> [];');

  // A table is read as it is, without the compiler.
  const table = path.join(source, '..', 'table.json');
  write(
    'Typed.ts',
    `import table from './table.json'; ${text('number')} console.log([table.factor].findLast(Boolean));`,
  );
  // The first round compiles, because Typed.ts is new. In the second only the table differs, and
  // its text is copied beside the compiled file: four compilations in all, not five.
  for (const factor of [2, 7]) {
    fs.writeFileSync(table, JSON.stringify({ factor }));
    const { entryPoint = '', compiled: io } = await compileTypescript(makePluginDescriptor(source));
    expect(io?.readFileSync(path.join(entryPoint, '..', 'table.json'))).toContain(factor);
    // Without this record the second round would compile again, since a matching hash alone is not
    // enough.
    rememberTrial(makePluginDescriptor(entryPoint), new PluginsIO(), true); // as the window does when it has loaded it
  }
  expect(compile).toHaveBeenCalledTimes(4);

  // Its stack speaks of the compiled file.
  write('Typed.ts', "throw new Error('Out of order');");
  const model = new PluginsManagerModel();
  await model.loadPlugins();
  expect(model.pluginsWithErrors.map(({ descriptor }) => descriptor)).toEqual([
    { name: 'Typed', relPath: compiled, absolutePath: source },
  ]);
}, 60_000);

test('no plug-in takes the place of another one or of what is built in', async () => {
  const builtIn = getCalculationFunctionsCollection().byName('Derivative');
  write('Slope.js', offering(feature('Derivative')));
  write('First.js', offering(feature('Peaks')));
  // Loses Peaks to First but keeps Valleys: a clash concerns the one feature and not the whole
  // plug-in.
  write('Second.js', offering(feature('Peaks'), feature('Valleys')));
  const wave = `{ name: 'Ramp', type: 'Stimulator Waveform', inputs: [], apply: () => 1 }`;
  write('MyRamp.js', offering(wave), true, 'Stimulator Waveforms');
  // An instrument and its waveform, which waits to be authorized.
  write('Sine.js', `exports.getDeviceClasses = () => [{ getDeviceClassName: () => 'Sine' }];`, true, 'Devices');
  // Has the same name as the device but lies in another folder, so the two are listed with an
  // error each.
  write('Sine.js', offering(wave), false, 'Stimulator Waveforms');
  const model = new PluginsManagerModel();
  const messages = () =>
    model.pluginsWithErrors.map(({ descriptor, message }) => `${descriptor.name}: ${message}`).toSorted();
  await model.loadPlugins();
  // That the engine complains shows that it was asked to run the device.
  await vi.waitFor(() => expect(messages()).toHaveLength(5));
  expect(messages()).toEqual([
    expect.stringMatching(/^MyRamp: There is already a "Ramp"/),
    expect.stringMatching(/^Second: There is already a "Peaks"/),
    expect.stringMatching(/^Sine: .*trusted source/),
    'Sine: The engine was not told that the user trusts it.',
    expect.stringMatching(/^Slope: .*there is a built-in function of this name/),
  ]);
  // The very same object, not merely one of the same name.
  expect(getCalculationFunctionsCollection().byName('Derivative')).toBe(builtIn);
  expect(getFeaturesStore().get('Valleys')).toBeDefined();

  write('First.js', offering(feature('Summits')));
  await model.loadPlugins();
  // First has given up the name, so Second can have it at the next pass without being changed
  // itself.
  expect(messages().join()).not.toContain('Peaks');
});

test.each([
  ['Calculations', 2],
  ['Devices', 1],
])(
  'a changed table in "%s" is read when the list is opened, without a word of the user, but for devices',
  async (kind, times) => {
    // Both kinds offer the same type of feature; what differs is the folder they lie in. The
    // required './shape' is the table written below.
    const file = write('Shaped.js', `require('./shape'); ${offering(feature(kind))}`, true, kind);
    const table = path.join(path.dirname(file), 'shape.json');
    const seen: string[] = [];
    const pass = async (height: number) => {
      fs.writeFileSync(table, JSON.stringify({ height }));
      const io = await PluginsIO.readAll();
      // The check of the authorisation uses the same read files as the registration, so both judge
      // one state of the table.
      const { loaded, pluginsWithErrors } = await registerPluginClasses([file], io, descriptor =>
        establishTrustForPlugin(descriptor, undefined, new PluginIntegrity(io)),
      );
      expect(pluginsWithErrors).toEqual([]);
      // Holds the plug-in only for passes that have loaded it anew.
      seen.push(...loaded.map(({ descriptor }) => descriptor.name));
    };
    await pass(1);
    await pass(1);
    // The first pass loads the plug-in and the second, with an equal table, does not. The changed
    // height loads it again in Calculations, which makes two, but not in Devices, where it stays
    // at one and is no error either.
    await pass(2);
    expect(seen.length).toBe(times);
  },
);
