// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { setHost } from 'shell/host/current-host';
import type { Host } from 'shell/host/host';
import { afterEach, expect, test, vi } from 'vitest';
import { renderInTheme } from '../testing/render-in-theme';
import { LabelledCheckbox } from './checkbox';
import { ConfirmCancel } from './confirm-cancel';

// A box left over from an earlier test would make the queries by role or text find two.
afterEach(cleanup);

test('a check box reports once for a click on its name, on itself, and for Space', async () => {
  const onChange = vi.fn();
  renderInTheme(<LabelledCheckbox name="Show regions" checked={false} onChange={onChange} />);
  const box = screen.getByRole('checkbox', { name: 'Show regions' });
  await userEvent.click(screen.getByText('Show regions'));
  await userEvent.click(box);
  // Space goes to the focused element, which is the box because of the click just before.
  await userEvent.keyboard(' ');
  // Each report is true because the `checked` prop stays false throughout. A click on the name
  // that also came back through the field would add a fourth entry.
  expect(onChange.mock.calls).toEqual([[true], [true], [true]]);
  expect(box).toHaveProperty('checked', false);
});

test('a disabled check box reports nothing', async () => {
  const onChange = vi.fn();
  renderInTheme(<LabelledCheckbox name="Show regions" checked disabled onChange={onChange} />);
  // The name is clicked because the label still receives clicks while its field is disabled, so
  // this reaches the check inside `toggle`.
  await userEvent.click(screen.getByText('Show regions'));
  expect(onChange).not.toHaveBeenCalled();
});

test.each([
  ['linux', ['Apply', 'Cancel']],
  ['darwin', ['Cancel', 'Apply']],
])('the order of confirm and cancel on %s', (system, names) => {
  // Must come before rendering, since `ConfirmCancel` asks for the platform as it renders.
  setHost({ facts: { system } } as Host);
  renderInTheme(<ConfirmCancel confirm={() => undefined} cancel={() => undefined} disableConfirm />);
  const buttons = screen.getAllByRole('button');
  // The query returns buttons in document order, so comparing their texts compares their places.
  expect(buttons.map(button => button.textContent)).toEqual(names);
  expect(buttons.filter(button => (button as HTMLButtonElement).disabled)).toHaveLength(1);
});
