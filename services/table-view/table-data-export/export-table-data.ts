import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import type { TableDataAccess } from '../table/table-data-access';
import type { TableStructure } from '../table/table-structure';
import { getTableViewAccess } from '../table-view-access';
import { waitForTableValues } from './cell-texts';
import { streamTableToFlattenedCsv } from './flattened-table';
import { getTableCsvAsDisplayed } from './table-as-displayed';
import type { TableExport } from './table-exports';
import { getTableCsvForGraphPad } from './table-for-graphpad';

/** Not while values are still coming: when something is recorded, or the table is being worked out. */
export function canExportTableData(project: FullProject | undefined): boolean {
  if (!project || project.recordings.anyAreSampling) return false;
  const model = getTableViewAccess(project);
  if (!model?.view || !model.dataAccess) return false;
  return model.dataAccess.enabledRegionTypeInfos.length > 0 && !model.dataAccess.data.loading;
}

/** Spreadsheets take a file without it for one in the system's old code page, and "µS" for "ÂµS". Programs stumble over it. */
const kByteOrderMark = '\uFEFF';

const kBuilders: Readonly<Record<TableExport, (structure: TableStructure, dataAccess: TableDataAccess) => string>> = {
  'as-displayed': (structure, dataAccess) => kByteOrderMark + getTableCsvAsDisplayed(structure, dataAccess),
  graphpad: getTableCsvForGraphPad,
  flattened: (structure, dataAccess) => [...streamTableToFlattenedCsv(structure, dataAccess)].join(''),
};

/** Replaces the file. What has not been worked out yet, as in collapsed groups, is waited for. */
export async function exportTableDataToFile(
  project: FullProject,
  filePath: Path,
  structureName: TableExport,
): Promise<void> {
  const model = getTableViewAccess(project);
  if (!model?.view || !model.dataAccess) throw new Error('No table view to export');
  const { dataAccess } = model;
  const { structure } = model.table;
  await waitForTableValues(structure, dataAccess);
  await getHost().saveText(filePath, kBuilders[structureName](structure, dataAccess));
}
