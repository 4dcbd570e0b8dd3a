import { localise } from 'libs/localisation/localise';
import { findShell } from 'libs/varn-project/find-shell';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getProjectNameFromPath } from 'libs/varn-projects/projects-util';
import { getTaskManager } from 'libs/varn-tasks/varn-task-manager';
import { ExportTableDataTask } from './export-table-data-task';
import { kTableExportText, type TableExport } from './table-data-export/table-exports';

/** The user says where; the rest runs as a task. */
export async function showExportTableDataToFileDialog(
  project: FullProject | undefined,
  structure: TableExport,
): Promise<void> {
  if (!project) return;
  const answer = await findShell()?.dialogs.saveFile({
    title: kTableExportText[structure].short,
    filters: [{ name: localise('table-data-export.csv-file', 'CSV file'), extensions: ['csv'] }],
    defaultPath: getProjectNameFromPath(project.path),
  });
  const filePath = answer?.filePath;
  if (!filePath) return;
  getTaskManager().addTask('Export table data', () => new ExportTableDataTask(project, filePath, structure), {
    file: filePath,
  });
}
