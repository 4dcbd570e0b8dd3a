// @vitest-environment jsdom
import { screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { InputWithButton, type InputWithButtonProps } from './input-with-button';
import { preparePageForPopups } from './testing/prepare-page-for-popups';
import { renderInTheme } from './testing/render-in-theme';

preparePageForPopups();

async function type(keys: string, props: InputWithButtonProps = {}) {
  const valueWasApplied = vi.fn(props.valueWasApplied);
  const validator = (text: string) => ({ isValid: !text || Number(text) <= 64, reason: 'At most 64' });
  renderInTheme(<InputWithButton value="4" validator={validator} {...props} valueWasApplied={valueWasApplied} />);
  const field = screen.getByRole<HTMLInputElement>('searchbox');
  await userEvent.click(field);
  await userEvent.keyboard(`{Backspace}${keys}`);
  return { field, apply: screen.getByTitle<HTMLButtonElement>(/^Apply value/), valueWasApplied };
}

test.each<[string, string, InputWithButtonProps, boolean]>([
  ['the same text', '4', {}, false],
  ['a good one', '6', {}, true],
  ['a refused one', '65', {}, false],
  ['none', '', {}, false],
  ['none, where that is allowed', '', { emptyValueIsValid: true }, true],
  ['the old one, after Escape', '65{Escape}', {}, false],
])('%s can be applied: %s', async (_name, keys, props, expected) => {
  expect((await type(keys, props)).apply.disabled).toBe(!expected);
});

test('the reason of a refusal is the hover text, and Enter does nothing', async () => {
  const { field, valueWasApplied } = await type('65{Enter}');
  expect([field.title, valueWasApplied.mock.calls]).toEqual(['At most 64', []]);
});

test('a value that needs it is confirmed before it is applied', async () => {
  const props = { confirmationCondition: (text: string) => Number(text) > 32, confirmationMsg: 'That is slow.' };
  const { valueWasApplied } = await type('33{Enter}', props);
  const popup = () => screen.queryByText('That is slow.');
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  expect([popup(), valueWasApplied.mock.calls]).toEqual([null, []]);
  await userEvent.type(screen.getByRole('searchbox'), '{Enter}');
  await userEvent.click(within(screen.getByRole('alert')).getByRole('button', { name: 'Apply' }));
  expect([popup(), valueWasApplied.mock.calls]).toEqual([null, [['33']]]);
});

test('a failure is shown, and the text stays', async () => {
  const { field } = await type('6{Enter}', {
    valueWasApplied: () => Promise.reject(new Error('sampling')),
    getErrorInfo: failure => ({ title: 'Not applied', message: (failure as Error).message }),
  });
  expect(await screen.findByText('sampling')).toBeTruthy();
  await userEvent.click(screen.getByRole('button', { name: 'OK' }));
  expect([screen.queryByText('sampling'), field.value]).toEqual([null, '6']);
});
