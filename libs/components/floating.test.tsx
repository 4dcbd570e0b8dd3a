// @vitest-environment jsdom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DropdownMenu, DropdownRootMenu, DropdownTrigger } from './dropdown-menu/dropdown-menu';
import { HierarchicalSelectMenu, HierarchicalSelectTrigger } from './hierarchical-select';
import { InlineHelp } from './inline-help';
import { Popover } from './popover/popover';
import { PopoverContent } from './popover/popover-content';
import { PopoverTrigger } from './popover/popover-trigger';
import type { PopoverOptions } from './popover/use-popover';
import { PopoverDialog } from './popover-dialog';
import { fakeLayout } from './testing/fake-layout';
import { renderInTheme } from './testing/render-in-theme';
import { WarningTooltip } from './warning-tooltip';

// Checks how popovers, tooltips, help, selects and menus open, close and get their accessible
// names. The popover tests share `draw`, which puts one field behind an "Edit" button, and
// `content`, which looks up the open dialog; the others render their own small trees. Each test
// gets the fake layout first and is unmounted afterwards, so lookups by role or title do not meet
// leftovers.
beforeEach(fakeLayout);
afterEach(cleanup);

/**
 * The trigger's own handler fails the test if it ever runs, because the child's properties must
 * win. The child therefore always needs a real function: FloatingTrigger drops properties that are
 * undefined, and the failing handler would then take over.
 */
const draw = (options: PopoverOptions, onClick?: () => void) =>
  renderInTheme(
    <Popover {...options}>
      <PopoverTrigger asChild onClick={() => expect.fail('the child has a handler of its own')}>
        <button type="button" onClick={onClick ?? (() => undefined)}>
          Edit
        </button>
      </PopoverTrigger>
      <PopoverContent>
        <input aria-label="value" />
      </PopoverContent>
    </Popover>,
  );
/**
 * The content has no title here, so the dialog goes by the text of its trigger. The query gives
 * null instead of throwing, which lets the tests assert absence.
 */
const content = () => screen.queryByRole('dialog', { name: 'Edit' });

test('a popover opens by itself, and content that was closed starts afresh', async () => {
  const onClick = vi.fn();
  draw({ control: { controlled: false, initialOpen: true } }, onClick);
  // The focus may arrive some time after the content is drawn, so this waits for it.
  await waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText('value')));
  await userEvent.type(screen.getByLabelText('value'), 'typed');
  await userEvent.click(screen.getByTitle('Close'));
  expect(content()).toBeNull();
  const trigger = screen.getByText('Edit');
  expect(trigger.dataset.state).toBe('closed');
  await userEvent.click(trigger);
  // One call shows that the child's handler still runs beside the toggling, and only once.
  expect([trigger.dataset.state, onClick.mock.calls.length]).toEqual(['open', 1]);
  // The input keeps its own text, so an empty value means that closing removed it and opening
  // built a new one.
  expect(await screen.findByLabelText('value')).toHaveProperty('value', '');
});

test('the owner of a controlled popover hears of every wish and decides', async () => {
  const onOpenChange = vi.fn();
  draw({ control: { controlled: true, open: true, onOpenChange } });
  await screen.findByLabelText('value');
  await userEvent.keyboard('{Escape}');
  await userEvent.click(screen.getByTitle('Close'));
  // The press goes to the dialog's parent, not to the dialog: FloatingOverlayWrapper passes on
  // only a press whose target is the overlay itself.
  fireEvent.mouseDown(content()?.parentElement as Element);
  expect(onOpenChange.mock.calls).toEqual([[false], [false], [false]]);
  // `open` stays true throughout, so three requests to close change nothing on screen.
  expect(content()).not.toBeNull();
});

test('nobody but its owner closes a popover whose owner does not listen', async () => {
  draw({ control: { controlled: true, open: true } });
  await screen.findByLabelText('value');
  await userEvent.keyboard('{Escape}');
  // Without `onOpenChange` there is no `setOpen`: Escape has no effect, and no Close button is
  // offered.
  expect([content() !== null, screen.queryByTitle('Close')]).toEqual([true, null]);
});

test('parts of a popover stand in one', () => {
  // React logs errors thrown while rendering; the spy keeps this expected one out of the test
  // output.
  const logged = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  expect(() => renderInTheme(<PopoverTrigger />)).toThrow('Popover components must be wrapped in <Popover />');
  logged.mockRestore();
});

test.each([
  [['One.', 'Two.', 'Three.'], 3],
  ['One.', 1],
  [undefined, 0],
])('a warning tells %j in %i paragraphs', async (messageContent, count) => {
  renderInTheme(<WarningTooltip titleText="Invalid" messageContent={messageContent} showIcon={false} />);
  const icon = screen.getByRole('img', { name: 'Warning' });
  // The tooltip is opened by keyboard focus alone, without a pointer.
  await userEvent.tab();
  const tip = await screen.findByRole('tooltip');
  expect([document.activeElement, icon.dataset.state]).toEqual([icon, 'open']);
  expect([tip.querySelectorAll('p').length, tip.querySelectorAll('.vki').length]).toEqual([count, 0]);
  await userEvent.keyboard('{Escape}');
  expect(screen.queryByRole('tooltip')).toBeNull();
});

test('a popover dialog is named by its title', async () => {
  renderInTheme(
    <Popover control={{ controlled: false, initialOpen: true }}>
      <PopoverTrigger>?</PopoverTrigger>
      <PopoverDialog intent="info" title="Output modes" overlayArrow={false}>
        Voltage
      </PopoverDialog>
    </Popover>,
  );
  // The trigger's text is "?", so finding the dialog by this name shows that the title takes
  // precedence over the trigger.
  const dialog = await screen.findByRole('dialog', { name: 'Output modes' });
  expect(screen.getByRole('heading', { level: 3 }).textContent).toBe('Output modes');
  expect(dialog.querySelector('[data-intent=info] > svg')).toBeNull();
});

test('help opens and closes by its buttons', async () => {
  renderInTheme(<InlineHelp title="View help">Ramp</InlineHelp>);
  // The second round shows that closing by the button leaves nothing behind that stops the help
  // from opening again.
  for (let round = 0; round < 2; round++) {
    await userEvent.click(screen.getByTitle('View help'));
    await userEvent.click(await screen.findByTitle('Close'));
    expect(screen.queryByText('Ramp')).toBeNull();
  }
});

// Only undefined brings up the placeholder. An empty string counts as a value and is shown as it
// is.
test.each([
  [undefined, 'Choose a unit'],
  ['', ''],
  ['mV', 'mV'],
])('a select with the value %j shows "%s"', (displayValue, expected) => {
  renderInTheme(
    <HierarchicalSelectMenu>
      <HierarchicalSelectTrigger displayValue={displayValue} placeholder="Choose a unit" ariaLabel="Unit" />
    </HierarchicalSelectMenu>,
  );
  // The name is the label followed by the shown text. With an empty value "Unit " is trimmed to
  // "Unit".
  expect(screen.getByRole('button', { name: `Unit ${expected}`.trim() }).textContent).toBe(expected);
});

test('a menu opens at the press, and a closed one has no items', async () => {
  renderInTheme(
    <DropdownMenu>
      <DropdownTrigger>Menu</DropdownTrigger>
      <DropdownRootMenu>item</DropdownRootMenu>
    </DropdownMenu>,
  );
  expect(screen.queryByText('item')).toBeNull();
  // Only the press is sent, with no release or click, so a menu that waited for the click would
  // stay closed.
  fireEvent.mouseDown(screen.getByText('Menu'));
  expect(await screen.findByRole('menu')).toHaveProperty('textContent', 'item');
});
