/*
 * Keeps the first update waiting at a gate while the others are asked for, so that merging, a new
 * request for a running calculation, a failure and a removal all meet in one queue. Opening the
 * gate lets the rest run, and the order and the answers are checked.
 */
import { PromiseWithResolve } from 'libs/utility/promise';
import { Result } from 'libs/utility/result';
import { expect, test, vi } from 'vitest';
import { UpdateQueue } from './update-queue';

test('updates run one at a time, merged while they wait, and the queue outlives a failure', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const queue = new UpdateQueue();
  const ran: string[] = [];
  const gate = new PromiseWithResolve();
  const request = (id: string, name: string, until?: Promise<void>) =>
    queue.requestUpdate({
      id,
      do: async () => {
        ran.push(name);
        await until;
        if (name === 'fails') throw new Error('no');
        return Result.ok(name);
      },
    });
  const first = request('a', 'a1', gate.promise);
  const merged = [request('b', 'b1'), request('b', 'b2'), request('b', 'b3')];
  // a1 has left the queue and is running, so a2 is queued anew but shares a1's promise, which
  // stays open until a2 has run.
  const again = request('a', 'a2');
  const failing = request('c', 'fails');
  const removed = request('d', 'd1');
  queue.drop('d');
  expect([ran, (await removed).isError, queue.outstandingUpdate('d')]).toEqual([['a1'], true, undefined]);
  gate.resolve();
  await queue.completeEffects();
  expect(ran).toEqual(['a1', 'b1', 'a2', 'fails']);
  // Whoever asked for what ran first hears of what ran last.
  expect((await Promise.all([first, again, ...merged])).map(({ value }) => value)).toEqual([
    'a2',
    'a2',
    'b1',
    'b1',
    'b1',
  ]);
  expect((await failing).error).toBe('Error: no');
});
