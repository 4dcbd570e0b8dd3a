/** A drive that falls silent while it is written to holds up the engine. This window goes on, and says so. */
import { localise } from 'libs/localisation/localise';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';

const kSilentDrive = 'silent-drive';

export function tellOfSilentDrives(): void {
  getShell().messages.on('engine-held-up', file => {
    if (!file) {
      getErrorDisplay().takeBackNotification(kSilentDrive);
      return;
    }
    getErrorDisplay().showNotification(kProjectErrorNotificationId, {
      title: localise('silent-drive.title', 'A drive does not answer'),
      details: localise(
        'silent-drive.details',
        'The program waits for the drive with ${0}. All recordings stand still until it answers.',
        file as Path,
      ),
      actions: [],
      onceOnly: kSilentDrive,
    });
  });
}
