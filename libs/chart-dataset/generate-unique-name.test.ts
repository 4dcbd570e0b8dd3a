/*
 * Checks generateUniqueName with its numbering policies: a free name comes back untouched, and a
 * clash leads first to the name without its number, then to counting upwards.
 */
import { expect, test } from 'vitest';
import {
  AppendParenthesesAndShortenNamePolicy,
  generateUniqueName,
  kAppendNumberPolicy,
  kAppendParenthesesPolicy,
} from './generate-unique-name';

/**
 * Ten characters at most, the number included: " (1)" takes four and leaves six for "Experi",
 * while " (10)" leaves five for "Exper".
 */
const short = new AppendParenthesesAndShortenNamePolicy(10);
const nine = Array.from({ length: 9 }, (_, index) => `Experi (${index + 1})`);

// With both "Stage (3)" and "Stage" taken, counting starts at the number found, 3, which is taken
// too, so 4 wins. The twenty-digit number is beyond safe integers, where adding one may change
// nothing, so counting restarts at 1.
test.each([
  ['Stage (3)', [], kAppendParenthesesPolicy, 'Stage (3)'],
  ['Stage', ['Stage'], kAppendParenthesesPolicy, 'Stage (1)'],
  ['Stage', ['Stage', 'Stage (1)'], kAppendParenthesesPolicy, 'Stage (2)'],
  ['Stage (3)', ['Stage (3)'], kAppendParenthesesPolicy, 'Stage'],
  ['Stage (3)', ['Stage (3)', 'Stage'], kAppendParenthesesPolicy, 'Stage (4)'],
  ['Stage (0)', ['Stage (0)', 'Stage'], kAppendParenthesesPolicy, 'Stage (1)'],
  ['Stage(3)', ['Stage(3)'], kAppendParenthesesPolicy, 'Stage(3) (1)'],
  ['', [], kAppendParenthesesPolicy, ' (1)'],
  ['', [' (1)'], kAppendParenthesesPolicy, ' (2)'],
  [' (1)', [' (1)'], kAppendParenthesesPolicy, ' (2)'],
  ['', [], kAppendNumberPolicy, '1'],
  ['Signal', ['Signal'], kAppendNumberPolicy, 'Signal1'],
  ['Channel 1', ['Channel 1'], kAppendNumberPolicy, 'Channel '],
  [
    'Id 99999999999999999999',
    ['Id ', 'Id 99999999999999999999', 'Id 100000000000000000000'],
    kAppendNumberPolicy,
    'Id 1',
  ],
  ['Experiment 1234', [], short, 'Experiment 1234'],
  ['Experiment', ['Experiment'], short, 'Experi (1)'],
  ['Experiment', ['Experiment', ...nine], short, 'Exper (10)'],
])('%j beside %j', (name, existing, policy, unique) => {
  expect(generateUniqueName(name, existing, policy)).toBe(unique);
});

test('capitals count unless asked otherwise', () => {
  expect(generateUniqueName('stage', ['Stage'])).toBe('stage');
  expect(generateUniqueName('stage', ['Stage'], undefined, true)).toBe('stage (1)');
});
