/** The main page's end of the bridge: two sockets, one of them held by a worker, for everything that leaves the page. */
import type { PageEngineRoad } from './engine-road';
import type { LongRun } from './host';
import {
  type HostAnswer,
  type HostQuestion,
  type LaterCallName,
  type NowAnswer,
  type NowCallName,
  type NowQuestion,
  trimArguments,
} from './host-calls';
import { HostError } from './host-error';
import { putBackText, takeOutText } from './long-text';
import { type MessageRecord, NamedMessages } from './named-messages';
import type { NowAsker } from './now-memory';
import { makeError } from './sent-error';
import {
  decodeMessage,
  encodeMessage,
  firstFreeLane,
  PartReceiver,
  PartSender,
  shellLane,
  type WireMessage,
} from './wire';

/**
 * A call of `callLater` that waits for its answer. `run` is kept to pass on progress and to ask
 * whether it is cancelled.
 */
interface OpenCall {
  resolve(result: unknown): void;
  reject(error: Error): void;
  run?: LongRun;
}

/**
 * Calls that must answer at once and all that goes to the engine leave through `asker`; later
 * calls and shell messages leave through `socket`. What `socket` brings in is sorted by kind in
 * `receive`.
 */
export class PageBridge {
  /**
   * This runs before the constructor's body sets `sender`, so the function looks it up only when a
   * record is posted.
   */
  readonly messages = new NamedMessages(record => this.send('shell', shellLane, record));
  readonly engine: PageEngineRoad;
  private readonly sender: PartSender;
  private readonly open = new Map<number, OpenCall>();
  /**
   * Engine messages that came before `listen` was called.
   */
  private readonly unheard: [message: unknown, bytes?: Uint8Array][] = [];
  private hearEngine: ((message: unknown, bytes?: Uint8Array) => void) | undefined;
  private lastCall = 0;

  /** `socket` is open and gives array buffers. */
  constructor(
    private readonly socket: WebSocket,
    private readonly asker: NowAsker,
  ) {
    this.sender = new PartSender(socket);
    const receiver = new PartReceiver(message => this.receive(decodeMessage(message)));
    socket.addEventListener('message', event => receiver.receive(new Uint8Array(event.data as ArrayBuffer)));
    socket.addEventListener('close', () => this.fail());
    this.engine = {
      send: (content, bytes) => this.asker.tell(encodeMessage({ kind: 'engine', content, bytes })),
      ask: (content, bytes) => {
        const answer = decodeMessage(this.asker.ask(encodeMessage({ kind: 'engine', content, bytes })));
        return { message: answer.content, bytes: answer.bytes };
      },
      listen: listener => {
        this.hearEngine = listener;
        // Timers let `listen` return before its listener hears the first waiting message.
        for (const message of this.unheard.splice(0)) setTimeout(() => listener(...message));
      },
    };
  }

  /**
   * Holds the whole page until the answer is there, and throws when the main process is gone or
   * silent for too long. An error in the answer is thrown here as if the call had failed locally.
   */
  callNow(call: NowCallName, args: readonly unknown[]): unknown {
    const { bytes, ...sent } = takeOutText(trimArguments(args));
    const question: NowQuestion = { call, args: sent };
    const answer = decodeMessage(this.asker.ask(encodeMessage({ kind: 'host', content: question, bytes })));
    const content = answer.content as NowAnswer;
    if ('error' in content) throw makeError(content.error);
    return putBackText(content.result, answer.bytes)[0];
  }

  /** In order with the calls that answer at once, but nobody waits for it. */
  tell(call: NowCallName, args: readonly unknown[]): void {
    // Posted under `noQuestion`, so neither a result nor an error comes back.
    const { bytes, ...sent } = takeOutText(args);
    const question: NowQuestion = { call, args: sent };
    this.asker.tell(encodeMessage({ kind: 'host', content: question, bytes }));
  }

  /** With `run` the call reports to it, and ends when it says that it is cancelled. */
  callLater(call: LaterCallName, args: readonly unknown[], run?: LongRun): Promise<unknown> {
    // 1 means open. `fail` runs when the socket closes, so a call entered after that would never
    // settle.
    if (this.socket.readyState !== 1) return Promise.reject(gone());
    const id = ++this.lastCall;
    // Entered before the question is sent, so that its answer finds it.
    const done = new Promise<unknown>((resolve, reject) => this.open.set(id, { resolve, reject, run }));
    const { bytes, ...sent } = takeOutText(trimArguments(args));
    this.ask({ id, call, args: sent, isLong: run && true }, bytes);
    if (!run?.cancelled) return done;
    // `run` can only be asked, it does not announce a cancel; hence the repeated look, which stops
    // once the call settles.
    const timer = setInterval(() => this.askWhetherCancelled(id, run), 100);
    return done.finally(() => clearInterval(timer));
  }

  private askWhetherCancelled(id: number, run: LongRun): void {
    // Does not settle the call: its promise still waits for the answer to `id`, or for the socket
    // to close.
    if (run.cancelled?.()) this.ask({ cancel: id });
  }

  private ask(question: HostQuestion, bytes?: Uint8Array): void {
    // A cancel takes the lane of its call: call 5 and the cancel of 5 both use `firstFreeLane +
    // 5`, while other calls have their own.
    const lane = 'id' in question ? question.id : question.cancel;
    this.send('host', firstFreeLane + lane, question, bytes);
  }

  private send(kind: WireMessage['kind'], lane: number, content: unknown, bytes?: Uint8Array): void {
    this.sender.send(lane, encodeMessage({ kind, content, bytes }));
  }

  private receive({ kind, content, bytes }: WireMessage): void {
    if (kind === 'shell') {
      this.messages.receive(content as MessageRecord);
    } else if (kind === 'host') {
      this.receiveAnswer(content as HostAnswer, bytes);
    } else if (this.hearEngine) {
      this.hearEngine(content, bytes);
    } else {
      this.unheard.push([content, bytes]);
    }
  }

  private receiveAnswer(answer: HostAnswer, bytes: Uint8Array | undefined): void {
    const call = this.open.get(answer.id);
    // The call has already been settled, so a late answer or progress report is dropped.
    if (!call) return;
    if ('progress' in answer) {
      call.run?.progress?.(...answer.progress);
      // Each report is also a chance to cancel, without waiting for the next tick of the timer.
      // The call stays open.
      if (call.run) this.askWhetherCancelled(answer.id, call.run);
      return;
    }
    // From here on the call is over. With an address the promise follows `fetchText`, so a failed
    // fetch rejects the call.
    this.open.delete(answer.id);
    if ('error' in answer) call.reject(makeError(answer.error));
    else if ('address' in answer) call.resolve(fetchText(answer.address));
    else call.resolve(putBackText(answer.result, bytes)[0]);
  }

  private fail(): void {
    // Copied and cleared first, so the calls are rejected once and nothing that arrives later
    // finds them.
    const calls = [...this.open.values()];
    this.open.clear();
    for (const call of calls) call.reject(gone());
    this.messages.fail(gone());
  }
}

async function fetchText(address: string): Promise<string> {
  try {
    const response = await fetch(address);
    // `fetch` does not reject on a status such as 404. Thrown inside the `try`, it becomes a
    // `HostError` like a broken connection.
    if (!response.ok) throw new Error(`The answer was ${response.status}`);
    // By default the decoder drops a byte order mark; `ignoreBOM` keeps it, so the text matches
    // the file.
    return new TextDecoder('utf-8', { ignoreBOM: true }).decode(await response.arrayBuffer());
  } catch (error) {
    throw new HostError(`The file could not be read to its end: ${(error as Error).message}`, 'EIO');
  }
}

/**
 * A function, so that each rejected call gets an error object of its own.
 */
const gone = () => new HostError('The main process is gone.', 'EHOST');
