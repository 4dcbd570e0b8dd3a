// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { CalcParamAttributes } from 'engine/protocol/enums';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { afterEach, expect, test, vi } from 'vitest';
import { Parameter } from './graph-node-parameter-inputs';

preparePageForPopups();
afterEach(cleanup);

const { kCalcParamNumber, kCalcParamString } = CalcParamAttributes;

// The value "auto" is not shown as text: the field stays empty and its placeholder says so.
test.each([
  { value: 'auto', shown: '' },
  { value: '12.5', shown: '12.5' },
])('a number of $value is shown as "$shown", and none once it is typed away', ({ value, shown }) => {
  const setValue = vi.fn();
  renderInTheme(<Parameter attributes={kCalcParamNumber} paramInfo={{}} value={value} setValue={setValue} />);
  const field = screen.getByLabelText('Calculation parameter field') as HTMLInputElement;
  expect([field.value, field.placeholder]).toEqual([shown, shown ? '' : '(auto)']);
  fireEvent.change(field, { target: { value: '3' } });
  fireEvent.change(field, { target: { value: '' } });
  fireEvent.blur(field);
  // Only the last call counts, so it does not matter whether the 3 typed in between was reported
  // as well.
  expect(setValue.mock.lastCall).toEqual(['']);
});

test('a number that is locked can still be read', () => {
  const number = { attributes: kCalcParamNumber, paramInfo: {}, value: '12.5', setValue: () => {} };
  renderInTheme(<Parameter {...number} disableInput />);
  const field = screen.getByLabelText('Calculation parameter field') as HTMLInputElement;
  expect([field.value, field.disabled]).toEqual(['12.5', true]);
});

// A locked text field shows nothing although its value is "Max", unlike a locked number, which
// keeps showing its value.
test('a text is typed, unless it is one of several', () => {
  const setValue = vi.fn();
  const text = { attributes: kCalcParamString, value: 'Max', setValue };
  renderInTheme(<Parameter {...text} paramInfo={{}} disableInput />);
  expect((screen.getByLabelText('graph node parameter input') as HTMLInputElement).value).toBe('');
  const options = ['Mean', 'Max'].map(name => ({ name, description: '' }));
  // Rendered next to the first field, which is still on the page; the differing labels keep the
  // two apart.
  renderInTheme(<Parameter {...text} paramInfo={{ options }} />);
  const list = screen.getByLabelText('Dropdown for graph node parameter') as HTMLSelectElement;
  expect(list.value).toBe('Max');
  fireEvent.change(list, { target: { value: 'Mean' } });
  // Both renderings share `setValue`, so this also shows that merely rendering them reports
  // nothing: the one call comes from the choice in the list.
  expect(setValue.mock.calls).toEqual([['Mean']]);
});
