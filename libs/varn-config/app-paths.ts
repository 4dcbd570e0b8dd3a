/** The program's folders on this computer. Each call makes the folder when it is missing, whatever removed it. */
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { appFolderIn, appFoldersOf, dataBaseOf } from './app-folders';

/** Where programs keep the data of this user; absent when the system does not say. */
export const getOsAppDataPath = (): Path | undefined => dataBaseOf(getHost().facts);

/** The same folder: pages and the main process share one set of files. */
export const getOsLocalAppDataPath = getOsAppDataPath;

/** An existing folder. */
export const getOsDocumentPath = (): Path => getHost().facts.documents;

export const getAppPath = (base: Path | undefined): Path => made(appFolderIn(getHost().facts, base));

export const getAppDataPath = (): Path => made(appFoldersOf(getHost().facts).data);
export const getLocalAppDataPath = getAppDataPath;
export const getCompiledPluginsFolderPath = (): Path => made(appFoldersOf(getHost().facts).compiledPlugins);
export const getLoggingPath = (): Path => made(appFoldersOf(getHost().facts).logs);

/** Not made here: the engine does that when it writes. */
export const getZorbelLoggingPath = (): Path | undefined => appFoldersOf(getHost().facts).engineLogs;

function made(folder: Path): Path {
  const host = getHost();
  if (!host.exists(folder)) host.makeFolder(folder, 'make');
  return folder;
}
