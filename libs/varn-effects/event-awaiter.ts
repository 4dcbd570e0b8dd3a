import type { SysEventType } from 'engine/protocol/enums';
import { PromiseWithResolve } from 'libs/utility/promise';

type EventValidation<Data> = (data: Data) => boolean;

interface Waiter<Data> {
  readonly done: PromiseWithResolve;
  readonly eventValidation: EventValidation<Data> | undefined;
}

/**
 * Lets callers wait for the next event of a type from the engine. Its owner passes the events on, and tells when the engine
 * has given up on one; a wait ends in no other way.
 */
export class EventAwaiter<Data = unknown> {
  private readonly waiters = new Map<SysEventType, Waiter<Data>[]>();

  /** Ends with the next event whose data pass. Nothing to wait for when the event is absent or the null event. */
  waitOne(event: SysEventType | undefined, eventValidation?: EventValidation<Data>): Promise<void> | undefined {
    if (!event) return undefined;
    const waiter = { done: new PromiseWithResolve(), eventValidation };
    this.waiters.set(event, [...(this.waiters.get(event) ?? []), waiter]);
    return waiter.done.promise;
  }

  waitForEvent(event: SysEventType | undefined): Promise<void> | undefined {
    return this.waitOne(event);
  }

  eventOccurred(event: SysEventType, data?: Data): void {
    const isOver = ({ eventValidation }: Waiter<Data>) =>
      !eventValidation || data === undefined || data === null || eventValidation(data);
    const waiting: Waiter<Data>[] = [];
    for (const waiter of this.waiters.get(event) ?? []) {
      if (isOver(waiter)) waiter.done.resolve();
      else waiting.push(waiter);
    }
    this.waiters.set(event, waiting);
  }

  eventTimedOut(event: SysEventType): void {
    for (const { done } of this.waiters.get(event) ?? []) {
      console.trace(`await for SysEvent of type ${event} timed out!`);
      done.resolve();
    }
    this.waiters.delete(event);
  }

  isWaiting(event: SysEventType): boolean {
    return Boolean(this.waiters.get(event)?.length);
  }
}
