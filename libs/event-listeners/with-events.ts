import type { Constructor } from 'libs/varn-mixins/constructor';
import { EventSource, type Listener, type ListenerKind, type ModelEvent } from './event-listeners';

export interface EmitsEvents<E extends ModelEvent = ModelEvent> {
  /**
   * Tells the listeners of one kind. Synchronous ones have been called when this returns, and their failures reach only
   * the console; the promise of an "async" event settles with its listeners.
   */
  emit(event: E, kind?: ListenerKind): Promise<void>;
}

export interface NotifiesEvents<E extends ModelEvent = ModelEvent> extends EmitsEvents<E> {
  readonly source: EventSource<E>;
  readonly isBatching: boolean;
  readonly batchedEvents: readonly E[];
  /** Holds back what is emitted during the work; the synchronous listeners get it afterwards, also when the work fails. */
  batchEvents(work: () => void): void;
  register(listener: Listener<E>, kind?: ListenerKind): void;
  unregister(listener: Listener<E>, kind?: ListenerKind): void;
  hasListener(listener: Listener<E>, kind?: ListenerKind): boolean;
  notify(event: E): Promise<void>;
  notifyAsync(event: E): Promise<void>;
}

/**
 * Makes the objects of a class event sources. The source comes after the constructor of that class, which therefore
 * cannot register listeners; a class that must do so derives from `NotifyEvents()`.
 */
export const withNotifyEvents =
  <E extends ModelEvent = ModelEvent>() =>
  <Base extends Constructor>(BaseClass: Base): Base & Constructor<NotifiesEvents<E>> =>
    class WithNotifyEvents extends BaseClass implements NotifiesEvents<E> {
      source = new EventSource<E>();
      isBatching = false;
      batchedEvents: E[] = [];

      async emit(event: E, kind: ListenerKind = 'sync'): Promise<void> {
        if (this.isBatching) this.batchedEvents.push(event);
        else if (kind === 'async') await this.notifyAsync(event);
        else this.notify(event).catch(reportFailure);
      }

      batchEvents(work: () => void): void {
        this.isBatching = true;
        try {
          work();
        } finally {
          this.isBatching = false;
          const events = this.batchedEvents;
          this.batchedEvents = [];
          for (const event of events) this.notify(event).catch(reportFailure);
        }
      }

      register(listener: Listener<E>, kind: ListenerKind = 'sync'): void {
        if (this.source) this.source.register(listener, kind);
        else {
          console.trace(
            'withNotifyEvents register failed because an attempt to register a listener has occurred in the constructor.',
          );
        }
      }

      unregister(listener: Listener<E>, kind: ListenerKind = 'sync'): void {
        this.source?.unregister(listener, kind);
      }

      hasListener(listener: Listener<E>, kind: ListenerKind = 'sync'): boolean {
        return !!this.source?.hasListener(listener, kind);
      }

      notify(event: E): Promise<void> {
        return this.source.notify(event);
      }

      notifyAsync(event: E): Promise<void> {
        return this.source.notify(event, 'async');
      }
    };

/** A base class whose source exists in the constructors of the classes derived from it. */
export const NotifyEvents = <E extends ModelEvent = ModelEvent>(): Constructor<NotifiesEvents<E>> =>
  withNotifyEvents<E>()(class {});

/** Hands each event that an object of the class emits to the handler as well, after the class's own `emit`. */
export const withHandleEvents =
  <E extends ModelEvent = ModelEvent>(handler: (event: E) => void) =>
  <Base extends Constructor<EmitsEvents<E>>>(BaseClass: Base): Base =>
    class WithHandleEvents extends BaseClass {
      override emit(event: E, kind?: ListenerKind): Promise<void> {
        const emitted = super.emit(event, kind);
        handler(event);
        return emitted;
      }
    };

const reportFailure = (error: unknown) => console.error('A listener failed', error);
