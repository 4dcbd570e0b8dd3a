/** One of the service's threads for calculations and exports; started by `ThreadWorker`. */
import { parentPort, workerData } from 'node:worker_threads';
import { SharedAccess } from './shared-access';
import type { FromThread } from './thread-worker';
import { type Advanced, CancelledError, type Work } from './work';
import { WorkerCore } from './worker-core';

const port = parentPort;
if (!port) throw new Error('This program is a worker thread of the engine service.');
const send = (message: FromThread, transferred: ArrayBuffer[] = []) => port.postMessage(message, transferred);
/**
 * Requests leave as messages, but answers come through the shared memory, because a thread that
 * waits inside a calculation cannot take messages.
 */
const access = new SharedAccess(workerData as SharedArrayBuffer, read => send({ read }));
const core = new WorkerCore(access, progress => send({ progress }));

port.on('message', async (work: Work) => {
  // Only a further step of a begun series may use what the access remembers; all other work starts
  // afresh.
  const goesOn = work.kind === 'advance' && !work.begin;
  if (!goesOn) access.forget();
  try {
    const done = await core.do(work);
    const { samples, summary } = (typeof done === 'object' ? done : {}) as Partial<Advanced>;
    // These buffers are moved instead of copied and cannot be used here afterwards. Moments are
    // not listed, so they are copied.
    const items = [samples, ...(summary?.coarser ?? [])];
    send(
      { done },
      items.flatMap(array => (array ? [array.buffer as ArrayBuffer] : [])),
    );
  } catch (error) {
    const failure = error instanceof Error ? error.message : String(error);
    // The flag carries the kind of error across, as only its text is sent.
    send({ failure, isCancelled: error instanceof CancelledError });
  }
});
