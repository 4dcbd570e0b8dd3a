/** The menu as plain records, which can leave the window, and what runs in the window when an item is chosen. */
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import type { MenuItem } from 'shell/page/menu/menu-description';
import { plainLabel } from './merge-templates';

interface Handler {
  title: string;
  click: NonNullable<MenuItemTemplate['click']>;
}

let handlers = new Map<string, Handler>();

/** Handlers of items that are gone are forgotten. */
export function describeMenu(menu: readonly MenuItemTemplate[]): MenuItem[] {
  const found = new Map<string, Handler>();
  const description = proxyRendererMenu(menu, '', found);
  handlers = found;
  return description;
}

/** An item is named by the labels on the way to it. */
function proxyRendererMenu(
  items: readonly MenuItemTemplate[],
  parentId: string,
  found: Map<string, Handler>,
): MenuItem[] {
  return items.map(({ click, submenu, id: menuId, priority, ...item }) => {
    if (item.type === 'separator') return { type: 'separator' };
    const id = `${parentId}${item.label ?? ''}`;
    if (submenu) return { ...item, menuId, submenu: proxyRendererMenu(submenu, id, found) };
    if (click) found.set(id, { title: plainLabel(item.label ?? ''), click });
    return { ...item, menuId, id };
  });
}

export async function runMenuItem(id: string, pressedAt?: number): Promise<void> {
  const handler = handlers.get(id);
  if (!handler) return;
  await handleErrorAsync(() => handler.click(pressedAt), {
    type: 'notify and log',
    id: kProjectErrorNotificationId,
    title: `'${handler.title}' did not work`,
    actions: [{ type: 'ignore' }],
  });
}
