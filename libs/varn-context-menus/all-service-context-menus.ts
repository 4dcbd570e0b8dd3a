import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { getServices } from 'libs/service-api/services';

/** One list for each service that has rows for some menus, also when it has none for this one. */
export const allServiceContextMenus = (options: object): (readonly ContextMenuItem[])[] =>
  getServices().flatMap(service => (service.getContextMenuItems ? [service.getContextMenuItems(options) ?? []] : []));
