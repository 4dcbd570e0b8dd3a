/** The table as one grid of cells, with the sizes and lines that they get. */
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { getAllStyles, type StyleName, type StyleTable } from './table-cell-styles';
import { type CellModel, type CellStyles, EmptyCell, type TableCell } from './table-cells';
import type { RegionTypeInfo } from './table-channel';
import type { TableDataAccess } from './table-data-access';
import type { TableGroup } from './table-definitions';
import { kTableCellWidthPix, kTableRowHeightPixels } from './table-layout';
import type { TableColumn, TableStructure } from './table-structure';

export interface Table2D {
  /** Rows from the top, each from the left. */
  readonly cells: readonly (readonly TableCell[])[];
  /** In pixels. */
  readonly rowHeights: readonly number[];
  readonly columnWidths: readonly number[];
  readonly style: StyleTable;
}

type GridModel = CellModel | 'empty of group';

/** Where something stands in a series: the third of five. */
interface Place {
  readonly index: number;
  readonly count: number;
}
const isLast = ({ index, count }: Place): boolean => index === count - 1;

/** Subject rows of collapsed groups are left out, unless `onlyVisible` is false. */
export function getTableCells2D(dataAccess: TableDataAccess, structure: TableStructure, onlyVisible = true): Table2D {
  const grid = new GridBuilder();
  if (!dataAccess.data.initCalled) return grid;
  const { enabledRegionTypeInfos, enabledGroups, groupDisplayOptions, calculatedColumns } = dataAccess;

  /** Else the names at the left, which have a row for that of the group, would stand beside values of others. */
  const addGroupRow = (info?: RegionTypeInfo) => {
    const numbers = info?.visibleChannelsList.map(({ calculations }) => Math.max(1, calculations.length)) ?? [];
    const models = (numbers.length > 0 ? numbers : [1]).map(count => Array<GridModel>(count).fill('empty of group'));
    grid.addRow(models, grid.getSummaryStyling(0));
  };
  const hasSummaries = dataAccess.summaryOptions.enabledSummaryNames.length > 0;

  const addSubjects = (group: TableGroup, column: TableColumn, info: RegionTypeInfo | undefined) => {
    if (onlyVisible && !groupDisplayOptions.isGroupExpanded(group.name)) return;
    const blocks = structure.getSubjectBlocksForGroup(group, column);
    // A calculated column has one cell in each row.
    const fillers = info && info.visibleChannelsList.length > 0 ? info.visibleChannelsList : undefined;
    blocks.forEach(({ subject }, index) => {
      const count = structure.getMaxSubjectBlockRows(subject);
      const rows = info ? structure.getRowsForSubjectBlock(subject, info) : [];
      for (let row = 0; row < count; row++) {
        const styling = grid.getStyling({ index: row, count }, { index, count: blocks.length });
        const { region } = rows[row] ?? {};
        const models = region
          ? structure.getCellsForRegion(group, subject, region)
          : (fillers?.map(({ calculations }) => Array<CellModel>(Math.max(1, calculations.length)).fill('empty')) ?? [
              ['empty'],
            ]);
        grid.addRow(models, styling, region);
      }
    });
  };

  for (const info of enabledRegionTypeInfos) {
    grid.startBlock();
    for (const group of enabledGroups) {
      const { regionType, visibleChannelsList } = info;
      structure
        .getSummaryRowsForGroupBlock(group, regionType, visibleChannelsList)
        .forEach(({ groupRowData }, summaryRow) => {
          const models = structure.getSummaryCellModels(group, regionType, visibleChannelsList, groupRowData);
          grid.addRow(models.length > 0 ? models : [['empty']], grid.getSummaryStyling(summaryRow));
        });
      if (!hasSummaries) addGroupRow(info);
      addSubjects(group, info, info);
    }
  }
  for (const column of calculatedColumns) {
    grid.startBlock();
    for (const { group } of structure.getGroupBlocks(column)) {
      structure.getSummaryRowsForCalculatedGroupBlock(group, column).forEach(({ groupRowData }, summaryRow) => {
        const cell = structure.makeCalculatedSummaryCell(group, groupRowData, column);
        grid.addRow([[cell]], grid.getSummaryStyling(summaryRow));
      });
      if (!hasSummaries) addGroupRow();
      addSubjects(group, column, undefined);
    }
  }
  return grid;
}

/** The styles of a row's cells: between two of a signal, at the end of a signal, and at that of the block. */
type RowStyling = Readonly<Record<'between' | 'ofSignal' | 'ofBlock', CellStyles>>;

/** Lays blocks of columns side by side, each from the top row down. */
class GridBuilder implements Table2D {
  readonly cells: TableCell[][] = [];
  readonly rowHeights: number[] = [];
  readonly columnWidths: number[] = [];
  readonly style = getAllStyles();
  private nextRow = 0;
  /** There are few combinations, and many cells. */
  private readonly stylings = new Map<string, RowStyling>();

  startBlock(): void {
    this.nextRow = 0;
  }
  addRow(models: readonly (readonly GridModel[])[], styling: RowStyling, region?: ReadonlyRegion): void {
    const row = this.nextRow++;
    let cells = this.cells[row];
    if (!cells) {
      cells = [];
      this.cells[row] = cells;
    }
    for (let signal = 0; signal < models.length; signal++) {
      const ofSignal = models[signal] ?? [];
      for (let index = 0; index < ofSignal.length; index++) {
        const edge = index < ofSignal.length - 1 ? 'between' : signal < models.length - 1 ? 'ofSignal' : 'ofBlock';
        const styles = styling[edge];
        this.fit(row, cells.length, styles);
        cells.push(makeTableCell(ofSignal[index], region, styles));
      }
    }
  }
  private fit(row: number, column: number, styles: CellStyles): void {
    let height = kTableRowHeightPixels;
    let width = kTableCellWidthPix;
    for (const { addedRowHeight, addedColumnWidth } of styles) {
      height += addedRowHeight;
      width += addedColumnWidth;
    }
    this.rowHeights[row] = Math.max(this.rowHeights[row] ?? 0, height);
    this.columnWidths[column] = Math.max(this.columnWidths[column] ?? 0, width);
  }

  /** Of a row with index and number within its subject, and of the subject within its group. */
  getStyling(row: Place, subject: Place): RowStyling {
    const isFirstRow = row.index === 0;
    const isLastRow = isLast(row);
    return this.stylingOf(
      isFirstRow && 'kSubjectTopMargin',
      isFirstRow && subject.index === 0 && 'kStrongBorderTop',
      isLastRow && (isLast(subject) ? 'kStrongBorderBottom' : 'kWeakBorderBottom'),
      isLastRow && 'kSubjectBottomMargin',
    );
  }
  getSummaryStyling(summaryRow: number): RowStyling {
    return this.stylingOf(summaryRow === 0 && 'kGroupHeaderMargin');
  }
  private stylingOf(...names: readonly (StyleName | false)[]): RowStyling {
    const key = names.join();
    const known = this.stylings.get(key);
    if (known) return known;
    const withEdge = (edge: StyleName) => [...names, edge].flatMap(name => (name ? this.style[name] : []));
    const styling = {
      between: withEdge('kCalcPaddingRight'),
      ofSignal: withEdge('kPaddingRight'),
      ofBlock: withEdge('kMarginRight'),
    };
    this.stylings.set(key, styling);
    return styling;
  }
}

function makeTableCell(model: GridModel | undefined, region: ReadonlyRegion | undefined, style: CellStyles): TableCell {
  if (model === 'empty of group') return new EmptyCell(style, true);
  if (!model || model === 'empty' || (model.type === 'value' && !region)) return new EmptyCell(style);
  model.style = style;
  return model;
}
