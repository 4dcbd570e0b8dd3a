/**
 * What is recorded or changed waits in memory while a drive is late. The user has to know that, and gets a way out where a project waits.
 */
import { localise } from 'libs/localisation/localise';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { reaction } from 'mobx';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';

const kSilentDrive = 'silent-drive';

export function tellOfSilentDrives(): void {
  reaction(
    () => getProjectManager()?.projectBusy ?? false,
    waits => getShell().messages.send('waits-for-files', waits),
  );
  getShell().messages.on('engine-held-up', file => {
    if (!file) {
      getErrorDisplay().takeBackNotification(kSilentDrive);
      return;
    }
    getErrorDisplay().showNotification(kProjectErrorNotificationId, {
      title: localise('silent-drive.late', 'A drive is late'),
      details: localise(
        'silent-drive.waiting',
        'The drive with ${0} is slow or does not answer. Recordings go on, and what is recorded or changed waits in memory until it can be written. Do not end the program or remove the drive before.',
        file as Path,
      ),
      actions: [],
      onceOnly: kSilentDrive,
    });
  });
}
