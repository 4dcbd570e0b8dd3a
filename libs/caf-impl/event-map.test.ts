/*
 * Checks who hears an event and how often, then the two-key maps beneath such bookkeeping.
 * Observers here record the arguments they are called with, so the expected lists show subject,
 * event and data together. The map holds observers only weakly, and the local constants of each
 * test keep them alive.
 */
import { ObservableMap2D } from 'libs/observable-extensions/observable-map-2d';
import { Weak1Map2D } from 'libs/utility/map-2d';
import { autorun } from 'mobx';
import { describe, expect, it } from 'vitest';
import { EventMap } from './event-map';

describe('the event map', () => {
  const observer = () => {
    const heard: unknown[][] = [];
    return { heard, onCAFEvent: (...event: unknown[]) => void heard.push(event) };
  };
  const [a, b] = [{ name: 'dataset a' }, { name: 'dataset b' }];

  it('tells each observer once of what it asked for', () => {
    const map = new EventMap();
    const [one, everything] = [observer(), observer()];
    map.subscribeToCAFEvents(a, one, ['RegionAdded']);
    // `RegionAdded` is asked for a second time. The observer is already in that list and is not
    // added again, so the event with data 1 is heard once.
    map.subscribeToCAFEvents(a, one, ['RegionAdded', 'RegionDeleted']);
    // Without a subject the observer goes into a separate list, which is why it also hears of `b`.
    map.subscribeToCAFEvents(undefined, everything, ['RegionAdded']);
    map.notifyCAF(a, 'RegionAdded', 1);
    map.notifyCAF(a, 'RegionDeleted', 2);
    map.notifyCAF(b, 'RegionAdded', 3);
    expect(one.heard).toEqual([
      [a, 'RegionAdded', 1],
      [a, 'RegionDeleted', 2],
    ]);
    expect(everything.heard).toEqual([
      [a, 'RegionAdded', 1],
      [b, 'RegionAdded', 3],
    ]);
  });

  it('ends the subscriptions to one subject, or those to all', () => {
    const map = new EventMap();
    const both = observer();
    map.subscribeToCAFEvents(a, both, ['RegionAdded', 'RegionDeleted']);
    map.subscribeToCAFEvents(undefined, both, ['RegionAdded']);
    // Until here the observer stands in both lists for `RegionAdded` and would hear it twice. Only
    // the entries for `a` go, so one call remains.
    map.unsubscribeCAF(a, both);
    map.notifyCAF(a, 'RegionAdded');
    expect(both.heard).toHaveLength(1);
    map.unsubscribeCAF(undefined, both);
    map.notifyCAF(a, 'RegionAdded');
    expect(both.heard).toHaveLength(1);
  });

  it('does not tell an observer that another one ended during the event', () => {
    const map = new EventMap();
    const ended = observer();
    // Observers of the subject are told first, and the list for all subjects is looked up after
    // them. `ended` has left that list by then, although it subscribed earlier.
    const ending = { onCAFEvent: () => map.unsubscribeCAF(undefined, ended) };
    map.subscribeToCAFEvents(undefined, ended, ['RegionAdded']);
    map.subscribeToCAFEvents(a, ending, ['RegionAdded']);
    map.notifyCAF(a, 'RegionAdded');
    expect(ended.heard).toEqual([]);
  });
});

describe('two-key maps', () => {
  it('drop a first key with its last value, and keep the order', () => {
    const map = new ObservableMap2D<string, string, number>();
    const sizes: (number | undefined)[] = [];
    // Runs once at the start, when `b` is absent, and again when the inner map of `b` changes.
    // Changes to `a` add nothing to `sizes`.
    const stop = autorun(() => sizes.push(map.getMap2('b')?.size));
    map.set('b', 'x', 1);
    map.set('a', 'y', 2);
    map.set('b', 'z', 3);
    // Entries are grouped by first key in the order those keys were first set, so `z` comes before
    // the older `y`.
    expect([...map]).toEqual([
      ['b', 'x', 1],
      ['b', 'z', 3],
      ['a', 'y', 2],
    ]);
    expect([map.size1, map.getSize(), map.getSize2('b'), map.getSize2('none')]).toEqual([2, 3, 2, 0]);
    // The first deletion removes the only value of `a` and with it the key. The second finds
    // nothing and returns false.
    expect([map.delete('a', 'y'), map.delete('a', 'y'), map.getMap2('a')]).toEqual([true, false, undefined]);
    map.clear();
    stop();
    expect(map.isEmpty).toBe(true);
    expect(sizes).toEqual([undefined, 1, 2, undefined]);
  });

  it('keep an empty inner map where the first key is held weakly', () => {
    const map = new Weak1Map2D<object, string, number>();
    const key = {};
    map.set(key, 'x', 1);
    // The value is gone, but the inner map remains with size 0, where the observable map above
    // gives undefined.
    expect([map.delete(key, 'x'), map.has(key, 'x'), map.getMap2(key)?.size]).toEqual([true, false, 0]);
  });
});
