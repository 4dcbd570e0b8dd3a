/*
 * Checks the rules for names, filters and default paths with plain values; the system is passed
 * in, so the Windows cases do not depend on the computer that runs them.
 */
import { pathRulesOf } from 'libs/file-utility/path';
import { expect, it } from 'vitest';
import { allFiles, matchesFilter, readProposal, underOtherFilter, withExtension } from './file-rules';

const chart = { name: 'Data', extensions: ['qelcht', 'qeldat'] };
const text = { name: 'Text', extensions: ['txt'] };

// The 5 in "Rat 1.5" is no filter's extension, so one is added. "Rat.txt" keeps its own although
// the other filter is chosen, and ".txt" has no name before the extension, so it gets another.
it.each([
  ['Rat 1.5', chart, 'Rat 1.5.qelcht'],
  ['Rat.QELDAT', chart, 'Rat.qeldat'],
  ['Rat.txt', chart, 'Rat.txt'],
  ['Rat', text, 'Rat.txt'],
  ['.txt', text, '.txt.txt'],
  ['Rat 1.5', allFiles, 'Rat 1.5'],
])('saves %s with the filter %o as %s', (typed, chosen, name) => {
  expect(withExtension(typed, [chart, text], chosen)).toBe(name);
});

it('gives a name the extension of the newly chosen filter, if it had one of the former', () => {
  expect(underOtherFilter('Rat.qelcht', chart, text)).toBe('Rat.txt');
  expect(underOtherFilter('Rat 1.5', chart, text)).toBe('Rat 1.5');
  expect(underOtherFilter('Rat.qelcht', chart, allFiles)).toBe('Rat.qelcht');
});

it('finds the files of a filter whatever the case of their extension', () => {
  // The last name lacks the full stop, so it does not match.
  expect(['a.QelCht', 'a.txt', 'qelcht'].filter(name => matchesFilter(name, chart))).toEqual(['a.QelCht']);
});

it.each([
  ['*/Rat: 9/10', 'linux', { name: 'Rat_ 9_10' }],
  ['*\\Rat', 'win32', { name: 'Rat' }],
  ['C:\\Data\\a.txt', 'win32', { folder: 'C:\\Data', name: 'a.txt' }],
  ['a.txt', 'linux', { name: 'a.txt' }],
  [undefined, 'linux', {}],
] as const)('reads the default path %s on %s', (defaultPath, system, proposal) => {
  expect(readProposal(defaultPath, pathRulesOf(system))).toEqual(proposal);
});
