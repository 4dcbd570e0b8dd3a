// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { TextArea } from 'libs/components/text-area';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { action, observable } from 'mobx';
import { afterEach, expect, test, vi } from 'vitest';
import type { TableCalculatedColumn } from '../table/calculated-column';
import { kDelimiters } from '../table/calculated-column-expression';
import { RangeCalcDescriptor } from '../table/range-calc-descriptor';
import { TableChannelDescriptor } from '../table/table-descriptors';
import { FocusTextArea } from './focus-text-area';
import { withPartialAutocomplete } from './partial-autocomplete';
import { TableCalculatedColumnPropertiesImpl } from './table-calculated-column-properties-model';
import { TableFunctionProperties } from './table-function-properties';

preparePageForPopups();
afterEach(cleanup);

const Field = withPartialAutocomplete()(TextArea);
const kColumns = ['`Rest::ECG::V::Mean`', '`Rest::ECG::V::Maximum`', '`Work::ECG::V::Mean`'];

function open(value = '', suggestions = kColumns) {
  const onValueCommit = vi.fn<(text: string) => void>();
  renderInTheme(
    <Field value={value} suggestions={suggestions} delimiters={[...kDelimiters]} onValueCommit={onValueCommit} />,
  );
  const field = screen.getByRole<HTMLTextAreaElement>('textbox');
  const press = (...keys: string[]) => {
    for (const key of keys) fireEvent.keyDown(field, { key });
  };
  const type = (text: string) => {
    fireEvent.change(field, { target: { value: text } });
    field.setSelectionRange(text.length, text.length);
    press('End');
  };
  return { field, press, type, onValueCommit };
}
const offered = () => screen.queryAllByRole('option').map(({ textContent }) => textContent);

test('completes the part of the expression that the caret is in, and commits on Enter', () => {
  const { field, press, type, onValueCommit } = open();
  type('2*`re');
  press('ArrowDown');
  expect(offered()).toEqual(kColumns.slice(0, 2));
  press('ArrowDown', 'Enter');
  expect([field.value, offered(), onValueCommit.mock.calls]).toEqual(['2*`Rest::ECG::V::Maximum`', [], []]);
  press('Enter');
  expect(onValueCommit.mock.calls).toEqual([['2*`Rest::ECG::V::Maximum`']]);
});

test('a name with blanks is completed from its first word on', () => {
  const { field, press, type } = open('', [...kColumns, '`Rest::ECG rate::BPM::Mean`']);
  type('2 * Rest::ECG r');
  press('ArrowDown', 'Enter');
  expect(field.value).toBe('2 * `Rest::ECG rate::BPM::Mean`');
  type('`Rest::ECG rate::BPM::Mean` - wor');
  press('ArrowDown', 'Enter');
  expect(field.value).toBe('`Rest::ECG rate::BPM::Mean` - `Work::ECG::V::Mean`');
});

test('Escape closes the list alone, and leaving the field commits what was typed', () => {
  const { field, press, type, onValueCommit } = open('1');
  type('1+work');
  press('End');
  expect(offered()).toEqual([kColumns[2]]);
  fireEvent.keyUp(field, { key: 'Escape' });
  expect(offered()).toEqual([]);
  fireEvent.blur(field);
  expect(onValueCommit.mock.calls).toEqual([['1+work']]);
});

test('Enter does not take what was highlighted when Escape closed the list', () => {
  const { field, press, type, onValueCommit } = open('1');
  type('1+work');
  press('ArrowDown');
  fireEvent.keyUp(field, { key: 'Escape' });
  press('Enter');
  expect([field.value, onValueCommit.mock.calls]).toEqual(['1+work', [['1+work']]]);
});

test('a name is completed with the blanks and signs in it, and the caret goes on behind it', () => {
  const name = '`Left leg::EMG (raw)::V::Peak to Peak`';
  const { field, press, type } = open('', [name, kColumns[0]]);
  type('(`left leg::EMG (r)*`Work::ECG::V::Mean`');
  field.setSelectionRange(18, 18);
  fireEvent.select(field);
  expect(offered()).toEqual([name]);
  press('ArrowDown', 'Enter');
  expect([field.value, field.selectionStart]).toEqual([`(${name})*\`Work::ECG::V::Mean\``, 1 + name.length]);
});

test.each([
  ['an expression', (onCommit: (text: string) => void) => <Field value="" suggestions={[]} onValueCommit={onCommit} />],
  [
    'a description',
    (onCommit: (text: string) => void) => <FocusTextArea initialValue="" onValueCommitted={onCommit} />,
  ],
])('what was typed into %s is committed once, however the field is left', (_, render) => {
  const onCommit = vi.fn<(text: string) => void>();
  const leave = (isLeftFirst: boolean) => {
    const { unmount } = renderInTheme(render(onCommit));
    const field = screen.getByRole('textbox');
    fireEvent.change(field, { target: { value: 'typed' } });
    if (isLeftFirst) fireEvent.blur(field);
    unmount();
  };
  leave(false);
  leave(true);
  renderInTheme(render(onCommit)).unmount();
  expect(onCommit.mock.calls).toEqual([['typed'], ['typed']]);
});

test('who has a button add an operator goes on typing behind it', async () => {
  const uaSetCalculationExpression = action((text: string): never => {
    column.calculationExpression = text;
    return undefined as never;
  });
  const column = observable({ calculationExpression: '', uaSetCalculationExpression });
  const model = { activeColumn: column, channelIdentifierSuggestions: kColumns, regionTypeMenu: [], change() {} };
  renderInTheme(<TableFunctionProperties model={partialImpl<TableCalculatedColumnPropertiesImpl>(model)} />);
  const field = screen.getByRole<HTMLTextAreaElement>('textbox');
  for (const name of ['Open parenthesis', 'Addition']) await userEvent.click(screen.getByRole('button', { name }));
  await userEvent.keyboard('wo');
  expect([field.value, document.activeElement]).toEqual(['(+wo', field]);
});

test('nothing is said of an expression before it is read', async () => {
  const column = observable({ calculationExpression: '1', calculationValidityMessage: 'Calculation is valid' });
  const model = { activeColumn: column, channelIdentifierSuggestions: [], regionTypeMenu: [], change() {} };
  renderInTheme(<TableFunctionProperties model={partialImpl<TableCalculatedColumnPropertiesImpl>(model)} />);
  const isSaid = () => screen.getByText('Calculation is valid').parentElement?.style.visibility === 'visible';
  const field = screen.getByRole('textbox');
  const said = [isSaid()];
  for (const text of ['1*1,5', '1']) {
    fireEvent.change(field, { target: { value: text } });
    said.push(isSaid());
  }
  for (const leave of [() => userEvent.type(field, '{Escape}'), () => fireEvent.blur(field)]) {
    fireEvent.change(field, { target: { value: '1*1,5' } });
    await leave();
    said.push(isSaid());
  }
  expect(said).toEqual([true, false, true, true, true]);
});

test('each calculation that can be chosen has its own unit', () => {
  const calculations = ['Mean', 'Slope', 'Time of Maximum', 'Cycle Count'].map(name => new RangeCalcDescriptor(name));
  const channel = Object.assign(new TableChannelDescriptor('Reflex', 'Muscle', 'V'), { calculations });
  const column = partialImpl<TableCalculatedColumn>({ id: '1' });
  const dataAccess = {
    uiState: { selection: { activeCalculatedColumn: column } },
    calculatedColumns: [column],
    regionTypeInfos: [{ regionType: 'Reflex', allChannelsList: [channel] }],
  };
  const model = new TableCalculatedColumnPropertiesImpl(partialImpl(dataAccess), partialImpl({}));
  expect(model.regionTypeMenu[0]?.childrenItems?.map(({ label }) => label)).toEqual([
    'Muscle: Mean V',
    'Muscle: Slope V/s',
    'Muscle: Time of Maximum s',
    'Muscle: Cycle Count',
  ]);
});
