/** The cells of the grid. Their operations are methods: call them on the cell. */
import type { CellState } from 'libs/range-calc/range-calc-interfaces';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import type { CellStyle } from './table-cell-styles';
import type { TableContents } from './table-contents';
import type { TableDatasetSubject } from './table-dataset-subject';
import type {
  CalculatedCellId,
  ColumnRangeCalculation,
  GroupRangeCalculation,
  StandardCellId,
  SummaryCellId,
  TableGroup,
} from './table-definitions';
import type { TableSelection } from './table-selection';

/** In the order in which they are laid over each other. */
export type CellStyles = readonly CellStyle[];

export class EmptyCell {
  readonly type = 'empty';

  constructor(
    readonly style: CellStyles = [],
    /** Beside the name of a group that has no summaries. */
    readonly isOfGroup = false,
  ) {}
}

/** What a cell needs of the panel on a signal, which previews the signal's regions one by one. */
export interface RegionPreview {
  readonly settingsAreVisible: boolean;
  readonly metadata?:
    | { readonly regionsInCalculation: readonly ReadonlyRegion[]; readonly previewRegionIndex: number }
    | undefined;
}

/** What the cells of a region have in common. */
export interface CellRow {
  readonly region: ReadonlyRegion;
  readonly regionType: string;
  readonly subject: TableDatasetSubject;
  readonly group: TableGroup;
  readonly dataAccess: Pick<TableContents, 'calcDescriptors'> & {
    readonly uiState: { readonly selection: TableSelection };
  };
  readonly preview: RegionPreview | undefined;
}
/** What the cells of a column have in common. */
export interface CellColumn {
  /** Of the signal. */
  readonly title: string;
  readonly unit: string;
  readonly className: string;
  /** Among the calculations of the signal. */
  readonly index: number;
}

/** One value of one region. A large table has hundreds of thousands, so it keeps little and makes the rest when asked. */
export class ValueCell {
  readonly type = 'value';
  style: CellStyles = [];

  constructor(
    private readonly row: CellRow,
    private readonly column: CellColumn,
  ) {}

  get region(): ReadonlyRegion {
    return this.row.region;
  }
  get id(): StandardCellId {
    const { region, regionType, subject, group } = this.row;
    const { title, unit, className, index } = this.column;
    return {
      type: 'standard',
      regionId: region.id,
      regionType,
      channel: title,
      subject,
      unit,
      calcClassName: className,
      index,
      groupId: group.id,
    };
  }

  getRangeCalc(): ColumnRangeCalculation | undefined {
    const { region, regionType, subject, dataAccess } = this.row;
    const { title, unit, className } = this.column;
    return dataAccess.calcDescriptors
      .get(regionType, title, unit, className)
      ?.getCalcForDataset(region.dataset, subject.name);
  }
  getIsSelected(): boolean {
    const { region, subject, group } = this.row;
    return this.selection.contains(subject, region.id, this.column.title, this.column.index, group.id);
  }
  onSelect(): void {
    const { region, subject, group } = this.row;
    const { title, unit, index } = this.column;
    this.selection.setCell(group, subject, region, title, unit, index);
  }
  onStartDrag(): void {
    this.selection.startDragSelection();
  }
  onEndDrag(): void {
    this.selection.endDragSelection();
  }
  onMouseMove(): void {
    const { region, subject, group } = this.row;
    const { title, unit, index } = this.column;
    this.selection.onMouseMove(group, subject, region, title, unit, index);
  }
  /** Whether the panel on the signal previews this region. */
  showPointer(): boolean {
    const { region, regionType, preview } = this.row;
    const { title, unit, index } = this.column;
    if (index !== 0 || !preview?.settingsAreVisible) return false;
    const { activeChannel } = this.selection;
    const isActive =
      activeChannel?.regionType === regionType && activeChannel.title === title && activeChannel.unit === unit;
    if (!isActive) return false;
    const { metadata } = preview;
    return metadata?.regionsInCalculation[metadata.previewRegionIndex] === region;
  }
  private get selection() {
    return this.row.dataAccess.uiState.selection;
  }
}

/** One value of a group. */
export class SummaryCell {
  readonly type = 'summary';
  style: CellStyles = [];

  constructor(
    readonly id: SummaryCellId | CalculatedCellId,
    readonly getRangeCalc: () => GroupRangeCalculation | undefined,
    /** What the number is, where its row does not say it. */
    readonly getNote: () => string | undefined,
  ) {}

  getIsSelected(): boolean {
    return false;
  }
  showPointer(): boolean {
    return false;
  }
  onSelect(): void {}
  onStartDrag(): void {}
  onEndDrag(): void {}
  onMouseMove(): void {}
}

/** The marker stands where there is nothing to show. */
export type CellModel = 'empty' | ValueCell | SummaryCell;
export type TableCell = EmptyCell | ValueCell | SummaryCell;

/** Asking for a region's value has it worked out. */
export function getTableCellValue(cell: TableCell | undefined): CellState | undefined {
  if (!cell || cell.type === 'empty') return undefined;
  if (cell.type === 'value') return cell.getRangeCalc()?.getCellState?.(cell.region);
  const calculation = cell.getRangeCalc();
  if (!calculation) return undefined;
  const { displayValue = '', isCalculating, valueIsContinuous, isError } = calculation;
  return { displayValue, isCalculating, valueIsContinuous, isError };
}
