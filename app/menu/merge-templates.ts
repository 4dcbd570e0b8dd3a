/** Menus that several contributors fill together, each without knowing of the others. */
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';

/** Without the mark of the access letter and the blanks around. */
export const plainLabel = (label: string): string => label.replace(/&(?<letter>.)/g, '$<letter>').trim();

/** Into one list of top-level menus, in the order in which they come first. */
export function mergeMenuTemplates(templates: readonly (readonly MenuItemTemplate[])[]): MenuItemTemplate[] {
  const merged: MenuItemTemplate[] = [];
  for (const item of templates.flat()) {
    const index = merged.findIndex(other => areEquivalent(other, item));
    if (index < 0) merged.push(item);
    else merged[index] = mergeMenuItems(merged[index], item);
  }
  return merged;
}

/** The first one leads, unless only the other has an access letter. */
export function mergeMenuItems(existing: MenuItemTemplate, newItem: MenuItemTemplate): MenuItemTemplate {
  const leads = newItem.label?.includes('&') && !existing.label?.includes('&') ? newItem : existing;
  if (!existing.submenu && !newItem.submenu) return leads;
  const rest = [...(newItem.submenu ?? [])];
  const submenu = (existing.submenu ?? []).map(item => {
    const index = rest.findIndex(other => areEquivalent(item, other));
    return index < 0 ? item : mergeMenuItems(item, rest.splice(index, 1)[0]);
  });
  return { ...leads, submenu: [...submenu, ...rest] };
}

/** On every level, lower priorities first. Items without one stand behind the others, and before those at `Infinity`. */
export function sortMenuItems(menuTemplate: readonly MenuItemTemplate[]): MenuItemTemplate[] {
  return menuTemplate
    .map(item => (item.submenu ? { ...item, submenu: sortMenuItems(item.submenu) } : item))
    .toSorted((a, b) => rank(a) - rank(b) || (isRanked(a) && isRanked(b) ? priorityOf(a) - priorityOf(b) : 0));
}

const priorityOf = ({ priority = 0 }: MenuItemTemplate): number => priority;
const isRanked = ({ priority }: MenuItemTemplate): boolean => priority !== undefined && Number.isFinite(priority);
const rank = (item: MenuItemTemplate): number => (isRanked(item) ? 0 : item.priority === undefined ? 1 : 2);

function areEquivalent(one: MenuItemTemplate, other: MenuItemTemplate): boolean {
  if (one.type === 'separator' || other.type === 'separator') return false;
  if (one.label === undefined || other.label === undefined) return one.label === other.label && one.role === other.role;
  return plainLabel(one.label) === plainLabel(other.label);
}
