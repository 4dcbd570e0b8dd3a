/** The properties panels of the table view. Their models belong to the project's table. */
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import type { PropertiesPanelPlugin } from 'libs/varn-properties/models/properties-plugins';
import {
  TableRectangularSelectionProperties,
  TableRectangularSelectionPropertiesImpl,
} from './properties/rectangular-selection-properties';
import {
  kTableCalculatedColumnProperties,
  TableCalculatedColumnProperties,
} from './properties/table-calculated-column-properties';
import { TableCalculatedColumnPropertiesImpl } from './properties/table-calculated-column-properties-model';
import { TableCalculationProperties } from './properties/table-calculation-properties';
import { TableCellProperties } from './properties/table-cell-properties';
import { TableCellPropertiesImpl } from './properties/table-cell-properties-model';
import { TableChannelProperties } from './properties/table-channel-properties';
import { TableChannelPropertiesImpl } from './properties/table-channel-properties-model';
import { TableRegionProperties, TableRegionTypePropertiesImpl } from './properties/table-region-properties';
import { TableViewProperties } from './properties/table-view-properties';
import { TableViewPropertiesImpl } from './properties/table-view-properties-model';
import type { TableProjectModel } from './table-project-model';
import { getTableViewAccess } from './table-view-access';
import {
  kTableCellProperties,
  kTableChannelProperties,
  kTableCyclicMeasurementsProperties,
  kTableRectangularSelectionProperties,
  kTableRegionProperties,
  kTableViewProperties,
  TablePanelIds,
} from './table-view-interfaces';
import type { TablePropertiesModels } from './table-view-parts';

export function createTableProperties({ project, table }: TableProjectModel): TablePropertiesModels {
  const { dataAccess } = table;
  return {
    cellProperties: new TableCellPropertiesImpl(project, dataAccess),
    channelProperties: new TableChannelPropertiesImpl(dataAccess, table),
    regionProperties: new TableRegionTypePropertiesImpl(dataAccess, table),
    rectangularSelectionProperties: new TableRectangularSelectionPropertiesImpl(dataAccess, table),
    viewProperties: new TableViewPropertiesImpl(dataAccess, table),
    calculatedColumnProperties: new TableCalculatedColumnPropertiesImpl(dataAccess, project),
  };
}

const modelOf = (find: (table: TableProjectModel) => object | undefined) => (openProject: unknown) => {
  const table = getTableViewAccess(queryFullProject(openProject));
  return table && find(table);
};

export const kTablePanels: readonly PropertiesPanelPlugin[] = [
  {
    id: kTableViewProperties,
    title: kTableViewProperties,
    component: TableViewProperties,
    modelProvider: modelOf(({ viewProperties }) => viewProperties),
  },
  {
    id: TablePanelIds.cell,
    title: kTableCellProperties,
    component: TableCellProperties,
    modelProvider: modelOf(({ cellProperties }) => cellProperties),
  },
  {
    id: TablePanelIds.channel,
    title: kTableChannelProperties,
    component: TableChannelProperties,
    modelProvider: modelOf(({ channelProperties }) => channelProperties),
  },
  {
    id: TablePanelIds.region,
    title: kTableRegionProperties,
    component: TableRegionProperties,
    modelProvider: modelOf(({ regionProperties }) => regionProperties),
  },
  {
    id: TablePanelIds.calculatedColumn,
    title: kTableCalculatedColumnProperties,
    component: TableCalculatedColumnProperties,
    modelProvider: modelOf(({ calculatedColumnProperties }) => calculatedColumnProperties),
  },
  {
    id: TablePanelIds.rectangularSelection,
    title: kTableRectangularSelectionProperties,
    component: TableRectangularSelectionProperties,
    modelProvider: modelOf(({ rectangularSelectionProperties }) => rectangularSelectionProperties),
  },
  {
    id: TablePanelIds.cyclicMeasurementsSettings,
    title: kTableCyclicMeasurementsProperties,
    component: TableCalculationProperties,
    // Cells mark the region that this very object previews.
    modelProvider: modelOf(({ channelProperties }) => channelProperties?.metadata),
  },
];
