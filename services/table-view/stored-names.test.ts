import { cast } from 'libs/varn-testing/partial-impl';
import { expect, test } from 'vitest';
import * as columnActions from './table/calculated-column-actions';
import * as editActions from './table/calculated-column-edit-actions';
import * as inclusionActions from './table/cell-inclusion-actions';
import * as calculationActions from './table/column-calculation-actions';
import * as cycleActions from './table/cyclic-measurements-actions';
import { SetDecimalPlacesAction } from './table/set-decimal-places-action';
import { TableDataAccess } from './table/table-data-access';
import { CellDescriptorVersions } from './table/table-descriptors';
import * as displayActions from './table/table-display-actions';
import { TableModel } from './table/table-model';
import { TableProjectModel } from './table-project-model';

test('what stands in projects is frozen', () => {
  const all = { ...columnActions, ...inclusionActions, ...calculationActions, ...cycleActions, ...displayActions };
  const classes = Object.entries(cast<Record<string, { _typeId_?: string }>>(all));
  const ids = classes.map(([name, { _typeId_ }]) => [name, _typeId_]);
  expect(Object.fromEntries(ids.filter(([, id]) => id))).toEqual({
    CreateCalculatedColumnAction: '7e2c9f04-b6d3-45a8-91fe-c03a6d8b2f75',
    RemoveCalculatedColumnAction: 'd15b08a7-3e4f-4c62-a97d-6f80e2b4c193',
    SetCellInclusionAction: '5e00f680-407c-4d4f-92b8-c458aae56a95',
    IncludeAllCellsAction: '0a2d2cff-2b3e-4f18-81f4-36197ae8ecb7',
    SetColumnCalculationAction: 'b4b6a3f6-8d0e-4f0c-9a52-6f6c0f3a51d1',
    RemoveColumnCalculationAction: '0c2a4a7e-5c6b-4b0b-8a43-0f4b0d2fca7b',
    SetTableCMPresetAction: '6f1d3b9a-2c57-4e0a-9b7e-d84c51f0a3e6',
    SetTableCMDetectionAction: 'ab07c6e2-51d8-4f3b-8e96-3f7b20d4c9a1',
    SetSummaryCalculationAction: 'a3b5f0b6-7f0c-4bb8-9c3a-7c6d3f9c1c0e',
    SetTableGroupEnabledAction: 'c4c8bb10-3a0f-4c57-8a5b-7f6a1e0d92ab',
    SetAllTableGroupsEnabledAction: '5f0a8a33-1d3e-4f17-b8a9-0e4f2c7b6d54',
    SetEnabledRegionAction: 'e7d9d6d2-0b6e-4a29-a2d3-64b8f1f3c9a8',
    SetRegionVisibilityAction: '1b7d0e4c-94b1-4a6c-8a3f-2b9f7e5d1c30',
    SetTableRegionSignalVisibleAction: '93f1c7a5-6f0d-4b53-9d2f-b1a04f6e8c17',
    SetAllTableRegionSignalVisibleAction: '2d6b8f5e-c0a7-4e9b-8f41-5a3c9e7d0b62',
  });
  const older = [...Object.values(editActions), SetDecimalPlacesAction].map(Action => new Action()._typeId_);
  expect(older.sort()).toEqual([
    'UserAction-SetCalculatedColumnDescriptionAction',
    'UserAction-SetCalculatedColumnExpressionAction',
    'UserAction-SetCalculatedColumnNameAction',
    'UserAction-SetCalculatedColumnUnitAction',
    'UserAction-SetDecimalPlacesAction',
  ]);
  expect([new TableProjectModel()._typeId_, new TableModel()._typeId_]).toEqual(['TableProjectModel', 'TableModel']);
  expect([CellDescriptorVersions.DataManagementRefactor, CellDescriptorVersions.AddGroup]).toEqual([1, 2]);
  expect(Object.keys(new TableDataAccess().write(() => ({})))).toEqual([
    'calcDescriptors',
    'summaryOptions',
    'regionOptions',
    'groupDisplayOptions',
    'calculatedColumns',
    'regionTypeOptions',
    'uiState',
    'includedCells',
    'version',
  ]);
});
