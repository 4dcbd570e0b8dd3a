import { expect, test } from 'vitest';
import { openInTurn } from './outside-files';

test('a file that is opened twice, since nothing seemed to happen, asks its question once', async () => {
  const opened: string[] = [];
  const answers: (() => void)[] = [];
  const open = (file: string) =>
    openInTurn(file, () => {
      opened.push(file);
      return new Promise(answer => answers.push(answer));
    });
  const first = [open('a'), open('a')];
  answers[0]?.();
  await Promise.all(first);
  const others = [open('a'), open('b'), open('a')];
  for (const number of [1, 2, 3]) {
    await expect.poll(() => opened.length).toBe(number + 1);
    answers[number]?.();
  }
  await Promise.all(others);
  expect(opened).toEqual(['a', 'a', 'b', 'a']);
});
