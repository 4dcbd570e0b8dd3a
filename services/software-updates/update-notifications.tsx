/*
 * Defines the notifications that tell the user how a check for software updates ended, and lists
 * them with their ids for registration. An id ties three places together: the list entry, the call
 * that shows the notification, and the button made for it, so all of them use the same exported
 * constant. The two plain messages have fixed texts, while the one about a finished download takes
 * its details from the light notification store.
 */
import { NotificationContent } from 'libs/components/message-texts';
import type { LightNotificationDefinition } from 'libs/service-api/service-api-interfaces';
import {
  makeDefaultNotificationButtons,
  makeDefaultNotificationContinueButton,
} from 'libs/varn-state/components/notification-buttons';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { observer } from 'mobx-react-lite';
import { getHost } from 'shell/host/current-host';

export const kDownloadSucceeded = 'software-updates/download-succeeded';
export const kVersionIsLatest = 'software-updates/running-version-is-latest';
export const kNoConnection = 'software-updates/no-internet-connection';

const DownloadSucceeded = observer(function DownloadSucceeded() {
  // The version and the file come with the notification through the store, not through props. The
  // empty object keeps the destructuring from throwing while the store holds no data.
  const { version, file } = getLightNotificationStore().data ?? {};
  return (
    <NotificationContent
      intent="info"
      iconId="vki-info-inverse"
      titleText="Tarvix update available"
      messageText={`Varnel Tarvix version ${version} has been downloaded and is ready to install.`}
      actionButtons={makeDefaultNotificationButtons(() => void getHost().reveal(String(file)), kDownloadSucceeded)}
    />
  );
});

const VersionIsLatest = () => (
  <NotificationContent
    intent="info"
    iconId="vki-info-inverse"
    titleText="No update found"
    messageText="You are currently using the latest version of Varnel Tarvix."
    actionButtons={[makeDefaultNotificationContinueButton(kVersionIsLatest)]}
  />
);

const NoConnection = () => (
  <NotificationContent
    intent="warning"
    iconId="vki-warning"
    titleText="No internet connection"
    messageText="You are currently offline. Check your internet connection and try again."
    actionButtons={[makeDefaultNotificationContinueButton(kNoConnection)]}
  />
);

/**
 * The key under which a component is found is its id, so an id passed to showNotification needs an
 * entry here.
 */
export const updateNotifications: LightNotificationDefinition[] = [
  { id: kDownloadSucceeded, title: 'Tarvix update available', component: DownloadSucceeded },
  { id: kVersionIsLatest, title: '', component: VersionIsLatest },
  { id: kNoConnection, title: '', component: NoConnection },
];
