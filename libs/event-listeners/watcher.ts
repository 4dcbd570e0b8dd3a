/** Runs callbacks for chosen types of a model's events. */
import { type EventSource, isEventSource, type ModelEvent } from './event-listeners';

type Watched = Pick<EventSource, 'register' | 'unregister'>;

export class Watcher {
  private readonly effects: [type: string, callback: (event: ModelEvent) => void][] = [];

  constructor(readonly watched: Watched) {
    // Fields are initialised before the constructor body runs, so `listener` exists here although
    // it is declared below.
    watched.register(this.listener);
  }

  /**
   * Effects of the same type run in the order in which they were added. Nothing checks at run time
   * that an event has the shape `E`.
   */
  addEffect<E extends ModelEvent = ModelEvent>(type: E['type'], callback: (event: E) => void): void {
    this.effects.push([type, callback as (event: ModelEvent) => void]);
  }

  dispose(): void {
    this.watched.unregister(this.listener);
  }

  /**
   * One arrow function for each watcher keeps `this` and lets `unregister` find the very function
   * that was registered.
   */
  private readonly listener = (event: ModelEvent): void => {
    for (const [type, callback] of this.effects) if (type === event.type) callback(event);
  };
}

export const watch = (object: unknown): { type: 'succeeded'; watcher: Watcher } | { type: 'failed'; reason: string } =>
  isEventSource(object)
    ? { type: 'succeeded', watcher: new Watcher(object) }
    : {
        type: 'failed',
        reason:
          'CalculationWatcher::create() failed: calculation cannot be watched because it does not implement an event source',
      };
