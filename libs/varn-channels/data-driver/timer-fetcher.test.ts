import { type ChunkDescriptor, SamplesPerItem } from 'libs/chart-dataset/dataset-interfaces';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TimerFetcher } from './timer-fetcher';
import { Updater } from './updater';

/** Answers come when the test says so. Descriptors are numbers here; the fetcher only hands them on. */
class Chunks {
  readonly asked: number[] = [];
  readonly skipped = new Set<number>();
  private readonly settling: { resolve: () => void; reject: (error: Error) => void }[] = [];

  getBlockChannel = () => undefined;
  getDataChunk = (chunk: ChunkDescriptor) => {
    const number = chunk as unknown as number;
    if (this.skipped.has(number)) return undefined;
    this.asked.push(number);
    return new Promise<ChunkDescriptor>((resolve, reject) =>
      this.settling.push({ resolve: () => resolve(chunk), reject }),
    );
  };
  async answer(how: 'resolve' | 'reject' = 'resolve'): Promise<void> {
    const next = this.settling.shift();
    if (how === 'resolve') next?.resolve();
    else next?.reject(new Error('failed'));
    await Promise.resolve();
    await Promise.resolve();
  }
}

const plan = (...chunks: number[]) => chunks.values() as Iterator<ChunkDescriptor>;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] });
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => setTimeout(callback, 16));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
const frames = (count: number) => vi.advanceTimersByTime(16 * count);

test('no more fetches are on their way than allowed, also after failures', async () => {
  const chunks = new Chunks();
  const fetcher = new TimerFetcher(chunks);
  fetcher.reset(plan(1, 2, 3, 4, 5), 0, 3);
  fetcher.doFetch();
  frames(5);
  expect(chunks.asked).toEqual([1, 2, 3]);
  await chunks.answer('reject');
  await chunks.answer();
  expect(fetcher.myFetchesInProgress).toBe(1);
  frames(1);
  expect([chunks.asked, fetcher.isFinished()]).toEqual([[1, 2, 3, 4, 5], false]);
  await chunks.answer();
  frames(1);
  expect(fetcher.isFinished()).toBe(true);
});

test('chunks of short blocks go together, until they make a whole one', () => {
  const chunks = new Chunks();
  const channel = { getIsFilling: () => false, numberOfSamples: 15_000 };
  const fetcher = new TimerFetcher({ ...chunks, getBlockChannel: () => channel as never });
  const samplesPerItem = SamplesPerItem.k20To1; // so each block has 1500 items
  const block = (blockIndex: number) => partialImpl<ChunkDescriptor>({ blockIndex, samplesPerItem });
  fetcher.reset([1, 2, 3, 4, 5, 6, 7].map(block).values(), 0, 2);
  fetcher.doFetch();
  expect([chunks.asked.length, fetcher.myFetchesInProgress]).toEqual([6, 2]);
});

test('a chunk that somebody else fetches takes a step, and no place', () => {
  const chunks = new Chunks();
  chunks.skipped.add(1);
  const fetcher = new TimerFetcher(chunks);
  fetcher.reset(plan(1, 2, 3), 0, 2);
  fetcher.doFetch();
  expect([chunks.asked, fetcher.myFetchesInProgress]).toEqual([[2], 1]);
  frames(1);
  expect(chunks.asked).toEqual([2, 3]);
});

test('a postponed plan follows the present one, unless that is killed', () => {
  const fetcher = new TimerFetcher(new Chunks());
  const postponed = vi.fn();
  fetcher.reset(plan(1), 0, 1);
  fetcher.postponeFetch(postponed);
  fetcher.kill();
  frames(3);
  expect(postponed).not.toHaveBeenCalled();

  fetcher.reset(plan(), 0, 1);
  fetcher.postponeFetch(postponed);
  fetcher.doFetch();
  expect(postponed).toHaveBeenCalledOnce();
});

test('frames that come before the period has passed are left out', () => {
  const chunks = new Chunks();
  const fetcher = new TimerFetcher(chunks);
  fetcher.reset(plan(1, 2, 3, 4), 17, 2);
  chunks.skipped.add(1).add(2).add(3);
  fetcher.doFetch();
  frames(1);
  expect(chunks.asked).toEqual([]);
  frames(1);
  expect(chunks.asked).toEqual([4]);
});

test('a plan that has all there is waits without frames until something arrives', async () => {
  let samples = 5;
  const chunks = new Chunks();
  const channel = { getIsFilling: () => true, blockChannelSys: { numberOfSamples: () => samples } };
  const fetched = { lengthUsedAsFloats: () => 5 };
  const descriptor = { samplesPerItem: 1, rangeStartItem: 0, chunk: fetched } as ChunkDescriptor;
  const endless = { next: () => ({ done: false, value: descriptor }) } as Iterator<ChunkDescriptor>;
  const fetcher = new TimerFetcher({ ...chunks, getBlockChannel: () => channel as never });
  fetcher.reset(endless, 0, 1, true);
  fetcher.doFetch();
  expect([chunks.asked.length, vi.getTimerCount()]).toEqual([0, 0]);
  samples = 6;
  fetcher.wake();
  expect(chunks.asked).toHaveLength(1);
  frames(2);
  expect([chunks.asked.length, vi.getTimerCount()]).toEqual([1, 0]);
  samples = 5;
  await chunks.answer();
  await Promise.resolve();
  expect([chunks.asked.length, fetcher.myFetchesInProgress, vi.getTimerCount()]).toEqual([1, 0, 0]);

  // The block ends exactly with a chunk: of the next one there is nothing yet.
  const next = { samplesPerItem: 1, rangeStartItem: samples } as ChunkDescriptor;
  fetcher.reset({ next: () => ({ done: false, value: next }) }, 0, 1, true);
  fetcher.doFetch();
  expect([chunks.asked.length, vi.getTimerCount()]).toEqual([1, 0]);
  // What is still to be calculated keeps no other plan from its end.
  samples = 0;
  fetcher.reset([next, next, next].values(), 0, 1);
  fetcher.doFetch();
  expect([chunks.asked.length, fetcher.isFinished()]).toEqual([1, true]);
});

test('a plan that follows what is sampled goes on with each answer, without frames', async () => {
  const chunks = new Chunks();
  const fetcher = new TimerFetcher(chunks);
  fetcher.reset(plan(1, 2, 3, 4), 0, 2, true);
  fetcher.doFetch();
  expect([chunks.asked, vi.getTimerCount()]).toEqual([[1, 2], 0]);
  await chunks.answer();
  await Promise.resolve();
  expect([chunks.asked, vi.getTimerCount()]).toEqual([[1, 2, 3], 0]);
});

test('without signals a plan ends at once', () => {
  const chunks = new Chunks();
  const fetcher = new TimerFetcher(chunks);
  fetcher.reset(plan(1), 0, 0);
  fetcher.doFetch();
  expect([chunks.asked, fetcher.isFinished()]).toEqual([[], true]);
});

test('many small arrivals make one update, counted from the first', () => {
  const update = vi.fn();
  const updater = new Updater({ update });
  for (let i = 0; i < 10; i++) {
    updater.triggerFutureUpdate(250);
    vi.advanceTimersByTime(10);
  }
  expect(update).not.toHaveBeenCalled();
  vi.advanceTimersByTime(200);
  expect(update).toHaveBeenCalledOnce();
  updater.triggerFutureUpdate(250);
  vi.advanceTimersByTime(300);
  expect(update).toHaveBeenCalledTimes(2);
});
