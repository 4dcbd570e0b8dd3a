/*
 * Checks the arithmetic behind zeros and offsets: an action goes through `zeroAfter`, and the
 * record it returns is read back through `inputStatus`, `refusal`, `zeroOf` or the signal path of
 * `amplify`. Where a test chains actions, each one starts from the record that the last one left,
 * so their order matters.
 */
import { expect, test } from 'vitest';
import { newDeviceRecord } from './build-settings';
import type { DeviceModel } from './device-model';
import type { InputKindName } from './input-kinds';
import { switchValues } from './input-settings';
import type { StreamRecord, ZeroRecord } from './settings-tree';
import { amplify, conditioningOf } from './signals/conditioning';
import { kSimulatedUnits } from './simulated-units';
import { inputStatus, kReadyInput, refusal, shownRangeOf, zeroAfter, zeroKey, zeroOf } from './stream-actions';

const at = { range: 1, isInverted: false, level: 0.125 };
const statusOf = (kind: InputKindName, zero: ZeroRecord, type: string, shown = at) =>
  inputStatus(kind, zero, type, shown, at.level);
const kUntouched: ZeroRecord = { offset: 0, zeroing: 'done' };

// The columns are kind, action, its value, the status asked for and its text. With a range of 1,
// '12 %' is stored as 0.12 and reads '12'; a zero at level 0.125 stores -0.125 and reads '-12.5'.
// The unknown action leaves the record alone, and the last status comes from the level: 0.125 × 40
// = 5.
test.each<[InputKindName, string, string, string, string | undefined]>([
  ['tessaly', 'SetOffset', '12 %', 'SetOffset', '12'],
  ['tessaly', 'BPZero', '1', 'SetOffset', '-12.5'],
  ['vorrin', 'SetLowLimit', '-50 %', 'SetLowLimit', '-50'],
  ['pulvane', 'PulvaneDCRestore', '1', 'SetOffset', '0'],
  ['inputAmp', 'SetOffset', '12 %', 'SetOffset', undefined],
  ['pelmora', 'nonsense', '', 'BPShowStatus', '5'],
])('%s: %s %s', (kind, type, value, status, text) => {
  const zero = zeroAfter(kind, kUntouched, { type, value, ...at });
  expect(statusOf(kind, zero, status)).toBe(text);
});

test('an offset by hand moves what is shown, and stays the same part of another range; a zero stays a voltage', () => {
  const set = { type: 'SetOffset', value: '40 %' };
  const inverted = { ...at, isInverted: true };
  // On an inverted input 40 % is stored as -0.4, so a sample of 0 leaves `amplify` as +0.4, and
  // the status turns the sign back to '40'.
  const shifted = zeroAfter('tessaly', kUntouched, { ...set, ...inverted });
  const samples = Float32Array.of(0);
  amplify(samples, 1, conditioningOf({ range: 1, Invert: switchValues('Invert').on }, shifted, 1));
  expect([samples[0], statusOf('tessaly', shifted, 'SetOffset', inverted)]).toEqual([Math.fround(0.4), '40']);

  const model = kSimulatedUnits.find(({ inputs }) => inputs.some(({ kind }) => kind === 'pulvane')) as DeviceModel;
  const device = newDeviceRecord(model, { hasQuellanR: false, isDigital: true }, 0, [...model.inputs.keys()]);
  const stream = device.streams[model.inputs.findIndex(({ kind }) => kind === 'pulvane')] as StreamRecord;
  const { range } = stream.inputSettings;
  // The range is set before `zeroOf` runs, because an offset set by hand is rescaled on reading;
  // the stored record keeps its own range.
  const offsetIn = (zero: ZeroRecord, volts: number) => {
    range.value = volts;
    stream.zeros = { [zeroKey(device, stream)]: zero };
    const { offset } = zeroOf(device, stream);
    return [offset, statusOf('pulvane', zeroOf(device, stream), 'SetOffset', { ...at, ...shownRangeOf(stream) })];
  };
  // 0.4 × 0.005 V gives 0.002 V. Read in the range of 0.002 V it is 0.002 / 0.005 × 0.002 = 0.0008
  // V, again 40 %.
  const byHand = zeroAfter('pulvane', kUntouched, { ...set, ...at, range: 0.005 });
  expect([offsetIn(byHand, 0.005), offsetIn(byHand, 0.002)]).toEqual([
    [0.002, '40'],
    [0.0008, '40'],
  ]);
  // Zeroing clears the `rangeOfOffset` that `byHand` carried, so -0.001 V stays the same in both
  // ranges and only its share changes.
  const zeroed = zeroAfter('pulvane', byHand, { type: 'BPZero', value: '1', ...at, level: 0.001 });
  expect([offsetIn(zeroed, 0.005), offsetIn(zeroed, 0.002)]).toEqual([
    [-0.001, '-20'],
    [-0.001, '-50'],
  ]);
});

test('the lower limit of a Vorrin and its zero leave each other alone', () => {
  const limited = zeroAfter('vorrin', kUntouched, { type: 'SetLowLimit', value: '20 %', ...at });
  expect(limited).toMatchObject({ offset: 0, lowLimit: 0.2 });
  const zeroed = zeroAfter('vorrin', limited, { type: 'BPZero', value: '0', ...at });
  expect(zeroed).toMatchObject({ offset: -0.125, lowLimit: 0.2 });
  expect(zeroAfter('vorrin', zeroed, { type: 'SetLowLimit', value: '5 %', ...at }).offset).toBe(-0.125);
});

test('a Pelmora records after both steps of zeroing, or while its settings are edited', () => {
  // Carries `zero` from call to call, so the expectations below depend on their order.
  const act = (type: string) => {
    zero = zeroAfter('pelmora', zero, { type, value: '', ...at });
    return refusal('pelmora', kReadyInput, zero);
  };
  let zero: ZeroRecord = { offset: 0, zeroing: 'needed' };
  // The second step alone changes nothing while the zero is 'needed', so the first message stays.
  expect(act('GSRSubjectZero')).toBe("You must press 'Zero', before recording data.");
  expect(refusal('pelmora', { ...kReadyInput, isPreviewed: true }, zero)).toBeUndefined();
  expect(act('GSRHardwareZero')).toBe("You must press 'Subject zero', before recording data.");
  expect(act('GSRSubjectZero')).toBeUndefined();
  expect(statusOf('pelmora', zero, 'TextZero')).toBe('The Pelmora has been zeroed and is ready to use.');
});
