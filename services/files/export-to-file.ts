/** The last step of all exports: the user says where, and the services' exporters for that type of file write it. */
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { allServiceFileExporters, type FileExporter, type FileExportType } from 'libs/service-api/export-file-api';
import { doHandleError, getErrorObject, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { createIndeterminateTask, getTaskManager } from 'libs/varn-tasks/varn-task-manager';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';
import type { FileDialog } from 'shell/page/shell';
import type { ExportedRecording, RecordingExportOptions } from './export-options';

export async function showExportToFileDialog(
  project: FullProject | undefined,
  dialogOptions: FileDialog,
  exportType: FileExportType,
  exportOptions?: ExportedRecording | RecordingExportOptions,
): Promise<void> {
  if (!project) return;
  const { filePath } = await getShell().dialogs.saveFile(dialogOptions);
  if (filePath === undefined) return;
  const extension = getPath().extname(filePath).slice(1);
  const exporters = allServiceFileExporters().filter(
    exporter => exporter.extension === extension && exporter.exportType === exportType,
  );
  try {
    for (const exporter of exporters) startExport(exporter, filePath, project, exportOptions);
  } catch (error) {
    log(`Export failed: ${getErrorObject(error).message}`);
    await getShell().dialogs.errorBox(
      localise('file-dialogs.export.failed.title', 'Export Varnel Data'),
      localise(
        'file-dialogs.export.failed',
        'Could not export the recording.\nCheck that the file is not in use and you have permissions to create files in this location and try exporting again.',
      ),
    );
  }
}

function startExport(
  exporter: FileExporter,
  filePath: Path,
  project: FullProject,
  options: ExportedRecording | undefined,
): void {
  if (exporter.exportWithTask) {
    void exporter.exportWithTask(filePath, project, options);
    return;
  }
  if (!exporter.export) throw new Error(`Nothing exports files of the type ${exporter.extension}.`);
  const fileName = getPath().basename(filePath);
  const write = async () => {
    try {
      await exporter.export?.(filePath, project, options);
    } catch (error) {
      const title = localise('file-dialogs.export.not-written', '${0} was not exported', fileName);
      doHandleError(getErrorObject(error), { type: 'notify and log', id: kProjectErrorNotificationId, title });
      throw error; // for the list of tasks
    }
  };
  getTaskManager().addTask(`Exporting ${fileName}`, () => createIndeterminateTask(write), { file: filePath });
}
