/*
 * Checks the order in which queued, replaced and awaited work runs and ends. Promises that a test
 * resolves by hand keep an effect running for as long as the test needs, so that requests can be
 * added in the meantime. The list of active effects and the set of outstanding effect types belong
 * to their modules and outlast a test, so each test lets the effects it started come to an end.
 */
import { SysEventType } from 'engine/protocol/enums';
import { PromiseWithResolve } from 'libs/utility/promise';
import { beforeEach, expect, test, vi } from 'vitest';
import { ChangesQueue } from './changes-queue';
import { EventAwaiter } from './event-awaiter';
import { assertNoGlobalEffects, getNumGlobalActiveEffects, LazyEffects } from './lazy-effects';
import { NewestWish } from './newest-wish';
import { VarnEffect } from './varn-effect';

/**
 * The console stays silent for the whole file; only the recorded calls are cleared, so each test
 * counts its own warnings.
 */
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
beforeEach(() => void warn.mockClear());

test('work that is done at once leaves the queue idle', async () => {
  const effect = vi.fn(() => 5);
  // The 5 is not handed on: an effect that answers no promise never becomes active, so there is
  // nothing to wait for and the result is none.
  expect((await new LazyEffects().add(effect, 'at once').completeActiveEffect()).isNone).toBe(true);
  expect(effect).toHaveBeenCalledOnce();
});

test('while one effect runs, the newest request replaces the one that waits', async () => {
  const [a, c] = [new PromiseWithResolve<string>(), new PromiseWithResolve<string>()];
  const b = vi.fn();
  const queue = new LazyEffects().add(() => a.promise, 'a').add(b, 'b');
  // `c` takes the waiting place from `b`. The last request is dropped, because with
  // `onlyKeepFirst` the running `a` serves it too.
  queue.add(() => c.promise, 'c').add(b, 'shares the running one', true);
  // The queue attached its own handler to the promise of `a` first, so `c` is already active when
  // this wait looks again, and the wait goes on to the result of `c`.
  const done = queue.completeActiveEffect();
  expect(() => assertNoGlobalEffects()).toThrow('a');
  a.resolve('of a');
  await a.promise;
  c.resolve('of c');
  expect((await done).unwrap()).toBe('of c');
  expect(b).not.toHaveBeenCalled();
  expect(getNumGlobalActiveEffects()).toBe(0);
});

test('a failure reaches those who wait, and the queue goes on', async () => {
  const next = vi.fn();
  const queue = new LazyEffects().add(() => Promise.reject(new Error('broken')), 'fails').add(next, 'next');
  await expect(queue.completeActiveEffect()).rejects.toThrow('broken');
  // `next` was started before the rejection reached the waiting caller. It has left the queue with
  // that, so the later effect does not run it again.
  expect(next).toHaveBeenCalledOnce();
  expect(warn.mock.calls[0]?.[0]).toBe('An error occurred when executing an effect: broken');
  queue.add(() => Promise.resolve(), 'later');
  await queue.completeActiveEffect();
  expect(next).toHaveBeenCalledOnce();
  expect(getNumGlobalActiveEffects()).toBe(0);
});

test('what an effect adds to its own queue waits for its end', async () => {
  const log: string[] = [];
  const queue = new LazyEffects();
  const effect = async () => {
    // The queue has no active effect yet at this point, as the promise has not been returned; the
    // flag set during the start is what makes this request wait.
    queue.add(() => log.push('added'), 'added');
    await Promise.resolve();
    log.push('first');
  };
  await queue.add(effect, 'first').completeActiveEffect();
  // `void` keeps the outer effect from answering with the queue. It ends at once, and the request
  // it added runs before `add` returns, so no wait is needed before the check.
  queue.add(() => void queue.add(() => log.push('added at once'), 'added at once'), 'done at once');
  expect(log).toEqual(['first', 'added', 'added at once']);
});

test('of several wishes the newest counts, and each hears once that it was given up', () => {
  const wishes = new NewestWish();
  const log: string[] = [];
  const first = wishes.begin(() => log.push('first'));
  const second = wishes.begin(() => log.push('second'));
  // Beginning the second wish gave up the first at once, before any answer came.
  expect([first.isNewest, second.isNewest, log]).toEqual([false, true, ['first']]);
  wishes.giveUp();
  expect(second.isNewest).toBe(false);
  // Nothing is current after `giveUp`, so beginning again calls nobody and the log keeps its two
  // entries.
  expect(wishes.begin().isNewest).toBe(true);
  expect(log).toEqual(['first', 'second']);
});

test('changes wait for their condition, and keep their order when they add more', () => {
  let ready = false;
  const log: string[] = [];
  const queue = new ChangesQueue(() => ready);
  queue.add(() => queue.add(() => log.push('added by the first')));
  queue.add(() => log.push('second'));
  expect(log).toEqual([]);
  ready = true;
  queue.tryApply();
  // The first change appends to the end and, as the condition now holds, empties the queue from
  // within: `second` runs, then the addition. The outer loop finds nothing left.
  expect(log).toEqual(['second', 'added by the first']);
});

test('a change that fails does not take the others with it', () => {
  const rest = vi.fn();
  const queue = new ChangesQueue(() => false);
  queue.add(() => JSON.parse('{'));
  queue.add(rest);
  expect(() => queue.apply()).toThrow();
  // The failing change was taken out before it ran, so this call starts with `rest`. Neither call
  // asks the condition, which is false throughout.
  queue.apply();
  expect(rest).toHaveBeenCalledOnce();
});

test('a wait ends with the next event that passes its check, or when the engine gives up', async () => {
  const trace = vi.spyOn(console, 'trace').mockImplementation(() => {});
  const { kOnSetupChannels, kSysNullEvent } = SysEventType;
  const events = new EventAwaiter<{ id: number }>();
  expect(events.waitOne(kSysNullEvent)).toBeUndefined();

  const any = events.waitForEvent(kOnSetupChannels);
  const second = events.waitOne(kOnSetupChannels, ({ id }) => id === 2);
  // Ends the wait without a check; the other one refuses id 1 and stays in the list.
  events.eventOccurred(kOnSetupChannels, { id: 1 });
  await any;
  expect(events.isWaiting(kOnSetupChannels)).toBe(true);
  events.eventOccurred(kOnSetupChannels, { id: 2 });
  await second;
  expect(events.isWaiting(kOnSetupChannels)).toBe(false);

  const never = events.waitOne(kOnSetupChannels, () => false);
  // Giving up resolves the wait although its check can never pass. One trace is written for each
  // wait still open, and the two earlier ones are gone.
  events.eventTimedOut(kOnSetupChannels);
  await never;
  expect(trace.mock.calls).toEqual([['await for SysEvent of type 7 timed out!']]);
});

test('only one effect of a type runs at a time, and a failing one gives nothing', async () => {
  const options = { assertOnlyOneIsActiveAtATime: { effectType: 'search' } };
  const running = VarnEffect.fromPromise(() => Promise.reject(new Error('lost')), options).run();
  // `run` enters the type before it first awaits, so the refusal comes even though nothing has
  // been awaited yet.
  expect(() => VarnEffect.fromPromise(async () => 1, options)).toThrow('Id: search');
  expect(await running).toBeUndefined();
  expect(await VarnEffect.fromPromise(async () => 1, options).run()).toBe(1);
  // For the lost search alone; the refused effect threw to its creator and wrote nothing.
  expect(warn).toHaveBeenCalledOnce();
});
