/*
 * Guards the names under which objects are written to project and recording files. The built
 * program is started and stopped once, which leaves saved files in its documents folder; these are
 * then opened as SQLite databases and searched for type names. A name that changes in the build
 * would be missing from what is found.
 */
import fs from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { startApp } from './harness';

/** Of a new project. Projects on the disks of users hold them, so a build that shortens names must not change them. */
const kTypeIds = `
  ActiveProperties AnnotationPresetsProjectModel AnnotationsProjectModel AppliedCalculations AuditHistory
  AuditHistoryAction BlockPixelMapState ChannelSignalsLegend ChannelView ChannelViewState ChannelViewYState
  ChannelsAnnotations ChannelsCollection ChannelsLayoutInteractivity ChannelsLayoutState ChartProjectModel
  ChartViewImpl DatasetAnnotationsState DatasetMetadata DatasetSysHolder DefaultDeviceHandler DeviceManager DeviceManagerPersistState
  DeviceRecording FluidStack GroupsProjectModel HierarchicalPanelAreaModel HorizontalStack LayoutLeafPanel
  MainBlocksView OpenedChartViews PanelAreaModel PluginsManagerModel ProjectLayout PropertiesAreaModel ReadoutManager
  RecordingsListProjectModel RegionSearchModel RegionsProjectModel RegionsViewStore SavedCustomCalcsProjectModel
  SchedulerModel ScrollableBlocksViewBaseState SearchDescriptor SearchesModel SidebarModel SplitterPanel
  StandardAnnotations StimulatorModel StimulatorProjectModel TableCalcSettingsDescriptors TableGroupDisplayOptions
  TableModel TableProjectModel TableRegionOptions TableRegionTypeOptions TableSummaryOptions UILayoutPanels
  UIPersistentStore VerticalStack
`;

test('the built program stores its documents under the names of their classes', async () => {
  const app = await startApp({ words: ['--suppress-device-search'] });
  await app.seeText('Untitled project 1');
  await app.stop(); // which saves
  const files = fs.readdirSync(app.documents, { recursive: true, encoding: 'utf8' });
  // Takes both kinds of file, .vtxproj and .vtxrec, in whatever subfolder they lie.
  const stored = files
    .filter(file => /\.vtx(proj|rec)$/.test(file))
    .flatMap(file => typeIdsIn(path.join(app.documents, file)));
  // Every listed name must occur; further names and repeated ones do no harm.
  expect(stored).toEqual(expect.arrayContaining(kTypeIds.trim().split(/\s+/)));
});

/**
 * Joins all columns of all rows into one text, so it does not matter which column holds the JSON.
 * Names come back as often as they occur. The database is opened for reading only, after the
 * program has ended.
 */
function typeIdsIn(file: string): string[] {
  const database = new Database(file, { readonly: true });
  const rows = database.prepare('SELECT * FROM stream_part').all() as object[];
  database.close();
  const text = rows.flatMap(row => Object.values(row)).join('\n');
  return [...text.matchAll(/"_typeId_":"([^"]+)"/g)].map(([, id = '']) => id);
}
