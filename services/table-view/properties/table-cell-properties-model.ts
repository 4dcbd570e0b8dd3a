import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import type { RangeCalcDescriptor } from '../table/range-calc-descriptor';
import type { TableDataAccess } from '../table/table-data-access';
import type { ColumnRangeCalculation } from '../table/table-definitions';
import type { CellDescriptor } from '../table/table-descriptors';
import { ShownPreview, TableDataPreviewModel } from './table-data-preview';

/** Of the panel on the selected cell. It follows the selection while it is shown, and may be shown again. */
export class TableCellPropertiesImpl implements PropertiesPanel {
  private readonly shown = new ShownPreview();

  constructor(
    readonly project: FullProject,
    readonly dataAccess: TableDataAccess,
  ) {}

  onDidFirstShow(): void {
    this.shown.follow(
      () => [this.anyActiveCell, this.calculation !== undefined, this.dataAccess.data.listenToDataInvalidation()],
      () => this.updatePreview(),
    );
  }
  dispose(): void {
    this.shown.dispose();
  }

  get anyActiveCell(): CellDescriptor | undefined {
    return this.dataAccess.uiState.selection.activeCell;
  }
  get region(): ReadonlyRegion | undefined {
    const cell = this.anyActiveCell;
    return cell && this.dataAccess.getRegion(cell.regionId, cell.subject.recordingId);
  }
  get rangeCalcDescriptor(): RangeCalcDescriptor | undefined {
    const { anyActiveCell: cell, region } = this;
    if (!cell || !region) return undefined;
    const { title, unit } = cell.channel;
    return this.dataAccess.calcDescriptors.getArray(region.type, title, unit)[cell.calculationIndex];
  }
  get calculation(): ColumnRangeCalculation | undefined {
    const { anyActiveCell: cell, region, rangeCalcDescriptor } = this;
    return region && rangeCalcDescriptor?.getCalcForDataset(region.dataset, cell?.subject.name ?? '');
  }

  get preview(): TableDataPreviewModel | undefined {
    return this.shown.current;
  }
  /** One of the same region and signal stays. */
  updatePreview(): void {
    const { anyActiveCell: cell, region, calculation, preview } = this;
    if (!cell || !region || !calculation) {
      this.shown.show(undefined);
      return;
    }
    const { title } = cell.channel;
    const shown = preview?.region === region ? preview.main?.lanes[0]?.signals[0] : undefined;
    const isSame = shown?.displayName === title && shown.subject.name === cell.subject.name;
    if (!isSame) this.shown.show(TableDataPreviewModel.make(region, [{ displayName: title, subject: cell.subject }]));
    this.preview?.followCycles(calculation, this.dataAccess);
  }

  navigateToRegion(): void {
    const { region } = this;
    const chart = getChartViewAccess(this.project);
    if (!region || !chart) return;
    chart.uaNavigateToRegion(region);
    // While regions are hidden, the chart shows the active one alone.
    if (!chart.displayConfig.showRegions) getDatasetRegions(region.dataset).setActiveRegion(region.id);
  }
}
