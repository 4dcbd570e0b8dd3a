/*
 * Checks the names that the parser gives to outputs and what it tells its callbacks. The table
 * sends a single output through it, with or without one known from before; the last test sends
 * none.
 */
import { SignalId } from 'libs/chart-dataset/signal-id';
import { expect, test, vi } from 'vitest';
import { CalcOutputsParser, type ExistingOutput } from './calc-outputs-parser';

const id = SignalId.fromNewCalcOutput('Out', 'calc', 'ECG');
/**
 * The numbers in 'ECG2' and 'Heart3' are not those that new names would get here, so a name made
 * anew by mistake would show.
 */
const existing: ExistingOutput = {
  id,
  defaultCalcName: 'ECG',
  uniqueCalcName: 'ECG2',
  requestedName: 'Heart',
  uniqueUserName: 'Heart3',
};

// 'ECG' is taken, so a new output becomes 'ECG1', while 'ECG × 2' ends in a digit and gets its
// number in parentheses. Where 'EMG' is suggested instead, 'ECG2' is given up, but 'Heart3' stays,
// since the request is still 'Heart'.
test.each([
  { name: 'a new output', known: undefined, defaultOutputName: 'ECG', calcName: 'ECG1', userName: 'Heart' },
  {
    name: 'a value at the end',
    known: undefined,
    defaultOutputName: 'ECG × 2',
    calcName: 'ECG × 2 (1)',
    userName: 'Heart',
  },
  { name: 'an output that stays', known: existing, defaultOutputName: 'ECG', calcName: 'ECG2', userName: 'Heart3' },
  { name: 'another suggestion', known: existing, defaultOutputName: 'EMG', calcName: 'EMG1', userName: 'Heart3' },
])('names for $name', ({ known, defaultOutputName, calcName, userName }) => {
  const used = vi.fn();
  const records = new CalcOutputsParser()
    .useExisting(new Map(known && [['Out', known]]))
    .usedCalcNames(() => ['ECG', 'EMG', 'ECG × 2'])
    .requestedNames(() => new Map([['Out', 'Heart']]))
    .onOutputUsed(used)
    .parse([{ name: 'Out', value: { defaultOutputName } }]);
  expect(records.value?.get('Out')).toEqual({ id: '', _calcName: calcName, _userName: userName });
  expect(used).toHaveBeenCalledWith(
    'Out',
    expect.objectContaining({ signalStatus: known ? 'existing' : 'new', calcName }),
  );
});

test('without outputs, all that there were are given up', () => {
  const given = vi.fn();
  const result = new CalcOutputsParser()
    .useExisting(new Map([['Out', existing]]))
    .onOutputNoLongerUsed(given)
    .parse([]);
  expect(result.error).toBe('Expected one or more calculation outputs. None were given.');
  // Told before the error is returned: the signals go even though parsing fails.
  expect(given).toHaveBeenCalledWith('Out', existing);
});
