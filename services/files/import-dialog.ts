import { localise } from 'libs/localisation/localise';
import {
  isRecordingFilePath,
  isVarnelRecordingFilePath,
  kAllSupportedImportExtensions,
  kAllSupportedImportFilters,
} from 'libs/services-interfaces/files-interfaces';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { addRecordings } from 'services/export-import-recording/add-recordings';
import { getShell } from 'shell/page/current-shell';
import { showFilesOfDifferentTypes } from './cannot-drop-multiple-filetypes-modal';
import { filePathsAreAllSameType } from './file-types';

/** The user chooses files, which then come into the project. Offers each group of types that has one of the extensions. */
export async function showOpenFileDialog(
  openProject: FullProject | undefined,
  extensions: readonly string[] = kAllSupportedImportExtensions,
): Promise<void> {
  const project = queryFullProject(openProject);
  if (!project) return;
  const { filePaths } = await getShell().dialogs.openFile({
    multiple: true,
    buttonLabel: localise('file-dialogs.import.button', 'Import'),
    filters: kAllSupportedImportFilters.filter(filter => filter.extensions.some(one => extensions.includes(one))),
  });
  const [first] = filePaths;
  if (first === undefined) return;
  if (!filePathsAreAllSameType(filePaths)) {
    showFilesOfDifferentTypes();
  } else if (isRecordingFilePath(first) || isVarnelRecordingFilePath(first)) {
    const options = { requireConfirmation: false, isTarvixStartingUp: false, triggeredInIsolation: false };
    addRecordings(filePaths, options).catch(sayNotImported('recording'));
  } else {
    // These say themselves what goes wrong later. A typed name may be of a type that nobody imports, which is said as well.
    for (const filePath of filePaths) {
      if (project.resolveImportHandlerForFile(filePath).isNone) project.importFile(filePath);
      else project.importFileAsync(filePath).catch(sayNotImported('file'));
    }
  }
}

const sayNotImported =
  (what: 'recording' | 'file') =>
  (error: unknown): void => {
    log(`Import failed: ${getErrorObject(error).message}`);
    void getShell().dialogs.errorBox(
      localise('file-dialogs.import.failed.title', 'Import File'),
      localise(
        `file-dialogs.import.failed.${what}`,
        `Could not import the ${what}.\nCheck that the file is not corrupted, is not in use and you have permissions to read the files in this location and try importing again.`,
      ),
    );
  };
