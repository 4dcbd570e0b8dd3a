/*
 * Tells the user that a recording has come into the project, through a notification in the shared
 * light notification store. Showing it puts the recording's name into the store's data, and the
 * component reads the name back from there when it renders. It stays until it is dismissed or
 * cleared by its id.
 */
import { NotificationContent } from 'libs/components/message-texts';
import { localise } from 'libs/localisation/localise';
import type { LightNotificationDefinition } from 'libs/service-api/service-api-interfaces';
import { makeDefaultNotificationContinueButton } from 'libs/varn-state/components/notification-buttons';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';

/**
 * Showing, clearing, the button and the definition all have to use this one id.
 */
const kId = 'recording-importer/import-succeeded';
/** Pixels. */
const kNotificationHeight = 82;

/** Says it until the user has seen it: nobody asked for the recording to come into the project. */
export const showRecordingAdded = (recordingName: string): void =>
  getLightNotificationStore().showNotification(kId, { recordingName }, false, kNotificationHeight, 'Keep Open');

/** In another project it would not be true. */
export const hideRecordingAdded = (): void => getLightNotificationStore().clearNotification(kId);

/**
 * Takes no props. The store's data may be missing, and the name is then left empty.
 */
const RecordingAddedToProject = () => (
  <NotificationContent
    intent="info"
    iconId="vki-info-inverse"
    titleText={localise('recording-added-to-project.title', 'Recording imported')}
    messageText={localise(
      'recording-added-to-project.message',
      'The recording ${0} has been imported into this project.',
      String(getLightNotificationStore().data?.recordingName ?? ''),
    )}
    actionButtons={[makeDefaultNotificationContinueButton(kId)]}
  />
);

export const kRecordingAddedNotification: LightNotificationDefinition = {
  id: kId,
  title: 'Recording Imported',
  component: RecordingAddedToProject,
};
