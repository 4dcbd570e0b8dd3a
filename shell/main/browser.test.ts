/*
 * Checks which variables `browserEnvironment` adds for a given language setting, by asking the
 * system's real `locale` program; hence Linux alone.
 */
import { expect, test } from 'vitest';
import { browserEnvironment } from './browser';

const kMissing = 'xx_XX.UTF-8';

test.runIf(process.platform === 'linux').each([
  { asked: { LC_ALL: 'C.UTF-8' }, given: {} },
  { asked: { LC_ALL: kMissing }, given: { LC_ALL: 'C.UTF-8', LANGUAGE: kMissing } },
  { asked: { LANG: 'C.UTF-8', LC_TIME: kMissing }, given: { LC_ALL: 'C.UTF-8', LANGUAGE: 'C.UTF-8' } },
  { asked: { LANG: 'C', LANGUAGE: 'de' }, given: { LC_ALL: 'C.UTF-8', LANGUAGE: 'de' } },
])('where the system has $asked, the browser names files in UTF-8 and keeps the language', ({ asked, given }) => {
  // Without `PATH` the `locale` program would not be found.
  const environment = { PATH: process.env.PATH, ...asked };
  expect(browserEnvironment(environment)).toEqual({ ...environment, ...given });
});
