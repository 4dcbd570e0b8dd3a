/** What the user can do from an error screen. */
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getOsDocumentPath } from 'libs/varn-config';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { kQelSupportRequestUrl } from 'services/help-and-support/help-and-support-interfaces';
import { getHost } from 'shell/host/current-host';
import { getShell } from 'shell/page/current-shell';
import { zipAllLogs } from './log-archive';

export interface ErrorAction {
  text: string;
  /** Such as "vki-export-generic". */
  icon: string;
  /** Looked at whenever the screen is drawn. */
  disabled?(): boolean;
  onClick(): unknown;
}

const kLogArchiveName = 'Varnel Tarvix Logs.zip';

/** Opening a project from the list ends the error. */
export const openProjectsDialog = (): ErrorAction => ({
  text: localise('load-error-screen.openProjectsDialog.text', 'View projects list'),
  icon: 'vki-project-icon',
  disabled: () => getProjectManager() === undefined,
  onClick: () => getProjectManager()?.showProjectDialog(),
});

export const openSupportAction = (): ErrorAction => ({
  text: localise('error-screen.openSupportAction.text', 'Contact support'),
  icon: 'vki-support-chatbubbles',
  onClick: () =>
    telling(localise('error-screen.openSupportAction.failed', 'The support page was not opened'), () =>
      getHost().openOutside(kQelSupportRequestUrl),
    ),
});

export const exportLogAction = (): ErrorAction => ({
  text: localise('error-screen.exportLogAction.text', 'Export logs'),
  icon: 'vki-export-generic',
  onClick: () =>
    telling(localise('error-screen.exportLogAction.failed', 'The logs were not exported'), async () => {
      const { filePath } = await getShell().dialogs.saveFile({
        title: localise('error-screen.exportLogAction.title', 'Export logs'),
        defaultPath: getPath().join(getOsDocumentPath(), kLogArchiveName),
        filters: [{ name: localise('error-screen.exportLogAction.archive', 'Zip archive'), extensions: ['zip'] }],
      });
      if (filePath === undefined) return;
      // The user has said that it may be replaced.
      if (getHost().exists(filePath)) getHost().remove(filePath);
      await zipAllLogs(filePath);
    }),
});

/** There is no other place for a message while the error fills the window. */
async function telling(title: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (thrown) {
    const { message } = getErrorObject(thrown);
    log(`${title}: ${message}`);
    await getShell().dialogs.errorBox(title, message);
  }
}
