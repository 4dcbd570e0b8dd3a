/*
 * Checks how `localise` fills templates and when it falls back to English. The table of cases runs
 * on the default English source, where the key is not looked up, and the last test installs a
 * Japanese one. That source is state of the whole module, hence the reset after each test.
 */
import { getTranslations } from 'app/translations/translations';
import { afterEach, expect, it, vi } from 'vitest';
import { localise } from './localise';
import { setTranslationSource } from './translations';

afterEach(() => setTranslationSource(undefined));

it.each<[string, unknown[], string]>([
  ['from ${0} to ${1}', ['Trace 1', 'Trace 2'], 'from Trace 1 to Trace 2'],
  ['${1} / ${0} / ${1}', ['a', 'b'], 'b / a / b'],
  ['${0} of ${1}', [3], '3 of ${1}'],
  ['${0} of ${1}', [3, 4, 5], '3 of 4'],
  ['${0}', ['${1} $& $1', 'no'], '${1} $& $1'],
  ['${0} ${1} ${2}', [2.5, 10, [7]], '2.5 10 7'],
  ['${x} {0} ${10}', [...'0123456789', 'ten'], '${x} {0} ten'],
])('fills %j with %j', (template, args, expected) => expect(localise('any.key', template, ...args)).toBe(expected));

it('uses the translation, or the English text with a word to developers', () => {
  const onError = vi.spyOn(console, 'error').mockImplementation(() => {});
  const table = getTranslations({ 'units.swap': '${1}と${0}', 'units.empty': '' });
  setTranslationSource({ getLanguageForTranslations: () => 'ja', getTranslationStore: () => table });
  // The translation numbers its placeholders itself, so it can swap the arguments: `${1}` takes
  // 'b' and comes first.
  expect(localise('units.swap', '${0} and ${1}', 'a', 'b')).toBe('bとa');
  expect(onError).not.toHaveBeenCalled();
  expect(localise('units.empty', 'Empty')).toBe('Empty');
  expect(localise('units.missing', 'Missing')).toBe('Missing');
  expect(onError.mock.calls).toEqual(
    ['units.empty', 'units.missing'].map(key => [`Failed to get string for Id: ${key}. Using English string`]),
  );
});
