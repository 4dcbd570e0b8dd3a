/*
 * Checks with busy tasks that work beyond the first moment is put off to later frames and keeps
 * its order.
 */
import { expect, test } from 'vitest';
import { Slices } from './slices';

test('what takes longer than a moment is done in later frames, in its order', async () => {
  const done: string[] = [];
  const slices = new Slices();
  const add = (name: string) =>
    slices.add(() => {
      // Six milliseconds exceed the 5 that a turn or frame may spend, so each task uses up a share
      // alone.
      const end = performance.now() + 6;
      while (performance.now() < end);
      done.push(name);
    });
  for (const name of ['a', 'b', 'c']) add(name);
  expect(done).toEqual(['a']);
  await expect.poll(() => done, { interval: 1 }).toEqual(['a', 'b']);
  await expect.poll(() => done).toEqual(['a', 'b', 'c']);
});
