/** The thread that waits for drives, and for nothing else. Started by `FilesThread`. */
import path from 'node:path';
import { type MessagePort, parentPort, workerData } from 'node:worker_threads';
import { getAppDataPath } from 'libs/varn-config/app-paths';
import { setHost } from 'shell/host/current-host';
import { createNodeHost } from 'shell/host/node-host';
import { Clock } from '../clock';
import { Service } from '../service';
import { surviveFailures } from '../service-log';
import { FileLock } from '../storage/file-lock';
import { WorkNotes } from '../work-notes';
import { FilesHalf } from './files-half';
import type { FilesThreadData, FromFiles, ToFiles } from './messages';
import { placeOfEngine } from './place';
import { WaitingMessages } from './waiting-messages';

/** Milliseconds for a former service to write what it has. */
const kPatience = 600_000;

const port = parentPort;
if (!port) throw new Error('This program is a thread of the engine service.');
const { facts, replacesSilent, firstNumber } = await new Promise<FilesThreadData>(resolve => {
  (workerData as MessagePort).once('message', resolve);
});
const tell = (message: FromFiles, transferred?: ArrayBuffer[]) => port.postMessage(message, transferred);
/** A frame was made for its receiver alone. */
const memoryOf = (frame: Uint8Array) => [frame.buffer as ArrayBuffer];
const log = (line: string) => tell({ kind: 'log', line });
surviveFailures(log);

setHost(createNodeHost({ facts }));
const place = takePlace();
const service = new Service(new Clock(), log);
service.workerScript = new URL('./engine-worker.js', import.meta.url);
service.notes = WorkNotes.inFile(path.join(getAppDataPath(), 'engine-work'), process.ppid);
const half = new FilesHalf(service, tell);
half.files.keepNumber(firstNumber);
const waiting = new WaitingMessages(port);
/**
 * Milliseconds of work between two looks at the clock, by which samples get into their files: a slow drive may never be done with the
 * messages. With shorter turns it would write samples alone that the next commit of the page takes along.
 */
const kTurn = 3000;
let nextTurn: NodeJS.Immediate | undefined;
let taken = 0;

port.on('message', (message: ToFiles) => {
  waiting.add(message);
  nextTurn ??= setImmediate(goOn);
});

function goOn(): void {
  nextTurn = setImmediate(goOn); // also when a message fails
  const end = performance.now() + kTurn;
  while (performance.now() < end) {
    const message = waiting.next();
    if (!message) {
      clearImmediate(nextTurn);
      nextTurn = undefined;
      return;
    }
    take(message);
  }
}

function take(message: ToFiles): void {
  if (taken++ === 0) setImmediate(tellOfTaken);
  if (message.kind === 'frame') {
    const { frame, id, question } = message;
    service.handle({ frame, id, reply: bytes => tell({ kind: 'reply', question, bytes }, memoryOf(bytes)) });
  } else if (message.kind === 'page') {
    const { page, isThere } = message;
    if (isThere) service.connect({ send: bytes => tell({ kind: 'to page', page, bytes }, memoryOf(bytes)) });
    else service.disconnect();
  } else if (message.kind === 'end') {
    half.close();
    place?.release();
    process.exit(0);
  } else {
    half.take(message);
  }
}

function tellOfTaken(): void {
  tell({ kind: 'taken', messages: taken });
  taken = 0;
}

/**
 * The service of a program that was killed ends by itself, but may still be writing when the program is started again: its
 * files are locked until then, and the project would not open. One that gets no further gives up its place.
 */
function takePlace(): FileLock | undefined {
  const giveUpAt = performance.now() + (replacesSilent ? 0 : kPatience);
  for (;;) {
    try {
      return FileLock.take(placeOfEngine(), 200);
    } catch (error) {
      if ((error as { code?: string }).code === 'LOCKED' && performance.now() < giveUpAt) {
        tell({ kind: 'taken', messages: 0 }); // nobody must think that this thread is stuck
        continue;
      }
      log(`A former service may still be running: ${error}`);
      return undefined;
    }
  }
}
