/** When the main process is asked to look for a newer version. */
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { getShell } from 'shell/page/current-shell';
import {
  getCheckForSoftwareUpdatesPreference,
  getUseLocalJSONFileForSoftwareUpdatesPreference,
} from './software-updates-preference';
import { kNoConnection, kVersionIsLatest } from './update-notifications';
import { isAnythingBusy, whenIdle } from './when-idle';

const isInternetConnectionAvailable = (): boolean => navigator.onLine;

const mayCheckByItself = (): boolean => getCheckForSoftwareUpdatesPreference().check && isInternetConnectionAvailable();

const askFor = (name: 'launch-update-check' | 'check-for-updates'): void =>
  getShell().messages.send(name, getUseLocalJSONFileForSoftwareUpdatesPreference());

export function checkAtStart(): void {
  if (mayCheckByItself()) askFor('launch-update-check');
}

/** Never disturbs: whoever is busy is left alone until the next time. */
export function pollForUpdates(): void {
  if (mayCheckByItself() && !isAnythingBusy()) askFor('check-for-updates');
}

let stopWaiting: (() => void) | undefined;

/** The user has asked, and hears of it also when there is nothing new. */
export function checkForUpdates(): void {
  const notifications = getLightNotificationStore();
  if (!isInternetConnectionAvailable()) {
    notifications.showNotification(kNoConnection);
    return;
  }
  stopWaitingForAnswer();
  stopWaiting = getShell().messages.on('update-not-found', () => {
    stopWaitingForAnswer();
    notifications.showNotification(kVersionIsLatest);
  });
  whenIdle(() => askFor('check-for-updates'));
}

/** There was another answer. */
export function stopWaitingForAnswer(): void {
  stopWaiting?.();
  stopWaiting = undefined;
}
