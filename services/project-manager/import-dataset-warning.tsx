import { NotificationContent } from 'libs/components/message-texts';
import { localise } from 'libs/localisation/localise';
import { makeDefaultNotificationContinueButton } from 'libs/varn-state/components/notification-buttons';

export const kImportDatasetWarningId = 'project-manager-service/IMPORT_DATASET_WARNING';

/** After a recording was copied whose data came from another program. */
export const ImportDatasetWarning = () => (
  <NotificationContent
    intent="warning"
    iconId="vki-warning"
    titleText={localise('import-dataset-warning.title', 'Settings copied from an imported recording')}
    messageText={localise(
      'import-dataset-warning.message',
      'Imported recordings have no devices. Choose a recording device for the new recording before you start sampling.',
    )}
    actionButtons={[makeDefaultNotificationContinueButton(kImportDatasetWarningId)]}
  />
);
