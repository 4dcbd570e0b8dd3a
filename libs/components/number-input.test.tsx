// @vitest-environment jsdom
import { act, fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PrimaryActionButton } from './action-buttons';
import { NumberInput, type NumberInputProps } from './number-input';
import { appendSuffix, type NumberFormat, readNumber } from './number-text';
import { StringInput } from './string-input';
import { preparePageForPopups } from './testing/prepare-page-for-popups';
import { renderInTheme } from './testing/render-in-theme';

preparePageForPopups();
// The pause that ends typing is a timer, so with a fake clock it passes only when a test moves
// time on. The real timers come back after each test.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const between: NumberFormat = { range: { rangeMin: 0, rangeMax: 10 } };

// The comma rows rely on a language without decimal comma: "1,234" could be grouped and is
// refused, while "1,5" lacks three digits after the comma and "−0,125" starts with a zero, so both
// are decimals. A later digit means a second number, as in "1 h 30", unless it follows a letter,
// as in "cmH2O". A unit is refused only when it has the field's base with another prefix: "1 min"
// counts as seconds with the prefix "min", but "beats" shares no base with "s" and is ignored.
test.each<[string, NumberFormat, { value?: number; error?: string }]>([
  ['', {}, {}],
  ['12abc', {}, { value: 12 }],
  ['1,5', {}, { value: 1.5 }],
  ['−0,125 mV', { suffix: ' mV' }, { value: -0.125 }],
  ['1,234', {}, { error: 'Not a valid number' }],
  ['1,234.5 ms', { suffix: ' ms' }, { error: 'Not a valid number' }],
  ['1 000', {}, { error: 'Not a valid number' }],
  ['1 h 30', { suffix: ' h' }, { error: 'Not a valid number' }],
  ['10 cmH2O', {}, { value: 10 }],
  ['  7.5e1xyz', { suffix: ' ms' }, { value: 75 }],
  ['15 ms', { suffix: ' ms' }, { value: 15 }],
  ['12.7', { numberType: 'integer' }, { value: 12 }],
  ['500 µV', { unit: 'mV' }, { error: 'Enter a number in mV' }],
  ['50 µA', { suffix: ' mA' }, { error: 'Enter a number in mA' }],
  ['0.1 kHz', { unit: 'Hz' }, { error: 'Enter a number in Hz' }],
  ['5 cm', { unit: 'm' }, { error: 'Enter a number in m' }], // no minutes
  ['1 min', { unit: 's' }, { error: 'Enter a number in s' }],
  ['2 h', { unit: 'minutes' }, { error: 'Enter a number in minutes' }],
  ['5 seconds', { unit: 's' }, { value: 5 }],
  ['60 bpm', { unit: 'BPM' }, { value: 60 }],
  ['5 mmhg', { unit: 'mmHg' }, { value: 5 }],
  ['5 beats', { unit: 's' }, { value: 5 }],
  ['abc', {}, { error: 'Not a valid number' }],
  ['Infinity', {}, { error: 'Not a valid number' }],
  ['1e999', {}, { error: 'Not a valid number' }],
  ['10', between, { value: 10 }],
  ['12', between, { error: 'Must be between 0 and 10' }],
  ['6', { range: { rangeMax: 5 } }, { error: 'Must be 5 or less' }],
  ['0', { range: { rangeMin: 1 } }, { error: 'Must be 1 or greater' }],
])('reads "%s"', (text, format, expected) => expect(readNumber(text, format)).toEqual(expected));

// The empty text stays empty, since a lone suffix would no longer read as no value. "12 ms" loses
// its suffix before getting it again.
test('a suffix is added once', () => {
  expect(['', '12', '12 ms'].map(text => appendSuffix(text, ' ms'))).toEqual(['', '12 ms', '12 ms']);
});

/** The owner takes what it is told unless it `keeps` its value. */
function draw(props: Partial<NumberInputProps> & { keeps?: boolean }) {
  const { keeps, ...ofField } = props;
  const heard: unknown[] = [];
  // initialValue stands after the spread, so that a redraw with the owner's new number wins over
  // the one in the test's props.
  const element = (initialValue?: number | string) => (
    <NumberInput
      ariaLabel="N"
      {...ofField}
      initialValue={initialValue}
      onValueChanged={value => {
        heard.push(value);
        // This redraws at once with the number just heard, as a parent that stores it would. With
        // `keeps` only the test changes the owner's number, through setOwners.
        if (!keeps) setOwners(value);
      }}
    />
  );
  const { rerender, unmount } = renderInTheme(element(props.initialValue));
  const setOwners = (value?: number) => rerender(element(value));
  const field = screen.getByLabelText<HTMLInputElement>('N');
  // A change event alone does not focus the field. Tests that depend on focus fire that event
  // themselves.
  const type = (text: string) => fireEvent.change(field, { target: { value: text } });
  const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));
  return { heard, field, type, wait, unmount, setOwners };
}

// Each key restarts the pause. 100 ms after "250" nothing has been heard, 200 ms later the pause
// of at most 300 ms is over, and 2 and 25 are never told. Emptying the field is an edit too and
// hands over undefined.
test('the owner hears once when typing pauses', () => {
  const { heard, type, wait } = draw({ initialValue: 1 });
  for (const text of ['2', '25', '250']) {
    type(text);
    wait(100);
  }
  expect(heard).toEqual([]);
  wait(200);
  expect(heard).toEqual([250]);
  type('');
  wait(300);
  expect(heard).toEqual([250, undefined]);
});

test.each(['', ' ms'])('with the suffix "%s", Enter and leaving the field commit at once, and only once', suffix => {
  const { heard, field, type, wait } = draw({ initialValue: 12, suffix });
  fireEvent.focus(field);
  type('15');
  fireEvent.keyDown(field, { key: 'Enter' });
  expect(heard).toEqual([15]);
  type('16');
  fireEvent.blur(field);
  // Long enough for a pause timer left over from typing to fire, which would add a second 15 or
  // 16.
  wait(1000);
  expect(heard).toEqual([15, 16]);
  expect(field.value).toBe(`16${suffix}`);
});

test('what is refused stays in the field with its reason until the owner has a new value', () => {
  const { heard, field, type, wait, setOwners } = draw({ initialValue: 5, ...between });
  fireEvent.focus(field);
  type('12');
  fireEvent.keyDown(field, { key: 'Enter' });
  fireEvent.blur(field);
  wait(1000);
  // The title is the visible trace of the refusal: without a title of its own the field shows the
  // error there.
  expect([heard, field.value, field.title]).toEqual([[], '12', 'Must be between 0 and 10']);
  setOwners(7);
  expect([field.value, field.title]).toEqual(['7', '']);
  // The owner's own number is checked as well, so 20 is marked although nobody typed it.
  setOwners(20);
  expect(field.title).toBe('Must be between 0 and 10');
});

test('a number that is corrected leaves alone what was changed beside it, and is read in the unit chosen since', () => {
  let settings = { offset: 0, unit: 'minutes', period: 1 };
  const element = () => {
    // Each drawing keeps the settings it was made with, and its handler writes all of them back. A
    // call through a handler from before the redraw would therefore turn period 8 back into 1.
    const shown = settings;
    // A call without a number would leave NaN in the offset, so the comparisons below would notice
    // it.
    const change = (offset = Number.NaN) => {
      settings = { ...shown, offset };
    };
    return <NumberInput ariaLabel="N" initialValue={shown.offset} unit={shown.unit} onValueChanged={change} />;
  };
  const { rerender } = renderInTheme(element());
  const field = screen.getByLabelText('N');
  const typeAndLeave = (value: string) => {
    fireEvent.change(field, { target: { value } });
    fireEvent.blur(field);
  };
  // The 5 after "s" is a second number, so the text is refused and the owner hears nothing.
  typeAndLeave('2 s 5');
  settings = { ...settings, period: 8 };
  rerender(element());
  // Hours are minutes with another prefix, so "2 h" is refused too. Once the unit is hours, the
  // effect on `unit` hands the same text over again, and it reads as 2.
  typeAndLeave('2 h');
  expect(settings).toEqual({ offset: 0, unit: 'minutes', period: 8 });
  settings = { ...settings, unit: 'hours' };
  rerender(element());
  expect(settings).toEqual({ offset: 2, unit: 'hours', period: 8 });
});

test('a dialog is not applied while it shows a number that was refused', async () => {
  // userEvent waits on timers between its actions and would hang on a clock that nobody moves.
  vi.useRealTimers();
  const apply = vi.fn();
  renderInTheme(
    <dialog open>
      <NumberInput ariaLabel="N" initialValue={5} onValueChanged={() => undefined} />
      <PrimaryActionButton text="Apply" onClick={apply} />
    </dialog>,
  );
  const field = screen.getByLabelText('N');
  const applyAfterTyping = async (text: string) => {
    await userEvent.clear(field);
    await userEvent.type(field, text);
    await userEvent.click(screen.getByText('Apply'));
    return [apply.mock.calls.length, document.activeElement === field];
  };
  // The number of calls adds up over both attempts. The refused text leaves it at 0 with the focus
  // in the field; "1234" brings it to 1.
  expect(await applyAfterTyping('1,234')).toEqual([0, true]);
  expect(await applyAfterTyping('1234')).toEqual([1, false]);
});

// The owner's number never changes here, so no redraw from outside resets the field: it has to
// drop the 6 by itself.
test('the field goes back to the value that its owner kept', () => {
  const { field, type, wait } = draw({ initialValue: 5, keeps: true });
  type('6');
  fireEvent.blur(field);
  wait(1);
  expect(field.value).toBe('5');
});

test('the field shows what its owner made of the number, in the words of the user while they mean the same', () => {
  const { heard, field, type, wait, setOwners } = draw({ initialValue: 8, keeps: true });
  fireEvent.focus(field);
  type('12');
  wait(300);
  setOwners(10);
  expect(field.value).toBe('10');
  type('13');
  wait(600); // the owner keeps 10
  expect(field.value).toBe('10');
  // "0.50" and 0.5 are the same number, so the typed words stay while the field has the focus.
  // Leaving it shows the owner's "0.5" and hands nothing over again.
  type('0.50');
  wait(300);
  setOwners(0.5);
  wait(600);
  expect(field.value).toBe('0.50');
  fireEvent.blur(field);
  wait(1);
  expect([field.value, heard]).toEqual(['0.5', [12, 13, 0.5]]);
});

// The owner gets 2, cut and not rounded. The comparison with the owner's text ignores the number
// type, so "2.6" differs from "2" and is replaced.
test('a field for whole numbers does not go on showing a fraction', () => {
  const { heard, field, type, wait } = draw({ initialValue: 5, numberType: 'integer' });
  type('2.6');
  wait(600);
  expect([heard, field.value]).toEqual([[2], '2']);
});

// A refilled field would get in the way of someone who clears it to type another number, so here
// the pause does not bring the 5 back.
test('an emptied field stays empty until it is left', () => {
  const { field, type, wait } = draw({ initialValue: 5, keeps: true });
  type('');
  wait(1000);
  expect(field.value).toBe('');
  fireEvent.blur(field);
  wait(1);
  expect(field.value).toBe('5');
});

test.each([
  [true, [8]],
  [false, []],
])('removal during an edit, with commitOnUnmount %s', (commitOnUnmount, expected) => {
  // The field goes before its pause is over, so only the removal itself can hand over the 8. The
  // wait afterwards shows that no timer still does.
  const { heard, type, wait, unmount } = draw({ initialValue: 5, commitOnUnmount, keeps: true });
  type('8');
  unmount();
  wait(1000);
  expect(heard).toEqual(expected);
});

test('the spin buttons and the arrow keys stay within the range', () => {
  // 9.5 + 1 is held at 10. Ten clicks then lead to 0 and the eleventh stays there. The keys go 1,
  // 2, 1. Steps count as typing, so each burst is heard once, with its last number.
  const { heard, field, wait } = draw({ initialValue: 9.5, increment: 1, ...between });
  fireEvent.click(screen.getByTitle('Increase'));
  wait(400);
  for (let i = 0; i < 11; i++) fireEvent.click(screen.getByTitle('Decrease'));
  wait(400);
  for (const key of ['ArrowUp', 'ArrowUp', 'ArrowDown']) fireEvent.keyDown(field, { key });
  wait(400);
  expect(heard).toEqual([10, 0, 1]);
});

test('free text: once when typing pauses, or at once when the field is left', () => {
  const onValueChanged = vi.fn();
  renderInTheme(<StringInput ariaLabel="S" initialValue="a" onValueChanged={onValueChanged} />);
  const field = screen.getByLabelText('S');
  // No time passes between the two changes, so "ab" is never handed over. "abcd" goes out on
  // leaving, and the second that follows must not repeat it.
  for (const value of ['ab', 'abc']) fireEvent.change(field, { target: { value } });
  act(() => vi.advanceTimersByTime(300));
  fireEvent.change(field, { target: { value: 'abcd' } });
  fireEvent.blur(field);
  act(() => vi.advanceTimersByTime(1000));
  expect(onValueChanged.mock.calls).toEqual([['abc'], ['abcd']]);
});

test('free text that was handed over goes back with an undo, and is not written again', () => {
  const onValueChanged = vi.fn();
  const draw = (text: string) => <StringInput ariaLabel="S" initialValue={text} onValueChanged={onValueChanged} />;
  const { rerender } = renderInTheme(draw('old'));
  const field = screen.getByLabelText<HTMLInputElement>('S');
  fireEvent.change(field, { target: { value: 'new' } });
  act(() => vi.advanceTimersByTime(300));
  // The owner first takes "new" and then returns to "old", as an undo does. The field must follow,
  // and leaving it must not hand "new" over again, which would cancel the undo.
  rerender(draw('new'));
  rerender(draw('old'));
  expect(field.value).toBe('old');
  fireEvent.blur(field);
  expect(onValueChanged.mock.calls).toEqual([['new']]);
});
