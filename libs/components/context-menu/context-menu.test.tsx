// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { computed, observable } from 'mobx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeLayout } from '../testing/fake-layout';
import { renderInTheme } from '../testing/render-in-theme';
import { ContextMenu } from './context-menu';
import { assembleMenu, type ContextMenuItem, hasContextMenu, isContextMenu, menuSeparator } from './context-menu-item';
import { ContextMenuModel } from './context-menu-model';

const ran: string[] = [];
const row = (label: string, more: Partial<ContextMenuItem> = {}): ContextMenuItem => ({
  label,
  ariaLabel: label,
  enabled: true,
  callback: () => ran.push(`${label} ${screen.queryByRole('menu') ? 'open' : 'closed'} @${document.activeElement?.id}`),
  ...more,
});
const [a, b, c] = ['a', 'b', 'c'].map(label => row(label));

test('builders are joined with a separator only between rows', () => {
  const menu = assembleMenu<boolean>(
    () => [],
    isOn => (isOn ? [a] : []),
    () => [],
    () => [b, c],
  );
  // The separator's label is the number of rows before it, here 1. Builders without rows leave no
  // separator behind.
  expect(menu(true)).toEqual([a, menuSeparator('1'), b, c]);
  expect(menu(false)).toEqual([b, c]);
});

test('an object offers a menu with a computed member, which is not computed for the question, or with a list', () => {
  class Computed {
    @computed get items(): ContextMenuItem[] {
      // Fails the test if the check reads the member instead of looking at its descriptor.
      throw new Error('computed');
    }
  }
  class Listed {
    @observable accessor items = [a];
  }
  class Other {
    /**
     * Has a getter and a setter, so it does not count as computed, and its value is no list.
     */
    @observable accessor items = 'none';
  }
  // The derived class has no `items` of its own, so the getter is found only by going up the
  // prototypes.
  const objects = [
    new Computed(),
    new (class extends Computed {})(),
    new Listed(),
    { items: [] },
    new Other(),
    {},
    null,
  ];
  expect(objects.map(isContextMenu)).toEqual([true, true, true, true, false, false, false]);
  expect([{ menu: new Listed() }, {}, undefined].map(hasContextMenu)).toEqual([true, false, false]);
});

test('a menu that is higher than the window is drawn closer', () => {
  const model = new ContextMenuModel();
  const rows = Array.from({ length: 10 }, (_, index) => row(`${index}`));
  model.reset([...rows, menuSeparator('x'), menuSeparator('y')]);
  // Ten rows of 26, two separators of 7 and 12 for border and padding: 260 + 14 + 12.
  expect(model.contextMenuHeight()).toBe(286);
  // A menu exactly as high as the window still fits.
  expect([280, 286].map(innerHeight => model.isCompactMode({ innerHeight }))).toEqual([true, false]);
  model.reset([row('parent', { childrenItems: rows })]);
  // The menu itself takes only 26 + 12 = 38 pixels; its submenu, at 260 + 12 = 272, is what
  // exceeds the window.
  expect(model.isCompactMode({ innerHeight: 200 })).toBe(true);
});

test('the keyboard comes to rows that are listed under a heading', () => {
  const model = new ContextMenuModel();
  model.reset([
    a,
    row('Create:', { enabled: false, title: true, childrenItems: [b, c] }),
    menuSeparator('x'),
    row('d'),
  ]);
  // The reset puts the focus on "a", so five steps pass the dim heading and its rows, skip the
  // separator and come round to the start.
  const seen = [1, 2, 3, 4, 5].map(() => {
    model.updateFocusedItem('ArrowDown');
    return model.focusedItem?.label;
  });
  expect(seen).toEqual(['Create:', 'b', 'c', 'd', 'a']);
});

beforeEach(fakeLayout);
beforeEach(() => {
  ran.length = 0;
  document.body.innerHTML = '<div id="portal"></div>';
});
afterEach(() => {
  cleanup();
});

/**
 * Keeps its calls from test to test, which is why only the last one is looked at.
 */
const onClose = vi.fn();
/**
 * A function, so that each opening gets new row objects.
 */
const items = () => [
  row('First'),
  menuSeparator('1'),
  row('Off', { enabled: false }),
  row('More', { expandChildren: true, childrenItems: [row('Inner'), row('Last')] }),
];
const focused = () => document.activeElement?.textContent;

/**
 * Two menus are nested, and only the inner one may answer.
 */
function open() {
  renderInTheme(
    <ContextMenu items={() => [row('Outer')]}>
      <ContextMenu items={items} onClose={onClose}>
        <button type="button" id="content">
          content
        </button>
      </ContextMenu>
    </ContextMenu>,
  );
  const content = screen.getByText('content');
  // Focused beforehand, so that the return of the focus can be seen after closing.
  content.focus();
  // `fireEvent` gives false when the default was prevented.
  const isKeptFromBrowser = !fireEvent.contextMenu(content, { clientX: 10, clientY: 10 });
  expect([isKeptFromBrowser, screen.queryByText('Outer')]).toEqual([true, null]);
}

// Keys, the row they lead to, and what has run. From "First" the up arrow wraps to "More", and
// three tabs go by way of "Off" and "More" back to "First".
test.each([
  ['{Enter}', 'First', ['First closed @content']],
  ['{ArrowDown}{Enter}', 'Off', []],
  ['{ArrowUp}', 'More', []],
  ['{Tab}{Tab}{Tab}', 'First', []],
  ['{ArrowLeft}{ArrowRight}', 'First', []],
  ['{ArrowUp}{Enter}', 'More', []],
  ['{ArrowUp}{ArrowRight}{ArrowUp}', 'Last', []],
  ['{ArrowUp}{ArrowRight}{ArrowLeft}', 'More', []],
  ['{ArrowUp}{ArrowRight}{ArrowDown}{Enter}', 'Last', ['Last closed @content']],
])('%s leads to %s', async (keys, expected, expectedToRun) => {
  open();
  await userEvent.keyboard(keys);
  expect(ran).toEqual(expectedToRun);
  // Once something has run the menu is gone, and the focus is on the content instead of a row.
  expect(focused()).toBe(expectedToRun.length > 0 ? 'content' : expected);
});

test('the pointer leads to a row, which either button chooses; Escape closes without a choice', async () => {
  open();
  // Also opens the submenu, without which "Inner" could not be found below.
  fireEvent.mouseMove(screen.getByText('More'), { clientX: 20, clientY: 20 });
  expect(focused()).toBe('More');
  fireEvent.contextMenu(screen.getByText('Inner'));
  expect(ran).toEqual(['Inner closed @content']);
  // False after a choice, true after Escape.
  expect(onClose).toHaveBeenLastCalledWith(false);
  fireEvent.contextMenu(screen.getByText('content'));
  await userEvent.keyboard('{Escape}');
  expect([screen.queryByRole('menu'), focused()]).toEqual([null, 'content']);
  expect(onClose).toHaveBeenLastCalledWith(true);
});
