/*
 * Drives the delayed autoruns, the reaction pause, the clock and the requested timeouts on fake
 * timers, so that each delay passes only when a test advances it. MobX boxes provide the changes,
 * and arrays record which runs took place and in what order. Real timers and globals are restored
 * after each test, since the pretended frames would otherwise reach the next one.
 */
import { autorun, observable, runInAction } from 'mobx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DelayedAutorun, DelayedPromiseAutorun } from './promise-util';
import { manageReaction, pauseReactions, unpauseReactions } from './reaction-pauser';
import { getCurrentTimeTicker, realTime } from './real-time';
import { clearRequestTimeout, requestTimeout } from './timing';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-05-01T10:41:59.900') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Advancing by 0 lets promise callbacks run without moving the clock, so a promise that is still
 * pending leaves `ended` false.
 */
const isDone = async (done: Promise<void>) => {
  let ended = false;
  done.then(() => {
    ended = true;
  });
  await vi.advanceTimersByTimeAsync(0);
  return ended;
};

test('a delayed autorun covers all changes within its delay with one run', async () => {
  const value = observable.box(0);
  const seen: number[] = [];
  const delayed = new DelayedAutorun(() => seen.push(value.get()), 100);
  const first = delayed.waitForDone();
  expect(await isDone(first)).toBe(false);
  await vi.advanceTimersByTimeAsync(100);
  await first;

  for (let i = 1; i <= 10; i++) runInAction(() => value.set(i));
  await vi.advanceTimersByTimeAsync(100);
  // The first run saw 0; the ten changes share one timer, so only the last value is seen.
  expect(seen).toEqual([0, 10]);
  expect(await isDone(delayed.done())).toBe(true);

  runInAction(() => value.set(11));
  const last = delayed.done();
  // Disposing cancels the run for 11 but resolves its completion, so the waiting below ends.
  delayed.dispose();
  await last;
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen).toEqual([0, 10]);
});

test('a change that the run itself makes leads to one further run', async () => {
  const value = observable.box(0);
  const seen: number[] = [];
  const delayed = new DelayedAutorun(() => {
    seen.push(value.get());
    // The second run finds 2 and changes nothing, which ends the chain.
    if (value.get() === 1) runInAction(() => value.set(2));
  }, 10);
  await vi.advanceTimersByTimeAsync(10);
  runInAction(() => value.set(1));
  await vi.advanceTimersByTimeAsync(100);
  runInAction(() => value.set(3));
  await vi.advanceTimersByTimeAsync(10);
  expect(seen).toEqual([0, 1, 2, 3]);
  delayed.dispose();
});

test('a delayed promise autorun is done when its result is', async () => {
  const value = observable.box('good');
  const delayed = new DelayedPromiseAutorun(async () => {
    // The box is read before any `await`, because MobX tracks only what is read synchronously.
    if (value.get() === 'bad') throw new Error('no data');
    await new Promise(resolve => setTimeout(resolve, 50));
  }, 10);
  // The run began at 10 ms and its result takes 50 more, so at 20 ms it is still pending.
  await vi.advanceTimersByTimeAsync(20);
  const first = delayed.waitForDone();
  expect(await isDone(first)).toBe(false);
  await vi.advanceTimersByTimeAsync(50);
  await first;

  runInAction(() => value.set('bad'));
  // The expectation is attached before time advances, so the rejection finds a handler when it
  // comes.
  const failing = expect(delayed.waitForDone()).rejects.toThrow('no data');
  await vi.advanceTimersByTimeAsync(10);
  await failing;
  delayed.dispose();
});

test('paused reactions run once, by priority, and a failing one loses none', () => {
  const ran: string[] = [];
  const manage = (name: string, priority: number) => manageReaction({ name, priority, func: () => ran.push(name) });
  pauseReactions();
  manage('a', 3);
  // Dropped as a second "a", priority included: the first one's 3 still places it after "b".
  manage('a', 0);
  manageReaction({
    name: 'bad',
    priority: 1,
    func: () => {
      throw new Error('bad');
    },
  });
  manage('b', 2);
  expect(ran).toEqual([]);
  expect(unpauseReactions).toThrow('bad');
  expect(ran).toEqual(['b', 'a']);
  manage('c', 1);
  expect(ran).toEqual(['b', 'a', 'c']);
});

test('the clock ticks only while it is observed', () => {
  expect(getCurrentTimeTicker().currentMinute.toFormat('HH:mm:ss.SSS')).toBe('10:41:00.000');
  expect(vi.getTimerCount()).toBe(0);

  const seen: number[] = [];
  const start = Date.now();
  const stop = autorun(() => seen.push(realTime().toMillis() - start));
  vi.advanceTimersByTime(600);
  // Ticks come at 250 and 500 ms; the next, at 750, lies beyond the 600 that pass.
  expect(seen).toEqual([0, 250, 500]);
  stop();
  expect(vi.getTimerCount()).toBe(0);
});

test.each(['frames', 'timers'])('a requested timeout on %s fires once, the last of a burst', kind => {
  if (kind === 'frames') {
    vi.stubGlobal('requestAnimationFrame', (onFrame: () => void) => Number(setTimeout(onFrame, 16)));
    vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  }
  const fired: string[] = [];
  const first = requestTimeout(() => fired.push('first'), 50);
  // Handing over the first handle cancels that timeout, so "first" never fires.
  const second = requestTimeout(() => fired.push('second'), 50, first);
  vi.advanceTimersByTime(45);
  expect(fired).toEqual([]);
  vi.advanceTimersByTime(100);
  expect(fired).toEqual(['second']);

  const third = requestTimeout(() => fired.push('third'));
  clearRequestTimeout(third);
  // Clearing a handle again, or one that has already fired, must do no harm.
  clearRequestTimeout(third);
  clearRequestTimeout(second);
  vi.advanceTimersByTime(100);
  expect(fired).toEqual(['second']);
});
