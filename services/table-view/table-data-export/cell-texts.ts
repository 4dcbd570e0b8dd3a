/** Cells as texts, and the wait until all of them have their values. */
import type { RangeCalculationImpl } from 'libs/range-calc/range-calculation';
import { kColumnErrorText } from '../table/calculated-cells';
import {
  type CellModel,
  getTableCellValue,
  type SummaryCell,
  type TableCell,
  type ValueCell,
} from '../table/table-cells';
import { getTableCells2D } from '../table/table-cells-2d';
import type { TableDataAccess } from '../table/table-data-access';
import type { TableStructure } from '../table/table-structure';

const kMultipleUnits = 'Multiple Units';
const kLookAgainMs = 20;
/** A calculation that gives no sign of life for so long has failed. */
const kPatienceMs = 60_000;

/** Values as the table shows them; nothing for what it marks as wrong. */
export function getCellText(cell: CellModel | undefined): string {
  if (!cell || cell === 'empty') return '';
  const value = getTableCellValue(cell);
  if (!value) return '';
  if (cell.type === 'summary' && cell.id.type === 'calculated') {
    return value.displayValue === kColumnErrorText ? '-' : value.displayValue;
  }
  return value.isError || value.displayValue === kMultipleUnits ? '' : value.displayValue;
}

function isWaiting(cell: ValueCell | SummaryCell): boolean {
  if (!getTableCellValue(cell)?.isCalculating) return false;
  if (cell.type === 'summary') return true;
  const calculation = cell.getRangeCalc() as Partial<RangeCalculationImpl> | undefined;
  return calculation?.willHaveValue?.(cell.region) ?? true;
}

/** Asks for the values that the cells do not have yet, and waits for them. */
export async function waitForCellValues(cells: Iterable<TableCell>): Promise<void> {
  let waiting = [...cells].filter(cell => cell.type !== 'empty').filter(isWaiting);
  let lastProgress = Date.now();
  while (waiting.length > 0) {
    await new Promise(resolve => setTimeout(resolve, kLookAgainMs));
    const still = waiting.filter(isWaiting);
    if (still.length < waiting.length) lastProgress = Date.now();
    else if (Date.now() - lastProgress > kPatienceMs) {
      throw new Error(`${still.length} values of the table could not be calculated.`);
    }
    waiting = still;
  }
}

/** Of the whole table, also of collapsed groups. */
export async function waitForTableValues(structure: TableStructure, dataAccess: TableDataAccess): Promise<void> {
  const { initCalled, tooLarge } = dataAccess.data;
  if (!initCalled) return;
  if (tooLarge) throw new Error('The table is too large to calculate.');
  await waitForCellValues(getTableCells2D(dataAccess, structure, false).cells.flat());
}
