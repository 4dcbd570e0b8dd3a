/**
 * The engine service as a process of its own, begun by `start.ts` for the main process, which also carries the messages between it and
 * the page. It outlives pages, and ends by itself when the main process is gone.
 *
 * This thread has the devices, the stimuli and the road to the page, and never waits for a drive: files have a thread of their own.
 */

import { kNameLog } from 'engine/protocol/service-messages';
import { getZorbelLoggingPath } from 'libs/varn-config/app-paths';
import { setHost } from 'shell/host/current-host';
import type { FromEngineService, ToEngineService } from 'shell/host/engine-service-records';
import { createNodeHost } from 'shell/host/node-host';
import { startAwakeTime } from './awake-time';
import { Clock } from './clock';
import type { BegunThread } from './files-thread/begin-thread';
import { FilesThread } from './files-thread/files-thread';
import { FilesThreads } from './files-thread/files-threads';
import { Lateness } from './files-thread/lateness';
import { leavePlace } from './files-thread/place';
import { type LiveParts, registerLiveParts } from './parts';
import { Service } from './service';
import { ServiceLog, surviveFailures } from './service-log';
import { WorkNotes } from './work-notes';

/** Milliseconds for the next commit at the end of the program. */
const kPatience = 60_000;
/** More than anybody opens. */
const kFilesPerThread = 1e6;

let service: Service | undefined;
let log: ServiceLog | undefined;
let live: LiveParts | undefined;
let files: FilesThreads | undefined;

export interface Threads {
  /** Reading its program already. */
  first: BegunThread;
  beginFiles(): BegunThread;
  pluginScript: URL;
}

export function serve(threads: Threads): void {
  process.on('message', record => take(record as ToEngineService, threads));
  process.on('disconnect', end);
  // The main process tells when to end; a signal from a terminal reaches both.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => {});
}

function take(record: ToEngineService, threads: Threads): void {
  if (record.kind === 'start') start(record, threads);
  else if (record.kind === 'are you there') {
    const isStimulating = live?.devices.sampler.isStimulating ?? false;
    send({ kind: 'here', isStuck: files?.areStuck ?? false, isStimulating });
  } else if (record.kind === 'stop stimuli') live?.devices.sampler.stopUnshownStimuli([]);
  else if (record.kind === 'do files get on') void files?.whenGettingOn().then(() => send({ kind: 'files get on' }));
  else if (record.kind === 'end') void end();
  else if (record.kind === 'plug-in') service?.offeredFiles?.set(record.file, record.text);
  else if (record.kind === 'page') {
    if (record.state === 'began') service?.connect({ send: bytes => send({ kind: 'message', message: null, bytes }) });
    else service?.disconnect();
  } else if (record.bytes) {
    const { ask } = record;
    service?.receive(record.bytes, bytes => ask !== undefined && send({ kind: 'answer', ask, message: null, bytes }));
  }
}

function start(
  { facts, replacesSilent, notes }: Extract<ToEngineService, { kind: 'start' }>,
  { first, beginFiles, pluginScript }: Threads,
): void {
  setHost(createNodeHost({ facts }));
  log = new ServiceLog(getZorbelLoggingPath());
  const { write } = log;
  service = new Service(new Clock(1, startAwakeTime()), write);
  service.offeredFiles = new Map();
  service.pluginScript = pluginScript;
  service.die = () => process.kill(process.pid, 'SIGKILL');
  service.notes = new WorkNotes(notes, text => send({ kind: 'notes', notes: text }));
  service.take(kNameLog, ({ fileName }) => log?.rename(fileName));
  const parts = registerLiveParts(service, () => threads.handOver);
  live = parts;
  const own = service;
  const tellOfLate = (file: string | undefined) => send({ kind: 'late', file });
  let numStarted = 0;
  const threads: FilesThreads = new FilesThreads(service, parts.stores, isFirst => {
    const data = { facts, replacesSilent: replacesSilent || !isFirst, firstNumber: kFilesPerThread * numStarted++ };
    return new FilesThread(
      isFirst ? first : beginFiles(),
      data,
      own,
      new Lateness(own.clock, tellOfLate),
      parts.stores,
    );
  });
  files = threads;
  surviveFailures(write);
}

/** Ends runs like a user's stop and writes everything. */
async function end(): Promise<void> {
  live?.devices.close();
  const isWritten = await files?.end(kPatience);
  if (!isWritten) leavePlace();
  await log?.flush();
  // A plug-in that reads an instrument which is silent would keep an orderly end waiting.
  process.kill(process.pid, 'SIGKILL');
}

function send(record: FromEngineService): void {
  // The callback takes the error of a channel that has just closed.
  if (process.connected) process.send?.(record, undefined, undefined, () => {});
}
