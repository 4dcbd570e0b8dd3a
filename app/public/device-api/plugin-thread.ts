/**
 * The thread in which the engine runs one device plug-in; started by `PluginThread`. It has all modules of Node.js, and the
 * program's libraries by the names that they have in the window, where the same file describes panels.
 */
import fs from 'node:fs';
import { createRequire, isBuiltin } from 'node:module';
import { dirname, join, resolve } from 'node:path';
import { compileFunction } from 'node:vm';
import { parentPort, workerData } from 'node:worker_threads';
import type { InputModel } from 'engine/devices/device-model';
import {
  type FromPlugin,
  Outcome,
  type PluginClass,
  PluginMemory,
  type PluginRequest,
  type PluginThreadData,
  type ToPlugin,
  type WantedInput,
} from 'engine/service/devices/plugin-memory';
import { parsePluginModel } from 'engine/service/devices/plugin-model';
import * as zorbelEnums from 'libs/zorbel-sys/zorbel-enums';
import * as timePoints from './time-points';

const port = parentPort;
if (!port) throw new Error('This program is a thread of the engine service.');
const send = (message: FromPlugin) => port.postMessage(message);
const { path, scripts, shared } = workerData as PluginThreadData;
const memory = new PluginMemory(shared);

// Whoever waits for samples cannot see that the thread ends.
let end = 'process.exit() was called.';
process.on('uncaughtExceptionMonitor', error => {
  end = textOf(error);
});
process.on('exit', () => memory.answer(Outcome.kEnded, end));

// Modules

/** Calculations are the window's: a file that also offers some can be loaded here. */
const libraries: Record<string, unknown> = {
  'zorbel-enums': zorbelEnums,
  'zorbel-sys': { ...zorbelEnums, ...timePoints },
  Calculations: {},
  CalculationApi: {},
};
const modules = new Map<string, { exports: unknown }>();
const requireBuiltin = createRequire(import.meta.url);

function run(file: string): unknown {
  const known = modules.get(file);
  if (known) return known.exports;
  if (file.endsWith('.json')) return JSON.parse(fs.readFileSync(file, 'utf8'));
  const module = { exports: {} };
  modules.set(file, module);
  const text = (scripts.get(file) ?? '').replace(/^\uFEFF?#!/, '//');
  const names = ['module', 'exports', 'require', '__filename', '__dirname'];
  const load = (name: string) => loadFrom(dirname(file), name);
  compileFunction(text, names, { filename: file })(module, module.exports, load, file, dirname(file));
  return module.exports;
}

function loadFrom(folder: string, name: string): unknown {
  if (Object.hasOwn(libraries, name)) return libraries[name];
  if (isBuiltin(name)) return requireBuiltin(name);
  const whole = resolve(folder, name);
  const candidates = name.startsWith('.') ? [whole, `${whole}.js`, `${whole}.json`, join(whole, 'index.js')] : [];
  const found = candidates.find(one => scripts.has(one) || (one.endsWith('.json') && fs.existsSync(one)));
  if (!found) throw new Error(`Cannot find module '${name}' among the files that the user trusts.`);
  return run(found);
}

// Devices

type Work = (...args: unknown[]) => unknown;
type Part = { readonly sample?: Work; readonly callFunction?: Work };
interface DeviceClass extends Part {
  getDeviceClassName(): string;
  getClassGuid?(): string;
  getDeviceModels?(): Models | Promise<Models>;
}
type Models = (Part & { readonly serial: string })[];

/** Who samples and answers for each device, its model or else its class, and the inputs that it has now. */
const devices = new Map<string, { samples: Part; answers: Part; inputs: readonly InputModel[] }>();

const { getDeviceClasses } = run(path) as { getDeviceClasses?: () => DeviceClass[] };
const classes = getDeviceClasses?.() ?? [];

function search(): Promise<PluginClass[]> {
  return Promise.all(
    classes.map(async one => ({
      className: one.getDeviceClassName(),
      classGuid: one.getClassGuid?.() ?? '',
      devices: ((await one.getDeviceModels?.()) ?? []).map(device => {
        const samples = device.sample ? device : one;
        const model: unknown = JSON.parse(JSON.stringify(device));
        const read = parsePluginModel(model, '', '');
        const inputs = typeof read === 'string' ? [] : read.inputs;
        devices.set(device.serial, { samples, answers: device.callFunction ? device : one, inputs });
        return { model, canSample: typeof samples.sample === 'function' };
      }),
    })),
  );
}

/** One that is of another kind by now is not the same. */
function findInput(inputs: readonly InputModel[], { name, kind, namesakes }: WantedInput): number {
  const places = [...inputs.keys()].filter(place => inputs[place]?.name === name);
  const place = places[namesakes] ?? -1;
  return inputs[place]?.kind === kind ? place : -1;
}

/** A sample that fails is a gap, and those behind it are asked for all the same. Answers what went wrong first. */
function fill(serial: string, wanted: WantedInput): string | undefined {
  const { count, firstSample, samplesPerSec } = memory.question;
  const { samples } = memory;
  const device = devices.get(serial);
  const input = findInput(device?.inputs ?? [], wanted);
  if (input < 0) {
    samples.fill(Number.NaN, 0, count);
    return `The plug-in does not offer "${wanted.name}" any more.`;
  }
  const owner = device?.samples;
  let failure: string | undefined;
  for (let i = 0; i < count; i++) {
    try {
      const value = owner?.sample?.(input, (firstSample + i) / samplesPerSec) ?? Number.NaN;
      if (typeof value !== 'number') throw new Error(`sample() must answer a number, and not a ${typeof value}.`);
      samples[i] = value;
    } catch (error) {
      failure ??= textOf(error);
      samples[i] = Number.NaN;
    }
    if (!Number.isFinite(samples[i])) samples[i] = Number.NaN;
  }
  return failure;
}

let found: Promise<PluginClass[]> = Promise.resolve([]);

async function answer(request: PluginRequest): Promise<unknown> {
  switch (request.kind) {
    case 'search':
      found = search();
      found.catch(() => {}); // Whoever asks for what was found hears of it.
      return undefined;
    case 'found':
      return found;
    case 'call':
      return call(request);
  }
}

async function call({ serial, name, json, checkExistsOnly }: PluginRequest & { kind: 'call' }): Promise<string> {
  const owner = devices.get(serial)?.answers;
  if (!owner?.callFunction) throw new Error(`The device has no function "${name}".`);
  // To ask whether it is there runs nothing: a plug-in may take the name alone for the wish to do it.
  if (checkExistsOnly) return '';
  const result = await owner.callFunction(name, json);
  return typeof result === 'string' ? result : JSON.stringify(result ?? null);
}

/** Plug-ins can throw anything. */
function textOf(error: unknown): string {
  try {
    return error instanceof Error ? error.message || error.name : String(error);
  } catch {
    return 'Error';
  }
}

port.on('message', (message: ToPlugin) => {
  if (message.kind === 'fill') {
    const failure = fill(message.serial, message.input);
    memory.answer(failure === undefined ? Outcome.kFilled : Outcome.kFailed, failure);
    return;
  }
  const { id } = message;
  answer(message).then(
    result => send({ id, result }),
    error => send({ id, error: textOf(error) }),
  );
});
