// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { AutoCompleteInput } from './autocomplete-input';
import { filterSuggestions } from './suggestions';
import { preparePageForPopups } from './testing/prepare-page-for-popups';
import { renderInTheme } from './testing/render-in-theme';
import { isSomethingTyped } from './typed-text';

preparePageForPopups();

async function type(keys: string, blurOverride = false) {
  const commit = vi.fn();
  const view = renderInTheme(
    <AutoCompleteInput
      value=""
      suggestions={['Rat 1', 'rat 2', 'Mouse']}
      onValueCommit={commit}
      blurOverride={blurOverride}
    />,
  );
  const field = screen.getByRole<HTMLInputElement>('combobox');
  await userEvent.click(field);
  await userEvent.keyboard(keys);
  const offered = screen.queryAllByRole('option').map(({ textContent }) => textContent);
  return { ...view, field, offered, committed: () => commit.mock.calls.flat() };
}

test.each([
  ['RAT', ['Rat 1', 'rat 2']],
  ['RAT 2', []],
  ['a.', []],
  ['rat{Enter}', []],
])('"%s" offers %s', async (keys, expected) => expect((await type(keys)).offered).toEqual(expected));

test.each([
  ['the typed text', 'rat{Enter}', ['rat']],
  ['nothing that is not new', '{Enter}', []],
  ['the first one', 'rat{ArrowDown}{Enter}', ['Rat 1']],
  ['the last one', 'rat{ArrowUp}{Enter}', ['rat 2']],
  ['the typed text, on leaving', 'rat{Tab}', ['rat']],
  ['the typed text, on leaving after the list was closed', 'rat{ArrowDown}{Escape}{Tab}', ['rat']],
])('commits %s', async (_name, keys, expected) => {
  const { committed, unmount } = await type(keys);
  expect(committed()).toEqual(expected);
  unmount();
  expect(committed()).toEqual(expected);
});

test('Tab on a highlighted one takes it and stays', async () => {
  const { field, committed } = await type('rat{ArrowDown}{Tab}');
  expect([field.value, document.activeElement, committed()]).toEqual(['Rat 1', field, ['Rat 1']]);
});

test('Escape closes the list alone', async () => {
  const released = vi.fn();
  document.addEventListener('keyup', event => event.key === 'Escape' && released());
  await type('rat{Escape}');
  expect([screen.queryByRole('option'), released.mock.calls.length]).toEqual([null, 0]);
  await userEvent.keyboard('{Escape}');
  expect(released).toHaveBeenCalledOnce();
});

test('where only Enter commits, a value that was taken waits for it', async () => {
  const { committed } = await type('rat{ArrowDown}{Enter}', true);
  expect(committed()).toEqual([]);
  await userEvent.keyboard('{Enter}');
  expect(committed()).toEqual(['Rat 1']);
});

test('a field that goes away commits its text', async () => {
  const { committed, unmount } = await type('rat');
  unmount();
  expect(committed()).toEqual(['rat']);
});

test.each(['{Enter}', '{Tab}', 'gone'])('text is known as unfinished until it is handed over: %s', async end => {
  const { unmount } = await type('rat');
  const before = isSomethingTyped();
  if (end === 'gone') unmount();
  else await userEvent.keyboard(end);
  expect([before, isSomethingTyped()]).toEqual([true, false]);
});

test('a text is no completion of itself, whatever its capitals', () => {
  expect(filterSuggestions('abc', ['ABC', 'abcd', 'xabc', 'ab'])).toEqual(['abcd', 'xabc']);
});
