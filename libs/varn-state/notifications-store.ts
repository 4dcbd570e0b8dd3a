/** Lasting messages to the user, each shown in its area of the main window until someone dismisses it. */
import type { TMessageSeverity } from 'engine/protocol/enums';
import { type NotificationAction, setErrorDisplay } from 'libs/varn-errors/error-display';
import { action, observable, observableShallow } from 'mobx';

export type NotificationArea = 'status bar' | 'toolbar' | 'sampling' | 'recording devices';

const kAreas: readonly NotificationArea[] = ['status bar', 'toolbar', 'sampling', 'recording devices'];

export interface NotificationOptions {
  /** The toolbar when absent. */
  location?: NotificationArea;
  title?: string;
  details?: string | { message: string };
  severity?: TMessageSeverity;
  /** The id of the recording that it is about. */
  metadata?: string;
  /** While a notification with this key is listed, another one with it is not added. */
  onceOnly?: string | number;
  actions?: readonly NotificationAction[];
}

export interface Notification {
  /** Names the kind of message, and the view that shows it. */
  id: string;
  options: NotificationOptions;
}

export class NotificationsStore {
  /** Oldest first. */
  @observableShallow accessor notifications: Notification[] = [];
  /** Areas whose popup is open. */
  readonly showingNotificationAreas = observable.set(kAreas);

  @action showNotification(id: string, options?: NotificationOptions): void {
    const all: NotificationOptions = { title: 'Error', details: 'Unknown error', ...options };
    const { onceOnly } = all;
    if (onceOnly && this.notifications.some(listed => listed.options.onceOnly === onceOnly)) return;
    this.notifications.push({ id, options: all });
    // Whoever has closed the list has not seen this one.
    this.showingNotificationAreas.add(all.location ?? 'toolbar');
  }

  /** Only those placed in the area by name. Without a recording id, those of every recording. */
  anyNotificationsIn(area: NotificationArea, recordingId?: string): Notification[] {
    return this.notifications.filter(
      ({ options }) => options.location === area && (!recordingId || options.metadata === recordingId),
    );
  }

  @action dismissNotifications(id: string, recordingId?: string): void {
    this.keep(
      ({ id: listedId, options }) => listedId !== id || Boolean(recordingId && options.metadata !== recordingId),
    );
  }

  /** What the notification with this key told of is over. */
  @action takeBack(onceOnly: string): void {
    if (this.notifications.some(({ options }) => options.onceOnly === onceOnly)) {
      this.keep(({ options }) => options.onceOnly !== onceOnly);
    }
  }

  @action dismissNotification(position: number): void {
    this.keep((_notification, i) => i !== position);
  }

  /** Those of the area that concern this recording or none. */
  @action dismissNotificationsIn(area: NotificationArea, recordingId: string): void {
    this.keep(
      ({ options }) => options.location !== area || Boolean(options.metadata && options.metadata !== recordingId),
    );
  }

  /** They stay the same notifications, so that a popup the user has closed stays closed. */
  @action followRenamedRecording(oldId: string, newId: string): void {
    for (const { options } of this.notifications) if (options.metadata === oldId) options.metadata = newId;
    this.notifications = [...this.notifications];
  }

  showingNotifications(area: NotificationArea): boolean {
    return this.showingNotificationAreas.has(area);
  }

  @action toggleShowingNotifications(area: NotificationArea): void {
    if (!this.showingNotificationAreas.delete(area)) this.showingNotificationAreas.add(area);
  }

  private keep(test: (notification: Notification, position: number) => boolean): void {
    this.notifications = this.notifications.filter(test);
  }
}

/** Observed by views, which must not go on showing the messages of a closed project. */
const current = observable.box(new NotificationsStore(), { deep: false });

export const getNotificationsStore = (): NotificationsStore => current.get();

/** Returns what puts the store before back. */
export function setNotificationsStore(store: NotificationsStore): () => void {
  const before = current.get();
  const set = action((next: NotificationsStore) => current.set(next));
  set(store);
  return () => set(before);
}

export function resetNotificationsStore(): void {
  setNotificationsStore(new NotificationsStore());
}

/** The texts of a notification: without details, the title serves as both. */
export function notificationMessage({ title, details }: NotificationOptions): { title?: string; details?: string } {
  const text = typeof details === 'object' ? details.message : details;
  return { title, details: text || title };
}

setErrorDisplay({
  showNotification: (id, options) => getNotificationsStore().showNotification(id, options),
  takeBackNotification: onceOnly => getNotificationsStore().takeBack(onceOnly),
});
