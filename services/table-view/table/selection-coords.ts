import type { TableCell } from './table-cells';
import type { TableDataAccess } from './table-data-access';
import { isSameSubject } from './table-descriptors';
import { kSubjectBlockPadBottom, kSubjectBlockPadTop } from './table-layout';
import type { TableStructure } from './table-structure';

/** In pixels from the top left corner of the grid. */
export interface SelectionCoords {
  readonly top: number;
  readonly height: number;
  readonly left: number;
  readonly width: number;
}

const sum = (sizes: readonly number[]): number => sizes.reduce((total, size) => total + size, 0);

/** The row of the active cell's region, within the columns of its type. Nothing while it is not shown. */
export function getSelectionCoords(
  dataAccess: TableDataAccess,
  structure: TableStructure,
  cells: readonly (readonly TableCell[])[],
  rowHeights: readonly number[],
  columnWidths: readonly number[],
): SelectionCoords | undefined {
  const { activeCell } = dataAccess.uiState.selection;
  if (!activeCell) return undefined;
  let left = 0;
  for (const info of dataAccess.enabledRegionTypeInfos) {
    let top = 0;
    for (const group of dataAccess.enabledGroups) {
      top += structure.getSummaryRowsForGroupBlock(group, info.regionType, info.visibleChannelsList).length;
      if (!dataAccess.groupDisplayOptions.isGroupExpanded(group.name)) continue;
      for (const { subject } of structure.getSubjectBlocksForGroup(group, info)) {
        const isOfSubject = group.id === activeCell.groupId && isSameSubject(subject, activeCell.subject);
        const rows = isOfSubject ? structure.getRowsForSubjectBlock(subject, info) : [];
        const index = rows.findIndex(({ region }) => region.id === activeCell.regionId);
        const region = rows[index]?.region;
        if (region) {
          const width = structure.getCellsForRegion(group, subject, region).flat().length;
          return getSelectionCssForRegion(top + index, left, width, cells, rowHeights, columnWidths);
        }
        top += structure.getMaxSubjectBlockRows(subject);
      }
    }
    left += structure.getRegionTypeNumColumns(info.regionType);
  }
  return undefined;
}

/** The grid may lag behind the structure for a moment. */
function getSelectionCssForRegion(
  row: number,
  column: number,
  count: number,
  cells: readonly (readonly TableCell[])[],
  rowHeights: readonly number[],
  columnWidths: readonly number[],
): SelectionCoords | undefined {
  const y = Math.min(row, cells.length - 1);
  const rowCells = cells[y];
  const rightmost = rowCells?.[column + count - 1] ?? rowCells?.at(-1);
  if (!rightmost) return undefined;
  let right = 0;
  let top = 0;
  let bottom = 0;
  for (const { style, addedColumnWidth } of rightmost.style) {
    right += addedColumnWidth;
    if (style.paddingTop !== undefined) top += kSubjectBlockPadTop;
    if (style.paddingBottom !== undefined) bottom += kSubjectBlockPadBottom;
  }
  return {
    left: sum(columnWidths.slice(0, column)),
    width: sum(columnWidths.slice(column, column + count)) - right,
    top: sum(rowHeights.slice(0, y)) + top,
    height: (rowHeights[y] ?? 0) - top - bottom,
  };
}
