/** Services choose their accelerators apart from each other. One press runs one item: the first in the menu. */
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getHost } from 'shell/host/current-host';
import { parseAccelerator } from 'shell/page/keys/combination';

export function settleAccelerators(menu: readonly MenuItemTemplate[]): MenuItemTemplate[] {
  const { system } = getHost().facts;
  const taken = new Set<string>();
  const settle = ({ otherAccelerator, ...item }: MenuItemTemplate): MenuItemTemplate => {
    if (item.submenu) return { ...item, submenu: item.submenu.map(settle) };
    const combination = item.accelerator && parseAccelerator(item.accelerator, system);
    if (!combination) return item;
    const name = `${combination.modifiers} ${combination.key}`;
    if (taken.has(name)) return { ...item, accelerator: otherAccelerator };
    taken.add(name);
    return item;
  };
  return menu.map(settle);
}
