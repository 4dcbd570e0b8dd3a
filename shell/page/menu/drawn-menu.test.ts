/*
 * Checks how labels are parsed and which items of a description are left to draw, with `write`
 * turning the drawn tree into short strings so that one comparison covers order, separators,
 * nesting and disabled items.
 */
import { expect, it } from 'vitest';
import { accessLetter, type DrawnItem, drawnMenu, parseLabel } from './drawn-menu';
import type { MenuItem } from './menu-description';

// In `Q&&A &now` the doubled mark becomes a plain `&`, and the single one marks index 4 of the
// text, the `n`.
it.each([
  ['E&xit', 'Exit', 'X'],
  ['Q&&A &now', 'Q&A now', 'N'],
  ['&One &Two', 'One Two', 'O'],
  ['Plain', 'Plain', undefined],
  ['Odd&', 'Odd', undefined],
])('reads the label %s', (label, text, letter) => {
  const parsed = parseLabel(label);
  expect([parsed.text, accessLetter(parsed)]).toEqual([text, letter]);
});

const separator: MenuItem = { type: 'separator' };

function write(item: DrawnItem): string {
  if (item.kind === 'separator') return '-';
  const text = item.enabled ? item.label.text : `(${item.label.text})`;
  return item.kind === 'menu' ? `${text} > ${item.items.map(write).join(', ')}` : text;
}

it('draws no hidden item, no idle separator, and empty menus disabled', () => {
  const menu = drawnMenu(
    [
      {
        label: '&File',
        submenu: [
          separator,
          { label: 'Hidden', visible: false },
          separator,
          { label: 'New' },
          separator,
          { label: 'Gone', visible: false },
          separator,
          { label: 'Export', submenu: [{ label: 'Hidden', visible: false }] },
          { role: 'copy' },
          { label: 'Off', enabled: false },
          separator,
        ],
      },
      { label: 'Features' },
    ],
    'linux',
  );
  // `Features` has no submenu, but on the top level it still becomes a menu, empty and so
  // disabled.
  expect(menu.map(write)).toEqual(['File > New, -, (Export) > , Copy, (Off)', '(Features) > ']);
});
