/*
 * Pins down which tail of a name has to stay visible, by slicing each name at the offset that
 * `findOwnEnd` gives for its neighbours.
 */
import { expect, test } from 'vitest';
import { findOwnEnd } from './clipped-name';

test.each([
  ['ECG lead II rate', ['ECG lead II'], ' rate'],
  ['ECG lead II', ['ECG lead II rate'], ''],
  ['ECG lead III', ['ECG lead II', 'EMG'], ' III'],
  ['ECG lead II rate smoothed', ['ECG lead II', 'ECG lead II rate'], ' smoothed'],
  ['ECG lead II', ['Respiration belt'], ''],
  ['Left pressure2', ['Left pressure1'], ''],
  ['EMG smoothed', ['EMG'], ''],
  ['Output 1 voltage', ['Output 1 current', 'Output 2 voltage'], ''],
  ['Pressure left mean', ['Pressure left peak', 'Pressure right mean'], ' left mean'],
])('of "%s" beside %j the own end is "%s"', (name, others, end) => {
  // The end includes its leading space; it is empty when the offset equals the name's length.
  expect(name.slice(findOwnEnd(name, others))).toBe(end);
});
