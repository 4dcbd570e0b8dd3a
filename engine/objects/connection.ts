import { ZorbelError } from 'engine/protocol/error';
import {
  type AskAnswer,
  decodeFrame,
  encodeFrame,
  type Failure,
  type ToPage,
  type ToService,
} from 'engine/protocol/frames';
import type { Call, Event, Post, Request } from 'engine/protocol/message';
import type { Cb } from 'engine/protocol/types';
import { turns } from './turns';

/** Carries frames to the service and back. Everything on one road keeps its order. */
export interface Road {
  send(frame: Uint8Array): void;
  /** Returns when the answer is there. */
  ask(frame: Uint8Array): Uint8Array;
  /** Called for each frame from the service. */
  onFrame: (frame: Uint8Array) => void;
  /** The service is gone: nothing sent from now on is answered. */
  onClosed: (reason: string, exitCode?: number) => void;
  /** Leads to a new service, after the former one was lost. */
  reopen(): void;
}

/**
 * How long a new service must have lived before the next one comes at once, unless somebody is in a hurry: one that dies as it
 * begins would do so for ever.
 */
const kTrialTime = 10_000;

type Open = { callback: (failure: Failure | undefined, body: unknown) => void };

/**
 * The page's half of the border. Messages reach the service in the order of these calls, whichever kind they are. Answers
 * and events arrive each in a turn of its own, in the order in which the service sent them; every request is answered
 * exactly once, with an error when the service dies first.
 */
export class Connection {
  readonly turns = turns;
  private order = 0;
  private lastId = 0;
  private readonly open = new Map<number, Open>();
  private readonly handlers = new Map<string, (body: unknown) => void>();
  private readonly closedHandlers: ((reason: string, exitCode: number) => void)[] = [];
  private readonly reopenedHandlers: (() => void)[] = [];
  private closedBecause: string | undefined;
  private isLost = false;
  /** Services that were lost. Whoever was answered with such a failure finds it counted. */
  numLost = 0;
  private reopenedAt = Number.NEGATIVE_INFINITY;
  /** Until the next service comes. */
  private pause: ReturnType<typeof setTimeout> | undefined;
  private readonly waiting: (() => void)[] = [];

  constructor(private readonly road: Road) {
    road.onFrame = frame => this.receive(decodeFrame<ToPage>(frame));
    road.onClosed = (reason, exitCode = 1) => this.close(reason, exitCode);
  }

  post<Content>(message: Post<Content>, body: Content): void {
    if (this.closedBecause) return;
    this.send({ kind: 'post', name: message.name, body });
  }

  /** Waits for the answer; throws what went wrong. */
  ask<Question, Answer>(message: Call<Question, Answer>, body: Question): Answer {
    if (this.closedBecause) throw new ZorbelError(this.closedBecause, 'SERVICE');
    const frame = encodeFrame({ kind: 'ask', name: message.name, body }, { order: this.order++, id: 0 });
    const answer = decodeFrame<AskAnswer>(this.wait(frame));
    if (answer.failure) throw toError(answer.failure);
    return answer.body as Answer;
  }

  /** The service may be dead before the road has told so. */
  private wait(frame: Uint8Array): Uint8Array {
    try {
      return this.road.ask(frame);
    } catch (error) {
      this.noteLoss();
      throw new ZorbelError(error instanceof Error ? error.message : String(error), 'SERVICE');
    }
  }

  request<Question, Answer>(
    message: Request<Question, Answer> | Call<Question, Answer>,
    body: Question,
    callback: Cb<Answer>,
  ): void {
    const done = (failure: Failure | undefined, answer: unknown) =>
      failure ? callback(toError(failure)) : callback(null, answer as Answer);
    if (this.closedBecause) {
      const failure = { message: this.closedBecause, code: 'SERVICE' };
      this.turns.add(() => done(failure, undefined));
      return;
    }
    const id = ++this.lastId;
    this.open.set(id, { callback: done });
    this.send({ kind: 'request', name: message.name, body }, id);
  }

  /** One handler for each event: the part of the page that holds the state which the event changes. */
  on<Content>(event: Event<Content>, handler: (body: Content) => void): void {
    this.handlers.set(event.name, handler as (body: unknown) => void);
  }

  /** A new service has taken the place of a lost one and knows nothing yet. Runs before anything else reaches it. */
  onReopened(handler: () => void): void {
    this.reopenedHandlers.push(handler);
  }

  /** At once while there is a service, else when the next one has all that the lost one had. */
  whenOpen(work: () => void): void {
    if (this.closedBecause) this.waiting.push(work);
    else work();
  }

  /** The next service comes a turn later, however short the life of the last one was. */
  hurry(): void {
    this.reopenedAt = Number.NEGATIVE_INFINITY;
    if (this.pause !== undefined) this.reopenAfter(0);
  }

  /** In a turn of its own, after all requests were answered with the reason. */
  onClosed(handler: (reason: string, exitCode: number) => void): void {
    this.closedHandlers.push(handler);
  }

  private send(message: ToService, id = 0): void {
    this.road.send(encodeFrame(message, { order: this.order++, id }));
  }

  private receive(message: ToPage): void {
    this.turns.add(() => {
      if (message.kind === 'event') {
        this.handlers.get(message.name)?.(message.body);
        return;
      }
      const open = this.open.get(message.id);
      this.open.delete(message.id);
      open?.callback(message.failure, message.body);
    });
  }

  private close(reason: string, exitCode: number): void {
    if (this.closedBecause) return;
    this.closedBecause = reason;
    this.noteLoss();
    // Behind the answers that have already come.
    this.turns.add(() => {
      const left = [...this.open.values()];
      this.open.clear();
      for (const { callback } of left) this.turns.add(() => callback({ message: reason, code: 'SERVICE' }, undefined));
      this.reopenAfter(this.reopenedAt + kTrialTime - performance.now());
      for (const handler of this.closedHandlers) this.turns.add(() => handler(reason, exitCode));
    });
  }

  private noteLoss(): void {
    if (!this.isLost) this.numLost++;
    this.isLost = true;
  }

  private reopenAfter(milliseconds: number): void {
    clearTimeout(this.pause);
    this.pause = milliseconds > 0 ? setTimeout(() => this.reopenAfter(0), milliseconds) : undefined;
    if (this.pause === undefined) this.turns.add(() => this.reopen());
  }

  private reopen(): void {
    if (!this.closedBecause) return;
    this.reopenedAt = performance.now();
    this.road.reopen();
    this.order = 0;
    this.closedBecause = undefined;
    this.isLost = false;
    for (const handler of this.reopenedHandlers) handler();
    for (const work of this.waiting.splice(0)) work();
  }
}

function toError(failure: Failure): ZorbelError {
  return new ZorbelError(failure.message, failure.code);
}
