/*
 * Counts how many values are worked out again when a map of 10,000 gains, changes or loses one,
 * while an autorun keeps the pages observed and thus cached.
 */
import { autorun, observable, runInAction } from 'mobx';
import { expect, test } from 'vitest';
import { inPages } from './in-pages';

test('one more is worked out with few others, and one that changes or goes is followed', () => {
  const make = (value: number) => observable({ value });
  const map = observable.map(
    Array.from({ length: 10_000 }, (_, i) => [String(i), make(i)]),
    { deep: false },
  );
  let read = 0;
  const doubled = inPages(
    () => [...map.values()],
    all =>
      all.map(({ value }) => {
        read++;
        return 2 * value;
      }),
  );
  let seen: readonly number[] = [];
  const stop = autorun(() => {
    seen = doubled.get();
  });
  read = 0;
  runInAction(() => map.set('more', make(7)));
  expect([seen.length, seen.at(-1)]).toEqual([10_001, 14]);
  // Only the last page is redone: 155 pages of 64 leave 80 values, now 81.
  expect(read).toBeLessThan(100);
  runInAction(() => Object.assign(map.get('3')!, { value: 50 }));
  // Not reset since the addition: 81 plus the first page's 64 gives 145.
  expect([seen[3], read < 200]).toEqual([100, true]);
  read = 0;
  runInAction(() => map.delete('0'));
  expect([seen.length, seen[0]]).toEqual([10_000, 2]);
  expect(read).toBeLessThan(100);
  stop();
});
