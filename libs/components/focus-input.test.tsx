// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, test, vi } from 'vitest';
import { FocusInput, type FocusInputProps } from './focus-input';
import { renderInTheme } from './testing/render-in-theme';

// Checks when FocusInput hands its text to the owner, to which owner, and what it shows
// afterwards. `typeInto` covers the simple cases: it draws a field holding "ECG", clicks it and
// types at the end. Tests in which the owner changes its value or callback in between render the
// field themselves and call `rerender`, which keeps the same field alive with its pending text.
afterEach(cleanup);

async function typeInto(properties: Partial<FocusInputProps>, keys: string) {
  const onValueCommitted = vi.fn();
  // `properties` come last, so a test can replace the callback; `committed` then stays empty.
  const view = renderInTheme(<FocusInput initialValue="ECG" onValueCommitted={onValueCommitted} {...properties} />);
  const input = screen.getByRole<HTMLInputElement>('textbox');
  await userEvent.click(input);
  await userEvent.keyboard(keys);
  // `committed` is a function so that it also counts calls made after this returns, such as one
  // during `unmount`.
  return { ...view, input, committed: () => onValueCommitted.mock.calls.flat() };
}

// A 2 that is typed and deleted leaves "ECG", equal to the owner's value, so nothing is reported.
// When `onLostFocus` returns true, the typed text is dropped.
test.each<[string, Partial<FocusInputProps>, string, string[]]>([
  ['Enter', {}, ' 2{Enter}', ['ECG 2']],
  ['leaving', {}, ' 2{Tab}', ['ECG 2']],
  ['leaving with the old text', {}, '2{Backspace}{Tab}', []],
  ['leaving, dealt with by the owner', { onLostFocus: () => true }, ' 2{Tab}', []],
])('%s', async (_name, properties, keys, expected) => {
  const { input, committed } = await typeInto(properties, keys);
  expect(committed()).toEqual(expected);
  // The owner here never takes over the new text, so after leaving the field shows the owner's
  // value again, even when "ECG 2" was committed.
  if (keys.includes('Tab')) expect(input.value).toBe('ECG');
});

test.each([
  [true, ['ECG 2']],
  [false, []],
])('removal with commitOnUnmount %s', async (commitOnUnmount, expected) => {
  const { unmount, committed } = await typeInto({ commitOnUnmount }, ' 2');
  unmount();
  expect(committed()).toEqual(expected);
});

test('tabs and blanks that do not break, as pasted cells have them, are blanks', async () => {
  const { committed } = await typeInto({}, ' ');
  // The tab and the non-breaking blank each become one ordinary blank, behind the blank typed
  // before.
  await userEvent.paste('Müller\tAnna\u00a0K');
  await userEvent.keyboard('{Enter}');
  expect(committed()).toEqual(['ECG Müller Anna K']);
});

test('what was typed goes to the owner that the field had at the first key', async () => {
  const given: string[] = [];
  const draw = (owner: string) => (
    <FocusInput initialValue="" onValueCommitted={text => given.push(`${owner}: ${text}`)} />
  );
  const { rerender } = renderInTheme(draw('Recording 1'));
  await userEvent.type(screen.getByRole('textbox'), 'rat');
  // The callback changes in the middle of the text. " 7" is typed under Recording 2, yet the whole
  // "rat 7" belongs to Recording 1, where typing began.
  rerender(draw('Recording 2'));
  await userEvent.keyboard(' 7{Tab}');
  await userEvent.type(screen.getByRole('textbox'), 'rat 8{Enter}');
  expect(given).toEqual(['Recording 1: rat 7', 'Recording 2: rat 8']);
});

test('an owner that removes the field on its commit hears of one commit', async () => {
  // Does nothing at first, because `unmount` exists only once the field is drawn.
  let remove = () => {};
  const heard: string[] = [];
  const onValueCommitted = (text: string) => {
    heard.push(text);
    remove();
  };
  const { unmount } = await typeInto({ onValueCommitted }, ' 2');
  remove = unmount;
  await userEvent.keyboard('{Enter}');
  expect(heard).toEqual(['ECG 2']);
});

test.each(['new', ''])('an undo of "%s" shows in the field, and nothing is written again', async text => {
  const onValueCommitted = vi.fn();
  const draw = (initialValue: string) => <FocusInput initialValue={initialValue} onValueCommitted={onValueCommitted} />;
  const { rerender } = renderInTheme(draw('old'));
  const input = screen.getByRole<HTMLInputElement>('textbox');
  await userEvent.clear(input);
  if (text) await userEvent.type(input, text);
  await userEvent.keyboard('{Enter}');
  // The owner first takes over the committed text, then goes back to "old", as an undo would.
  rerender(draw(text));
  rerender(draw('old'));
  expect([document.activeElement, input.value]).toEqual([input, 'old']);
  // Leaving must not commit either: the list of calls still holds just the one from Enter.
  await userEvent.tab();
  expect(onValueCommitted.mock.calls).toEqual([[text]]);
});

test('text that was typed and taken back does not stand against a later undo', async () => {
  const onValueCommitted = vi.fn();
  const draw = (initialValue: string) => <FocusInput initialValue={initialValue} onValueCommitted={onValueCommitted} />;
  const { rerender } = renderInTheme(draw('new'));
  const input = screen.getByRole<HTMLInputElement>('textbox');
  // Two letters and two Backspaces end at "new" again, so no typed text is pending that could hide
  // the owner's next value.
  await userEvent.type(input, 'er{Backspace}{Backspace}');
  rerender(draw('old'));
  expect(input.value).toBe('old');
  await userEvent.tab();
  expect(onValueCommitted).not.toHaveBeenCalled();
});

test('text that its owner marks as invalid is not handed over by Enter, and stays', async () => {
  const { input, committed } = await typeInto({ isInvalid: true }, '/{Enter}');
  // Waits in real time, so that a commit or reset that came only after a delay would show too.
  await new Promise(done => setTimeout(done, 400));
  expect([input.value, committed()]).toEqual(['ECG/', []]);
});

test('refused text is marked until the field is left', async () => {
  // The pattern is global, but `search` ignores `lastIndex`, so each render gives the same answer.
  const { input } = await typeInto({ blacklistRegex: /\//g }, '/');
  expect(input.getAttribute('aria-invalid')).toBe('true');
  await userEvent.tab();
  // Leaving brings back "ECG", which equals the owner's value and so no longer counts as refused.
  expect(input.getAttribute('aria-invalid')).toBeNull();
});
