/**
 * The engine service as a process of its own, started by the main process, which also carries the messages between it and
 * the page. It outlives pages, and ends by itself when the main process is gone.
 */

import path from 'node:path';
import { kNameLog } from 'engine/protocol/service-messages';
import { getAppDataPath, getZorbelLoggingPath } from 'libs/varn-config/app-paths';
import { setHost } from 'shell/host/current-host';
import type { FromEngineService, ToEngineService } from 'shell/host/engine-service-records';
import type { Facts } from 'shell/host/host';
import { createNodeHost } from 'shell/host/node-host';
import { startAwakeTime } from './awake-time';
import { Clock } from './clock';
import { type Parts, registerParts } from './parts';
import { Service } from './service';
import { ServiceLog } from './service-log';
import { FileLock } from './storage/file-lock';
import { WorkNotes } from './work-notes';

/** Milliseconds for a former service to write what it has; the main process gives it as many. */
const kPatience = 30_000;

let place: FileLock | undefined;
let service: Service | undefined;
let parts: Parts | undefined;

process.on('message', record => take(record as ToEngineService));
process.on('disconnect', end);
// The main process tells when to end; a signal from a terminal reaches both.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => {});

function take(record: ToEngineService): void {
  if (record.kind === 'start') start(record.facts, record.replacesSilent ? 0 : kPatience);
  else if (record.kind === 'are you there') send({ kind: 'here' });
  else if (record.kind === 'end') end();
  else if (record.kind === 'plug-in') service?.offeredFiles?.set(record.file, record.text);
  else if (record.kind === 'page') {
    if (record.state === 'began') service?.connect({ send: bytes => send({ kind: 'message', message: null, bytes }) });
    else service?.disconnect();
  } else if (record.bytes) {
    const { ask } = record;
    service?.receive(record.bytes, bytes => ask !== undefined && send({ kind: 'answer', ask, message: null, bytes }));
  }
}

function start(facts: Facts, patience: number): void {
  setHost(createNodeHost({ facts }));
  const log = new ServiceLog(getZorbelLoggingPath());
  place = takePlace(log, patience);
  service = new Service(new Clock(1, startAwakeTime()), log.write);
  service.offeredFiles = new Map();
  service.workerScript = new URL('./engine-worker.js', import.meta.url);
  service.pluginScript = new URL('./engine-plugin.js', import.meta.url);
  service.die = () => process.kill(process.pid, 'SIGKILL');
  service.notes = new WorkNotes(path.join(getAppDataPath(), 'engine-work'), process.ppid);
  parts = registerParts(service);
  parts.files.watchDrives(file => send({ kind: 'writing', file }));
  service.take(kNameLog, ({ fileName }) => log.rename(fileName));
  // No reason to end a recording: what fails within a run ends that run with a message.
  for (const event of ['unhandledRejection', 'uncaughtException'] as const) {
    process.on(event, error => log.write(error instanceof Error ? (error.stack ?? error.message) : String(error)));
  }
}

/**
 * The service of a program that was killed ends by itself, but may still be writing when the program is started again: its
 * files are locked until then, and the project would not open.
 */
function takePlace(log: ServiceLog, patience: number): FileLock | undefined {
  try {
    return FileLock.take(path.join(getAppDataPath(), 'engine'), patience);
  } catch (error) {
    log.write(`A former service may still be running: ${error}`);
    return undefined;
  }
}

/** Ends runs like a user's stop and writes everything. */
function end(): void {
  try {
    parts?.close();
    place?.release();
  } finally {
    process.exit(0);
  }
}

function send(record: FromEngineService): void {
  // The callback takes the error of a channel that has just closed.
  if (process.connected) process.send?.(record, undefined, undefined, () => {});
}
