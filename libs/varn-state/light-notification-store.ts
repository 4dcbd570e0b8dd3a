import { action, observable, observableRef } from 'mobx';
import type { ComponentType } from 'react';

/** How long a light notification stays, in ms. */
export const kTimeout = 20_000;

/** A view that a service declares for a notification. Without one, the host shows the texts of the data. */
export interface LightNotification {
  id: string;
  component?: ComponentType;
}

interface DeclaresLightNotifications {
  lightNotifications?: readonly LightNotification[];
}

export type LightNotificationData = Record<string, unknown>;

/** One short message at a time, which goes by itself unless it is kept open. A newer one replaces it. */
export class LightNotificationStore {
  @observable accessor currentNotificationId: string | undefined;
  @observableRef accessor data: LightNotificationData | undefined;
  @observable accessor showCloseButton = true;
  /** Pixels; the host's own when absent. */
  @observable accessor notificationHeight: number | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  @action showNotification(
    id: string,
    data?: LightNotificationData,
    showCloseButton = true,
    height?: number,
    keepOpen?: 'Keep Open',
  ): void {
    // Shown again, it still goes when it would have gone.
    if (keepOpen || id !== this.currentNotificationId) this.endTimer();
    this.currentNotificationId = id;
    this.data = data;
    this.showCloseButton = showCloseButton;
    this.notificationHeight = height;
    if (keepOpen !== 'Keep Open') this.timer ??= setTimeout(() => this.clearNotification(id), kTimeout);
  }

  @action clearNotification(id: string): void {
    if (this.currentNotificationId !== id) return;
    this.endTimer();
    this.currentNotificationId = undefined;
    this.data = undefined;
    this.notificationHeight = undefined;
    this.showCloseButton = true;
  }

  private endTimer(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  getCurrentNotification(services: readonly DeclaresLightNotifications[]): LightNotification | undefined {
    const id = this.currentNotificationId;
    if (id === undefined) return undefined;
    const declared = services.flatMap(({ lightNotifications = [] }) => lightNotifications);
    return declared.find(notification => notification.id === id) ?? { id };
  }
}

let store: LightNotificationStore | undefined;

export function getLightNotificationStore(): LightNotificationStore {
  store ??= new LightNotificationStore();
  return store;
}

/** Why a command has done nothing. However often it is given, the reason stays long enough to be read. */
export const tellThatNothingHappened = action((id: string, title: string, message: string): void => {
  const notifications = getLightNotificationStore();
  notifications.clearNotification(id);
  notifications.showNotification(id, { title, message, notificationIntent: 'warning', icon: 'vki-warning' }, false);
});
