import type { SysEventType } from 'engine/protocol/enums';
import type { ZorbelError } from 'engine/protocol/error';
import type { SysEventData } from 'engine/protocol/event-data';
import { turns } from '../turns';

export type EventHandler = (error: ZorbelError | null, type: SysEventType, data?: object) => void;

/**
 * The events of one dataset, one at a time, each in a turn of its own, in the order raised. What an event changes is applied
 * in that turn, just before the handler runs.
 */
export class EventQueue {
  handler: EventHandler = () => {};
  private readonly waiting: (() => void)[] = [];
  private isHeldBack = false;
  /** Turns that came while the events were held back. */
  private missedTurns = 0;

  raise<Type extends SysEventType>(type: Type, data?: SysEventData<Type>, apply?: () => void): void {
    this.add(() => {
      apply?.();
      this.handler(null, type, data);
    });
  }

  /** Takes its place behind every event raised so far. */
  add(work: () => void): void {
    this.waiting.push(work);
    turns.add(() => this.next());
  }

  /** For an event of the service, which arrives in a turn of its own. */
  deliver(work: () => void): void {
    this.waiting.push(work);
    this.next();
  }

  /** Lets the page draw before the next event. */
  holdBackUntilNextTurn(): void {
    if (this.isHeldBack) return;
    this.isHeldBack = true;
    setTimeout(() => {
      this.isHeldBack = false;
      for (; this.missedTurns > 0; this.missedTurns--) turns.add(() => this.next());
    });
  }

  private next(): void {
    if (this.isHeldBack) this.missedTurns++;
    else this.waiting.shift()?.();
  }
}
