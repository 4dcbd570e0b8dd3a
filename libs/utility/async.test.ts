import { expect, test, vi } from 'vitest';
import { asyncMap, asyncSome, range, updateArrayInPlace, updateArrayOfObjectsInPlace } from './array';
import { PromiseWithResolve } from './promise';
import { queueMaybePromises } from './queue-maybe-promises';
import { singleExecution } from './single-execution';

test('a queue of synchronous steps is done when the call returns', () => {
  const ran: string[] = [];
  expect(
    queueMaybePromises(
      () => ran.push('a'),
      () => ran.push('b'),
    ),
  ).toBeUndefined();
  expect(ran).toEqual(['a', 'b']);
  const last = vi.fn();
  expect(() => queueMaybePromises(() => JSON.parse('{'), last)).toThrow();
  expect(last).not.toHaveBeenCalled();
});

test('a queue waits from the first asynchronous step on, and ends with a failure', async () => {
  const gate = new PromiseWithResolve<string>();
  const last = vi.fn();
  const done = queueMaybePromises(() => gate.promise, last);
  expect(last).not.toHaveBeenCalled();
  gate.resolve('dropped');
  await expect(done).resolves.toBeUndefined();
  expect(last).toHaveBeenCalledOnce();

  const failing = queueMaybePromises(
    () => Promise.resolve(),
    () => Promise.reject(new Error('second')),
    last,
  );
  await expect(failing).rejects.toThrow('second');
  expect(last).toHaveBeenCalledOnce();
});

class Worker {
  readonly log: string[] = [];

  private async work(name: string): Promise<string> {
    this.log.push(`${name}+`);
    await new Promise(resolve => setTimeout(resolve));
    this.log.push(`${name}-`);
    if (name.startsWith('bad')) throw new Error(name);
    return name;
  }

  @singleExecution() queue(name: string): Promise<string> {
    return this.work(name);
  }
  @singleExecution({ queueMode: 'debounce' }) debounce(name: string): Promise<string> {
    return this.work(name);
  }
  @singleExecution({ queueMode: 'ignore' }) ignore(name: string): Promise<string> {
    return this.work(name);
  }
  @singleExecution({ key: 'file' }) read(name: string): Promise<string> {
    return this.work(name);
  }
  @singleExecution({ key: 'file' }) write(name: string): Promise<string> {
    return this.work(name);
  }
}

const outcomes = async (calls: Promise<string>[]) =>
  (await Promise.allSettled(calls)).map(call => (call.status === 'fulfilled' ? call.value : String(call.reason)));

test.each<['queue' | 'debounce' | 'ignore', string[], string]>([
  ['queue', ['a', 'Error: bad', 'c', 'd'], 'a+ a- bad+ bad- c+ c- d+ d-'],
  ['debounce', ['a', 'Error: bad', 'Error: bad', 'Error: bad'], 'a+ a- bad+ bad-'],
  ['ignore', ['a', 'a', 'a', 'a'], 'a+ a-'],
])('overlapping calls: %s', async (mode, results, log) => {
  const worker = new Worker();
  expect(await outcomes(['a', 'bad', 'c', 'd'].map(name => worker[mode](name)))).toEqual(results);
  expect(worker.log.join(' ')).toBe(log);
  expect(await worker[mode]('later')).toBe('later');
});

test('a key makes methods take turns, on one object only', async () => {
  const [one, two] = [new Worker(), new Worker()];
  const first = one.read('r');
  const second = one.write('w');
  const other = two.write('o');
  expect([...one.log, ...two.log]).toEqual(['r+', 'o+']);
  await first;
  expect(one.log).toEqual(['r+', 'r-', 'w+']);
  await Promise.all([second, other]);
});

test('walks over lists wait for each element', async () => {
  const visited: number[] = [];
  const found = await asyncSome([5, 5, 7], async (_value, index) => {
    visited.push(index);
    return index === 1;
  });
  expect([found, visited]).toEqual([true, [0, 1]]);
  expect(await asyncMap([3, 1], async value => value * 2)).toEqual([6, 2]);
  expect([range(2, 5), range(0, 2.5), range(5, 2)]).toEqual([[2, 3, 4], [0, 1, 2], []]);
});

test('a list is updated in place, and what stays is not touched', () => {
  const list = [1, 2];
  updateArrayInPlace(list, [3]);
  expect(list).toEqual([3]);

  class Item {
    init = vi.fn();
    dispose = vi.fn();
    constructor(readonly name: string) {}
    equals(other: Item) {
      return other.name === this.name;
    }
  }
  const [a, b] = [new Item('a'), new Item('b')];
  const items = [a, b];
  const copy = new Item('a');
  updateArrayOfObjectsInPlace(items, [copy, b]);
  expect(items).toEqual([a, b]);
  expect(copy.dispose).toHaveBeenCalledOnce();
  expect(b.dispose).not.toHaveBeenCalled();

  const c = new Item('c');
  updateArrayOfObjectsInPlace(items, [c, new Item('a')]);
  expect(items[0]).toBe(c);
  expect(items[1]).toBe(a);
  expect([c.init, b.dispose, a.dispose, a.init].map(spy => spy.mock.calls.length)).toEqual([1, 1, 0, 0]);
});
