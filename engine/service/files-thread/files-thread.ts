import os from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import type { Worker } from 'node:worker_threads';
import { encodeFrame, titleOf } from 'engine/protocol/frames';
import { kReadAround } from 'engine/protocol/sample-messages';
import type { LiveStores } from '../samples/live-stores';
import type { Arrived, Client, Service } from '../service';
import type { BegunThread } from './begin-thread';
import type { Lateness } from './lateness';
import type { FilesThreadData, FromFiles, ToFiles } from './messages';

/** Milliseconds for which the page may stand still for a value under the pointer. */
const kPatienceOfPointer = 30;
/** Of samples that are on their way: those of hours, as a rule. */
const kMostBytesWaiting = os.totalmem() / 8;
/** Milliseconds without any news after which a drive counts as silent. */
const kPatienceWithDrives = 10_000;

/**
 * The road to a thread that has files. Whatever is handed over is taken there in the same order, so a question sees
 * everything that came before it. Nobody at this end waits.
 */
export class FilesThread {
  private readonly worker: Worker;
  private readonly replies = new Map<number, (bytes: Uint8Array) => void>();
  private lastQuestion = 0;
  private lastPage = 0;
  private page: Client | undefined;
  private lastNews = performance.now();
  private readonly whenNews = new Set<() => void>();
  private readonly hasEnded: Promise<void>;

  constructor(
    { worker, begin }: BegunThread,
    data: FilesThreadData,
    private readonly service: Service,
    private readonly lateness: Lateness,
    private readonly stores: Pick<LiveStores, 'take'>,
  ) {
    this.worker = worker;
    begin(data);
    this.worker.on('message', (message: FromFiles) => this.take(message));
    // As when it lacks memory. Nobody would ever get an answer; the next service opens the files again.
    this.worker.on('error', error => {
      console.error('The thread that has the files has failed:', error);
      service.die();
    });
    this.hasEnded = new Promise(resolve => this.worker.once('exit', () => resolve()));
  }

  /** Nothing has come from it for a while, although it has work: its drive may never answer. */
  get isStuck(): boolean {
    return this.lateness.isBehind && performance.now() - this.lastNews > kPatienceWithDrives;
  }

  readonly handOver = (message: ToFiles, transferred: ArrayBuffer[] = []): void => {
    if (!this.lateness.isBehind) this.lastNews = performance.now(); // it had nothing to tell of
    this.lateness.handedOver(message.kind === 'samples' ? message.items.byteLength : 0);
    this.worker.postMessage(message, transferred);
    if (message.kind === 'samples' && this.lateness.bytesWaiting > kMostBytesWaiting) {
      const reason = 'The drive is too slow for what is recorded, and the memory of the computer is full.';
      this.stores.take({ kind: 'not written', store: message.store, message: reason }, this.handOver);
    }
  };

  /** Resolves when it has got on with its work, or has none. */
  whenGettingOn(): Promise<void> {
    return this.lateness.isBehind ? this.nextNews() : Promise.resolve();
  }

  /** Resolves when everything is written, or when nothing has been for `patience` milliseconds: false then. */
  async end(patience: number): Promise<boolean> {
    this.handOver({ kind: 'end' });
    let hasEnded = false;
    void this.hasEnded.then(() => {
      hasEnded = true;
    });
    while (!hasEnded) {
      if (await Promise.race([this.hasEnded, this.nextNews(), wait(patience, true, { ref: false })])) return false;
    }
    return true;
  }

  private nextNews(): Promise<void> {
    return new Promise(resolve => this.whenNews.add(resolve));
  }

  turnTo(page: Client | undefined): void {
    this.page = page;
    this.replies.clear();
    this.handOver({ kind: 'page', page: ++this.lastPage, isThere: page !== undefined });
  }

  pass({ frame, id, reply }: Arrived): void {
    const { kind, name } = titleOf(frame);
    const question = ++this.lastQuestion;
    if (kind === 'ask') this.replies.set(question, name === kReadAround.name ? orNothing(reply) : reply);
    const own = new Uint8Array(frame);
    this.handOver({ kind: 'frame', frame: own, id, question }, [own.buffer]);
  }

  private take(message: FromFiles): void {
    this.lastNews = performance.now();
    for (const tell of this.whenNews) tell();
    this.whenNews.clear();
    switch (message.kind) {
      case 'reply':
        this.replies.get(message.question)?.(message.bytes);
        this.replies.delete(message.question);
        return;
      case 'to page':
        if (message.page === this.lastPage) this.page?.send(message.bytes);
        return;
      case 'at':
        this.lateness.at(message.file);
        return;
      case 'taken':
        this.lateness.taken(message.messages);
        return;
      case 'log':
        this.service.log(message.line);
        return;
      default:
        this.stores.take(message, this.handOver);
    }
  }
}

/** Whoever moves the pointer does not wait for a drive. */
function orNothing(reply: Arrived['reply']): Arrived['reply'] {
  let isLate = false;
  const timer = setTimeout(() => {
    isLate = true;
    reply(encodeFrame({ body: { starts: [], samples: [] } }));
  }, kPatienceOfPointer);
  return bytes => {
    clearTimeout(timer);
    if (!isLate) reply(bytes);
  };
}
