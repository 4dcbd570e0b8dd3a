import type { CAFObserver } from 'libs/caf-client/caf-events';
import { Weak1Map2D } from 'libs/utility/map-2d';

type Observers = WeakRef<CAFObserver>[];

/**
 * Carries events of a subject to observers that it does not know. Neither a subscription nor a subject's entry keeps
 * anything alive. A list of observers grows in place, so that an observer subscribed by another one hears the event that
 * is under way, and is replaced when it shrinks.
 */
export class EventMap {
  private readonly map = new Weak1Map2D<object, string, Observers>();
  private readonly allSubjectsMap = new Map<string, Observers>();

  /** Without a subject: to the events of every subject. */
  subscribeToCAFEvents(subject: object | undefined, observer: CAFObserver, eventIds: readonly string[]): void {
    for (const eventId of eventIds) {
      const observers = subject ? this.map.get(subject, eventId) : this.allSubjectsMap.get(eventId);
      if (!observers) this.setObservers(subject, eventId, [new WeakRef(observer)]);
      else if (!observers.some(reference => reference.deref() === observer)) observers.push(new WeakRef(observer));
    }
  }

  notifyCAF(subject: object, eventId: string, data?: unknown): void {
    notify(this.map.get(subject, eventId));
    // Looked up only now: an observer of the subject may have ended, or begun, a subscription to every subject.
    notify(this.allSubjectsMap.get(eventId));

    function notify(observers: Observers = []): void {
      for (const reference of observers) reference.deref()?.onCAFEvent(subject, eventId, data);
    }
  }

  /** Without a subject, ends only the subscriptions that were made without one. */
  unsubscribeCAF(subject: object | undefined, observer: CAFObserver): void {
    const lists = subject ? this.map.getMap2(subject) : this.allSubjectsMap;
    for (const [eventId, observers] of lists ?? []) {
      const others = observers.filter(reference => reference.deref() !== observer);
      if (others.length === 0) lists?.delete(eventId);
      else if (others.length < observers.length) lists?.set(eventId, others);
    }
  }

  /** Subscriptions to every subject remain. */
  dispose(): void {
    this.map.clear();
  }

  private setObservers(subject: object | undefined, eventId: string, observers: Observers): void {
    if (subject) this.map.set(subject, eventId, observers);
    else this.allSubjectsMap.set(eventId, observers);
  }
}

const eventMap = new EventMap();

/** The one event map of this window. */
export const getCAFEventMap = (): EventMap => eventMap;
