import { expect, test } from 'vitest';
import type { InputKindName } from './input-kinds';
import { inputStatus, kReadyInput, performAction, pluggedIn, refusal } from './stream-actions';

const at = { range: 1, level: 0.125 };

test.each<[InputKindName, string, string, string, string | undefined]>([
  ['tessaly', 'SetOffset', '12 %', 'SetOffset', '12'],
  ['tessaly', 'BPZero', '1', 'SetOffset', '-12.5'],
  ['vorrin', 'SetLowLimit', '-50 %', 'SetLowLimit', '-50'],
  ['pulvane', 'PulvaneDCRestore', '1', 'SetOffset', '0'],
  ['inputAmp', 'SetOffset', '12 %', 'SetOffset', undefined],
  ['pelmora', 'nonsense', '', 'BPShowStatus', '5'],
])('%s: %s %s', (kind, type, value, status, text) => {
  const state = performAction(kind, { ...kReadyInput, offset: 0 }, { type, value, ...at });
  expect(inputStatus(kind, state, status, at)).toBe(text);
});

test('a Pelmora records after both steps of zeroing, or while its settings are edited', () => {
  const act = (type: string) => {
    state = performAction('pelmora', state, { type, value: '', ...at });
    return refusal('pelmora', state);
  };
  let state = pluggedIn('pelmora');
  expect(act('GSRSubjectZero')).toBe("You must press 'Zero', before recording data.");
  expect(act('EnterSamplingPreview')).toBeUndefined();
  expect(act('ExitSamplingPreview')).toBeDefined();
  expect(act('GSRHardwareZero')).toBe("You must press 'Subject zero', before recording data.");
  expect(act('GSRSubjectZero')).toBeUndefined();
  expect(inputStatus('pelmora', state, 'TextZero', at)).toBe('The Pelmora has been zeroed and is ready to use.');
});
