/** Files that hold how a recording is set up, without its data, for new recordings to start with. */
import { kFileMenuPriorities, kMenuGroupPriorities } from 'app/support/menu-groups';
import { writeWholeFile } from 'libs/file-utility/write-whole-file';
import { kCommonTxtMenuFile } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { type FileExporter, FileExportType } from 'libs/service-api/export-file-api';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { kTarvixSettingsFiles } from 'libs/services-interfaces/files-interfaces';
import { requireInterface } from 'libs/varn-interfaces/query-interface';
import { type FullProject, hasActiveRecordingAccess, requireFullProject } from 'libs/varn-project/project-interfaces';
import { showExportRecordingDialog } from 'services/files/export-dialogs';
import type { ExportedRecording } from 'services/files/export-options';
import { showOpenFileDialog } from 'services/files/import-dialog';
import type { Path } from 'shell/host/host';

/** Its failures are shown by the dialog's last step. */
export class RecordingSettingsExporter implements FileExporter {
  readonly extension = 'vtxset';
  readonly exportType = FileExportType.recording;

  /**
   * Follows the same path as the export of a whole recording, but leaves the writing to the
   * project. The recording in the options comes first, then the active one.
   */
  async export(filePath: Path, project: FullProject, options?: ExportedRecording): Promise<void> {
    const recording = options?.recording ?? requireInterface(project, hasActiveRecordingAccess).getActiveRecording();
    // Checked before writeWholeFile is called, so a failure here has not touched the target path.
    if (!recording) {
      throw new Error(
        'Cannot export recording settings for active recording because the project has no active recording',
      );
    }
    // The arrow function returns the promise of exportRecording, and must go on doing so:
    // writeWholeFile could not otherwise tell when the writing has ended or that it failed. The
    // project writes to the path it is given here, not to filePath.
    await writeWholeFile(filePath, unfinished => requireFullProject(project).exportRecording(recording, unfinished));
  }
}

/**
 * Offers the exporter and two entries in the File menu, in a group of their own behind a
 * separator. It adds no listeners and keeps no state.
 */
export class ServiceImpl extends ServiceBase {
  readonly fileExporters = [new RecordingSettingsExporter()];

  /**
   * An empty list when no project is open. Whether saving is enabled is read while the menu is
   * built: it needs an active chart view and no recording that is sampling. Opening settings has
   * no such condition.
   */
  getMenu(openProject?: FullProject): MenuItemTemplate[] {
    if (!openProject) return [];
    const project = requireFullProject(openProject);
    return [
      {
        label: kCommonTxtMenuFile,
        priority: kMenuGroupPriorities.kGroupFile,
        submenu: [
          { type: 'separator', priority: kFileMenuPriorities.kRecordingSettingsGroup },
          {
            label: localise('export-import-settings-services.open.recording.settings', 'Op&en Recording Settings...'),
            accelerator: 'CmdOrCtrl+Shift+O',
            priority: kFileMenuPriorities.kOpenRecordingSettings,
            // The second argument sets this apart from the import of recordings, which calls the
            // same dialog without it.
            click: () => void showOpenFileDialog(project, kTarvixSettingsFiles),
          },
          {
            label: localise('export-import-settings-services.save.recording.settings', '&Save Recording Settings...'),
            accelerator: 'CmdOrCtrl+Shift+S',
            priority: kFileMenuPriorities.kSaveRecordingSettings,
            enabled: !project.recordings.anyAreSampling && project.activeChartView !== undefined,
            // The same dialog as for exporting a recording, here asked for settings files.
            click: () => void showExportRecordingDialog(project, kTarvixSettingsFiles),
          },
        ],
      },
    ];
  }
}

// Runs when the module is loaded, so importing it is enough to register the service.
defineService(new ServiceImpl('Export / import settings'));
