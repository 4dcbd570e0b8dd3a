/** Moving about in the menus with keys, as pure steps from one place to the next. */
import { accessLetter, type DrawnItem } from './drawn-menu';

/**
 * Where the user is in the menus. `path` names the highlighted item of the bar, then of each open menu; the deepest open
 * menu may have none. `open` is the number of open menus.
 */
export interface MenuPlace {
  path: readonly string[];
  open: number;
}

export type MenuDirection = 'previous' | 'next' | 'first' | 'last';

/** The items of the bar (level 0), or of the menu that the path opens at that level. */
export function itemsAt(bar: readonly DrawnItem[], path: readonly string[], level: number): readonly DrawnItem[] {
  let items = bar;
  for (const key of path.slice(0, level)) {
    const menu = items.find(item => item.key === key);
    if (menu?.kind !== 'menu') return [];
    items = menu.items;
  }
  return items;
}

export function highlighted(bar: readonly DrawnItem[], { path, open }: MenuPlace): DrawnItem | undefined {
  return itemsAt(bar, path, open).find(item => item.key === path[open]);
}

/** The place as far as a rebuilt menu still has it; `undefined` when its top-level menu is gone. */
export function keptPlace(bar: readonly DrawnItem[], { path, open }: MenuPlace): MenuPlace | undefined {
  let level = 0;
  while (level < path.length && itemsAt(bar, path, level).some(item => item.key === path[level] && isUsable(item)))
    level++;
  if (level === 0) return undefined;
  const menus = path.slice(0, level).filter((_, index) => {
    const item = itemsAt(bar, path, index).find(({ key }) => key === path[index]);
    return item?.kind === 'menu';
  }).length;
  return { path: path.slice(0, level), open: Math.min(open, menus) };
}

type UsableItem = Exclude<DrawnItem, { kind: 'separator' }>;

export function isUsable(item: DrawnItem): item is UsableItem {
  return item.kind !== 'separator' && item.enabled;
}

function pick(items: readonly DrawnItem[], current: string | undefined, direction: MenuDirection): string | undefined {
  const usable = items.filter(isUsable);
  const at = usable.findIndex(item => item.key === current);
  const last = usable.length - 1;
  switch (direction) {
    case 'first':
      return usable[0]?.key;
    case 'last':
      return usable[last]?.key;
    case 'next':
      return usable[at === last ? 0 : at + 1]?.key;
    case 'previous':
      return usable[at <= 0 ? last : at - 1]?.key;
  }
}

function withHighlight(place: MenuPlace, level: number, key: string | undefined): MenuPlace {
  return { path: key === undefined ? place.path.slice(0, level) : [...place.path.slice(0, level), key], open: level };
}

/** Up, down, Home and End within the deepest open menu. */
export function moveWithin(bar: readonly DrawnItem[], place: MenuPlace, direction: MenuDirection): MenuPlace {
  const items = itemsAt(bar, place.path, place.open);
  return withHighlight(place, place.open, pick(items, place.path[place.open], direction));
}

/** To a neighbour in the bar; its menu opens when one was open. */
export function moveAlongBar(bar: readonly DrawnItem[], place: MenuPlace, direction: MenuDirection): MenuPlace {
  const top = withHighlight(place, 0, pick(bar, place.path[0], direction));
  return place.open > 0 ? openHighlighted(bar, top) : top;
}

/** Opens the highlighted item's menu, with its first item (or its last) highlighted. */
export function openHighlighted(
  bar: readonly DrawnItem[],
  place: MenuPlace,
  at: 'first' | 'last' = 'first',
): MenuPlace {
  const item = highlighted(bar, place);
  if (item?.kind !== 'menu' || !item.enabled) return place;
  return moveWithin(bar, { path: place.path, open: place.open + 1 }, at);
}

/** Closes the deepest menu; `undefined` when none was open. */
export function closeOne({ path, open }: MenuPlace): MenuPlace | undefined {
  return open > 0 ? { path: path.slice(0, open), open: open - 1 } : undefined;
}

/**
 * The next item with this access letter in the deepest open menu, or in the bar, and whether it is the only one: then it
 * is run at once.
 */
export function byLetter(
  bar: readonly DrawnItem[],
  place: MenuPlace,
  letter: string,
): { place: MenuPlace; only: boolean } | undefined {
  const items = itemsAt(bar, place.path, place.open);
  const matches = items.filter(item => isUsable(item) && accessLetter(item.label) === letter.toUpperCase());
  const key = pick(matches, place.path[place.open], 'next');
  return key === undefined ? undefined : { place: withHighlight(place, place.open, key), only: matches.length === 1 };
}
