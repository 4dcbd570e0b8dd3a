/** One of the service's threads for calculations and exports; started by `ThreadWorker`. */
import { parentPort, workerData } from 'node:worker_threads';
import { SharedAccess } from './shared-access';
import type { FromThread } from './thread-worker';
import { type Advanced, CancelledError, type Work } from './work';
import { WorkerCore } from './worker-core';

const port = parentPort;
if (!port) throw new Error('This program is a worker thread of the engine service.');
const send = (message: FromThread, transferred: ArrayBuffer[] = []) => port.postMessage(message, transferred);
const core = new WorkerCore(new SharedAccess(workerData as SharedArrayBuffer, read => send({ read })), progress =>
  send({ progress }),
);

port.on('message', async (work: Work) => {
  try {
    const done = await core.do(work);
    const { samples } = (typeof done === 'object' ? done : {}) as Partial<Advanced>;
    send({ done }, samples ? [samples.buffer as ArrayBuffer] : []);
  } catch (error) {
    const failure = error instanceof Error ? error.message : String(error);
    send({ failure, isCancelled: error instanceof CancelledError });
  }
});
