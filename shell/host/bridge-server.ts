/**
 * The main process's end of the bridge to the main page. How the local server uses it:
 *
 *     const bridge = new BridgeServer({ host, engine });
 *     embedPageStart(html, { facts, load: bridge.newLoad() })      // at every request for the main page
 *     bridge.expects(request.url)                                  // at every upgrade, after the server's own checks
 *     bridge.connect(webSocket, request.url)                       // `perMessageDeflate: false`
 *     host.offered.get(path)?.script                               // plug-in scripts the page may load
 *     bridge.takeLongText(path)                                    // the file whose text the page was promised there
 *
 * A page has two sockets, "/bridge/later" and "/bridge/now". Those of a newer load end those of the former page.
 */
import { randomBytes } from 'node:crypto';
import fs from 'node:fs/promises';
import type { RawData, WebSocket } from 'ws';
import type { EngineRoad } from './engine-road';
import { type AwaitedNowCalls, filesNowForPages } from './files-now-for-pages';
import type { LongRun, Path } from './host';
import {
  type HostAnswer,
  type HostQuestion,
  type LaterCallName,
  laterCallNames,
  type NowAnswer,
  type NowCallName,
  type NowQuestion,
  nowCallNames,
  trimArguments,
} from './host-calls';
import { HostError } from './host-error';
import { putBackText, takeOutText } from './long-text';
import { type MessageListener, type MessageRecord, NamedMessages } from './named-messages';
import type { NodeHost } from './node-host';
import { noQuestion } from './now-memory';
import { checkPath, protectedFolders } from './refusals';
import { report } from './report';
import { packError } from './sent-error';
import {
  decodeMessage,
  encodeMessage,
  engineLane,
  firstFreeLane,
  PartReceiver,
  PartSender,
  shellLane,
  type WireMessage,
} from './wire';

export interface BridgeOptions {
  host: NodeHost;
  engine?: EngineRoad;
}

type RoadName = 'later' | 'now';

/** Bytes from which on a text is fetched: the sockets copy it several times. */
const longText = 1 << 20;

interface Road {
  socket: WebSocket;
  sender: PartSender;
}

export class BridgeServer {
  private readonly nowCalls: AwaitedNowCalls;
  private readonly messages = new NamedMessages(record => this.post(record));
  /** For the next page, while there is none. */
  private readonly unsent: MessageRecord[] = [];
  private readonly cancelled = new Set<number>();
  /** Files by the address at which the page may fetch their text. */
  private readonly longTexts = new Map<string, Path>();
  private readonly holders = new HoldersOfPages((holder, on) => this.options.host.holdAwake(holder, on));
  private roads: Partial<Record<RoadName, Road>> = {};
  private load = '';
  private takenLoad = '';
  private readonly taken = new Set<RoadName>();
  private lastNowCall: Promise<void> = Promise.resolve();
  private lastLogEntry: Promise<void> = Promise.resolve();

  constructor(private readonly options: BridgeOptions) {
    this.nowCalls = filesNowForPages(protectedFolders(options.host.facts));
  }

  /** Whether a page holds both sockets. */
  get connected(): boolean {
    return !!this.roads.later && !!this.roads.now;
  }

  /** The name of the next load of the main page; from now on only its sockets are taken. */
  newLoad(): string {
    this.load = randomBytes(16).toString('hex');
    return this.load;
  }

  expects(address: string): boolean {
    return !!this.roadOf(address);
  }

  connect(socket: WebSocket, address: string): void {
    const name = this.roadOf(address);
    if (!name) {
      socket.terminate();
      return;
    }
    if (this.takenLoad !== this.load) {
      this.endRoads();
      this.takenLoad = this.load;
      this.taken.clear();
      this.longTexts.clear();
    }
    this.taken.add(name);
    const road = { socket, sender: new PartSender(socket) };
    this.roads[name] = road;
    const receiver = new PartReceiver((message, lane) =>
      name === 'later'
        ? this.takeLater(road, decodeMessage(message))
        : this.takeNow(road, decodeMessage(message), lane),
    );
    socket.on('message', (data: RawData) => {
      try {
        receiver.receive(data as Buffer);
      } catch (error) {
        report('A message of the page could not be read:', error);
      }
    });
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      if (this.roads[name] === road) this.endRoads();
    });
    if (name === 'later') {
      for (const record of this.unsent.splice(0)) this.post(record);
      this.options.engine?.connect((content, bytes) => road.sender.send(engineLane, encode('engine', content, bytes)));
    }
    if (this.connected) this.holders.pageBegins();
  }

  /** Messages of the page. A request is answered with the first listener's result, awaited. */
  on(name: string, listener: MessageListener): () => void {
    return this.messages.on(name, listener);
  }

  /** In order. Waits for the next page when there is none. */
  send(name: string, ...args: unknown[]): void {
    this.messages.send(name, ...args);
  }

  /** Rejects with the page's error, or "EHOST" when the page goes before it has answered. */
  request(name: string, ...args: unknown[]): Promise<unknown> {
    return this.messages.request(name, ...args);
  }

  /** The file whose text the page was promised at this address, once. */
  takeLongText(address: string): Path | undefined {
    const file = this.longTexts.get(address);
    this.longTexts.delete(address);
    return file;
  }

  /** Ends both sockets; no page is taken any more. */
  close(): void {
    this.load = '';
    this.endRoads();
    this.holders.end();
  }

  /** Each load has one socket of each name; a second one comes from somebody else. */
  private roadOf(address: string): RoadName | undefined {
    const { pathname, searchParams } = new URL(address, 'http://127.0.0.1');
    const name = (['later', 'now'] as const).find(road => pathname === `/bridge/${road}`);
    if (!name || !this.load || searchParams.get('load') !== this.load) return undefined;
    return this.takenLoad === this.load && this.taken.has(name) ? undefined : name;
  }

  private post(record: MessageRecord): void {
    if (this.roads.later) this.roads.later.sender.send(shellLane, encode('shell', record));
    else if (!('answer' in record)) this.unsent.push(record);
  }

  private takeLater(road: Road, message: WireMessage): void {
    if (message.kind === 'shell') this.messages.receive(message.content as MessageRecord);
    else void this.answerLater(road, message.content as HostQuestion, message.bytes);
  }

  private async answerLater(road: Road, question: HostQuestion, bytes?: Uint8Array): Promise<void> {
    if ('cancel' in question) {
      this.cancelled.add(question.cancel);
      return;
    }
    const { id, call, isLong } = question;
    const answer = (content: HostAnswer, text?: Uint8Array) =>
      road.sender.send(firstFreeLane + id, encode('host', content, text));
    const run: LongRun = {
      progress: (...progress) => answer({ id, progress }),
      cancelled: () => this.cancelled.has(id) || road.socket.readyState !== 1,
    };
    try {
      const args = putBackText(question.args, bytes);
      const address = call === 'loadText' && (await this.promiseLongText(args[0] as Path));
      if (address) return answer({ id, address });
      const value = await this.carryOutLater(call as LaterCallName, isLong ? [...args, run] : args);
      const { bytes: text, ...result } = takeOutText(trimArguments([value]));
      answer({ id, result }, text);
    } catch (error) {
      answer({ id, error: packError(error) });
    }
    this.cancelled.delete(id);
  }

  /** Nothing for a short text, and for a file that cannot be read, which the usual way says best. */
  private async promiseLongText(file: Path): Promise<string | undefined> {
    checkPath(file);
    const status = await fs.stat(file).catch(() => undefined);
    if (!status?.isFile() || status.size < longText) return undefined;
    const address = `/text/${randomBytes(16).toString('hex')}`;
    this.longTexts.set(address, file);
    return address;
  }

  private carryOutLater(call: LaterCallName, args: unknown[]): unknown {
    if (!laterCallNames.includes(call)) throw new HostError(`Refused: no such call, '${call}'`, 'EREFUSED');
    if (call === 'holdAwake') return this.holders.hold(String(args[0]), args[1] === true);
    if (call === 'offerScript') return this.offerScript(String(args[0]), String(args[1]));
    return (this.options.host[call] as (...args: unknown[]) => unknown)(...args);
  }

  /** The engine runs a plug-in file only after it was offered, and as it was then. */
  private async offerScript(file: Path, digest: string): Promise<string> {
    const { engine, host } = this.options;
    const address = await host.offerScript(file, digest);
    engine?.offerPlugin?.(file, host.offered.get(address)?.text ?? '');
    return address;
  }

  /** The page stands still until the answer is there, which travels in the lane of its question. */
  private takeNow(road: Road, { kind, content, bytes }: WireMessage, lane: number): void {
    if (kind === 'engine' && lane === noQuestion) {
      this.options.engine?.receive(content, bytes);
      return;
    }
    if (kind === 'engine') {
      const answer = (result: unknown, itsBytes?: Uint8Array) =>
        road.sender.send(lane, encode('engine', result, itsBytes));
      if (this.options.engine) this.options.engine.receive(content, bytes, answer);
      else answer(null);
      return;
    }
    if (lane === noQuestion) {
      // Entries of the log: the page stands still for what it asks, and shall not wait for them too.
      this.lastLogEntry = this.lastLogEntry.then(async () => {
        const { answer } = await this.carryOutNow(content as NowQuestion, bytes);
        if ('error' in answer) console.error('Not written:', answer.error.message);
      });
      return;
    }
    this.lastNowCall = this.lastNowCall.then(async () => {
      const { answer, text } = await this.carryOutNow(content as NowQuestion, bytes);
      road.sender.send(lane, encode('host', answer, text));
    });
  }

  private async carryOutNow(
    question: NowQuestion,
    bytes?: Uint8Array,
  ): Promise<{ answer: NowAnswer; text?: Uint8Array }> {
    const call = question.call as NowCallName;
    try {
      if (!nowCallNames.includes(call)) throw new HostError(`Refused: no such call, '${call}'`, 'EREFUSED');
      const carryOut = this.nowCalls[call] as (...args: unknown[]) => Promise<unknown>;
      const value = await carryOut(...putBackText(question.args, bytes));
      const { bytes: text, ...result } = takeOutText(trimArguments([value]));
      return { answer: { result }, text };
    } catch (error) {
      return { answer: { error: packError(error) } };
    }
  }

  private endRoads(): void {
    const sockets = Object.values(this.roads).map(road => road.socket);
    this.roads = {};
    for (const socket of sockets) socket.terminate();
    this.messages.fail(new HostError('The window closed before it answered.', 'EHOST'));
  }
}

function encode(kind: WireMessage['kind'], content: unknown, bytes?: Uint8Array): Uint8Array {
  return encodeMessage({ kind, content, bytes });
}

/**
 * Who keeps the computer awake. The recordings of a page that died go on, so what it held ends only a minute after its
 * successor has loaded, unless that holds it anew.
 */
class HoldersOfPages {
  private readonly held = new Map<string, number>();
  private page = 0;
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly holdAwake: (holder: string, on: boolean) => void) {}

  hold(holder: string, on: boolean): void {
    if (on) this.held.set(holder, this.page);
    else this.held.delete(holder);
    this.holdAwake(holder, on);
  }

  pageBegins(): void {
    const page = ++this.page;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      for (const [holder, itsPage] of this.held) if (itsPage < page) this.hold(holder, false);
    }, 60_000);
    this.timer.unref();
  }

  end(): void {
    clearTimeout(this.timer);
  }
}
