/** What a model tells those who listen to it: a record with a `type` and the members that the model defines. */
export interface ModelEvent {
  type: string;
}

export type Listener<E extends ModelEvent = ModelEvent> = (event: E) => void | Promise<void>;

/** An event of one kind reaches the listeners of that kind only. */
export type ListenerKind = 'sync' | 'async';

/**
 * Two lists of listeners, called in the order in which they were registered. A listener that fails keeps the event from
 * those after it, and the notification fails with it.
 */
export class EventSource<E extends ModelEvent = ModelEvent> {
  listeners: Listener<E>[] = [];
  asyncListeners: Listener<E>[] = [];

  register(listener: Listener<E>, kind: ListenerKind = 'sync'): void {
    if (!this.hasListener(listener, kind)) this.listenersByType(kind).push(listener);
  }

  /** The list is replaced, so that a notification that is under way still calls the listener. */
  unregister(listener: Listener<E>, kind: ListenerKind = 'sync'): void {
    if (kind === 'sync') this.listeners = this.listeners.filter(other => other !== listener);
    else this.asyncListeners = this.asyncListeners.filter(other => other !== listener);
  }

  hasListener(listener: Listener<E>, kind: ListenerKind = 'sync'): boolean {
    return this.listenersByType(kind).includes(listener);
  }

  listenersByType(kind: ListenerKind = 'sync'): Listener<E>[] {
    return kind === 'sync' ? this.listeners : this.asyncListeners;
  }

  /** Synchronous listeners have all been called when this returns; asynchronous ones run one after another. */
  async notify(event: E, kind: ListenerKind = 'sync'): Promise<void> {
    if (kind === 'sync') {
      for (const listener of [...this.listeners]) listener(event);
      return;
    }
    for (const listener of this.asyncListeners) await listener(event);
  }
}

export const isEventSource = (object: unknown): object is Pick<EventSource, 'register' | 'unregister'> =>
  hasOperation(object, 'register');

export const isEventEmitter = (object: unknown): object is { emit(event: ModelEvent): unknown } =>
  hasOperation(object, 'emit');

const hasOperation = (object: unknown, name: string): boolean =>
  typeof (object as Record<string, unknown> | null | undefined)?.[name] === 'function';
