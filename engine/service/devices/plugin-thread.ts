import { Worker } from 'node:worker_threads';
import { ZorbelError } from 'engine/protocol/error';
import {
  type FromPlugin,
  Outcome,
  type PluginClass,
  PluginMemory,
  type PluginRequest,
  type WantedInput,
} from './plugin-memory';

/** How long all other devices wait for one stretch of samples, and for one of a plug-in that is late each time. */
const kPatience = 500;
const kLeastPatience = 50;
/** After so many seconds without a sign of it a plug-in is taken for one in an endless loop, which keeps a processor busy. */
const kSecondsToAnswer = 30;

/**
 * One run of a device plug-in, in a thread of its own: whatever it does, the other devices go on sampling. An answer that is
 * late costs a gap: until it is there nothing more is asked, and nobody waits.
 */
export class PluginThread {
  private readonly memory = new PluginMemory();
  private readonly worker: Worker;
  private readonly open = new Map<number, { done: (result: never) => void; fail: (error: Error) => void }>();
  private lastId = 0;
  private lastQuestion = 0;
  private patience = kPatience;
  /** Why it has ended. Nothing while it runs. */
  private end: string | undefined;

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
    this.worker.on('message', (message: FromPlugin) => this.settle(message));
  }

  /** Has it look for its devices. Resolves when it has begun: to find them may take long, as in a network. */
  async search(): Promise<void> {
    let hasBegun = false;
    this.stopUnless(() => hasBegun, 'It did not come to an end when it was asked for its devices.');
    await this.request({ kind: 'search' });
    hasBegun = true;
  }

  /** What the last search has found. */
  found(): Promise<readonly PluginClass[]> {
    return this.request({ kind: 'found' });
  }

  call(serial: string, name: string, json: string, checkExistsOnly: boolean): Promise<string> {
    return this.request({ kind: 'call', serial, name, json, checkExistsOnly });
  }

  /** An answer is under way, and was not there in time. */
  get isLate(): boolean {
    return this.end === undefined && this.memory.outcome === Outcome.kAsked;
  }

  /** Samples that there are not are gaps. Answers what went wrong, if anything did. */
  fill(
    serial: string,
    input: WantedInput,
    out: Float32Array,
    firstSample: number,
    samplesPerSec: number,
  ): string | undefined {
    const { memory } = this;
    const most = memory.samples.length;
    let failure: string | undefined;
    for (let from = 0; from < out.length; from += most) {
      const count = Math.min(most, out.length - from);
      if (this.canBeAsked) this.ask(serial, input, count, firstSample + from, samplesPerSec);
      if (memory.outcome === Outcome.kEnded) this.stop(this.ownEnd);
      if (!this.canBeAsked) {
        out.fill(Number.NaN, from);
        return this.end ?? 'The plug-in of the device did not answer in time.';
      }
      if (memory.outcome === Outcome.kFailed) failure ??= memory.failure;
      out.set(memory.samples.subarray(0, count), from);
    }
    return failure;
  }

  stop(why = 'It was stopped.'): void {
    void this.worker.terminate();
    this.ended(why);
  }

  private get canBeAsked(): boolean {
    const { outcome } = this.memory;
    return this.end === undefined && outcome !== Outcome.kAsked && outcome !== Outcome.kEnded;
  }

  private ask(serial: string, input: WantedInput, count: number, firstSample: number, samplesPerSec: number): void {
    const question = ++this.lastQuestion;
    this.memory.ask(count, firstSample, samplesPerSec);
    this.worker.postMessage({ kind: 'fill', serial, input });
    if (this.memory.wait(this.patience) !== Outcome.kAsked) {
      this.patience = kPatience;
      return;
    }
    this.patience = Math.max(kLeastPatience, this.patience / 2);
    const isOver = () => question !== this.lastQuestion || !this.isLate;
    this.stopUnless(isOver, `It was stopped, since it gave no samples for ${kSecondsToAnswer} seconds.`);
  }

  /** Looks second by second: however long the computer sleeps, that is one of them. */
  private stopUnless(isOver: () => boolean, why: string, seconds = kSecondsToAnswer): void {
    const look = () => {
      if (this.end !== undefined || isOver()) return;
      if (seconds > 1) this.stopUnless(isOver, why, seconds - 1);
      else this.stop(why);
    };
    setTimeout(look, 1000).unref();
  }

  /** Answers at once when the thread has ended. */
  private request<Result>(request: PluginRequest): Promise<Result> {
    if (this.end !== undefined) return Promise.reject(this.failure);
    return new Promise((done, fail) => {
      const id = ++this.lastId;
      this.open.set(id, { done, fail });
      this.worker.postMessage({ ...request, id });
    });
  }

  /** What it has said as it ended. */
  private get ownEnd(): string {
    return `It has ended: ${this.memory.failure}`;
  }

  private get failure(): ZorbelError {
    return new ZorbelError(this.end ?? '', 'PLUGIN');
  }

  private settle(message: FromPlugin): void {
    const request = this.open.get(message.id);
    this.open.delete(message.id);
    if ('result' in message) request?.done(message.result as never);
    else request?.fail(new ZorbelError(message.error, 'DEVICE'));
  }

  private ended(why: string): void {
    if (this.end !== undefined) return;
    this.end = why;
    for (const { fail } of this.open.values()) fail(this.failure);
    this.open.clear();
    this.onEnded(why);
  }
}
