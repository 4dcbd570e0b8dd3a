import { MessageChannel, Worker } from 'node:worker_threads';
import type { FilesThreadData } from './messages';

/** A thread that reads its program while it is still to be decided what it works for. */
export interface BegunThread {
  readonly worker: Worker;
  begin(data: FilesThreadData): void;
}

export function beginThread(script: URL): BegunThread {
  const { port1, port2 } = new MessageChannel();
  const worker = new Worker(script, { workerData: port2, transferList: [port2] });
  port1.unref();
  return { worker, begin: data => port1.postMessage(data) };
}
