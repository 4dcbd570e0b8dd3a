import { kTableViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { log } from 'libs/varn-log/log';
import { findShell } from 'libs/varn-project/find-shell';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { TaskSource } from 'libs/varn-tasks/varn-task-manager-interfaces';
import type { Path } from 'shell/host/host';
import { exportTableDataToFile } from './table-data-export/export-table-data';
import type { TableExport } from './table-data-export/table-exports';

/** The list of tasks, which looks from time to time, shows the failure first. */
const kErrorBoxDelayMs = 50;

/** Writes the table to a file. It cannot be stopped, and closing waits for it. */
export class ExportTableDataTask implements TaskSource {
  readonly isBlocking = true;
  readonly progressIsIndeterminate = true;
  readonly cancel = false;
  readonly finishedCancelling = 'unknown';
  isFinished = false;
  progress = 0;
  error: string | undefined;

  constructor(
    project: FullProject,
    readonly filePath: Path,
    structure: TableExport,
  ) {
    void this.run(project, structure);
  }
  tryCancel(): boolean {
    return false;
  }

  private async run(project: FullProject, structure: TableExport): Promise<void> {
    try {
      await exportTableDataToFile(project, this.filePath, structure);
    } catch (error) {
      this.report(error);
    }
    this.progress = 1;
    this.isFinished = true;
  }
  private report(error: unknown): void {
    const { message } = (error ?? {}) as { message?: unknown };
    this.error =
      typeof message === 'string'
        ? message
        : localise('table-data-export-task.fallback-error-message', 'Failed to export table data');
    log('Failed to export table data', this.filePath, error);
    setTimeout(() => {
      const title = localise('table-data-export-task.error-box.title', 'Export Table Data');
      const text = localise(
        'table-data-export-task.error-box.message',
        'Could not export the ${0}.\nCheck that you have permissions to create files in this location and try exporting again.',
        kTableViewTitle,
      );
      void findShell()?.dialogs.errorBox(title, text);
    }, kErrorBoxDelayMs);
  }
}
