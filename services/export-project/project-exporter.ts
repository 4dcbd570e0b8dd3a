import { ExportViewModel } from 'libs/components/export/export-view-model';
import { localise } from 'libs/localisation/localise';
import { type FileExporter, FileExportType } from 'libs/service-api/export-file-api';
import { kTarvixProjectPackExtension } from 'libs/services-interfaces/files-interfaces';
import { getErrorObject, handlesErrorsAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { getProjectInfoFromPath, getProjectNameFromPath } from 'libs/varn-projects/projects-util';
import { getTaskManager } from 'libs/varn-tasks/varn-task-manager';
import type { TaskSource } from 'libs/varn-tasks/varn-task-manager-interfaces';
import type { ZipStatus } from 'libs/zip-unzip/zip-folder';
import { showExportModal } from 'services/files/show-export-modal';
import { getFullProjectManager } from 'services/project-access/project-manager';
import type { Path } from 'shell/host/host';
import { exportActiveProject } from './export-active-project';

/** The export of one pack. */
export class ExportProjectTask implements TaskSource {
  isFinished = false;
  progress = 0;
  readonly progressIsIndeterminate = false;
  finishedCancelling: TaskSource['finishedCancelling'] = 'unknown';
  isCancelling = false;
  error: string | undefined;
  private cancel: (() => void) | undefined;

  constructor(readonly pathToExportedFile: Path) {}

  async beginExport(project: FullProject): Promise<void> {
    if (getFullProjectManager()?.activeProject !== project) {
      this.complete({ status: 'fail', err: new Error('Project closed or errors present.') });
      return;
    }
    const setProgress = (progress: number) => {
      this.progress = progress;
    };
    const keepCancel = (cancel: () => void) => {
      this.cancel = cancel;
    };
    this.complete(await exportActiveProject(this.pathToExportedFile, setProgress, keepCancel));
  }

  /** The list of tasks may not have seen yet that the work is over. */
  tryCancel(): boolean {
    if (this.isFinished) return false;
    this.cancel?.();
    this.isCancelling = true;
    return true;
  }

  private complete(result: ZipStatus): void {
    this.error = result.status === 'fail' ? getErrorObject(result.err).message : undefined;
    if (this.isCancelling) {
      this.finishedCancelling = result.status;
      return;
    }
    this.isFinished = true;
    this.progress = 1;
  }
}

/** Writes project packs. */
export class ProjectExporter implements FileExporter {
  readonly extension = kTarvixProjectPackExtension;
  readonly exportType = FileExportType.project;

  @handlesErrorsAsync({
    type: 'notify and log',
    id: kProjectErrorNotificationId,
    title: localise('export-project.failed', 'The project was not exported'),
  })
  async exportWithTask(pathToExportedFile: Path, projectIn: FullProject): Promise<void> {
    const project = queryFullProject(projectIn);
    if (!project) return;
    const name = getProjectInfoFromPath(project.path)?.name ?? getProjectNameFromPath(project.path);
    const startTask = () => {
      const exportTask = new ExportProjectTask(pathToExportedFile);
      void exportTask.beginExport(project);
      return exportTask;
    };
    const task = getTaskManager().addTask(`Exporting ${name}`, startTask, { file: pathToExportedFile });
    showExportModal(new ExportViewModel(task, name, pathToExportedFile));
  }
}
