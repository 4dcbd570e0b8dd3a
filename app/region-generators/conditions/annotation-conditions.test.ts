/*
 * Checks how amplitudes with different prefixes and units pass a number test.
 */
import { UnitPrefix } from 'engine/protocol/enums';
import { expect, test } from 'vitest';
import { conditionSatisfied, type NumberTest } from './annotation-conditions';

const kStimuli = [
  { prefixedValue: '400', prefix: UnitPrefix.kMilli, units: 'V' },
  { prefixedValue: '2', prefix: UnitPrefix.kUnity, units: 'V' },
  { prefixedValue: '5', prefix: UnitPrefix.kMilli, units: 'A' },
];

// With a unit in the pattern, prefixes count: 400 mV is 0.4 V and fails "greater than 1 V", and
// 5000 µA equals 5 mA. Without one, the bare numbers 400, 2 and 5 are compared with 3.
test.each<[NumberTest, string, string[]]>([
  ['is greater than', '1 V', ['2']],
  ['is greater than', '100mV', ['400', '2']],
  ['is less than', '3 V', ['400', '2']],
  ['equals', '0,4 v', ['400']],
  ['equals', '5000 µA', ['5']],
  ['is greater than', '1 volts', []],
  ['is greater than', '3', ['400', '5']],
])('an amplitude %s %s', (number, pattern, passing) => {
  const metadataKey = { name: 'Amplitude', category: 'stimulator' } as const;
  const found = kStimuli.filter(entry =>
    conditionSatisfied(
      { target: 'metadata', metadataKey, test: number, pattern },
      { name: '', tags: [], metadata: { stimulator: { Amplitude: entry } } },
    ),
  );
  // The filter keeps the order of the stimuli, so the expected values must be listed in it.
  expect(found.map(({ prefixedValue }) => prefixedValue)).toEqual(passing);
});
