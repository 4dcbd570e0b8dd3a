// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { darkTheme } from 'app/theme/dark-theme';
import { lightTheme } from 'app/theme/light-theme';
import { contrast } from 'libs/color/readable';
import type { ComponentType } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { PrimaryActionButton, SecondaryActionButton } from './action-buttons';
import { getButtonBorderRadius, getButtonTitleWithDisabledReason } from './base-button';
import { CloseButton } from './close-button';
import { InlineICONButton } from './inline-icon-button';
import {
  BorderlessButton,
  buttonTitleWithDisabledReason,
  DropdownButton,
  OutlinedButton,
  SegmentControlButton,
  StandardButton,
  type StandardButtonProps,
} from './standard-buttons';
import { renderInTheme } from './testing/render-in-theme';

afterEach(cleanup);

test.each<[Parameters<typeof buttonTitleWithDisabledReason>[0], string]>([
  [{ title: 'Delete', disabledReason: 'never shown' }, 'Delete'],
  [
    { title: 'Delete', disabled: true, disabledReason: 'nothing is selected' },
    'Delete (Button is disabled because: nothing is selected)',
  ],
  [{ disabled: true }, ' (Button is disabled)'],
  [{ disabled: true, hideDisabledText: true }, ''],
  [
    { title: 'ECG', disabled: true, isAssignedElsewhere: true },
    'Click to select.\nThis signal is currently selected by another subject.',
  ],
  [{ title: 'ECG', isToggledOn: true, isAssignedElsewhere: false }, 'Deselect item'],
  [{ title: 'ECG', isToggledOn: true }, 'ECG'],
])('the hover text of %j', (properties, title) => {
  expect(buttonTitleWithDisabledReason(properties)).toBe(title);
});

test('corners are square where compound buttons touch', () => {
  expect(getButtonBorderRadius({ isCircular: true, straightLeftEdge: true })).toBe('50%');
  expect(getButtonBorderRadius({ straightLeftEdge: true })).toBe('0 4px 4px 0');
  expect(getButtonBorderRadius({ straightLeftEdge: true, straightRightEdge: true })).toBe('0 0 0 0');
});

test('Shift and Alt choose another action where there is one', () => {
  const called: string[] = [];
  const properties = { onClick: () => called.push('click'), onAltClick: () => called.push('alt') };
  const { rerender } = renderInTheme(
    <StandardButton text="Zoom" {...properties} onShiftClick={() => called.push('shift')} />,
  );
  const button = screen.getByRole('button', { name: 'Zoom' });
  fireEvent.click(button, { shiftKey: true, altKey: true });
  fireEvent.click(button, { altKey: true });
  fireEvent.click(button);
  rerender(<StandardButton text="Zoom" {...properties} />);
  fireEvent.click(button, { shiftKey: true, altKey: true });
  expect(called).toEqual(['shift', 'alt', 'click', 'click']);
});

test.each([
  [
    'Start (Button is disabled because: no unit is connected)',
    (onClick: () => void) => (
      <PrimaryActionButton title="Start" disabled disabledReason="no unit is connected" onClick={onClick} />
    ),
  ],
  ['Start', (onClick: () => void) => <InlineICONButton title="Start" disabled onClick={onClick} />],
])('a disabled button does nothing, and its hover text is: %s', (title, draw) => {
  const onClick = vi.fn();
  renderInTheme(draw(onClick));
  const button = screen.getByRole('button');
  fireEvent.click(button);
  expect(onClick).not.toHaveBeenCalled();
  expect(button.title).toBe(title);
});

test('a toggled button is pressed for screen readers; others have no such state', () => {
  renderInTheme(
    <>
      <BorderlessButton icon="vki-edit" title="On" isToggledOn />
      <BorderlessButton icon="vki-edit" title="Off" isToggledOn={false} />
      <CloseButton />
    </>,
  );
  const pressed = screen.getAllByRole('button').map(button => button.getAttribute('aria-pressed'));
  expect(pressed).toEqual(['true', 'false', null]);
  expect(screen.getByRole('button', { name: 'Close' }).title).toBe('Close');
});

const variants: Record<string, ComponentType<StandardButtonProps>> = {
  StandardButton,
  OutlinedButton,
  BorderlessButton,
  DropdownButton,
  SegmentControlButton,
  PrimaryActionButton,
  SecondaryActionButton,
};

const intents = ['standard', 'success', 'destructive', 'info', 'infoDark'] as const;

test.each(Object.entries(variants))('%s: its label reads whatever the theme, intent and state', (_name, Button) => {
  for (const theme of [darkTheme, lightTheme]) {
    const states = intents.flatMap(intent => [false, true].map(isToggledOn => ({ intent, isToggledOn })));
    const buttons = states.map(state => <Button key={JSON.stringify(state)} text={JSON.stringify(state)} {...state} />);
    renderInTheme(<div>{buttons}</div>, theme);
    for (const button of screen.getAllByRole('button')) {
      const { color, backgroundColor } = getComputedStyle(button);
      const ground = /^rgba/.test(backgroundColor) ? theme.backgroundColor(5) : backgroundColor;
      expect(contrast(color, ground), `${button.textContent} ${theme.id}`).toBeGreaterThanOrEqual(4.5);
    }
    cleanup();
  }
});

test('the reason of something that is no button', () => {
  expect(getButtonTitleWithDisabledReason({ title: 'Rate', disabled: true })).toBe('Rate (Button is disabled)');
});
