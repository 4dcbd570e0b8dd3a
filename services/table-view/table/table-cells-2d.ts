/** The table as one grid of cells, with the sizes and lines that they get. */
import { getOrMake } from 'libs/utility/get-or-make';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { computed, type IComputedValue } from 'mobx';
import { getAllStyles, type StyleName, type StyleTable } from './table-cell-styles';
import { type CellModel, type CellStyles, EmptyCell, type TableCell } from './table-cells';
import { RegionTypeInfo } from './table-channel';
import type { TableDataAccess } from './table-data-access';
import type { TableDatasetSubject } from './table-dataset-subject';
import type { TableGroup } from './table-definitions';
import { kTableCellWidthPix, kTableRowHeightPixels } from './table-layout';
import type { TableColumn, TableStructure } from './table-structure';

/** Cells with the sizes, in pixels, that their rows and columns need. */
interface Cells {
  /** Rows from the top, each from the left. */
  readonly cells: readonly (readonly TableCell[])[];
  readonly rowHeights: readonly number[];
  readonly columnWidths: readonly number[];
}
export interface Table2D extends Cells {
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
  const styling = currentStyling.get();
  const grid = new GridBuilder(styling.style);
  if (!dataAccess.data.initCalled) return grid;
  const { enabledRegionTypeInfos, enabledGroups, groupDisplayOptions, calculatedColumns } = dataAccess;

  /** Else the names at the left, which have a row for that of the group, would stand beside values of others. */
  const addGroupRow = (rows: RowsBuilder, info?: RegionTypeInfo) => {
    const numbers = info?.visibleChannelsList.map(({ calculations }) => Math.max(1, calculations.length)) ?? [];
    const models = (numbers.length > 0 ? numbers : [1]).map(count => Array<GridModel>(count).fill('empty of group'));
    rows.add(models, styling.ofSummary(0));
  };
  const hasSummaries = dataAccess.summaryOptions.enabledSummaryNames.length > 0;

  const addSubjects = (group: TableGroup, column: TableColumn) => {
    if (onlyVisible && !groupDisplayOptions.isGroupExpanded(group.name)) return;
    structure.getSubjectsWithRows(group).forEach((subject, index, { length: count }) => {
      grid.add(getRowsOfSubject(structure, group, column, subject, { index, count }));
    });
  };

  for (const info of enabledRegionTypeInfos) {
    grid.startBlock();
    for (const group of enabledGroups) {
      const { regionType, visibleChannelsList } = info;
      const rows = new RowsBuilder();
      structure
        .getSummaryRowsForGroupBlock(group, regionType, visibleChannelsList)
        .forEach(({ groupRowData }, summaryRow) => {
          const models = structure.getSummaryCellModels(group, regionType, visibleChannelsList, groupRowData);
          rows.add(models.length > 0 ? models : [['empty']], styling.ofSummary(summaryRow));
        });
      if (!hasSummaries) addGroupRow(rows, info);
      grid.add(rows);
      addSubjects(group, info);
    }
  }
  for (const column of calculatedColumns) {
    grid.startBlock();
    for (const { group } of structure.getGroupBlocks(column)) {
      const rows = new RowsBuilder();
      structure.getSummaryRowsForCalculatedGroupBlock(group, column).forEach(({ groupRowData }, summaryRow) => {
        const cell = structure.makeCalculatedSummaryCell(group, groupRowData, column);
        rows.add([[cell]], styling.ofSummary(summaryRow));
      });
      if (!hasSummaries) addGroupRow(rows);
      grid.add(rows);
      addSubjects(group, column);
    }
  }
  return grid;
}

type RowsBySubject = WeakMap<TableDatasetSubject, IComputedValue<Cells>[]>;
const rowsOfSubjects = new WeakMap<TableStructure, WeakMap<TableGroup, WeakMap<TableColumn, RowsBySubject>>>();

/**
 * There are hundreds of subjects with some hundreds of cells each, of which a change concerns a few: the others keep their cells
 * while the table is shown.
 */
function getRowsOfSubject(
  structure: TableStructure,
  group: TableGroup,
  column: TableColumn,
  subject: TableDatasetSubject,
  { index, count }: Place,
): Cells {
  const ofStructure = getOrMake(rowsOfSubjects, structure, () => new WeakMap());
  const ofGroup = getOrMake(ofStructure, group, () => new WeakMap());
  const ofColumn = getOrMake(ofGroup, column, (): RowsBySubject => new WeakMap());
  const byPlace = getOrMake(ofColumn, subject, () => []);
  const kind = (index === 0 ? 1 : 0) + (index === count - 1 ? 2 : 0);
  const place = kPlaces[kind] ?? kPlaces[0];
  byPlace[kind] ??= computed(() => makeRowsOfSubject(structure, group, column, subject, place));
  return byPlace[kind].get();
}
/** In the middle, first, last, and alone. */
const kPlaces = [
  { index: 1, count: 3 },
  { index: 0, count: 3 },
  { index: 2, count: 3 },
  { index: 0, count: 1 },
] as const satisfies readonly Place[];

function makeRowsOfSubject(
  structure: TableStructure,
  group: TableGroup,
  column: TableColumn,
  subject: TableDatasetSubject,
  place: Place,
): Cells {
  const info = column instanceof RegionTypeInfo ? column : undefined;
  // A calculated column has one cell in each row.
  const fillers = info && info.visibleChannelsList.length > 0 ? info.visibleChannelsList : undefined;
  const styling = currentStyling.get();
  const count = structure.getMaxSubjectBlockRows(subject);
  const regions = info ? structure.getRowsForSubjectBlock(subject, info) : [];
  const makeCells = info && structure.getCellMaker(group, subject, info);
  const rows = new RowsBuilder();
  for (let row = 0; row < count; row++) {
    const { region } = regions[row] ?? {};
    const models =
      (region && makeCells?.(region)) ??
      fillers?.map(({ calculations }) => Array<CellModel>(Math.max(1, calculations.length)).fill('empty'));
    rows.add(models ?? [['empty']], styling.of({ index: row, count }, place), region);
  }
  return rows;
}

/** Lays blocks of columns side by side, each from the top row down. */
class GridBuilder implements Table2D {
  readonly cells: (readonly TableCell[])[] = [];
  readonly rowHeights: number[] = [];
  readonly columnWidths: number[] = [];
  private nextRow = 0;
  private firstColumn = 0;

  constructor(readonly style: StyleTable) {}

  startBlock(): void {
    this.nextRow = 0;
    this.firstColumn = this.columnWidths.length;
  }
  add({ cells, rowHeights, columnWidths }: Cells): void {
    cells.forEach((added, index) => {
      const row = this.nextRow++;
      const before = this.cells[row];
      this.cells[row] = before ? [...before, ...added] : added;
      this.rowHeights[row] = Math.max(this.rowHeights[row] ?? 0, rowHeights[index] ?? 0);
    });
    columnWidths.forEach((width, index) => {
      const column = this.firstColumn + index;
      this.columnWidths[column] = Math.max(this.columnWidths[column] ?? 0, width);
    });
  }
}

/** Rows of one block of columns. */
class RowsBuilder implements Cells {
  readonly cells: TableCell[][] = [];
  readonly rowHeights: number[] = [];
  readonly columnWidths: number[] = [];

  add(models: readonly (readonly GridModel[])[], styling: RowStyling, region?: ReadonlyRegion): void {
    const row = this.cells.length;
    const cells: TableCell[] = [];
    this.cells.push(cells);
    for (let signal = 0; signal < models.length; signal++) {
      const ofSignal = models[signal] ?? [];
      for (let index = 0; index < ofSignal.length; index++) {
        const edge = index < ofSignal.length - 1 ? 'between' : signal < models.length - 1 ? 'ofSignal' : 'ofBlock';
        const { styles, height, width } = styling[edge];
        this.rowHeights[row] = Math.max(this.rowHeights[row] ?? 0, height);
        this.columnWidths[cells.length] = Math.max(this.columnWidths[cells.length] ?? 0, width);
        cells.push(makeTableCell(ofSignal[index], region, styles));
      }
    }
  }
}

/** With the room that a cell takes in them. */
interface SizedStyles {
  readonly styles: CellStyles;
  readonly height: number;
  readonly width: number;
}
/** The styles of a row's cells: between two of a signal, at the end of a signal, and at that of the block. */
type RowStyling = Readonly<Record<'between' | 'ofSignal' | 'ofBlock', SizedStyles>>;

/** Of the active theme. There are few combinations, and many cells. */
class Styling {
  readonly style = getAllStyles();
  private readonly known = new Map<string, RowStyling>();

  /** Of a row with index and number within its subject, and of the subject within its group. */
  of(row: Place, subject: Place): RowStyling {
    const isFirstRow = row.index === 0;
    const isLastRow = isLast(row);
    return this.join(
      isFirstRow && 'kSubjectTopMargin',
      isFirstRow && subject.index === 0 && 'kStrongBorderTop',
      isLastRow && (isLast(subject) ? 'kStrongBorderBottom' : 'kWeakBorderBottom'),
      isLastRow && 'kSubjectBottomMargin',
    );
  }
  ofSummary(summaryRow: number): RowStyling {
    return this.join(summaryRow === 0 && 'kGroupHeaderMargin');
  }
  private join(...names: readonly (StyleName | false)[]): RowStyling {
    const key = names.join();
    const known = this.known.get(key);
    if (known) return known;
    const withEdge = (edge: StyleName): SizedStyles => {
      const styles = [...names, edge].flatMap(name => (name ? this.style[name] : []));
      return {
        styles,
        height: styles.reduce((height, { addedRowHeight }) => height + addedRowHeight, kTableRowHeightPixels),
        width: styles.reduce((width, { addedColumnWidth }) => width + addedColumnWidth, kTableCellWidthPix),
      };
    };
    const styling = {
      between: withEdge('kCalcPaddingRight'),
      ofSignal: withEdge('kPaddingRight'),
      ofBlock: withEdge('kMarginRight'),
    };
    this.known.set(key, styling);
    return styling;
  }
}
const currentStyling = computed(() => new Styling());

function makeTableCell(model: GridModel | undefined, region: ReadonlyRegion | undefined, style: CellStyles): TableCell {
  if (model === 'empty of group') return new EmptyCell(style, true);
  if (!model || model === 'empty' || (model.type === 'value' && !region)) return new EmptyCell(style);
  model.style = style;
  return model;
}
