/** Recording files: they come into projects by the menu, by drops and by opening them, and leave as files of their own. */
import { RecordingStorage } from 'app/projects/recording-storage';
import {
  kExportMenuPriorities,
  kFileMenuPriorities,
  kImportMenuPriorities,
  kMenuGroupPriorities,
} from 'app/support/menu-groups';
import { writeWholeFile } from 'libs/file-utility/write-whole-file';
import {
  kCommonTxtMenuFile,
  kCommonTxtMenuFileExport,
  kCommonTxtMenuFileImport,
} from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { type FileExporter, FileExportType } from 'libs/service-api/export-file-api';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { defineViewPlugin, type MenuItemTemplate, ServiceEvents } from 'libs/service-api/service-api-interfaces';
import { isRecordingFilePath, isVarnelRecordingFilePath } from 'libs/services-interfaces/files-interfaces';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { requireInterface } from 'libs/varn-interfaces/query-interface';
import { type FullProject, hasActiveRecordingAccess, requireFullProject } from 'libs/varn-project/project-interfaces';
import { writeWorkspace } from 'libs/varn-workspace/workspace-storage';
import { kChartViewId } from 'services/chart/models/chart-view-interfaces';
import { showExportRecordingDialog } from 'services/files/export-dialogs';
import type { ExportedRecording } from 'services/files/export-options';
import { filePathsAreAllSameType, pathsOfDrop } from 'services/files/file-types';
import { showOpenFileDialog } from 'services/files/import-dialog';
import type { Path } from 'shell/host/host';
import { addRecordings } from './add-recordings';
import { OpenRecordingStep } from './open-recording-step';
import { getParentProject } from './parent-project';
import { hideRecordingAdded, kRecordingAddedNotification } from './recording-added';

/** Writes the whole active recording. Its failures are shown by the dialog's last step. */
export class RecordingChartExporter implements FileExporter {
  readonly extension = 'qelcht';
  readonly exportType = FileExportType.recording;

  /**
   * A recording named in the options wins over the active one. Either way it is settled before the
   * first await, so activating another recording during the export does not change what is
   * written. Without one it throws before any file is begun.
   */
  async export(filePath: Path, project: FullProject, options?: ExportedRecording): Promise<void> {
    const recording = options?.recording ?? requireInterface(project, hasActiveRecordingAccess).getActiveRecording();
    if (!recording) throw new Error('Cannot export recording as qelcht because the project has no active recording');
    // Has to finish before the snapshot is taken: write() hands back its result at once and waits
    // for nothing that is still under way.
    await recording.preSerialize();
    // Everything goes to the path that the callback is given, not to filePath. Both steps are
    // awaited inside it, so that writeWholeFile learns of the end, or of a failure, of the data
    // and the snapshot alike.
    await writeWholeFile(filePath, async unfinished => {
      // Taken together with the data: the user works on meanwhile, and regions have to stay where they belong.
      const snapshot = JSON.stringify(recording.write());
      // No await may come between the snapshot and this call, or the user's edits could slip in
      // between the two. The snapshot is already a string here, so later edits cannot reach it
      // while the data is being written.
      await recording.dataset.datasetSys?.exportToFile(unfinished);
      // Comes after the data, because it opens the file at that path and puts the snapshot into
      // it.
      await addSnapshot(unfinished, snapshot);
    });
  }
}

/** The engine writes the data. The settings, regions and calculations are the program's own. */
async function addSnapshot(file: Path, snapshot: string): Promise<void> {
  const storage = RecordingStorage.makeFromPath(file);
  try {
    // The await is needed within the try: a bare return of the promise would let the finally
    // release the storage while the replacement is still running. A failure still releases it, and
    // then goes on to the export.
    await storage.replaceSnapshot(snapshot);
  } finally {
    storage.release();
  }
}

/**
 * Takes the drops that reach the document. Files that are not recordings are passed over in
 * silence.
 */
function dropRecordings(event: DragEvent): void {
  // Comes before the checks, so that a drop which is turned down below does not make the window
  // open the file in place of the program either.
  event.preventDefault();
  const paths = pathsOfDrop(event);
  if (!filePathsAreAllSameType(paths)) return; // the user is told elsewhere
  // Either kind of recording will do. Files that are all of one type but no recordings, such as
  // settings, leave an empty list, and nothing is started.
  const recordings = paths.filter(path => isRecordingFilePath(path) || isVarnelRecordingFilePath(path));
  if (recordings.length === 0) return;
  const options = { requireConfirmation: true, isTarvixStartingUp: false, triggeredInIsolation: false };
  // An event listener has nobody to hand a promise to, so failures end here as a notification and
  // a log entry instead of an unhandled rejection.
  void handleErrorAsync(() => addRecordings(recordings, options), {
    type: 'notify and log',
    id: kProjectErrorNotificationId,
    title: localise('export-import-recording-service.not-added', 'The recording was not added'),
  });
}

/**
 * Holds what the module offers to the rest of the program: a step for charts without data, the
 * exporter, the notification, and the entries in the File menu.
 */
export class ServiceImpl extends ServiceBase {
  readonly viewPlugins = [
    defineViewPlugin({
      targetViewTypes: [kChartViewId],
      location: 'no data',
      priority: 3,
      component: OpenRecordingStep,
      // The step needs no model: it takes no props and looks up the current project itself when
      // its button is clicked.
      makeVM: () => undefined,
    }),
  ];
  readonly fileExporters = [new RecordingChartExporter()];
  /**
   * showRecordingAdded names the notification only by its id. This entry supplies the definition,
   * with the component, that bears the same id.
   */
  readonly lightNotifications = [kRecordingAddedNotification];

  /** A recording that the program was started with opens in its own project. The file itself comes later. */
  init(launchFile?: Path): void {
    // The same function is passed each time, so a second call of init would not make a drop count
    // twice.
    document.addEventListener('drop', dropRecordings);
    if (!launchFile || !isRecordingFilePath(launchFile)) return;
    // The project is null unless the file lies in a recordings folder with exactly one project
    // file in the folder above. With two project files there, getParentProject answers undefined,
    // and null is written rather than a guess between them.
    writeWorkspace({ activeProjectPath: getParentProject(launchFile) ?? null, version: 2 });
  }

  onEvent(event: ServiceEvents): void {
    // The notification speaks of "this project", so it has to go before another one takes its
    // place.
    if (event === ServiceEvents.kProjectWillChange) hideRecordingAdded();
  }

  /**
   * Without a project there are no entries at all. The enabled state is worked out once, when the
   * menu is built, so it follows sampling or a change of the active view only when getMenu is
   * called again. The click handlers likewise keep the project they were built with.
   */
  getMenu(openProject?: FullProject): MenuItemTemplate[] {
    if (!openProject) return [];
    const project = requireFullProject(openProject);
    return [
      {
        label: kCommonTxtMenuFile,
        priority: kMenuGroupPriorities.kGroupFile,
        submenu: [
          { type: 'separator', priority: kFileMenuPriorities.kImportExportGroup },
          {
            label: kCommonTxtMenuFileImport,
            priority: kFileMenuPriorities.kImport,
            submenu: [
              {
                label: localise('export-import-recording-service.menu.import.rec', 'Import &Recording...'),
                accelerator: 'CmdOrCtrl+I',
                priority: kImportMenuPriorities.kImportData,
                click: () => void showOpenFileDialog(project),
              },
            ],
          },
          {
            label: kCommonTxtMenuFileExport,
            priority: kFileMenuPriorities.kExport,
            submenu: [
              {
                label: localise('export-import-recording-service.menu.export.rec', 'Export &Recording...'),
                accelerator: 'CmdOrCtrl+Shift+E',
                priority: kExportMenuPriorities.kExportData,
                enabled: !project.recordings.anyAreSampling && project.activeChartView !== undefined,
                click: () => void showExportRecordingDialog(project),
              },
            ],
          },
        ],
      },
    ];
  }
}

defineService(new ServiceImpl('Export / import recording UI'));
