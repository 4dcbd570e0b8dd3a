import { expect, test } from 'vitest';
import { Slices } from './slices';

test('what takes longer than a moment is done in later frames, in its order, or when somebody needs it', async () => {
  const done: string[] = [];
  let frames = 0;
  const slices = new Slices(work => {
    frames++;
    work();
  });
  const add = (name: string) =>
    slices.add(() => {
      const end = performance.now() + 6;
      while (performance.now() < end);
      done.push(name);
    });
  for (const name of ['a', 'b', 'c', 'd']) add(name);
  expect(done).toEqual(['a']);
  await expect.poll(() => done).toEqual(['a', 'b', 'c', 'd']);
  expect(frames).toBe(3);

  for (const name of ['e', 'f', 'g']) add(name);
  slices.finish();
  expect(done.slice(4)).toEqual(['e', 'f', 'g']);
});
