/** Services choose their accelerators apart from each other. One press runs one item: the first in the menu. */
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getHost } from 'shell/host/current-host';
import { parseAccelerator } from 'shell/page/keys/combination';
import { plainLabel } from './merge-templates';

/** What an item shows, by its plain label, when another one has its accelerator. */
const kAcceleratorReplacements: Readonly<Record<string, string>> = {
  'Show Regions': 'CmdOrCtrl+Shift+G',
  'Hide Regions': 'CmdOrCtrl+Shift+G',
  // Does the same as the item that has the accelerator, and so shows the same.
  'Sampling Control': 'CmdOrCtrl+Shift+C',
};

export function settleAccelerators(menu: readonly MenuItemTemplate[]): MenuItemTemplate[] {
  const { system } = getHost().facts;
  const taken = new Set<string>();
  const settle = (item: MenuItemTemplate): MenuItemTemplate => {
    if (item.submenu) return { ...item, submenu: item.submenu.map(settle) };
    const combination = item.accelerator && parseAccelerator(item.accelerator, system);
    if (!combination) return item;
    const name = `${combination.modifiers} ${combination.key}`;
    if (taken.has(name)) return { ...item, accelerator: kAcceleratorReplacements[plainLabel(item.label ?? '')] };
    taken.add(name);
    return item;
  };
  return menu.map(settle);
}
