/*
 * Checks when two signal ids count as the same signal, and what survives copying and storing. The
 * cases cover calculated signals, recorded ones and an id with nothing in it.
 */
import { expect, it, test, vi } from 'vitest';
import { requireZorbelId, SignalId, SignalIdSchema } from './signal-id';

/**
 * Goes through real JSON text, which drops undefined fields, so the schema has to accept records
 * without them.
 */
const readBack = (id: SignalId) => SignalId.read(SignalIdSchema.parse(JSON.parse(JSON.stringify(id.write()))));

it('keeps recognising a signal through new names and new ids of the engine', () => {
  const id = SignalId.fromNewCalcOutput('Mean', 'calculation-1', 'Mean');
  const copies = [id.clone(), readBack(id)];
  const { localId } = id;
  // The first two copies have no engine id and the third keeps 'c1' while the original moves on to
  // 'c7'. They stay equal through the calculation and output name alone.
  id.zorbelIdArrived({ id: 'c1', _userName: 'My mean', _calcName: 'Mean (1)' });
  copies.push(id.clone());
  id.zorbelIdArrived({ id: 'c7', _userName: 'Other', _calcName: 'Mean' });
  expect(copies.map(copy => [copy.equals(id), id.equals(copy), copy.localId])).toEqual(
    copies.map(() => [true, true, localId]),
  );
  expect(id.equals(SignalId.fromNewCalcOutput('Maximum', 'calculation-1', 'Mean'))).toBe(false);
  expect(id.equals(SignalId.fromNewCalcOutput('Mean', 'calculation-2', 'Mean'))).toBe(false);
});

it('finds the recorded signal of an engine channel', () => {
  const early = SignalId.fromRecorded(3, '');
  const ofChannel = SignalId.fromSignalIdSys({ id: '3', _userName: 'ECG', _calcName: 'Input 4' }, true);
  expect([ofChannel.zorbelId, ofChannel.userName, ofChannel.calcName]).toEqual(['3', 'ECG', 'Input 4']);
  expect(early.equals(ofChannel)).toBe(true);
  // This id has no input number, so the engine ids are compared instead.
  expect(new SignalId('3').equals(ofChannel)).toBe(true);
  expect(new SignalId('4').equals(ofChannel)).toBe(false);
  expect(SignalId.fromSignalIdSys({ id: '', _userName: '', _calcName: '' }, true).zorbelId).toBeUndefined();
});

test('an id without anything names no signal', () => {
  const empty = readBack(new SignalId());
  expect([empty.localId, empty.equals(new SignalId())]).toEqual(['', true]);
  expect(empty.equals(SignalId.fromNewCalcOutput('Mean', 'calculation-1', 'Mean'))).toBe(false);
  const onTrace = vi.spyOn(console, 'trace').mockImplementation(() => {});
  expect(requireZorbelId(empty)).toBeUndefined();
  expect(onTrace).toHaveBeenCalledOnce();
  expect(SignalIdSchema.safeParse({ version: 2 }).success).toBe(false);
});
