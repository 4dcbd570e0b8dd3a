import type { Calculator } from './thread-worker';
import type { Done, SampleAccess, Work } from './work';
import { WorkerCore } from './worker-core';

/** Does the same work in the service's own thread, a piece in each turn: tests need no other threads. */
export class InlineWorker implements Calculator {
  private readonly core: WorkerCore;

  constructor(access: SampleAccess) {
    this.core = new WorkerCore(access);
  }

  do(work: Work): Promise<Done[Work['kind']]> {
    return new Promise((done, fail) => {
      setImmediate(() => {
        try {
          done(this.core.do(work));
        } catch (error) {
          fail(error as Error);
        }
      });
    });
  }

  cancel(): void {}

  stop(): void {}
}
