/** Names of the table view and its panels. */
import { localise } from 'libs/localisation/localise';

/** Names the model and the view in stored projects: never change it. */
export const kTableViewId = 'Table View';

/** Id and title of the panel on the whole table. */
export const kTableViewProperties = localise('table-view-interfaces.table-view.properties', 'Table Properties');
export const kTableCellProperties = localise('table-view-interfaces.table-cell.properties', 'Table Cell Properties');
export const kTableChannelProperties = localise(
  'table-view-interfaces.table-channel.properties',
  'Table Channel Properties',
);
export const kTableCyclicMeasurementsProperties = localise(
  'table-view-interfaces.cyclic-measurements.properties',
  'Detection Settings',
);
export const kTableRegionProperties = localise(
  'table-view-interfaces.table-region.properties',
  'Table Region Properties',
);
export const kTableRectangularSelectionProperties = localise(
  'table-view-interfaces.table-rectangular-selection.properties',
  'Rectangular Selection Properties',
);

/** Of the panels on parts of the table. Each kind of selection counts as active while its panel is shown. */
export const TablePanelIds = {
  cell: 'TableCell',
  region: 'TableRegion',
  channel: 'TableChannel',
  calculatedColumn: 'TableCalculatedColumn',
  rectangularSelection: 'TableRectangularSelection',
  cyclicMeasurementsSettings: 'TableCyclicMeasurementsSettings',
} as const;
