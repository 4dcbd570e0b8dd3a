// @vitest-environment jsdom
import { getServicesAccess } from 'libs/service-api/services';
import { afterEach, expect, it, vi } from 'vitest';
import { unloadAppAsync } from './unload';
import { makeWindowTitle } from './window-title';

// `releases` has no slash after `release`, so it counts as a branch of work and is named together
// with its build number.
it.each([
  [undefined, undefined, 'Varnel Tarvix'],
  ['Rats', undefined, 'Rats - Varnel Tarvix'],
  ['Rats', 'master', 'Rats - Varnel Tarvix'],
  ['Rats', 'release/2', 'Rats - Varnel Tarvix'],
  ['Rats', 'hotfix/2.1', 'Rats - Varnel Tarvix'],
  ['Rats', 'releases', 'Rats - Varnel Tarvix : releases 7'],
])('the title with project %s on branch %s is %s', (project, branchName, title) => {
  expect(makeWindowTitle(project, { branchName, buildNumber: '7' })).toBe(title);
});

const { services } = getServicesAccess();
afterEach(() => services.clear());

it('services end in rounds; one that fails is tried again before the next round, or left alone', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const calls: string[] = [];
  // The first service fails while this is above zero: on the first try with 2, on the second with
  // 1. The third try finds 0 and succeeds.
  let failures = 2;
  services.push(
    {
      name: 'project',
      beforeUninitAsync: async () => {
        calls.push('close');
        if (failures-- > 0) throw new Error('disk full');
      },
    },
    {
      name: 'engine',
      beforeUninitAsync: async () => calls.push('prepare'),
      uninitAsync: async () => calls.push('end'),
    },
  );
  const decide = vi.fn(async (_error: Error, _canStay: boolean) => 'try again' as const);
  expect(await unloadAppAsync(decide)).toBe(true);
  // `prepare` runs although `close` has failed before it. It has succeeded, so the two retries
  // leave it out, and `end` waits for the next round.
  expect(calls).toEqual(['close', 'prepare', 'close', 'close', 'end']);
  // `beforeUninitAsync` is the round with index 1, which is below `kRoundsWithWayBack`, so staying
  // is still offered.
  expect(decide.mock.lastCall).toMatchObject([{ message: 'disk full' }, true]);

  calls.length = 0;
  failures = 1;
  await unloadAppAsync(async () => 'go on');
  expect(calls).toEqual(['close', 'prepare', 'end']);

  calls.length = 0;
  failures = 1;
  expect(await unloadAppAsync(async () => 'stay')).toBe(false);
  // `end` is missing because the answer `stay` returns before the later rounds begin.
  expect(calls).toEqual(['close', 'prepare']);
});
