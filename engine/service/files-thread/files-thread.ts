import os from 'node:os';
import { Worker } from 'node:worker_threads';
import { decodeFrame, encodeFrame, type ToService, titleOf } from 'engine/protocol/frames';
import { kReadAround, kValuesRead, type SamplesAround } from 'engine/protocol/sample-messages';
import type { Arrived, Client, Service } from '../service';
import type { Lateness } from './lateness';
import type { FilesThreadData, FromFiles, ToFiles } from './messages';

/** Milliseconds for which the page may stand still for a value under the pointer. */
const kPatienceOfPointer = 30;
/** Of samples that are on their way: those of hours, as a rule. */
const kMostBytesWaiting = os.totalmem() / 8;

/**
 * The road to the thread that has the files. Whatever is handed over is taken there in the same order, so a question sees
 * everything that came before it. Nobody at this end waits.
 */
export class FilesThread {
  private readonly worker: Worker;
  private readonly replies = new Map<number, (bytes: Uint8Array) => void>();
  private lastQuestion = 0;
  private lastPage = 0;
  private page: Client | undefined;
  private onProgress: () => void = () => {};
  private readonly hasEnded: Promise<void>;

  constructor(
    script: URL,
    data: FilesThreadData,
    private readonly service: Service,
    private readonly lateness: Lateness,
    private readonly tell: (message: FromFiles) => void,
  ) {
    this.worker = new Worker(script, { workerData: data });
    this.worker.on('message', (message: FromFiles) => this.take(message));
    this.worker.on('error', error => service.log(`The thread that has the files has failed: ${error.stack}`));
    this.hasEnded = new Promise(resolve => this.worker.once('exit', () => resolve()));
    service.passOthersTo(message => this.pass(message));
    service.onPageCome(page => this.turnTo(page));
    service.onPageGone(() => this.turnTo(undefined));
  }

  readonly handOver = (message: ToFiles, transferred: ArrayBuffer[] = []): void => {
    this.lateness.handedOver(message.kind === 'samples' ? message.samples.byteLength : 0);
    this.worker.postMessage(message, transferred);
    if (message.kind === 'samples' && this.lateness.bytesWaiting > kMostBytesWaiting) {
      const reason = 'The drive is too slow for what is recorded, and the memory of the computer is full.';
      this.tell({ kind: 'not written', store: message.store, message: reason });
    }
  };

  /** Resolves when everything is written, or when nothing has been for `patience` milliseconds: false then. */
  end(patience: number, tellProgress: () => void): Promise<boolean> {
    return new Promise(resolve => {
      let timer: NodeJS.Timeout | undefined;
      this.onProgress = () => {
        clearTimeout(timer);
        timer = setTimeout(() => resolve(false), patience);
        tellProgress();
      };
      void this.hasEnded.then(() => resolve(true));
      this.handOver({ kind: 'end' });
      this.onProgress();
    });
  }

  private turnTo(page: Client | undefined): void {
    this.page = page;
    this.replies.clear();
    this.handOver({ kind: 'page', page: ++this.lastPage, isThere: page !== undefined });
  }

  private pass({ frame, id, reply }: Arrived): void {
    const { kind, name } = titleOf(frame);
    const question = ++this.lastQuestion;
    if (kind === 'ask') this.replies.set(question, name === kReadAround.name ? this.orLater(frame, reply) : reply);
    const own = new Uint8Array(frame);
    this.handOver({ kind: 'frame', frame: own, id, question }, [own.buffer]);
  }

  /** Whoever moves the pointer does not wait for a drive: a value that is late is shown when it comes. */
  private orLater(frame: Uint8Array, reply: Arrived['reply']): Arrived['reply'] {
    const { places } = decodeFrame<ToService>(frame).body as { places: SamplesAround['places'] };
    let isLate = false;
    const timer = setTimeout(() => {
      isLate = true;
      reply(encodeFrame({ body: { starts: [], samples: [] } }));
    }, kPatienceOfPointer);
    return bytes => {
      clearTimeout(timer);
      if (!isLate) reply(bytes);
      else {
        const { body } = decodeFrame<{ body?: Omit<SamplesAround, 'places'> }>(bytes);
        if (body) this.service.send(kValuesRead, { places, ...body });
      }
    };
  }

  private take(message: FromFiles): void {
    this.onProgress();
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
        this.tell(message);
    }
  }
}
