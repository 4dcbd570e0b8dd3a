// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { ReactElement } from 'react';
import { expect, test } from 'vitest';
import { AutoCompleteInput } from './autocomplete-input';
import { FocusInput } from './focus-input';
import { Modal } from './hoc/modal';
import { InputWithButton } from './input-with-button';
import { NumberInput } from './number-input';
import { SearchField } from './search-field';
import { StringInput } from './string-input';
import { Tags } from './tags/tags';
import { preparePageForPopups } from './testing/prepare-page-for-popups';
import { renderInTheme } from './testing/render-in-theme';
import TimeInput from './time-input';

// Checks which fields let go of the keyboard after Enter or Escape, and which keep it. `type`
// draws an element, clicks its field, presses the keys and returns what the owner heard and
// whether that field still has the focus. The first table picks its elements by name from `fields`
// and expects the focus gone; the second brings its own and expects it kept.
preparePageForPopups();

/** What the owner has heard in the end, and who has the keyboard. */
async function type(draw: (hear: (value: unknown) => void) => ReactElement, keys: string) {
  const heard: unknown[] = [];
  renderInTheme(draw(value => heard.push(value)));
  const field = document.querySelector<HTMLElement>('input, textarea, [role=spinbutton]');
  if (field) await userEvent.click(field);
  // Each key goes to whatever has the focus at that moment, so after a blur the 13 in the rows
  // below no longer reaches the field.
  await userEvent.keyboard(keys);
  return { heard, hasKeyboard: document.activeElement === field };
}

const fields: Record<string, (hear: (value: unknown) => void) => ReactElement> = {
  text: hear => <FocusInput initialValue="" onValueCommitted={hear} />,
  'text, heard at pauses': hear => <StringInput onValueChanged={hear} />,
  number: hear => <NumberInput initialValue={0} onValueChanged={hear} />,
  // `hear` really returns the new length of `heard`. `void` drops it, because what `onChange`
  // returns can be a refusal, as 'Too late' is further down.
  time: hear => <TimeInput valueInSeconds={0} onChange={seconds => void hear(seconds)} />,
  tag: hear => <Tags tags={[]} suggestedTags={[]} onAdd={({ name }) => hear(name)} />,
  name: hear => <AutoCompleteInput value="" suggestions={['12', 'x']} onValueCommit={hear} />,
  applied: hear => <InputWithButton value="0" valueWasApplied={hear} />,
  search: hear => <SearchField value="" valueDidChange={hear} />,
};

// A tag's Enter takes one entry, and only Enter without text ends the typing. `{Escape>}` holds
// the key down while 13 is typed, so the blur must come with the press, not the release. 'applied'
// starts with 0, and a 2 typed behind it gives 02.
test.each<[string, string, unknown[]]>([
  ['text', '2{Enter}13', ['2']],
  ['text, heard at pauses', '2{Enter}13', ['2']],
  ['number', '2{Enter}13', [2]],
  ['time', '{End}2{Enter}13', [0.002]],
  ['tag', '2{Enter}3{Enter}{Enter}13', ['2', '3']],
  ['name', '2{Enter}13', ['2']],
  ['name', '1{ArrowDown}{Enter}13', ['12']],
  ['applied', '2{Enter}13', ['02']],
  ['search', '2{Enter}13', ['2']],
  ['text', '2{Escape}13', []],
  ['text', '2{Escape>}13{/Escape}', []],
  ['text, heard at pauses', '2{Escape}13', ['2']],
  ['time', '{End}2{Escape}13', [0]],
  ['tag', '2{Escape}{Escape}13', []],
  ['name', '3{Escape}13', []],
  ['search', '{Escape}13', []],
])('a finished field gives the keyboard back: %s, %s', async (field, keys, expected) => {
  // The list must match exactly: a value reported by Enter and again by the blur would fail.
  expect(await type(fields[field], keys)).toEqual({ heard: expected, hasKeyboard: false });
});

// Backspace turns 10 into 1, which is below the minimum; a 0 behind 4 makes 40, which the
// validator refuses. In 'what Enter opens' the button's handler moves the focus to the input
// during the key press, so the focused field is not the event's target and keeps the focus.
test.each<[string, () => ReactElement, string]>([
  [
    'what is refused',
    () => <NumberInput initialValue={10} range={{ rangeMin: 10 }} onValueChanged={() => {}} />,
    '{Backspace}{Enter}',
  ],
  [
    'what cannot be applied',
    () => <InputWithButton value="4" validator={() => ({ isValid: false })} valueWasApplied={() => {}} />,
    '0{Enter}',
  ],
  ['a time that is refused', () => <TimeInput valueInSeconds={0} onChange={() => 'Too late'} />, '{Home}1{Enter}'],
  ['a tag that fits none', () => <Tags tags={[]} allowNew={false} />, 'x{Enter}'],
  [
    'a name that is only taken from the list',
    () => <AutoCompleteInput value="" suggestions={['Rat 5']} onValueCommit={() => {}} blurOverride />,
    'r{ArrowDown}{Enter}',
  ],
  [
    'what Enter opens',
    () => (
      <>
        <button type="button" onKeyDown={() => document.querySelector('input')?.focus()} />
        <input />
      </>
    ),
    '{Shift>}{Tab}{/Shift}{Enter}',
  ],
  ['a new line', () => <textarea />, '{Enter}'],
  ['a dialog', () => <Modal WrappedComponent={() => <input />} />, '{Enter}{Escape}'],
])('the keyboard stays with %s', async (_name, draw, keys) => {
  expect(await type(draw, keys)).toMatchObject({ hasKeyboard: true });
});

test('who removes a tag does not type one', async () => {
  renderInTheme(<Tags tags={[{ id: '0', name: 'late', type: 'GENERAL' }]} />);
  // The click lands on the icon within the button and reaches the button only by bubbling.
  const icon = screen.getByRole('button', { name: 'Remove tag late' }).firstElementChild;
  if (icon) await userEvent.click(icon);
  expect(document.activeElement).not.toBe(screen.getByRole('combobox'));
});
