// @vitest-environment jsdom
import { kForDevelopersLabel } from 'app/support/menu-groups';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getHost, setHost } from 'shell/host/current-host';
import { modifier } from 'shell/page/keys/combination';
import { ApplicationMenu } from 'shell/page/menu/application-menu';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { buildMenuTemplate } from './build-menu-template';
import { describeMenu, runMenuItem } from './menu-handlers';
import { mergeMenuTemplates, sortMenuItems } from './merge-templates';
import { cutDownUnderModal } from './setup-menu-updates';

/**
 * Kept from the start, because one test below replaces the host with another system, and the tests
 * after it need the real one back.
 */
const host = getHost();
afterEach(() => setHost(host));

/** Labels by level, "-" for a separator. */
const outline = (items: readonly MenuItemTemplate[]): unknown[] =>
  items.map(({ type, label, role, submenu }) => {
    // An item without a label, such as Copy, is shown by its role.
    const name = type === 'separator' ? '-' : (label ?? role);
    return submenu ? [name, ...outline(submenu)] : name;
  });

// The second `&View` has an access letter, so its label wins although the first came earlier; the
// same goes for `The&me`. The items of the first stay in front, which puts `Dark` before `Light`.
// What finds no partner follows in its own order: the second separator, then `copy`.
it('merges menus that differ by their access letter, and never separators', () => {
  const merged = mergeMenuTemplates([
    [{ label: 'View', submenu: [{ label: 'Theme', submenu: [{ label: 'Dark' }] }, { type: 'separator' }] }],
    [
      {
        label: '&View',
        submenu: [{ type: 'separator' }, { label: 'The&me', submenu: [{ label: 'Light' }] }, { role: 'copy' }],
      },
    ],
  ]);
  expect(outline(merged)).toEqual([['&View', ['The&me', 'Dark', 'Light'], '-', '-', 'copy']]);
});

it('sorts by priority: those without one follow the finite, and come before Infinity', () => {
  const last = Number.POSITIVE_INFINITY;
  const items = [{ label: 'z', priority: last }, { label: 'a' }, { label: 'y', priority: last }, { label: 'b' }];
  const sorted = sortMenuItems([...items, { label: 'second', priority: 2 }, { label: 'first', priority: 1 }]);
  // `z` stays before `y`, for items at infinity are not compared with each other and a stable sort
  // keeps their order. Subtracting the two infinities would give `NaN`.
  expect(sorted.map(({ label }) => label)).toEqual(['first', 'second', 'a', 'b', 'z', 'y']);
});

/**
 * Setup asks for priority 99 and still gets its known place, while `Own` has neither a priority
 * nor a known place and so ends up last. Edit and Help are missing here because the builder adds
 * them.
 */
const services: MenuItemTemplate[][] = [
  [{ label: kForDevelopersLabel, submenu: [{ label: 'Reload' }] }],
  [{ label: '&Setup', priority: 99, submenu: [{ label: 'Devices' }] }],
  [{ label: 'Own', submenu: [{ label: 'Thing' }] }],
  [{ label: '&File', submenu: [{ label: '&New Project', priority: 1 }] }],
];

it.each([
  [
    'linux',
    ['&File', 'Edit', 'Setup', 'Help', 'Own'],
    ['&New Project', '-', ['&Preference', '&Reset Scheduler Warning Preference'], '-', 'E&xit'],
  ],
  [
    'darwin',
    ['A&pp', 'File', 'Edit', 'Setup', 'Help', 'Own'],
    ['&About', '-', ['&Preference', '&Reset Scheduler Warning Preference'], '-', '&Quit Varnel Tarvix'],
  ],
] as const)('on %s the first menu ends the program, and the developers have none', (system, menus, first) => {
  // Replacing the system is enough, since the builder asks for the platform anew on every call.
  setHost({ ...host, facts: { ...host.facts, system } });
  const menu = buildMenuTemplate(services);
  // The access letters are taken out on both sides, so the table need not repeat how the shared
  // labels mark them.
  expect(menu.map(({ label }) => label?.replace('&', ''))).toEqual(menus.map(label => label.replace('&', '')));
  // On Linux the first menu is File, with the contributed `&New Project` ahead of the last items.
  // On a Mac it is the application's menu, so `&New Project` is not in it.
  expect(outline(menu[0].submenu ?? [])).toEqual(first);
});

it('gives a shortcut that two items want to the first one', () => {
  const commands = [
    { label: 'Export', accelerator: 'CmdOrCtrl+Shift+E' },
    { label: 'Hide &Regions', accelerator: 'CmdOrCtrl+Shift+E', otherAccelerator: 'CmdOrCtrl+Shift+G' },
    { label: 'Other', accelerator: 'cmdorctrl+shift+e' },
  ];
  const menu = buildMenuTemplate([[{ label: '&Commands', submenu: commands }]]);
  const items = menu.find(({ label }) => label === '&Commands')?.submenu;
  // The third item writes the same keys in lower case. Parsing makes them equal to the first, and
  // without another accelerator to fall back on it is left with none.
  expect(items?.map(({ accelerator }) => accelerator)).toEqual(['CmdOrCtrl+Shift+E', 'CmdOrCtrl+Shift+G', undefined]);
});

it('keeps the handlers in the window, of the items that are there now', async () => {
  const click = vi.fn();
  const described = describeMenu([{ label: '&File', submenu: [{ label: '&New', id: 'new', click }] }]);
  // The id is the labels joined without anything between them, and the item's own id moves to
  // `menuId`. The click function stays out of the description.
  expect(described).toEqual([{ label: '&File', submenu: [{ label: '&New', menuId: 'new', id: '&File&New' }] }]);
  await runMenuItem('&File&New');
  // Describing a menu replaces the earlier handlers, so the second run finds none for this id and
  // ends quietly.
  describeMenu([]);
  await runMenuItem('&File&New');
  expect(click).toHaveBeenCalledOnce();
});

it('a dialog leaves no items of the services, but the keys that stop something', () => {
  getAppModalAccess().setActiveModal({}, () => null, {});
  // The modal is held in shared state, so it is dismissed even when an expectation fails.
  onTestFinished(() => getAppModalAccess().dismissActiveModal());
  const commands: MenuItemTemplate[] = [
    { label: 'Stop', accelerator: 'Ctrl+J', stops: true },
    { label: 'Mark', accelerator: 'Ctrl+M' },
  ];
  // The services' templates are cut down before the builder adds its own menus, which is why File,
  // Edit and Help remain.
  const left = buildMenuTemplate(cutDownUnderModal([[{ label: 'Commands', submenu: commands }]]));
  const menu = new ApplicationMenu('linux', { choose: () => {}, carryOut: () => {} });
  menu.set(describeMenu(left));
  // Commands is not drawn, yet its Stop item is still found by its key below.
  expect(menu.getDrawn().map(({ key }) => key)).toEqual(['&File', '&Edit', '&Help']);
  const itemFor = (key: string) => menu.itemFor({ modifiers: modifier.cmdOrCtrl, key })?.label;
  // On Linux `cmdOrCtrl` matches the `Ctrl` of both accelerators, so `Mark` is missing because it
  // lacks `stops`.
  expect([itemFor('J'), itemFor('M')]).toEqual(['Stop', undefined]);
});
