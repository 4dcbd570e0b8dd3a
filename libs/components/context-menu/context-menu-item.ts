/** The rows of context menus as plain records, which views put together anew at every opening. */

/** A row is known by its identity while its menu is open. */
export interface ContextMenuItem {
  /** Of a separator, what keeps it apart from the others; it is not shown. */
  label: string;
  ariaLabel: string;
  /** A row that is not dim and does nothing. */
  enabled: boolean;
  checked?: boolean;
  callback?(): void;
  childrenItems?: readonly ContextMenuItem[];
  /** Opens the submenu beside the row; otherwise its rows are listed under it. */
  expandChildren?: boolean;
  /** A heading. */
  title?: boolean;
  isSeparator?: boolean;
}

export const menuSeparator = (key: string): ContextMenuItem => ({
  enabled: true,
  isSeparator: true,
  ariaLabel: 'separator',
  label: key,
});

export function appendItemsToMenu(
  existing: readonly ContextMenuItem[],
  further: readonly ContextMenuItem[],
  separate: boolean,
): ContextMenuItem[] {
  const isBetween = separate && existing.length > 0 && further.length > 0;
  return [...existing, ...(isBetween ? [menuSeparator(String(existing.length))] : []), ...further];
}

/** Joins what the builders give for a context, with a separator between them. */
export const assembleMenu =
  <Context>(...builders: ((context: Context) => readonly ContextMenuItem[])[]) =>
  (context: Context): ContextMenuItem[] =>
    builders.reduce<ContextMenuItem[]>((rows, build) => appendItemsToMenu(rows, build(context), true), []);

interface OffersItems {
  readonly items: readonly ContextMenuItem[];
}

/** Whether the object's class computes `items`, which is not done here, or the object has them as a list. */
export function isContextMenu(object: unknown): object is OffersItems {
  if (typeof object !== 'object' || object === null) return false;
  for (let type = Object.getPrototypeOf(object); type; type = Object.getPrototypeOf(type)) {
    const member = Object.getOwnPropertyDescriptor(type, 'items');
    // A field that is observed has a setter beside its getter.
    if (member?.get && !member.set) return true;
  }
  return Array.isArray((object as Partial<OffersItems>).items);
}

export const hasContextMenu = (object: unknown): object is { readonly menu: OffersItems } =>
  isContextMenu((object as { menu?: unknown } | null | undefined)?.menu);
