import fs from 'node:fs';
import path from 'node:path';
import { ZorbelError } from 'engine/protocol/error';
import {
  type AskAnswer,
  decodeFrame,
  encodeFrame,
  type Failure,
  placeOf,
  type ToPage,
  type ToService,
  titleOf,
} from 'engine/protocol/frames';
import type { Call, Event, Post, Request } from 'engine/protocol/message';
import type { Clock } from './clock';
import { WorkNotes } from './work-notes';

/** The page at the other end of the road. */
export interface Client {
  send(frame: Uint8Array): void;
}

/** What `answerFirst` leaves to others. */
export const kOnward = Symbol('onward');

type Handler = (body: unknown) => unknown;
/** `reply` takes the answer to a message that the page waits for. */
export type Arrived = { frame: Uint8Array; id: number; reply: (answer: Uint8Array) => void };

/**
 * Takes the page's messages in the order in which they were sent, on whatever road each came, and hands them to the part
 * that registered for them. A message that fails or cannot be read ends alone: its sender gets the error, the service goes on.
 *
 * There is one page at a time. Without one, events are dropped and everything else goes on.
 */
export class Service {
  private readonly handlers = new Map<string, Handler>();
  private readonly firstHandlers = new Map<string, Handler>();
  private readonly early = new Map<number, Arrived>();
  private readonly goneHandlers: (() => void)[] = [];
  private readonly comeHandlers: ((page: Client) => void)[] = [];
  private passOn: ((message: Arrived) => void) | undefined;
  private nextOrder = 0;
  private client: Client | undefined;

  /** Texts of plug-in files that the user trusts, by path: nothing else may run. Absent in tests, where any file may. */
  offeredFiles: Map<string, string> | undefined;
  /** Device classes that the user has switched off. */
  disabledClasses: ReadonlySet<string> = new Set();
  /** The program of the threads that calculate; absent in tests, which need no other threads. */
  workerScript: URL | undefined;
  /** The program of the threads in which device plug-ins run; absent in tests without such plug-ins. */
  pluginScript: URL | undefined;
  /** Whoever begins what could end the service, and may be asked for again, notes it here. */
  notes = new WorkNotes();
  /** Ends the service without any care, as a crash would. */
  die: () => void = () => {};

  constructor(
    readonly clock: Clock,
    readonly log: (line: string) => void = () => {},
  ) {}

  /** For a call the handler must answer before it returns; for a request a promise will do. */
  answer<Question, Answer>(message: Call<Question, Answer>, handler: (question: Question) => Answer): void;
  answer<Question, Answer>(
    message: Request<Question, Answer>,
    handler: (question: Question) => Answer | Promise<Answer>,
  ): void;
  answer<Question, Answer>(
    message: Call<Question, Answer> | Request<Question, Answer>,
    handler: (question: Question) => unknown,
  ): void {
    this.handlers.set(message.name, body => handler(message.schema.parse(body)));
  }

  take<Content>(message: Post<Content>, handler: (content: Content) => void): void {
    this.handlers.set(message.name, body => handler(message.schema.parse(body)));
  }

  /**
   * For who has what somebody needs soonest, but not all that may be asked for: what it answers with `kOnward` goes to whoever
   * answers such messages.
   */
  answerFirst<Question, Answer>(
    message: Call<Question, Answer> | Request<Question, Answer>,
    handler: (question: Question) => Answer | typeof kOnward,
  ): void {
    this.firstHandlers.set(message.name, body => handler(message.schema.parse(body)));
  }

  /** Hears of a message that others take. */
  hear<Content>(
    message: Post<Content> | Call<Content, unknown> | Request<Content, unknown>,
    handler: (content: Content) => void,
  ): void {
    this.firstHandlers.set(message.name, body => {
      handler(message.schema.parse(body));
      return kOnward;
    });
  }

  /** What nobody here answers goes there as it came. */
  passOthersTo(passOn: (message: Arrived) => void): void {
    this.passOn = passOn;
  }

  send<Content>(event: Event<Content>, body: Content): void {
    this.tell({ kind: 'event', name: event.name, body });
  }

  /** The plug-in as the user trusts it, with all files that it can load. Nothing for one that is not. */
  trustedScripts(file: string): ReadonlyMap<string, string> | undefined {
    if (!this.offeredFiles) return new Map([[file, fs.readFileSync(file, 'utf8')]]);
    const folder = path.dirname(file) + path.sep;
    const scripts = new Map([...this.offeredFiles].filter(([other]) => other.startsWith(folder)));
    return scripts.has(file) ? scripts : undefined;
  }

  /** A page has come, perhaps in place of one that died; its numbers begin anew. */
  connect(client: Client): void {
    this.disconnect();
    this.early.clear();
    this.nextOrder = 0;
    this.client = client;
    for (const handler of this.comeHandlers) handler(client);
  }

  onPageCome(handler: (page: Client) => void): void {
    this.comeHandlers.push(handler);
  }

  /** What the page held is given back by the parts that registered here. */
  disconnect(): void {
    if (!this.client) return;
    this.client = undefined;
    for (const handler of this.goneHandlers) handler();
  }

  onPageGone(handler: () => void): void {
    this.goneHandlers.push(handler);
  }

  /** `reply` takes the answer to a message that the page waits for. */
  receive(frame: Uint8Array, reply: (answer: Uint8Array) => void): void {
    const place = placeOf(frame);
    if (!place) {
      reply(this.pack({ failure: this.toFailure('A message has no head.') }));
      return;
    }
    this.early.set(place.order, { frame, id: place.id, reply });
    for (let next = this.early.get(this.nextOrder); next; next = this.early.get(this.nextOrder)) {
      this.early.delete(this.nextOrder++);
      this.handle(next);
    }
  }

  /** For a message whose turn it is. */
  handle({ frame, id, reply }: Arrived): void {
    const { name } = titleOf(frame);
    if (this.passOn && !this.handlers.has(name) && !this.firstHandlers.has(name)) {
      this.passOn({ frame, id, reply });
      return;
    }
    const message = this.read(frame, id);
    const client = this.client;
    const settle = (answer: AskAnswer) => {
      // A page that came since knows nothing of this number.
      if (client === this.client) client?.send(this.pack({ kind: 'answer', id, ...answer }));
    };
    const answer = this.answerNow(message);
    if (answer.body === kOnward && this.passOn) {
      this.passOn({ frame, id, reply });
    } else if (message.kind === 'ask') {
      reply(this.pack(answer));
    } else if (message.kind === 'post') {
      if (answer.failure) this.log(`${message.name}: ${answer.failure.message}`);
    } else if (answer.body instanceof Promise) {
      answer.body.then(
        body => settle({ body }),
        error => settle({ failure: this.toFailure(error) }),
      );
    } else {
      settle(answer);
    }
  }

  private read(frame: Uint8Array, id: number): ToService {
    try {
      return decodeFrame<ToService>(frame);
    } catch (error) {
      this.log(`A message cannot be read: ${error}`);
      return { kind: id > 0 ? 'request' : 'ask', name: 'unreadable', body: undefined };
    }
  }

  private answerNow({ name, body }: ToService): AskAnswer {
    try {
      const first = this.firstHandlers.get(name)?.(body) ?? kOnward;
      if (first !== kOnward || (this.passOn && !this.handlers.has(name))) return { body: first };
      const handler = this.handlers.get(name);
      if (!handler) throw new ZorbelError(`The engine does not know "${name}".`, 'UNKNOWN');
      return { body: handler(body) };
    } catch (error) {
      return { failure: this.toFailure(error) };
    }
  }

  /** An answer may be too long for a message, or hold what none can carry. */
  private pack(answer: AskAnswer | Extract<ToPage, { kind: 'answer' }>): Uint8Array {
    try {
      return encodeFrame(answer);
    } catch (error) {
      return encodeFrame({ ...answer, body: undefined, failure: this.toFailure(error) });
    }
  }

  private toFailure(error: unknown): Failure {
    if (error instanceof ZorbelError) return { message: error.message, code: error.code };
    this.log(error instanceof Error ? (error.stack ?? error.message) : String(error));
    return { message: error instanceof Error ? error.message : String(error), code: 'ENGINE' };
  }

  private tell(message: ToPage): void {
    this.client?.send(encodeFrame(message));
  }
}
