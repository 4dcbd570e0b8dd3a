import { localise } from 'libs/localisation/localise';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';

/** Whoever pressed the key takes the moment for marked, so this is no hint that may be switched off. */
export function tellThatNothingWasMarked(message: string): void {
  const title = localise('annotation-presets.nothing-marked.title', 'Nothing was marked');
  const data = { title, message, notificationIntent: 'warning', icon: 'vki-warning' };
  getLightNotificationStore().showNotification('annotation-presets/NOTHING_MARKED', data, false);
}

/** A mark of what happens now must not get among former data. */
export const kAnotherIsRecorded = localise(
  'annotation-presets.nothing-marked.text',
  'Another recording is being made. To mark what happens in it, show it in the chart first.',
);
