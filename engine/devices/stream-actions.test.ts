import { expect, test } from 'vitest';
import type { InputKindName } from './input-kinds';
import type { ZeroRecord } from './settings-tree';
import { inputStatus, kReadyInput, refusal, zeroAfter } from './stream-actions';

const at = { range: 1, level: 0.125 };
const kUntouched: ZeroRecord = { offset: 0, zeroing: 'done' };

test.each<[InputKindName, string, string, string, string | undefined]>([
  ['tessaly', 'SetOffset', '12 %', 'SetOffset', '12'],
  ['tessaly', 'BPZero', '1', 'SetOffset', '-12.5'],
  ['vorrin', 'SetLowLimit', '-50 %', 'SetLowLimit', '-50'],
  ['pulvane', 'PulvaneDCRestore', '1', 'SetOffset', '0'],
  ['inputAmp', 'SetOffset', '12 %', 'SetOffset', undefined],
  ['pelmora', 'nonsense', '', 'BPShowStatus', '5'],
])('%s: %s %s', (kind, type, value, status, text) => {
  const zero = zeroAfter(kind, kUntouched, { type, value, ...at });
  expect(inputStatus(kind, zero, status, at)).toBe(text);
});

test('the lower limit of a Vorrin and its zero leave each other alone', () => {
  const limited = zeroAfter('vorrin', kUntouched, { type: 'SetLowLimit', value: '20 %', ...at });
  expect(limited).toMatchObject({ offset: 0, lowLimit: 0.2 });
  const zeroed = zeroAfter('vorrin', limited, { type: 'BPZero', value: '0', ...at });
  expect(zeroed).toMatchObject({ offset: -0.125, lowLimit: 0.2 });
  expect(zeroAfter('vorrin', zeroed, { type: 'SetLowLimit', value: '5 %', ...at }).offset).toBe(-0.125);
});

test('a Pelmora records after both steps of zeroing, or while its settings are edited', () => {
  const act = (type: string) => {
    zero = zeroAfter('pelmora', zero, { type, value: '', ...at });
    return refusal('pelmora', kReadyInput, zero);
  };
  let zero: ZeroRecord = { offset: 0, zeroing: 'needed' };
  expect(act('GSRSubjectZero')).toBe("You must press 'Zero', before recording data.");
  expect(refusal('pelmora', { ...kReadyInput, isPreviewed: true }, zero)).toBeUndefined();
  expect(act('GSRHardwareZero')).toBe("You must press 'Subject zero', before recording data.");
  expect(act('GSRSubjectZero')).toBeUndefined();
  expect(inputStatus('pelmora', zero, 'TextZero', at)).toBe('The Pelmora has been zeroed and is ready to use.');
});
