// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { darkTheme } from 'app/theme/dark-theme';
import { afterEach, expect, test, vi } from 'vitest';
import { renderInTheme } from './testing/render-in-theme';
import { ToggleSwitch } from './toggle-switch';
import { UISwitch } from './ui-switch';
import { withHover } from './with-hover';

afterEach(cleanup);

test('only the text of the other state switches', async () => {
  const onClick = vi.fn();
  renderInTheme(
    <UISwitch isOn={false} onClick={onClick} ariaIdentifier="Output" offLabelText="Mute" onLabelText="Play" />,
  );
  await userEvent.click(screen.getByText('Mute'));
  expect(onClick).not.toHaveBeenCalled();
  await userEvent.click(screen.getByText('Play'));
  expect(onClick).toHaveBeenCalledOnce();
  expect(screen.getByRole('button').getAttribute('aria-label')).toBe('Output: Off (Mute)');
});

test('the colours of a track: the warning goes before a custom colour, and that before the disabled look', () => {
  renderInTheme(
    <>
      <UISwitch isOn={false} ariaIdentifier="a" showWarningWhenOff customOffColor="danger" />
      <UISwitch isOn disabled ariaIdentifier="b" customOnColor="success" />
    </>,
  );
  const tracks = screen.getAllByRole('button').map(track => track.style.background.replaceAll(' ', ''));
  const opaque = (color: string) => color.replace('rgba', 'rgb').replace(',1)', ')');
  expect(tracks).toEqual([opaque(darkTheme.otherColor('warning')), opaque(darkTheme.otherColor('success'))]);
});

test.each([
  [{ trackHeight: 12 }, '25px'],
  [{ trackHeight: 12, trackWidth: 60 }, '60px'],
  [{ trackHeight: 12, trackWidth: 10 }, '25px'],
  [{}, '38px'],
])('the older switch with %j is %s wide', (sizes, width) => {
  renderInTheme(<ToggleSwitch isOn {...sizes} />);
  expect(screen.getByRole('switch').parentElement?.style.width).toBe(width);
});

test('the older switch follows its label, unless it is inactive', async () => {
  const toggle = vi.fn();
  const { rerender } = renderInTheme(<ToggleSwitch isOn toggleCallback={toggle} labelText="Events" />);
  await userEvent.click(screen.getByText('Events'));
  expect(toggle.mock.calls).toEqual([[false]]);
  rerender(<ToggleSwitch isOn toggleCallback={toggle} labelText="Events" inactive />);
  await userEvent.click(screen.getByText('Events'));
  await userEvent.click(screen.getByRole('switch', { name: 'Events' }));
  expect(toggle).toHaveBeenCalledOnce();
});

test('a component hears of the pointer over it', async () => {
  const Value = withHover()(({ text, hovered }: { text: string; hovered: boolean }) => <b>{`${text} ${hovered}`}</b>);
  renderInTheme(<Value text="rate" />);
  await userEvent.hover(screen.getByText('rate false'));
  await userEvent.unhover(screen.getByText('rate true'));
  expect(screen.getByText('rate false')).toBeTruthy();
});
