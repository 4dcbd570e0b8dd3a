import { Persistable, persistableClass } from 'libs/persistence/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { TableCalcSettingsDescriptor } from './table-calc-settings';
import type { TableDataAccess } from './table-data-access';
import type { ColumnRangeCalculation } from './table-definitions';

/** What the calculations of one category share for a signal. Most have nothing to set. */
@persistableClass('TableCalculationSettings')
export class TableCalculationSettings extends Persistable {
  project: FullProject | undefined;
  dataAccess: TableDataAccess | undefined;
  /** Given by the holder, which stores it. */
  descriptor: TableCalcSettingsDescriptor | undefined;

  onCreate(project: FullProject, dataAccess: TableDataAccess, descriptor: TableCalcSettingsDescriptor): void {
    this.onLoad(project, dataAccess);
    this.descriptor = descriptor;
  }
  onLoad(project: FullProject, dataAccess: TableDataAccess): void {
    this.project = project;
    this.dataAccess = dataAccess;
  }

  async pushToRangeCalcs(): Promise<void> {}
  async pushSettingsToSpecificRangeCalc(_calculation: ColumnRangeCalculation): Promise<void> {}
}
