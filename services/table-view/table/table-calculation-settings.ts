import { Persistable, persistableClass } from 'libs/persistence/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { RangeCalcDescriptor } from './range-calc-descriptor';
import type { TableCalcSettingsDescriptor } from './table-calc-settings';
import type { ColumnRangeCalculation } from './table-definitions';

/** What settings ask of the table. */
export interface TableOfSettings {
  readonly calcDescriptors: {
    getArray(regionType: string, title: string, unit: string): readonly RangeCalcDescriptor[];
  };
}

/** What the calculations of one category share for a signal. Most have nothing to set. */
@persistableClass('TableCalculationSettings')
export class TableCalculationSettings extends Persistable {
  project: FullProject | undefined;
  dataAccess: TableOfSettings | undefined;
  /** Given by the holder, which stores it. */
  descriptor: TableCalcSettingsDescriptor | undefined;

  onCreate(project: FullProject, dataAccess: TableOfSettings, descriptor: TableCalcSettingsDescriptor): void {
    this.onLoad(project, dataAccess);
    this.descriptor = descriptor;
  }
  onLoad(project: FullProject, dataAccess: TableOfSettings): void {
    this.project = project;
    this.dataAccess = dataAccess;
  }

  async pushToRangeCalcs(): Promise<void> {}
  async pushSettingsToSpecificRangeCalc(_calculation: ColumnRangeCalculation): Promise<void> {}
}
