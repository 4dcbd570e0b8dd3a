/** One of the service's threads for calculations; started by `ThreadWorker`. */
import { parentPort, workerData } from 'node:worker_threads';
import { SharedAccess } from './shared-access';
import type { FromThread, ToThread } from './thread-worker';
import { type Advanced, CancelledError } from './work';
import { WorkerCore } from './worker-core';

const port = parentPort;
if (!port) throw new Error('This program is a worker thread of the engine service.');
const send = (message: FromThread, transferred: ArrayBuffer[] = []) => port.postMessage(message, transferred);
const core = new WorkerCore(new SharedAccess(workerData as SharedArrayBuffer, read => send({ read })));

port.on('message', (work: ToThread) => {
  try {
    const done = core.do(work);
    const { samples } = (done ?? {}) as Partial<Advanced>;
    send({ done }, samples ? [samples.buffer as ArrayBuffer] : []);
  } catch (error) {
    send({ failure: error instanceof Error ? error.message : String(error), isCancelled: error instanceof CancelledError });
  }
});
