/** What a place of the window shows of the lasting messages: one button for each kind, and a popup with all of that kind. */
import type { NotificationDefinition, Service } from 'libs/service-api/service-api-interfaces';
import type { NotificationArea, NotificationOptions, NotificationsStore } from 'libs/varn-state/notifications-store';

export interface ShownNotifications {
  plugin: NotificationDefinition;
  /** Oldest first. */
  notificationInfos: NotificationOptions[];
}

/** By the first message of each kind. What no service can show stays in the store. */
export function shownNotifications(
  store: NotificationsStore,
  plugins: readonly NotificationDefinition[],
  isHere: (location: NotificationArea | undefined) => boolean,
): ShownNotifications[] {
  const here = store.notifications.filter(({ options }) => isHere(options.location));
  return [...new Set(here.map(({ id }) => id))].flatMap(id => {
    const plugin = plugins.find(candidate => candidate.id === id);
    if (!plugin) return [];
    return { plugin, notificationInfos: here.filter(other => other.id === id).map(({ options }) => options) };
  });
}

export const notificationPluginsOf = (services: readonly Service[]): NotificationDefinition[] =>
  services.flatMap(({ notifications }) => notifications ?? []);

/** A popup may tell of its end more than once, and a second toggle would open it again. */
export function closeNotifications(store: NotificationsStore, area: NotificationArea): void {
  if (store.showingNotifications(area)) store.toggleShowingNotifications(area);
}
