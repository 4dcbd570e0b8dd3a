// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, test, vi } from 'vitest';
import { renderInTheme } from './testing/render-in-theme';
import TimeInput from './time-input';
import { replaceDigitInNumber, secondsFromSegments, segmentsFromSeconds } from './time-segments';
import { isSomethingTyped } from './typed-text';

afterEach(cleanup);

const shown = (seconds: number) => segmentsFromSeconds(seconds).map(({ value }) => value);

// The segments carry no sign, so -0.25 shows the same digits as 0.25. Rounding to milliseconds
// comes before the split, which lets 1.9999 carry over into 2 seconds. Hours have no upper limit
// of two digits: 360,000 seconds are 100 hours.
test.each([
  [3725.5, ['01', '02', '05', '500']],
  [-0.25, ['00', '00', '00', '250']],
  [1.9999, ['00', '00', '02', '000']],
  [360_000, ['100', '00', '00', '000']],
])('%s seconds', (seconds, expected) => {
  expect(shown(seconds)).toEqual(expected);
  // The sign has to be handed back separately for the round trip. Closeness to three decimals
  // leaves room for the rounding, as 1.9999 returns as 2.
  expect(secondsFromSegments(segmentsFromSeconds(seconds), seconds < 0)).toBeCloseTo(seconds, 3);
});

// Place 0 is the last digit, so replacing it in "123" gives "129", while place 2 gives "923".
test('a digit is counted from the right', () => {
  expect([replaceDigitInNumber('123', 0, '9'), replaceDigitInNumber('123', 2, '9')]).toEqual(['129', '923']);
});

/** Types into the field with the cursor on the first digit of the minutes, and leaves it. */
async function edit(seconds: number, keys: string, place = 2) {
  const onChange = vi.fn();
  const onShortcut = vi.fn();
  // A key that the field uses must not bubble up to the window, where this listener stands for the
  // program's shortcuts.
  window.addEventListener('keydown', onShortcut);
  renderInTheme(<TimeInput valueInSeconds={seconds} onChange={onChange} />);
  const field = screen.getByRole('spinbutton');
  field.focus();
  if (keys) {
    // Only spans holding a single digit count as places: 0 and 1 are hours, 2 and 3 minutes, 4 and
    // 5 seconds, 6 to 8 milliseconds. With no keys the click is left out, and the field is merely
    // focused and left.
    fireEvent.click([...field.querySelectorAll('span')].filter(({ textContent }) => /^\d$/.test(textContent))[place]);
    await userEvent.keyboard(keys);
  }
  fireEvent.blur(field);
  window.removeEventListener('keydown', onShortcut);
  expect(onShortcut).not.toHaveBeenCalled();
  return onChange.mock.calls;
}

// Typing overwrites digit by digit: "75" from the tens of minutes is 75 × 60 = 4500, and "0130"
// fills minutes and seconds to make 90. Twelve presses of up stop at 9, giving 90 minutes, or
// 5400; down on the next digit stays at 0. {Home} goes to the tens of hours, so 1 means 10 hours.
test.each([
  ['only passed through, the exact value comes back', 1.2346, '', 1.2346],
  ['minutes may run over', 0, '75', 4500],
  ['the cursor goes on into the seconds', 0, '0130', 90],
  ['up and down stop at 9 and 0', 0, '{ArrowUp>12/}{ArrowRight}{ArrowDown}', 5400],
  ['the sign', 2, '-', -2],
  ['from the first digit, by keyboard alone', 0, '{Home}1', 36_000],
])('%s', async (_name, seconds, keys, expected) => {
  // The nested list asks for exactly one call with one argument.
  expect(await edit(seconds, keys)).toEqual([[expected]]);
});

test('the last digit keeps the cursor', async () => {
  // After the 7 the cursor has nowhere further to go, so the 8 replaces it and 0.008 remains.
  expect(await edit(0, '78', 8)).toEqual([[0.008]]);
});

test('a click beside the digits is enough to type', async () => {
  const onChange = vi.fn();
  renderInTheme(<TimeInput valueInSeconds={1} onChange={onChange} />);
  const field = screen.getByRole('spinbutton');
  await userEvent.click(field);
  await userEvent.keyboard('5');
  fireEvent.blur(field);
  // A click on the field itself puts the cursor on the last millisecond digit, so 1 becomes 1.005.
  expect(onChange.mock.calls).toEqual([[1.005]]);
});

test('only keys that it uses are kept from the program', async () => {
  const arrived: string[] = [];
  const listen = ({ key }: KeyboardEvent) => arrived.push(key);
  window.addEventListener('keydown', listen);
  renderInTheme(<TimeInput valueInSeconds={1} onChange={vi.fn()} />);
  screen.getByRole('spinbutton').focus();
  await userEvent.keyboard('1{ArrowUp}x {F4}{Control>} {/Control}');
  window.removeEventListener('keydown', listen);
  // The letter and the plain space are held back along with the digit and the arrow. The space
  // that arrives is the one pressed with Control.
  expect(arrived).toEqual(['F4', 'Control', ' ']);
});

test('who types a time is typing, and what is being typed is reported when the field goes away', async () => {
  const onChange = vi.fn();
  const { unmount } = renderInTheme(<TimeInput valueInSeconds={0} onChange={onChange} />);
  screen.getByRole('spinbutton').focus();
  await userEvent.keyboard('{Home}1');
  // Must be read before unmounting, which turns it back to false.
  const wasTyped = isSomethingTyped();
  unmount();
  expect([wasTyped, isSomethingTyped(), onChange.mock.calls]).toEqual([true, false, [[36_000]]]);
});

test('what the owner refuses stays with the reason, and is reported each time, but not when the field goes away', async () => {
  // A returned text means refusal and becomes the reason shown.
  const onChange = vi.fn((seconds: number) => (seconds < 0 ? 'Too early' : undefined));
  const { unmount } = renderInTheme(<TimeInput valueInSeconds={2} onChange={onChange} />);
  const field = screen.getByRole('spinbutton');
  await userEvent.click(field);
  await userEvent.keyboard('-');
  fireEvent.blur(field);
  fireEvent.blur(field);
  // Lets a turn of the event loop pass before the text is read.
  await new Promise(resolve => setTimeout(resolve));
  expect(field.textContent).toBe('Too early-00h00m02s000ms');
  unmount();
  // One call for each blur; unmounting adds none.
  expect(onChange.mock.calls).toEqual([[-2], [-2]]);
});

test('a new value takes the place of what was typed', async () => {
  const onChange = vi.fn();
  const { rerender } = renderInTheme(<TimeInput valueInSeconds={1} onChange={onChange} />);
  screen.getByRole('spinbutton').focus();
  await userEvent.keyboard('-');
  rerender(<TimeInput valueInSeconds={7.25} onChange={onChange} />);
  fireEvent.blur(screen.getByRole('spinbutton'));
  // The typed sign would have made -1; the new value discards it, and leaving the field reports
  // 7.25.
  expect(onChange.mock.calls).toEqual([[7.25]]);
});
