import { Worker } from 'node:worker_threads';
import * as enums from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { SampleSource, UnitDriver } from './unit';

/** What plug-ins can import by name. All but the numbers belongs to the window, where the same file describes panels. */
const kLibraries = { 'zorbel-enums': { ...enums }, 'zorbel-sys': {}, Calculations: {}, CalculationApi: {} };

/** How long a plug-in may take for one stretch of samples before its device counts as hung. */
const kPatience = 500;
const kMaxSamples = 32_768;
/** Searches wait for a plug-in to load, so one that never does must be given up. */
const kLoadPatience = 30_000;

/**
 * The other side of the worker. It stands here as text, since Node.js starts workers from plain JavaScript and the service
 * is one bundled file.
 */
const kProgram = `
const fs = require('node:fs');
const { isBuiltin } = require('node:module');
const { dirname, join, resolve } = require('node:path');
const { compileFunction } = require('node:vm');
const { parentPort, workerData } = require('node:worker_threads');
const { path, scripts, libraries, shared } = workerData;
const control = new Int32Array(shared, 0, 8);
const rate = new Float64Array(shared, 32, 2);
const samples = new Float32Array(shared, 64);
const units = new Map();

const modules = new Map();
function run(file) {
  const known = modules.get(file);
  if (known) return known.exports;
  if (file.endsWith('.json')) return JSON.parse(fs.readFileSync(file, 'utf8'));
  const module = { exports: {} };
  modules.set(file, module);
  const load = name => {
    if (Object.hasOwn(libraries, name)) return libraries[name];
    if (isBuiltin(name)) return require(name);
    const whole = resolve(dirname(file), name);
    const candidates = name.startsWith('.') ? [whole, whole + '.js', whole + '.json', join(whole, 'index.js')] : [];
    const found = candidates.find(one => scripts.has(one) || (one.endsWith('.json') && fs.existsSync(one)));
    if (!found) throw new Error("Cannot find module '" + name + "' among the files that the user trusts.");
    return run(found);
  };
  const text = scripts.get(file).replace(/^\\uFEFF?#!/, '//');
  compileFunction(text, ['module', 'exports', 'require'], { filename: file })(module, module.exports, load);
  return module.exports;
}

async function load() {
  const { getDeviceClasses } = run(path);
  const classes = typeof getDeviceClasses === 'function' ? getDeviceClasses() : [];
  return classes.map(one => {
    const models = one.getDeviceModels?.() ?? [];
    for (const model of models) units.set(model.serial, { one, model });
    return {
      className: one.getDeviceClassName(),
      classGuid: one.getClassGuid?.() ?? '',
      models: JSON.parse(JSON.stringify(models)),
    };
  });
}

async function call({ serial, name, json, checkExistsOnly }) {
  const { one, model } = units.get(serial) ?? {};
  const owner = typeof model?.callFunction === 'function' ? model : one;
  if (typeof owner?.callFunction !== 'function') throw new Error('The device has no function "' + name + '".');
  const result = await owner.callFunction(name, json, checkExistsOnly);
  return typeof result === 'string' ? result : JSON.stringify(result ?? null);
}

function fill({ serial }) {
  const [, input, count] = control;
  const { one, model } = units.get(serial);
  const owner = typeof model.sample === 'function' ? model : one;
  for (let i = 0; i < count; i++) {
    samples[i] = owner.sample(input, (rate[0] + i) / rate[1]);
    // An infinite value is none: a gap.
    if (!Number.isFinite(samples[i])) samples[i] = NaN;
  }
}

parentPort.on('message', message => {
  if (message.kind === 'fill') {
    try { fill(message); Atomics.store(control, 0, 1); } catch { Atomics.store(control, 0, 2); }
    Atomics.notify(control, 0);
    return;
  }
  call(message).then(
    result => parentPort.postMessage({ id: message.id, result }),
    error => parentPort.postMessage({ id: message.id, error: String(error?.message ?? error) }),
  );
});
load().then(
  classes => parentPort.postMessage({ classes }),
  error => parentPort.postMessage({ error: String(error?.message ?? error) }),
);
`;

export interface PluginClass {
  className: string;
  classGuid: string;
  models: unknown[];
}

/** A device plug-in in a thread of its own: whatever it does, the other devices go on sampling. */
export class PluginWorker {
  private readonly shared = new SharedArrayBuffer(64 + 4 * kMaxSamples);
  private readonly control = new Int32Array(this.shared, 0, 8);
  private readonly rate = new Float64Array(this.shared, 32, 2);
  private readonly samples = new Float32Array(this.shared, 64);
  private readonly worker: Worker;
  private readonly open = new Map<number, { done: (result: string) => void; fail: (error: Error) => void }>();
  private lastId = 0;
  /** Rejects when the file cannot be read as a plug-in. */
  readonly classes: Promise<PluginClass[]>;

  /** Runs the texts that it is given, whatever the disk holds by now. */
  constructor(path: string, scripts: ReadonlyMap<string, string>) {
    this.worker = new Worker(kProgram, {
      eval: true,
      workerData: { path, scripts, libraries: kLibraries, shared: this.shared },
    });
    this.worker.unref();
    const loading = setTimeout(() => this.stop(), kLoadPatience);
    this.classes = new Promise((resolve, reject) => {
      this.worker.on(
        'message',
        (message: { id?: number; classes?: PluginClass[]; result?: string; error?: string }) => {
          if (message.id !== undefined) {
            const call = this.open.get(message.id);
            this.open.delete(message.id);
            if (message.error === undefined) call?.done(message.result ?? '');
            else call?.fail(new ZorbelError(message.error, 'DEVICE'));
          } else if (message.classes) {
            resolve(message.classes);
          } else {
            reject(new ZorbelError(`${path}: ${message.error}`, 'PLUGIN'));
          }
        },
      );
      const gone = (why: string) => {
        const error = new ZorbelError(`The device plug-in ${path} has ended${why}.`, 'PLUGIN');
        reject(error);
        for (const call of this.open.values()) call.fail(error);
        this.open.clear();
      };
      this.worker.on('error', error => gone(`: ${error.message}`));
      this.worker.on('exit', () => gone(''));
    });
    void this.classes.catch(() => {}).finally(() => clearTimeout(loading));
  }

  driver(serial: string): UnitDriver {
    return {
      source: (input, samplesPerSec) => this.source(serial, input, samplesPerSec),
      callFunction: (name, json, checkExistsOnly) =>
        new Promise((done, fail) => {
          const id = ++this.lastId;
          this.open.set(id, { done, fail });
          this.worker.postMessage({ kind: 'call', id, serial, name, json, checkExistsOnly });
        }),
    };
  }

  stop(): void {
    void this.worker.terminate();
  }

  /** Waits for the plug-in, since the samples of a block must arrive together; one that hangs is found out by the clock. */
  private source(serial: string, input: number, samplesPerSec: number): SampleSource {
    return {
      fill: (out, count, firstSample) => {
        for (let from = 0; from < count; from += kMaxSamples) {
          const length = Math.min(kMaxSamples, count - from);
          this.control.set([0, input, length]);
          this.rate.set([firstSample + from, samplesPerSec]);
          this.worker.postMessage({ kind: 'fill', serial });
          Atomics.wait(this.control, 0, 0, kPatience);
          const outcome = Atomics.load(this.control, 0);
          // It may be in an endless loop, which would keep a processor busy for good.
          if (outcome === 0) this.stop();
          if (outcome !== 1) throw new ZorbelError('The device does not answer.', 'DEVICE');
          out.set(this.samples.subarray(0, length), from);
        }
      },
    };
  }
}
