// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { pathRulesOf } from './path';

// Importing `./path` has already run `restoreProcess`, so `cwd` must still be Node's own.
it('leaves the current folder of component tests alone', () => {
  expect(process.cwd()).not.toBe('/');
  expect(pathRulesOf('win32').join('C:\\P', '..', 'Q')).toBe('C:\\Q');
});
