// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import axe from 'axe-core';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { ApplicationMenu } from './application-menu';
import { MenuBar } from './menu-bar';
import type { MenuDescription } from './menu-description';

/**
 * The tests lean on details here: `Recordings` and `Regions` share a letter, `Off` is disabled,
 * `Start` ends typing, and `Theme` is a menu within a menu.
 */
const description: MenuDescription = [
  {
    label: '&File',
    submenu: [
      { label: '&New', id: 'new' },
      { label: '&Start', id: 'start', endsTyping: true },
      { label: 'E&xit', role: 'quit' },
    ],
  },
  {
    label: '&View',
    submenu: [
      { label: '&Chart', id: 'chart', checked: true, accelerator: 'CmdOrCtrl+G' },
      {
        label: 'The&me',
        submenu: [
          { label: '&Light', id: 'light' },
          { label: '&Dark', id: 'dark' },
        ],
      },
      { label: '&Recordings', id: 'recordings' },
      { label: '&Regions', id: 'regions' },
      { label: '&Off', id: 'off', enabled: false },
    ],
  },
];

let menu: ApplicationMenu;
/** What was run, and which element had the focus then. */
let run: string[];
let user: ReturnType<typeof userEvent.setup>;

beforeEach(() => {
  run = [];
  const note = (what: string) => run.push(`${what} @${document.activeElement?.id}`);
  menu = new ApplicationMenu('linux', { choose: note, carryOut: note });
  menu.set(description);
  user = userEvent.setup();
  render(
    <>
      <MenuBar menu={menu} />
      <input id="field" aria-label="Field" />
    </>,
  );
  // The field has the focus first, so this is where leaving the menus must put it back.
  screen.getByLabelText('Field').focus();
});
afterEach(cleanup);

/**
 * `Chart` has `checked`, and is therefore looked up under another role than its neighbours.
 */
const item = (name: string) => screen.getByRole(/^(Chart)$/.test(name) ? 'menuitemcheckbox' : 'menuitem', { name });
const openMenus = () => screen.queryAllByRole('menu').map(element => element.getAttribute('aria-label'));
const focused = () => document.activeElement?.textContent;

it('opens at a press, changes menus on the way and runs the item at the release, with the focus back in its place', () => {
  fireEvent.mouseDown(item('File'));
  expect(openMenus()).toEqual(['File']);
  fireEvent.mouseEnter(item('View'));
  expect(openMenus()).toEqual(['View']);
  // A release over a disabled item runs nothing and leaves the menu open.
  fireEvent.mouseUp(item('Off'));
  expect(openMenus()).toEqual(['View']);
  fireEvent.mouseUp(item('Recordings'));
  expect([openMenus(), run]).toEqual([[], ['recordings @field']]);
});

it('leaves no text field the keyboard after an item whose next keys are no text', () => {
  fireEvent.mouseDown(item('File'));
  fireEvent.mouseUp(item('Start'));
  // The field gets the focus back and loses it again before the item runs, so the note names no
  // field.
  expect([run, document.activeElement]).toEqual([['start @'], document.body]);
});

it('closes at a press outside, and when its menu is gone', async () => {
  fireEvent.mouseDown(item('File'));
  fireEvent.pointerDown(document.body);
  expect([openMenus(), document.activeElement?.id]).toEqual([[], 'field']);
  fireEvent.mouseDown(item('View'));
  // Only `File` is left, so the open `View` has lost its place. The bar leaves in a microtask,
  // which is why `act` is awaited.
  await act(async () => menu.set(description.slice(0, 1)));
  expect([openMenus(), document.activeElement?.id]).toEqual([[], 'field']);
});

// In the third row Alt highlights `File`, Left goes round to `View`, Down opens it, `m` opens
// `Theme` at `Light`, and Down reaches `Dark`. `{Alt>}` holds the key until `{/Alt}`.
it.each([
  ['{Alt}{Enter}{Enter}', ['new @field']],
  ['{F10}{ArrowRight}{ArrowDown}{End}{Enter}', ['regions @field']],
  ['{Alt}{ArrowLeft}{ArrowDown}m{ArrowDown}{Enter}', ['dark @field']],
  ['{Alt}vmd', ['dark @field']],
  ['{Alt}vrr{Enter}', ['regions @field']], // two items share the letter
  ['{Alt}fx', ['quit @field']],
  ['{Alt}vm{ArrowLeft}{ArrowUp} ', ['chart @field']],
  ['{Alt}vm{ArrowRight}{Enter}', ['new @field']], // past the deepest menu comes the next one in the bar
  ['{Alt}vo{Escape}{Escape}', []], // disabled
  ['{Alt>}x{/Alt}', []], // something between
  ['{Alt}v{Escape}{Control>} {/Control}', []], // a shortcut, not a press of "View"
  ['{Alt}v{Escape}{F4}', []], // so is this
  ['{Alt}vm{Control>}l{/Control}', []], // and this, while menus are open
])('%s runs %j', async (keys, expected) => {
  await user.keyboard(keys);
  expect(run).toEqual(expected);
  // However the keys end, no menu stays open and the field has the focus.
  expect([openMenus(), document.activeElement?.id]).toEqual([[], 'field']);
});

it('closes one level with each Escape', async () => {
  await user.keyboard('{Alt}vm');
  expect([openMenus(), focused()]).toEqual([['View', 'Theme'], 'Light']);
  await user.keyboard('{Escape}');
  expect([openMenus(), focused()]).toEqual([['View'], 'Theme']);
  // The keyboard opened this menu, so the second Escape still leaves `View` highlighted in the
  // bar.
  await user.keyboard('{Escape}');
  expect([openMenus(), focused()]).toEqual([[], 'View']);
});

it('gives the keyboard back with the menu that the pointer opened', async () => {
  fireEvent.mouseDown(item('File'));
  // After a press, one Escape is enough: the step at which only the bar is highlighted is skipped.
  await user.keyboard('{Escape}');
  expect([openMenus(), document.activeElement?.id]).toEqual([[], 'field']);
});

it('keeps its place when the menu is rebuilt', async () => {
  await user.keyboard('{Alt}vrr');
  // The new first item moves `Regions` from index 3 to 4. A place kept by index would now fall on
  // `Recordings`.
  act(() => menu.set([...description.map(top => ({ ...top, submenu: [{ label: 'First' }, ...(top.submenu ?? [])] }))]));
  expect(focused()).toBe('Regions');
});

it('can be read by assistance', async () => {
  await user.keyboard('{Alt}vm');
  expect(item('Chart')).toHaveProperty('ariaChecked', 'true');
  expect(item('Chart').getAttribute('aria-keyshortcuts')).toBe('Control+G');
  // jsdom does not lay out or paint, so contrast cannot be judged there, and the bare test page
  // has no landmarks for the `region` rule.
  const result = await axe.run(document.body, {
    rules: { 'color-contrast': { enabled: false }, region: { enabled: false } },
  });
  expect(result.violations.map(({ id, nodes }) => [id, nodes[0]?.html])).toEqual([]);
});
