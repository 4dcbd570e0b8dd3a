import { Worker } from 'node:worker_threads';
import { isBusy } from '../storage/may-write';
import { KeptResults } from './kept-results';
import { kSharedBytes, type ReadRequest, SharedAnswers } from './shared-access';
import { CancelledError, type Done, type StoredSamples, type Work } from './work';

/** Milliseconds until a file is tried again. */
const kPause = 200;

export type FromThread =
  | { read: ReadRequest }
  | { progress: number }
  | { done: Done[Work['kind']] }
  | { failure: string; isCancelled: boolean };

/** Does one piece of work at a time. */
export interface Calculator {
  onProgress: (progress: number) => void;
  do(work: Work): Promise<Done[Work['kind']]>;
  /** What it is at ends with an error as soon as it needs more samples. */
  cancel(): void;
  stop(): void;
}

/** A thread of its own for calculations. When it dies, the next piece of work gets a new one, which knows no series. */
export class ThreadWorker implements Calculator {
  onProgress: (progress: number) => void = () => {};
  private worker: Worker | undefined;
  private settle: { done: (result: Done[Work['kind']]) => void; fail: (error: Error) => void } | undefined;
  private isCancelled = false;
  /** Why samples could not be read: the thread only hears that it gets none. */
  private readFailure: Error | undefined;
  private readonly kept: KeptResults;

  constructor(
    private readonly script: URL,
    private readonly access: StoredSamples,
    private readonly onLost: () => void,
  ) {
    this.kept = new KeptResults(access);
  }

  do(work: Work): Promise<Done[Work['kind']]> {
    this.isCancelled = false;
    this.readFailure = undefined;
    return new Promise((done, fail) => {
      this.settle = { done, fail };
      this.start().postMessage(work, 'room' in work ? [work.room.buffer as ArrayBuffer] : []);
    });
  }

  cancel(): void {
    this.isCancelled = true;
    this.kept.end();
  }

  stop(): void {
    this.kept.end();
    void this.worker?.terminate();
    this.worker = undefined;
  }

  private start(): Worker {
    if (this.worker) return this.worker;
    const shared = new SharedArrayBuffer(kSharedBytes);
    const answers = new SharedAnswers(shared, this.access);
    const worker = new Worker(this.script, { workerData: shared });
    worker.unref();
    worker.on('message', (message: FromThread) => this.take(message, answers));
    const lost = (reason: string) => {
      if (this.worker !== worker) return;
      this.worker = undefined;
      this.kept.end();
      this.settle?.fail(new Error(`A calculation has ended unexpectedly: ${reason}`));
      this.onLost();
    };
    worker.on('error', error => lost(error.message));
    worker.on('exit', code => lost(`exit code ${code}`));
    this.worker = worker;
    return worker;
  }

  private take(message: FromThread, answers: SharedAnswers): void {
    if ('read' in message) {
      void this.read(message.read, answers);
      return;
    }
    if ('progress' in message) {
      this.onProgress(message.progress);
      return;
    }
    const { settle } = this;
    this.settle = undefined;
    this.kept.end();
    if ('done' in message) settle?.done(message.done);
    else if (message.isCancelled) settle?.fail(this.readFailure ?? new CancelledError());
    else settle?.fail(new Error(message.failure));
  }

  /** At once, unless results of a calculation must be waited for. */
  private async read(request: ReadRequest, answers: SharedAnswers): Promise<void> {
    if (this.isCancelled) {
      answers.cancel(request);
      return;
    }
    try {
      if (request.kind === 'need') await this.kept.need(request.piece);
      answers.answer(request);
    } catch (error) {
      if (isBusy(error)) {
        // Another program has the file for a moment.
        setTimeout(() => void this.read(request, answers), kPause);
        return;
      }
      // The file is damaged or gone; what needs it ends, and the thread goes on.
      if (request.room === 0) this.readFailure = error as Error;
      answers.cancel(request);
    }
  }
}
