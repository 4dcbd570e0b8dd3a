/** Copies what is selected in the table, as text that spreadsheets take over cell by cell. */
import { stringify } from 'csv-stringify/browser/esm/sync';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getHost } from 'shell/host/current-host';
import { getTableCellValue, type ValueCell } from './table/table-cells';
import type { TableDataAccess } from './table/table-data-access';
import type { CellDescriptor } from './table/table-descriptors';
import type { TableStructure } from './table/table-structure';
import { waitForCellValues, waitForTableValues } from './table-data-export/cell-texts';
import {
  getCalculatedColumn,
  getRectangularSelectionTableData,
  getTableTo2DAsDisplayed,
  type TextTable,
  toSpreadsheetCell,
} from './table-data-export/table-as-displayed';
import { getTableViewAccess } from './table-view-access';

/**
 * One row without cells: the answer when there is no table model, no data access or no active
 * selection.
 */
const kNothing: TextTable = [[]];

/** What is still being worked out is waited for. */
export async function copySelectionToClipboard(project: FullProject): Promise<void> {
  // The wait is wrapped as well, so a failure while values are still being worked out is handled
  // under the same title as a failed copy.
  await handleErrorAsync(
    async () => {
      // Assembling reads the display values as they stand, so the wait has to come first. The
      // selection is read again after it, for isColumn and for the table with no await between the
      // two, so both look at the same selection.
      await waitForSelection(project);
      const isColumn = getTableViewAccess(project)?.dataAccess?.uiState.selection.activeCalculatedColumn !== undefined;
      await getHost().copyText(toClipboardText(assemble2DTableForSelection(project), isColumn));
    },
    { type: 'notify and log', id: kProjectErrorNotificationId, title: 'The selection was not copied' },
  );
}

/** Headers of a calculated column stand in quotes already. Quoted once more, spreadsheets would show these. */
export function toClipboardText(table: TextTable, hasQuotedHeaders: boolean): string {
  // With hasQuotedHeaders, the text "Mean" in quotes loses its outer pair here, and `quoted: true`
  // has the writer put one pair back. Written as plain text, its own quotes would be doubled
  // inside a further pair.
  const write = (text: string) => {
    // No match and a flag of false both end in the empty array, which leaves `quoted` undefined.
    // The s flag lets a header contain line breaks. A header with nothing between its quotes still
    // matches, hence the comparison with undefined below instead of a test for truth.
    const [, quoted] = (hasQuotedHeaders && /^"(.*)"$/s.exec(text)) || [];
    return quoted === undefined ? toSpreadsheetCell(text) : { value: toSpreadsheetCell(quoted), quoted: true };
  };
  const rows = table.map(cells => [...cells]);
  // Without a line break after the last row, a single cell is copied as just its text.
  return stringify(rows, { delimiter: '\t', eof: false, cast: { string: write } });
}

/**
 * Waits for no more than the selected cells where these can be listed. For a region, a channel or
 * a calculated column it waits for the values of the whole table.
 */
async function waitForSelection(project: FullProject): Promise<void> {
  const model = getTableViewAccess(project);
  if (!model?.dataAccess) return;
  const { dataAccess, table } = model;
  const { activeCell, activeRectangularSelection, activeRegion, activeChannel, activeCalculatedColumn } =
    dataAccess.uiState.selection;
  // A cell whose group or region is gone gives an empty list, so there is nothing to wait for.
  if (activeCell) await waitForCellValues(findCells(dataAccess, table.structure, activeCell) ?? []);
  else if (activeRectangularSelection) {
    await waitForCellValues(
      activeRectangularSelection.sparseValueCellsInSelection.flat().filter(cell => cell !== undefined),
    );
  } else if (activeRegion || activeChannel || activeCalculatedColumn) {
    await waitForTableValues(table.structure, dataAccess);
  }
}

/**
 * Turns the active selection into rows of text without waiting for values. The first kind found
 * wins, in the order of the checks: a cell goes before a region, a channel, a calculated column
 * and a rectangle.
 */
export function assemble2DTableForSelection(project: FullProject): TextTable {
  const model = getTableViewAccess(project);
  if (!model?.dataAccess) return kNothing;
  const { dataAccess } = model;
  const { structure } = model.table;
  const { selection } = dataAccess.uiState;
  const { activeCell, activeRegion, activeChannel, activeCalculatedColumn, activeRectangularSelection } = selection;
  if (activeCell) return getCSVForCell(dataAccess, structure, activeCell);
  if (activeRegion) return getTableTo2DAsDisplayed(structure, dataAccess, activeRegion);
  if (activeChannel) return getTableTo2DAsDisplayed(structure, dataAccess, undefined, activeChannel);
  if (activeCalculatedColumn) return getCalculatedColumn(structure, dataAccess, activeCalculatedColumn);
  if (activeRectangularSelection) return getRectangularSelectionTableData(activeRectangularSelection);
  return kNothing;
}

/** Nothing when its group or region is not in the table any more. */
export function getCSVForCell(
  dataAccess: TableDataAccess,
  structure: TableStructure,
  descriptor: CellDescriptor,
): TextTable {
  const cells = findCells(dataAccess, structure, descriptor);
  // One row with one text for each matching cell. A cell without a value gives an empty text, so
  // that the others keep their places.
  return cells ? [cells.map(cell => getTableCellValue(cell)?.displayValue ?? '')] : [];
}

/**
 * Finds the cells by what they stand for, not by their position on screen. Undefined means that
 * the group is not enabled or the region is not found; an empty array means that the region is
 * there but none of its cells match.
 */
function findCells(
  dataAccess: TableDataAccess,
  structure: TableStructure,
  { groupId, regionId, subject, channel, calculationIndex }: CellDescriptor,
): ValueCell[] | undefined {
  const group = dataAccess.enabledGroups.find(({ id }) => id === groupId);
  const region = dataAccess.getRegion(regionId, subject.recordingId);
  if (!group || !region) return undefined;
  const calculations = dataAccess.calcDescriptors.getArray(region.type, channel.title, channel.unit);
  // The index counts within the calculations for this region type, channel and unit. Beyond their
  // end the class name is undefined, and then a cell matches only if its own calcClassName is
  // undefined too.
  const className = calculations[calculationIndex]?.className;
  return structure
    .getCellsForRegion(group, subject, region)
    .flat()
    .filter(
      cell =>
        cell !== 'empty' &&
        cell.type === 'value' &&
        cell.id.channel === channel.title &&
        cell.id.unit === channel.unit &&
        cell.id.calcClassName === className,
    ) as ValueCell[];
}
