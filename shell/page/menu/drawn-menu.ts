import { type Combination, parseAccelerator, type System } from 'shell/page/keys/combination';
import type { MenuDescription, MenuItem, MenuRole } from './menu-description';

/** A menu item as it is drawn. `key` is unique among its neighbours and survives a rebuild of the menu. */
export type DrawnItem =
  | { kind: 'separator'; key: string }
  | { kind: 'item'; key: string; label: Label; enabled: boolean; accelerator?: Combination; item: MenuItem }
  | { kind: 'menu'; key: string; label: Label; enabled: boolean; items: readonly DrawnItem[]; item: MenuItem };

export interface Label {
  /** Without the mark of the access letter. */
  text: string;
  /** Where the access letter stands in `text`. */
  letterAt?: number;
}

export const roleDefaults: Partial<Record<MenuRole, { label: string; accelerator?: string }>> = {
  cut: { label: 'Cut', accelerator: 'CmdOrCtrl+X' },
  copy: { label: 'Copy', accelerator: 'CmdOrCtrl+C' },
  paste: { label: 'Paste', accelerator: 'CmdOrCtrl+V' },
  selectAll: { label: 'Select All', accelerator: 'CmdOrCtrl+A' },
  toggleDevTools: { label: 'Toggle Developer Tools' },
  quit: { label: 'Quit' },
};

export function parseLabel(label: string): Label {
  let text = '';
  let letterAt: number | undefined;
  for (let index = 0; index < label.length; index++) {
    if (label[index] === '&') {
      index++;
      if (index >= label.length) break;
      if (label[index] !== '&') letterAt ??= text.length;
    }
    text += label[index];
  }
  return letterAt === undefined ? { text } : { text, letterAt };
}

export function accessLetter({ text, letterAt }: Label): string | undefined {
  return letterAt === undefined ? undefined : text[letterAt]?.toUpperCase();
}

/**
 * What is left to draw of a description: nothing hidden, no separator at an end or beside another, and menus without
 * items disabled. On the top level every item is a menu.
 */
export function drawnMenu(description: MenuDescription, system: System): readonly DrawnItem[] {
  return drawnItems(
    description.filter(item => item.type !== 'separator').map(item => ({ ...item, submenu: item.submenu ?? [] })),
    system,
  );
}

function drawnItems(description: MenuDescription, system: System): DrawnItem[] {
  const drawn: DrawnItem[] = [];
  const keys = new Set<string>();
  const uniqueKey = (wanted: string) => {
    let key = wanted;
    for (let count = 2; keys.has(key); count++) key = `${wanted} ${count}`;
    keys.add(key);
    return key;
  };
  for (const item of description) {
    if (item.visible === false) continue;
    if (item.type === 'separator') {
      if (drawn.length > 0 && drawn.at(-1)?.kind !== 'separator')
        drawn.push({ kind: 'separator', key: uniqueKey('separator') });
      continue;
    }
    const role = item.role && roleDefaults[item.role];
    const label = parseLabel(item.label ?? role?.label ?? '');
    const key = uniqueKey(item.id ?? item.label ?? item.role ?? '');
    if (item.submenu) {
      const items = drawnItems(item.submenu, system);
      drawn.push({ kind: 'menu', key, label, enabled: item.enabled !== false && items.length > 0, items, item });
      continue;
    }
    const text = item.accelerator ?? role?.accelerator;
    const accelerator = text ? parseAccelerator(text, system) : undefined;
    drawn.push({ kind: 'item', key, label, enabled: item.enabled !== false, accelerator, item });
  }
  if (drawn.at(-1)?.kind === 'separator') drawn.pop();
  return drawn;
}
