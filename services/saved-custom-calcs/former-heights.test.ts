/*
 * Checks that calculation texts with peak heights on a former scale are converted when they are
 * read, and only once. Three kinds of stored record pass through one test, which reads a record,
 * writes it and reads the result again. A second test checks the conversion of single numbers for
 * each preset.
 */
import { presentHeight } from 'engine/functions/cycles/former-heights';
import { createDeserialize, varnDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { readUserAction } from 'libs/undohistory/stored-actions';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import { expect, test } from 'vitest';
import { SavedCalc } from './saved-calc';
import type { AddCustomCalcAction } from './saved-custom-calcs-actions';
import './saved-custom-calcs-actions';

/**
 * The height reaches the call through a constant, not as a literal argument, so the conversion has
 * to find it there.
 */
const textWith = (height: number) => `class A {
  constructor() { this.name = 'A'; this.inputs = [{ name: 'Source', type: 'source' }]; }
  apply(params, Calculations) {
    const source = params[0];
    const height = ${height};
    const rate = Calculations.CyclicMeasurement(source, 'Rate', 'Heart - ECG', height);
    return { Output: rate };
  }
}
new A;`;

const context = () => new PersistenceContextImpl();
const readDefinition = (record: object) => CalculationDefinition.read(record, createDeserialize(context()));
const readSaved = (record: object) => varnDeserialize(SavedCalc, record, { persistenceContext: context() });

// Each row gives a former record without its text, and a function that opens it and returns the
// text with the record as written again. The former version is 2 for a definition and 1 for the
// others.
test.each<[string, former: object, open: (record: object) => [text: string | undefined, written: unknown]]>([
  [
    'a calculation of a recording',
    { version: 2 },
    record => {
      const definition = readDefinition(record);
      return [definition.functionJs, definition.write(createSerialize(context()))];
    },
  ],
  [
    'a saved calculation',
    { objIdx: 0, _typeId_: 'SavedCalc', version: 1, name: 'A', description: '' },
    record => {
      const saved = readSaved(record);
      return [saved.functionJs, createSerialize(context())(saved)];
    },
  ],
  [
    'a step of the history',
    { objIdx: 0, _typeId_: 'UserAction-AddCustomCalcAction', version: 1, name: 'A', description: '' },
    record => {
      const action = readUserAction(record) as AddCustomCalcAction;
      return [action.functionJs, writeUserAction(action, context())];
    },
  ],
])('peak heights in %s are brought to the scale of today once', (_, former, open) => {
  // For the ECG preset 3 becomes 1.3. Reading the written record must leave that alone: converted
  // again at the same ratio, it would drop to about 0.56.
  const [text, written] = open({ ...former, functionJs: textWith(3) });
  expect(text).toBe(textWith(1.3));
  expect(open(written as object)[0]).toBe(text);
});

// Both ECG rows share one ratio, the pulse preset has another, and the general one keeps its
// number. The comparison is exact, so a floating-point remainder would fail.
test.each([
  ['Heart - ECG', 3, 1.3],
  ['Heart - ECG', 2.1, 0.91],
  ['Heart - Pulse', 2, 1.87],
  ['General - Peaks', 2.123, 2.123],
])('a height of %s that was %d can still be read', (preset, former, present) => {
  expect(presentHeight(preset, former)).toBe(present);
});
