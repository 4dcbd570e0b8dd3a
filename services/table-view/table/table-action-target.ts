import type { IdOf } from 'libs/utility/id-of';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { kTableViewId } from '../table-view-interfaces';
import type { TableCalculatedColumn, TableOfColumn } from './calculated-column';
import type { IncludedCells, StoredIncludedCells } from './cell-inclusion';
import type { TableDatasetSubject } from './table-dataset-subject';
import type { EnabledGroupDescriptor } from './table-definitions';

type Calculation = [regionType: string, title: string, unit: string, className: string];
interface CalculationPlace {
  readonly place: number;
  readonly decimalPlaces: number;
}

/**
 * What undoable actions ask of the table. Its parts make the actions that change them, so the actions know the parts by this
 * alone.
 */
export interface TableOfActions extends TableOfColumn {
  readonly isFollowingRegions: boolean;
  updateRegionTypes(): void;

  readonly calcDescriptors: {
    readonly settingsDescriptors: {
      readonly all: readonly { readonly descriptor: object; readonly settings: object }[];
    };
    update(): void;
    find(...calculation: Calculation): { setDecimalPlaces(decimalPlaces: number): void } | undefined;
    add(...calculation: Calculation): void;
    remove(...calculation: Calculation): void;
    getPlace(...calculation: Calculation): CalculationPlace | undefined;
    restore(...calculation: [...Calculation, CalculationPlace]): void;
  };

  addCalculatedColumn(column: TableCalculatedColumn, place?: number): void;
  removeCalculatedColumn(columnId: string): void;
  readonly uiState: { readonly selection: { setCalculatedColumn(columnId: string): void } };

  readonly includedCells: IncludedCells;
  setCellInclusion(subject: TableDatasetSubject, signalNames: readonly string[], isIncluded: boolean): void;
  restoreCellInclusion(cells: StoredIncludedCells): void;

  readonly groupDisplayOptions: {
    readonly enabledGroups: readonly EnabledGroupDescriptor[];
    setGroupEnabled(groupName: string, isEnabled: boolean): void;
    setAllGroupsEnabled(isEnabled: boolean): void;
  };
  readonly regionOptions: {
    setEnabled(regionType: string, isEnabled: boolean): void;
    showNone(): void;
    showAll(): void;
  };
  readonly regionTypeOptions: {
    setVisible(regionType: string, title: string, isVisible: boolean): void;
    setAllVisible(regionType: string, isVisible: boolean): void;
  };
}

const kModelId = kTableViewId as IdOf<{ readonly dataAccess: TableOfActions | undefined }>;

/** For actions, which look the table up each time they run: they may act in another session. */
export function getTableOfAction(project: FullProject): TableOfActions {
  const dataAccess = project.getProjectModelById(kModelId)?.dataAccess;
  if (!dataAccess) throw new Error('TableDataAccess is not available');
  // Actions must find the table as it was when they were first done, also where it is not open: after a crash they are done
  // again before any view is. All of something is then hidden or shown, and a column has its default calculation.
  if (!dataAccess.isFollowingRegions) {
    dataAccess.updateRegionTypes();
    dataAccess.calcDescriptors.update();
  }
  return dataAccess;
}
