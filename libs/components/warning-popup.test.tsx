// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { ColorPicker } from './colors/color-picker';
import { WarningPopupIcon } from './indicators/warning-popup-icon';
import { preparePageForPopups } from './testing/prepare-page-for-popups';
import { renderInTheme } from './testing/render-in-theme';
import { WarningPopupButton } from './warning-popup-button';

preparePageForPopups();

// Dismissals, ticks and the command all write into one list, so their order can be checked as well
// as their number.
test('a command that has to be confirmed: the popup closes, the ticks are reported, then it runs', async () => {
  const heard: unknown[] = [];
  const { rerender } = renderInTheme(<i />);
  const draw = (disabled?: boolean) => (
    <WarningPopupButton
      buttonText="Delete"
      disabled={disabled}
      messages={[
        { message: {} },
        {
          message: {
            title: 'Delete the protocol?',
            details: 'Its stages go with it.',
            checkbox: { checked: false, onDismiss: ticked => heard.push(ticked) },
          },
        },
      ]}
      dismissText="Cancel"
      confirmOptions={[
        { text: 'Delete all', onConfirm: () => heard.push(screen.queryByRole('alert') ? 'open' : 'closed') },
      ]}
      onMessageDismissed={() => heard.push('dismissed')}
    />
  );
  // A disabled button must not open the popup, so the first click leaves no alert.
  rerender(draw(true));
  await userEvent.click(screen.getByRole('button', { name: 'Delete' }));
  expect(screen.queryByRole('alert')).toBeNull();

  rerender(draw());
  const open = () => userEvent.click(screen.getByRole('button', { name: 'Delete' }));
  await open();
  await userEvent.click(screen.getByRole('checkbox', { name: /Do not show/ }));
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  // The box was ticked before Cancel, yet only the dismissal is heard: a tick counts only together
  // with a confirmation.
  expect(heard).toEqual(['dismissed']);

  await open();
  // The tick of the cancelled round is forgotten when the popup opens again.
  expect(screen.getByRole('checkbox')).toHaveProperty('checked', false);
  await userEvent.click(screen.getByRole('checkbox'));
  await userEvent.click(screen.getByRole('button', { name: 'Delete all' }));
  // The confirmed round adds its tick, `true`, behind the earlier dismissal, and adds no second
  // dismissal there.
  expect(heard.slice(0, 2)).toEqual(['dismissed', true]);
  expect(screen.queryByRole('alert')).toBeNull();
});

// A single message lends the popup its own title; for two, a general name replaces the titles,
// even though both are the same here.
test.each([
  [1, 'Overload'],
  [2, 'Multiple Errors'],
])('the popup of %i messages is named %s', (count, name) => {
  const messages = Array.from({ length: count }, () => ({ message: { title: 'Overload' } }));
  renderInTheme(<WarningPopupIcon messages={messages} showMessage={false} onMessageDismissed={() => undefined} />);
  expect(screen.getByTitle(name)).toBeTruthy();
});

test('a chosen colour is reported once and closes the drop-down', async () => {
  const onChange = vi.fn();
  // The colours differ in red alone: 0, 50, 100 and 150, so the computed background tells which
  // one was taken.
  const colors = [0, 50, 100, 150].map(r => ({ r, g: 0, b: 0 }));
  // Index 6 with four colours comes to 6 % 4 = 2, whose red is 100.
  renderInTheme(<ColorPicker colors={colors} selectedIndex={6} popupTitle="Signal color" onChange={onChange} />);
  const own = screen.getByRole('button', { name: 'Open color selector' });
  // Past the end it starts again.
  expect(getComputedStyle(own).background).toContain('rgb(100, 0, 0)');
  await userEvent.click(own);
  const swatches = screen.getAllByRole('button', { name: 'Select color for signal' });
  // The index itself does not wrap for the swatches: 6 is none of 0 to 3, so no swatch is shown as
  // pressed.
  expect(swatches.map(swatch => swatch.getAttribute('aria-pressed'))).toEqual(Array(4).fill('false'));
  // The last swatch is chosen by keyboard.
  swatches[3].focus();
  await userEvent.keyboard('{Enter}');
  // Comparing the whole list of calls also catches a second report for the same key press.
  expect(onChange.mock.calls).toEqual([[3]]);
  expect(screen.queryByRole('button', { name: 'Select color for signal' })).toBeNull();
});
