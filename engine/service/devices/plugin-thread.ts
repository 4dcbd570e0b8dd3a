import { Worker } from 'node:worker_threads';
import { ZorbelError } from 'engine/protocol/error';
import { type FromPlugin, Outcome, type PluginClass, PluginMemory, type ToPlugin } from './plugin-memory';

/** How long a plug-in may take for one stretch of samples: all other devices wait for it. */
const kPatience = 500;
/** Searches wait for a plug-in to load, so one that never does must be given up. */
const kLoadPatience = 30_000;

/** One run of a device plug-in, in a thread of its own: whatever it does, the other devices go on sampling. */
export class PluginThread {
  private readonly memory = new PluginMemory();
  private readonly worker: Worker;
  private readonly open = new Map<number, { done: (result: string) => void; fail: (error: Error) => void }>();
  private lastId = 0;
  /** Why it has ended. Nothing while it runs. */
  private end: string | undefined;
  /** Rejects when the file cannot be read as a plug-in. */
  readonly classes: Promise<readonly PluginClass[]>;

  constructor(
    program: URL,
    path: string,
    scripts: ReadonlyMap<string, string>,
    /** Called once, also for a thread that was stopped. */
    private readonly onEnded: (why: string) => void,
  ) {
    this.worker = new Worker(program, { workerData: { path, scripts, shared: this.memory.shared } });
    this.worker.unref();
    this.worker.on('error', error => this.ended(`It has ended: ${error instanceof Error ? error.message : error}`));
    this.worker.on('exit', () => this.ended(this.ownEnd));
    const loading = setTimeout(() => this.stop('It did not come to an end while it was loaded.'), kLoadPatience);
    this.classes = new Promise((resolve, reject) => {
      this.worker.on('message', (message: FromPlugin) => {
        if (message.kind === 'loaded') resolve(message.classes);
        else if (message.kind === 'not loaded') reject(new ZorbelError(message.error, 'PLUGIN'));
        else this.settle(message);
      });
      this.worker.on('exit', () => reject(this.failure));
    });
    void this.classes.catch(() => {}).finally(() => clearTimeout(loading));
  }

  /** Answers at once when the thread has ended. */
  call(serial: string, name: string, json: string, checkExistsOnly: boolean): Promise<string> {
    if (this.end !== undefined) return Promise.reject(this.failure);
    return new Promise((done, fail) => {
      const id = ++this.lastId;
      this.open.set(id, { done, fail });
      this.post({ kind: 'call', id, serial, name, json, checkExistsOnly });
    });
  }

  /** Samples that there are not are gaps. Answers what went wrong, if anything did. */
  fill(
    serial: string,
    input: number,
    out: Float32Array,
    firstSample: number,
    samplesPerSec: number,
  ): string | undefined {
    const { memory } = this;
    const most = memory.samples.length;
    let failure: string | undefined;
    for (let from = 0; from < out.length; from += most) {
      const count = Math.min(most, out.length - from);
      memory.ask(input, count, firstSample + from, samplesPerSec);
      this.post({ kind: 'fill', serial });
      const outcome = this.end === undefined ? memory.wait(kPatience) : Outcome.kNone;
      if (outcome === Outcome.kNone || outcome === Outcome.kEnded) {
        // One that does not answer may be in an endless loop, which would keep a processor busy for good.
        const isMute = outcome === Outcome.kNone;
        this.stop(isMute ? 'It was stopped, since it gave no samples for half a second.' : this.ownEnd);
        out.fill(Number.NaN, from);
        return this.end;
      }
      if (outcome === Outcome.kFailed) failure ??= memory.failure;
      out.set(memory.samples.subarray(0, count), from);
    }
    return failure;
  }

  stop(why = 'It was stopped.'): void {
    void this.worker.terminate();
    this.ended(why);
  }

  private post(message: ToPlugin): void {
    this.worker.postMessage(message);
  }

  /** What it has said as it ended. */
  private get ownEnd(): string {
    return `It has ended: ${this.memory.failure}`;
  }

  private get failure(): ZorbelError {
    return new ZorbelError(this.end ?? '', 'PLUGIN');
  }

  private settle(message: Extract<FromPlugin, { id: number }>): void {
    const call = this.open.get(message.id);
    this.open.delete(message.id);
    if (message.kind === 'answer') call?.done(message.result);
    else call?.fail(new ZorbelError(message.error, 'DEVICE'));
  }

  private ended(why: string): void {
    if (this.end !== undefined) return;
    this.end = why;
    for (const { fail } of this.open.values()) fail(this.failure);
    this.open.clear();
    this.onEnded(why);
  }
}
