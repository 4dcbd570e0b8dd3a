import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import { Persistable, persistableClass } from 'libs/persistence/index';
import { requireExists } from 'libs/utility/assert';
import { clearRequestTimeout, requestTimeout } from 'libs/utility/timing';
import type { ResizablePanelBase } from 'libs/varn-layout/resizable-panel-base';
import { action, computed, observable, observableRef, reaction } from 'mobx';
import type { RegionPreview } from './table-cells';
import { getTableCells2D, type Table2D } from './table-cells-2d';
import type { TableDataAccess } from './table-data-access';
import { TableParamsImpl } from './table-params';
import { type GroupNames, TableStructure } from './table-structure';

/** The grid with what stands beside its rows. */
export interface DrawnTable extends Pick<Table2D, 'cells' | 'rowHeights' | 'columnWidths'> {
  readonly names: readonly GroupNames[];
  /** Others have other headers. */
  readonly columns: readonly object[];
}
const kNothingDrawn: DrawnTable = { cells: [], rowHeights: [], columnWidths: [], names: [], columns: [] };

/** The table as its view draws it. `init` starts it, whenever the view is shown; `dispose` ends that. */
@persistableClass('TableModel')
export class TableModel extends Persistable {
  @observableRef private accessor currentStructure: TableStructure | undefined;
  @observable accessor scrollTop = 0;
  @observable accessor scrollLeft = 0;
  /** A frame behind `table2D` while its columns stay: whoever changes regions does not wait for the grid. */
  @observableRef accessor drawn = kNothingDrawn;
  /** The place of the view in the window. */
  layout: ResizablePanelBase | undefined;
  private currentParams: TableParamsImpl | undefined;
  private stopFollowing: (() => void) | undefined;

  /** Without a table the model is about to be read. */
  constructor(private access?: TableDataAccess) {
    super();
  }
  onLoadDataAccess(dataAccess: TableDataAccess): void {
    this.access = dataAccess;
  }
  /** Cells mark the region that the panel on a signal previews. */
  @action onLoadChannelProperties(channelProperties?: RegionPreview): void {
    this.currentStructure = new TableStructure(this.dataAccess, channelProperties);
  }

  get dataAccess(): TableDataAccess {
    return requireExists(this.access, 'The table is used before it has its data');
  }
  get structure(): TableStructure {
    return requireExists(this.currentStructure, 'The table is used before it has its data');
  }
  get params(): TableParamsImpl {
    this.currentParams ??= new TableParamsImpl(this.dataAccess);
    return this.currentParams;
  }
  @computed get table2D(): Table2D {
    return getTableCells2D(this.dataAccess, this.structure);
  }
  private makeDrawn(): DrawnTable {
    const { dataAccess, structure, columns } = this;
    const names = dataAccess.data.initCalled ? structure.getNamesOfRows() : [];
    return { ...getTableCells2D(dataAccess, structure), names, columns };
  }
  private get columns(): readonly object[] {
    const { enabledRegionTypeInfos, calculatedColumns } = this.dataAccess;
    return [...enabledRegionTypeInfos.map(({ visibleColumns }) => visibleColumns), ...calculatedColumns];
  }
  get initialized(): boolean {
    return this.dataAccess.data.initialized;
  }

  init(layout?: ResizablePanelBase): void {
    this.layout = layout;
    this.stopFollowing?.();
    const { dataAccess } = this;
    dataAccess.init([]);
    // Until then there are no cells: those of a large table would hold up the window together with all that they follow from.
    const begins = requestTimeout(() => dataAccess.data.setInitCalled());
    const stopFollowing = reaction(
      // Not through `table2D`: to see whether that has changed it would be worked out within the step.
      () => this.makeDrawn(),
      action(drawn => {
        this.drawn = drawn;
        dataAccess.data.updateWorld(drawn.cells);
      }),
      {
        fireImmediately: true,
        // Headers are drawn at once, and must not stand above values of others.
        scheduler: run => {
          if (arraysContainSameObjects(this.columns, this.drawn.columns)) requestTimeout(run);
          else run();
        },
      },
    );
    this.stopFollowing = () => {
      clearRequestTimeout(begins);
      stopFollowing();
    };
  }
  @action dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    this.drawn = kNothingDrawn;
    this.access?.dispose();
  }

  @action onScrollX(left: number): void {
    this.scrollLeft = left;
  }
  @action onScrollY(top: number): void {
    this.scrollTop = top;
  }
  /** Shows the new column, which is the last one. */
  onCalculatedColumnAdded(): void {
    const column = this.dataAccess.calculatedColumns.at(-1);
    if (column) this.dataAccess.uiState.selection.setCalculatedColumn(column.id);
    this.dataAccess.data.scrollX?.();
  }
  /** Shows the new column, if it is further right than the window reaches. */
  onCalculationAdded(regionType: string, title: string, unit: string, className: string, _name: string): void {
    const row = this.table2D.cells.find(cells => cells.some(({ type }) => type === 'value'));
    const column = row?.findIndex(
      cell =>
        cell.type === 'value' &&
        cell.id.regionType === regionType &&
        cell.id.channel === title &&
        cell.id.unit === unit &&
        cell.id.calcClassName === className,
    );
    if (column !== undefined && column >= 0) this.dataAccess.data.scrollX?.(column);
  }
}
