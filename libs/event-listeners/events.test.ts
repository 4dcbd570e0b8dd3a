/*
 * Tests event sources, the classes built on them and the watcher, from a bare `notify` up to
 * `emit`, which adds batching and the reporting of failures. Many listeners push what they hear
 * into an array, so that one comparison checks both who was called and in which order. Each test
 * makes its own source, so no listener reaches the next test.
 */
import { describe, expect, it, vi } from 'vitest';
import { EventSource, type ModelEvent } from './event-listeners';
import { watch } from './watcher';
import { NotifyEvents, withHandleEvents, withNotifyEvents } from './with-events';

const event = { type: 'search completed' };
/**
 * A timer fires after the promise callbacks that are already pending, so awaiting this lets them
 * finish first.
 */
const nextTurn = () => new Promise(resolve => setTimeout(resolve, 1));

describe('an event source', () => {
  it('keeps each listener once for each kind, and tells only that kind', async () => {
    const source = new EventSource();
    const listener = vi.fn();
    source.register(listener);
    source.register(listener);
    await source.notify(event, 'async');
    expect(listener).not.toHaveBeenCalled();
    source.register(listener, 'async');
    await source.notify(event);
    expect(listener.mock.calls).toEqual([[event]]);
    source.unregister(listener);
    expect([source.hasListener(listener), source.hasListener(listener, 'async')]).toEqual([false, true]);
  });

  it('calls those who were there when a synchronous event began', () => {
    const source = new EventSource();
    const heard: string[] = [];
    const leaving = () => void heard.push('leaving');
    // Leaving replaces the list and joining appends to the new one, while the notification walks
    // the copy that it made at the start.
    source.register(() => {
      heard.push('first');
      source.unregister(leaving);
      source.register(() => void heard.push('new'));
    });
    source.register(leaving);
    // Needs no await: an async function runs at once up to its first await, and the synchronous
    // branch has none.
    void source.notify(event);
    expect(heard).toEqual(['first', 'leaving']);
  });

  it('runs asynchronous listeners one after another, the ones that come meanwhile last', async () => {
    const source = new EventSource();
    const heard: string[] = [];
    const slow = (name: string) => async () => {
      heard.push(`${name} begins`);
      await nextTurn();
      heard.push(`${name} ends`);
    };
    source.register(slow('a'), 'async');
    source.register(slow('b'), 'async');
    const done = source.notify(event, 'async');
    // By now `a` waits for its timer. The loop walks the live array, so a listener appended here
    // still gets its turn.
    source.register(() => void heard.push('late'), 'async');
    await done;
    expect(heard).toEqual(['a begins', 'a ends', 'b begins', 'b ends', 'late']);
  });
});

describe('a class with events', () => {
  class Search extends NotifyEvents() {}

  it('hides a failing listener from the emitter, who waits for asynchronous ones only', async () => {
    const onError = vi.spyOn(console, 'error').mockImplementation(() => {});
    const search = new Search();
    const after = vi.fn();
    const fail = () => {
      throw new Error('bad listener');
    };
    search.register(fail);
    search.register(after);
    await search.emit(event);
    // The rejection of `notify` is caught in a promise callback, which gets time to run before the
    // console is checked.
    await nextTurn();
    expect(after).not.toHaveBeenCalled();
    expect(onError).toHaveBeenCalledOnce();
    search.register(fail, 'async');
    await expect(search.emit(event, 'async')).rejects.toThrow('bad listener');
    onError.mockRestore();
  });

  it('holds events back during a batch, also one that fails', () => {
    const search = new Search();
    const heard: string[] = [];
    search.register(({ type }) => void heard.push(type));
    const batch = () =>
      search.batchEvents(() => {
        void search.emit({ type: 'a' });
        // The batch stores the event without its kind, so this one reaches the synchronous
        // listener too.
        void search.emit({ type: 'b' }, 'async');
        heard.push('work');
        throw new Error('half done');
      });
    expect(batch).toThrow('half done');
    // Heard at once only if the failed batch has switched batching off again.
    void search.emit({ type: 'c' });
    expect(heard).toEqual(['work', 'a', 'b', 'c']);
  });

  it('says when a listener comes too early', () => {
    const onTrace = vi.spyOn(console, 'trace').mockImplementation(() => {});
    class Early {
      constructor() {
        // The method comes from the class derived from this one, whose `source` field is set only
        // after this constructor returns.
        (this as unknown as Search).register(() => {});
      }
    }
    const early = new (withNotifyEvents()(Early))();
    expect(early.source.listeners).toEqual([]);
    expect(onTrace).toHaveBeenCalledOnce();
    onTrace.mockRestore();
  });

  it('can hand its events to a handler, after its listeners', () => {
    const heard: string[] = [];
    const search = new (withHandleEvents(({ type }) => void heard.push(`handler: ${type}`))(Search))();
    search.register(({ type }) => void heard.push(type));
    void search.emit(event);
    expect(heard).toEqual(['search completed', 'handler: search completed']);
  });

  it('can be watched for chosen types', () => {
    const search = new Search();
    const result = watch(search);
    const heard: ModelEvent[] = [];
    if (result.type === 'failed') throw new Error(result.reason);
    result.watcher.addEffect('calculation applied', applied => heard.push(applied));
    result.watcher.addEffect('other', other => heard.push(other));
    void search.emit({ type: 'calculation applied' });
    // From here the effect for `other` is still in the watcher but hears nothing, as the watcher's
    // listener has left the source.
    result.watcher.dispose();
    void search.emit({ type: 'other' });
    expect(heard).toEqual([{ type: 'calculation applied' }]);
    expect(watch({}).type).toBe('failed');
  });
});
