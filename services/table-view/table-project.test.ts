import 'libs/varn-recordings/all-recording-parts';
import { findCyclePreset } from 'engine/functions/cycles/presets';
import type { TestEngine } from 'engine/testing/start-engine';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { readUserAction, type StoredAction } from 'libs/undohistory/stored-actions';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import type { Recording } from 'libs/varn-recordings/recording';
import type { DatasetRegions } from 'libs/varn-regions/dataset-regions';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { runInAction } from 'mobx';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { kRegionsViewService } from 'services/regions-view/regions-view-interfaces';
import { getHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { SetTableCMDetectionAction } from './table/cyclic-measurements-actions';
import type { TableCyclicMeasurementsSettings } from './table/cyclic-measurements-settings';
import type { ValueCell } from './table/table-cells';
import { waitForTableValues } from './table-data-export/cell-texts';
import { exportTableDataToFile } from './table-data-export/export-table-data';
import { TableProjectModel } from './table-project-model';
import { getTableViewAccess } from './table-view-access';
import { assemble2DTableForSelection } from './table-view-copy-utils';
import { kTableViewId, kTableViewProperties } from './table-view-interfaces';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

const mainWindow = openProjectWindow({
  models: [
    { id: kRegionsViewService, modelFactory: project => new RegionsProjectModel(project) },
    { id: kTableViewId, modelFactory: () => new TableProjectModel() },
  ],
});
let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

class Session extends OpenedProject {
  get recording() {
    return this.opened[0]!;
  }
  get regions() {
    return this.recording.dataset.regions as DatasetRegions;
  }
  get tableProject() {
    return getTableViewAccess(this.project)!;
  }
  get table() {
    return this.tableProject.table;
  }
  get structure() {
    return this.table.structure;
  }
  get dataAccess() {
    return this.tableProject.dataAccess!;
  }
  addRegion(
    id: string,
    seconds: number,
    signals: readonly Signal[] = this.recording.dataset.signals.recorded.slice(0, 2),
  ): void {
    const { dataset } = this.recording;
    const set = SignalSet.create(
      dataset,
      signals.map(signal => signal.id),
    );
    this.regions.createRegion(id, at(0, seconds * 1000), at(0, seconds * 1000 + 500), set);
  }

  show(): void {
    this.tableProject.setViewVisible(true);
    this.table.init();
    this.dataAccess.data.setCurrentPosition({ startRow: 0, stopRow: 30 });
  }
  async load(): Promise<void> {
    await new Promise(resolve => setTimeout(resolve, 5)); // a new grid comes in the next frame
    const done = this.dataAccess.data.waitForLoadFinished();
    let isDone = false;
    void done.then(() => {
      isDone = true;
    });
    while (!isDone) {
      await new Promise(resolve => setTimeout(resolve, 5));
      await engine.settle();
    }
  }
  /** Of the columns; the headers ask for them whenever they are drawn. */
  get units(): string[] {
    const { structure, dataAccess } = this;
    return dataAccess.enabledRegionTypeInfos.flatMap(({ regionType, visibleChannelsList }) =>
      visibleChannelsList.flatMap(channel => structure.getColumnUnits(regionType, channel)),
    );
  }
  /** What the cells show. */
  get shown(): string[][] {
    const { world } = this.dataAccess.data;
    const values = this.dataAccess.data.getVisibleValues(world ?? []);
    return [...values.values()].map(row => [...row.values()].map(({ displayValue }) => displayValue));
  }
}

let nextProject = 1;
let session: Session;
let folder: string;
beforeEach(async () => {
  folder = `${getHost().facts.documents}/Table ${nextProject++}`;
  session = await Session.open(mainWindow, folder, true);
});
afterEach(async () => {
  expect(mainWindow.getReports()).toEqual([]);
  await session.workspace.close();
});

async function sample(
  seconds: number,
  whileSampling: () => unknown = () => {},
  recording = session.recording,
): Promise<void> {
  const started = recording.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(seconds);
  await whileSampling();
  await recording.setSampling(false);
  await engine.settle();
}

/** What the engine recorded, in the unit that the table shows. */
function valuesOf(signal: number, seconds: number): number[] {
  const { datasetSys } = session.recording.dataset;
  return Array.from(
    { length: 500 },
    (_, i) => 1000 * datasetSys.getSignalValue(0, String(signal), 0, seconds * 1000 + i),
  );
}
const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
const text = (value: number) => value.toFixed(3).replace(/^-(?=[0.]+$)/, '');

test('a table is filled while recording goes on, and summarised', async () => {
  session.show();
  await sample(3, async () => {
    session.addRegion('a', 0);
    session.addRegion('b', 1);
    await session.load();
    const { calcDescriptors, regionTypeInfos } = session.dataAccess;
    const [info] = regionTypeInfos;
    expect(info!.allChannelsList.map(({ title, unit }) => [title, unit])).toEqual([
      ['ECG', 'V'],
      ['EMG', 'V'],
    ]);
    for (const { title, unit } of info!.allChannelsList) {
      for (const className of ['Minimum', 'Maximum']) {
        void calcDescriptors.uaAdd(info!.regionType, title, unit, className);
      }
    }
    await session.load();
    expect(session.units).toEqual(['mV', 'mV', 'mV', 'mV', 'mV', 'mV']);
    const rows = [0, 1].map(seconds =>
      [0, 1].flatMap(signal => {
        const values = valuesOf(signal, seconds);
        return [mean(values), Math.min(...values), Math.max(...values)];
      }),
    );
    expect(session.shown).toEqual([
      rows[0]!.map((value, column) => text((value + rows[1]![column]!) / 2)),
      ...rows.map(row => row.map(text)),
    ]);
  });
});

test('while recording, a calculated signal has its column at once, and each value when all its data are there', async () => {
  const { signals } = session.recording.dataset;
  // It lags behind by a second and a half.
  await defineSignalCalculation().simple('SmoothSeconds', [signals.recorded[0]!], [3]).build(signals.dataset).commit();
  session.show();
  const look = async () => {
    await session.load();
    await waitForTableValues(session.structure, session.dataAccess);
    return session.shown.flat();
  };
  let late: string[] = [];
  await sample(1, async () => {
    session.addRegion('a', 0, signals.calculated);
    expect(await look()).toEqual(['', '']);
    await engine.clock.advance(2);
    session.addRegion('b', 2, signals.calculated);
    const [first, a, b] = await look();
    expect([first, b]).toEqual([a, '']);
    await engine.clock.advance(3);
    late = await look();
    expect(late[1]).toBe(a);
  });
  expect(late).not.toContain('');
  expect(await look()).toEqual(late);
});

/** Two regions of two signals in the recorded data, and the table over them. */
async function showTwoRegions(): Promise<void> {
  await sample(3);
  session.addRegion('a', 0);
  session.addRegion('b', 1);
  session.show();
  await session.load();
  expect(session.units).toEqual(['mV', 'mV']);
}
const meansOf = (signal: number) => [0, 1].map(seconds => mean(valuesOf(signal, seconds)));

test('what the user changes is undone, redone, and there again when the project is opened the next time', async () => {
  await showTwoRegions();
  const { dataAccess, history, recording } = session;
  const [info] = dataAccess.regionTypeInfos;
  const [ecg, emg] = info!.allChannelsList;
  const subject = dataAccess.subjectsContainingRegions[0]!;
  const describe = () => ({
    calculations: info!.allChannelsList.map(({ calculations }) =>
      calculations.map(({ className, decimalPlaces }) => `${className} ${decimalPlaces}`).join(),
    ),
    summaries: dataAccess.summaryOptions.enabledSummaryNames.join(),
    visible: info!.visibleChannelsList.map(({ title }) => title).join(),
    shown: [dataAccess.enabledRegionTypeInfos.length, dataAccess.enabledGroups.length].join(),
    excluded: dataAccess.hasExcludedCells,
    columns: dataAccess.calculatedColumns.map(column => `${column.name}: ${column.calculationExpression}`).join(),
  });
  const states = [describe()];
  const { calcDescriptors } = dataAccess;
  const type = info!.regionType;
  const rename = () => dataAccess.calculatedColumns[0]!.uaSetName('Ratio');
  const write = (text: string) => () => dataAccess.calculatedColumns[0]!.uaSetCalculationExpression(text);
  for (const change of [
    () => calcDescriptors.uaAdd(type, ecg!.title, 'V', 'Maximum'),
    () => calcDescriptors.get(type, ecg!.title, 'V', 'Mean')!.uaSetDecimalPlaces(ecg!.title, type, 'V', 'Mean', 1),
    () => calcDescriptors.uaRemove(type, ecg!.title, 'V', 'Mean'),
    () => dataAccess.uaSetEnabledItem('Count', true),
    () => dataAccess.uaSetEnabledItem('Mean', false),
    () => dataAccess.regionTypeOptions.uaSetVisible(type, emg!.title, false),
    () => dataAccess.groupDisplayOptions.uaSetAllGroupsEnabled(false),
    () => dataAccess.groupDisplayOptions.uaSetGroupEnabled('No group', true),
    () => dataAccess.regionOptions.uaSetEnabledRegionButton(false),
    () => dataAccess.uaSetEnabledRegion(type, true),
    () => dataAccess.uaSetCellInclusion(subject, ecg!.title, false),
    () => dataAccess.uaCreateCalculatedColumn(),
    rename,
    write('`a'),
  ]) {
    void change();
    expect(describe()).not.toEqual(states.at(-1));
    states.push(describe());
  }
  void write('`No type::EMG::V::Mean`')(); // typed in one go
  states[states.length - 1] = describe();
  for (const state of states.slice(0, -1).reverse()) {
    await history.undo();
    expect(describe()).toEqual(state);
  }
  for (const state of states.slice(1)) {
    await history.redo();
    expect(describe()).toEqual(state);
  }

  for (const action of history.actions) {
    const write = (written: StoredAction) => JSON.stringify(writeUserAction(written, new PersistenceContextImpl()));
    const record = write(action);
    expect(write(readUserAction(JSON.parse(record)))).toBe(record);
  }

  await session.workspace.save();
  await session.workspace.close({ isSaved: true });
  session = await Session.open(mainWindow, folder);
  session.show();
  await session.load();
  const again = session.dataAccess;
  const [column] = again.calculatedColumns;
  expect([column!.name, column!.calculationIsValid, column!.description]).toEqual(['Ratio', true, '']);
  expect([again.hasExcludedCells, again.cellsAreIncluded(recording.id, '', 'ECG')]).toEqual([true, false]);
  expect(session.shown).toEqual([['0.000', '2'], [], []]);
});

test('a removed column comes back where it was, and counts on', async () => {
  await showTwoRegions();
  const { dataAccess, history } = session;
  void dataAccess.uaCreateCalculatedColumn();
  void dataAccess.uaCreateCalculatedColumn();
  const [column] = dataAccess.calculatedColumns;
  void column!.uaSetCalculationExpression(
    '(`No type::ECG::V::Mean` - `No type::EMG::V::Mean`) / `No type::EMG::V::Mean`',
  );
  await session.load();
  const [ecg, emg] = [mean(meansOf(0)), mean(meansOf(1))];
  const ratio = String(Number(((ecg - emg) / emg).toPrecision(4)));
  expect(session.shown[0]).toEqual([text(ecg), text(emg), ratio, 'Unable to calculate value for column']);
  void column!.uaSetUnit('times');
  await history.undo();
  expect([column!.unit, column!._unit]).toEqual(['', '']);
  void dataAccess.uaRemoveCalculatedColumn(column!);
  expect(dataAccess.calculatedColumns.map(({ name }) => name)).toEqual(['New column (1)']);
  await history.undo();
  expect(dataAccess.calculatedColumns.map(({ name }) => name)).toEqual(['New column', 'New column (1)']);
  expect(dataAccess.uiState.selection.activeCalculatedColumn?.id).toBe(column!.id);
  await session.load();
  expect(session.shown[0]?.[2]).toBe(ratio);
  void dataAccess.uaRemoveCalculatedColumn(dataAccess.calculatedColumns[0]!);
  expect(getUIStore()?.idOfActiveProperties).toBe(kTableViewProperties);
});

test('cells follow their region', async () => {
  await showTwoRegions();
  const { regions } = session;
  const region = regions.getRegion('b')!.editable!;
  regions.updateRegionPosition(region, () => {
    region.setLeftTickPos(at(0, 2000));
    region.setRightTickPos(at(0, 2500));
  });
  expect(session.shown.map(([value]) => value)).toEqual(['-', text(mean(valuesOf(0, 0))), '']);
  await session.load();
  await vi.waitFor(() => {
    const values = [0, 2].map(seconds => mean(valuesOf(0, seconds)));
    expect(session.shown.map(([value]) => value)).toEqual([mean(values), ...values].map(text));
  });
  regions.deleteRegion('a');
  await session.load();
  expect(session.shown).toHaveLength(2);
});

test('a column keeps its default calculation when steps are done again before the table was shown, as after a crash', async () => {
  await sample(3);
  session.addRegion('a', 0);
  const { calcDescriptors } = session.dataAccess;
  void calcDescriptors.uaAdd('No type', 'ECG', 'V', 'Maximum');
  session.show();
  await session.load();
  const classes = calcDescriptors.getArray('No type', 'ECG', 'V').map(({ className }) => className);
  expect(classes).toEqual(['Mean', 'Maximum']);
});

test('all of something is hidden also while the table is closed', async () => {
  await showTwoRegions();
  const { dataAccess, tableProject } = session;
  tableProject.uaSetViewVisible(false);
  dataAccess.regionTypeOptions.uaSetAllVisible('No type', false);
  dataAccess.regionOptions.uaSetEnabledRegionButton(false);
  expect(dataAccess.regionOptions.disabledRegionsNames).toEqual(['No type']);
  expect(Object.keys(dataAccess.regionTypeOptions.hidden['No type'] ?? {})).toEqual(['ECG', 'EMG']);
  // With nothing to draw, the table is ready at once.
  tableProject.setViewVisible(true);
  session.table.init();
  await session.load();
  expect(dataAccess.data.initialized).toBe(true);
});

test('a recording that was deleted, or left out, has no say in the units of a column', async () => {
  await showTwoRegions();
  const { dataAccess, project, tableProject, recording: first } = session;
  await project.uaCreateSession();
  const second = project.recordings.openedRecordings[1] as Recording;
  await engine.settle();
  await sample(2, undefined, second);
  const signals = SignalSet.create(second.dataset, 'ECG');
  (second.dataset.regions as DatasetRegions).createRegion('c', at(0, 0), at(0, 500), signals);
  await session.load();
  const columns = () => [session.units, session.shown.map(([ecg]) => ecg)];
  const [, [, ofFirst, , ofSecond]] = columns() as [string[], string[]];
  expect(session.units).toEqual(['mV', 'mV']);

  void dataAccess.uaSetCellInclusion(dataAccess.subjectsContainingRegions[0]!, 'ECG', false);
  tableProject.uaSetViewVisible(false);
  session.show();
  await session.load();
  expect(session.units).toEqual(['mV', 'mV']);
  expect(session.shown[0]![0]).toBe(ofSecond);
  void dataAccess.uaIncludeAllCells();
  await session.load();
  expect(session.shown[1]![0]).toBe(ofFirst);

  await project.uaDeleteSession(first.id);
  await session.load();
  expect(columns()).toEqual([['mV'], [ofSecond, ofSecond]]);
  await session.history.undo();
  await session.load();
  expect(session.shown[1]![0]).toBe(ofFirst);
});

test('a collapsed group has the means of all recordings, also of one that gets its first region later', async () => {
  await showTwoRegions();
  const { dataAccess, project } = session;
  await project.uaCreateSession();
  const second = project.recordings.openedRecordings[1] as Recording;
  await engine.settle();
  await sample(2, undefined, second);
  const expandGroup = (isExpanded: boolean) =>
    dataAccess.groupDisplayOptions.setGroupExpanded(dataAccess.nonEmptyGroups[0]!.name, isExpanded);
  expandGroup(false);
  await session.load();
  const signals = SignalSet.create(second.dataset, 'ECG');
  (second.dataset.regions as DatasetRegions).createRegion('c', at(0, 0), at(0, 500), signals);
  await session.load();
  const collapsed = session.shown;
  expandGroup(true);
  await session.load();
  const [means, ...rows] = session.shown;
  expect([collapsed, rows.length]).toEqual([[means], 3]);
});

test('a region changes nothing of other recordings, and after a step in all of them summaries are looked at once', async () => {
  await showTwoRegions();
  const { dataAccess, project } = session;
  await project.uaCreateSession();
  const second = project.recordings.openedRecordings[1] as Recording;
  await engine.settle();
  await sample(2, undefined, second);
  const addRegion = (id: string) =>
    (second.dataset.regions as DatasetRegions).createRegion(id, at(0, 0), at(0, 500), SignalSet.create(second.dataset));
  addRegion('c');
  await session.load();
  const columns = () => dataAccess.regionTypeInfos[0]?.allChannelsList;
  const recordings = () => [...dataAccess.tableRecordings.values()].map(({ types }) => types);
  const rows = () => session.table.table2D.cells;
  const before = { columns: columns(), recordings: recordings(), rows: rows() };
  addRegion('d');
  expect([rows()[1] === before.rows[1], rows().length]).toEqual([true, before.rows.length + 1]);
  expect(columns()).toBe(before.columns);
  expect(recordings().map((types, index) => types === before.recordings[index])).toEqual([true, false]);

  const { anyDataInvalidationCount } = dataAccess.data;
  runInAction(() => {
    for (const { dataset } of [session.recording, second]) (dataset.regions as DatasetRegions).onProviderChange();
  });
  expect(dataAccess.data.anyDataInvalidationCount).toBe(anyDataInvalidationCount + 1);
});

test('a region without a value has no say in the units of its column', async () => {
  await sample(2);
  await sample(2);
  const { dataset } = session.recording;
  const addRegion = (id: string, ...ends: [[number, number], [number, number]]) => {
    const [left, right] = ends.map(([block, tick]) => at(block, tick));
    session.regions.createRegion(id, left!, right!, SignalSet.create(dataset, 'ECG'));
  };
  addRegion('over the end of a block', [0, 1500], [1, 200]);
  addRegion('b', [1, 500], [1, 900]);
  session.show();
  await session.load();
  session.dataAccess.calcDescriptors.add('No type', 'ECG', 'V', 'Slope');
  await session.load();
  void session.units; // asks for the first region of each column
  await session.load();
  expect(session.units).toEqual(['mV', 'mV/s']);
});

test('a signal keeps its place when its last calculation is gone', async () => {
  await showTwoRegions();
  const { dataAccess, structure, table } = session;
  const { calcDescriptors } = dataAccess;
  calcDescriptors.add('No type', 'ECG', 'V', 'Written on regions that are gone');
  calcDescriptors.remove('No type', 'ECG', 'V', 'Mean');
  expect(table.table2D.cells.map(row => row.map(({ type }) => type))).toEqual([
    ['empty', 'summary'],
    ['empty', 'value'],
    ['empty', 'value'],
  ]);
  const { columnWidths } = table.table2D;
  expect(structure.getRegionTypeNumColumns('No type')).toBe(columnWidths.length);
  expect(structure.getColumnWidth(dataAccess.getTableChannel('ECG', 'No type')!)).toBe(columnWidths[0]);
});

test('what is selected is copied, and the table is written to a file in three forms', async () => {
  await showTwoRegions();
  const { project, dataAccess, recording } = session;
  const { selection } = dataAccess.uiState;
  const cells = () => dataAccess.data.world!;
  const cellAt = (row: number, column: number) => cells()[row]![column] as ValueCell;
  const values = [meansOf(0), meansOf(1)].map(means => means.map(text));
  const rows = [0, 1].map(row => values.map(ofSignal => ofSignal[row]!));
  const summary = [0, 1].map(signal => text(mean(meansOf(signal))));
  const { name: recordingName } = recording;

  cellAt(1, 0).onSelect();
  expect(assemble2DTableForSelection(project)).toEqual([[rows[0]![0]]]);
  cellAt(1, 0).onStartDrag();
  cellAt(2, 1).onMouseMove();
  cellAt(2, 1).onEndDrag();
  expect([cellAt(2, 0).getIsSelected(), assemble2DTableForSelection(project)]).toEqual([true, rows]);
  const [info] = dataAccess.regionTypeInfos;
  selection.setChannel(info!.allChannelsList[1]!);
  const emg = [
    ['', '', 'No type'],
    ['', '', 'EMG'],
    ['', '', 'Mean'],
    ['', '', 'mV'],
    ['No group:', 'Mean', summary[1]],
    ...rows.map(row => ['', recordingName, row[1]]),
  ];
  expect(assemble2DTableForSelection(project)).toEqual(emg);

  dataAccess.groupDisplayOptions.uaSetGroupExpanded('No group', false);
  const write = async (form: Parameters<typeof exportTableDataToFile>[2]) => {
    const file = `${getHost().facts.documents}/table.csv`;
    const isWritten = exportTableDataToFile(project, file, form);
    await isWritten;
    return getHost().readText(file).trimEnd().split(/\r?\n/);
  };
  expect((await write('as-displayed')).slice(1)).toEqual([
    ',,ECG,EMG',
    ',,Mean,Mean',
    ',,mV,mV',
    `No group:,Mean,${summary}`,
  ]);
  expect(await write('graphpad')).toEqual([
    ',No group No type ECG Mean mV,No group No type EMG Mean mV',
    ...rows.map(row => `${recordingName},${row}`),
  ]);
  const flat = await write('flattened');
  expect(flat).toHaveLength(5);
  expect(flat[1]).toMatch(new RegExp(`^No group,No subject,${recording.id},No type,0,[0.]+,0,0?.50*,ECG,V,Mean,`));
  expect(Number(flat[1]!.split(',').at(-1)) * 1000).toBeCloseTo(meansOf(0)[0]!, 6);
});

test('every block of columns has the same rows, however few regions a type has', async () => {
  const { recording, project, regions, dataAccess } = session;
  const { dataset } = recording;
  const { prototypes } = project.getProjectModelById(kRegionsViewService) as RegionsProjectModel;
  const [typeA, typeB] = ['A', 'B'].map(type => prototypes.create(type).id);
  dataset.subjects.setMultiSubject(true);
  const signals = dataset.signals.recorded;
  for (const signal of signals) signal.setSubject(new SubjectDescriptor(signal === signals[0] ? 'P' : 'Q'));
  project.groups.uaCreateGroup({ groupId: 'g', name: 'Group', showProperties: false });
  project.groups.get('g')!.uaAddSubjectToGroup(new SubjectDescriptor('P'));
  await sample(2);
  const add = (id: string, type: string, ...of: number[]) => {
    const set = SignalSet.create(
      dataset,
      of.map(index => signals[index]!.id),
    );
    regions.createRegion(id, at(0, 0), at(0, 1000), set, type);
  };
  add('1', typeA!, 0, 1);
  add('2', typeA!, 0);
  add('3', typeB!, 1);
  session.show();
  await session.load();
  const draw = () =>
    session.table.table2D.cells.map(row =>
      row.map(cell =>
        cell.type === 'value' ? cell.id.regionId : cell.type === 'empty' ? '' : cell.id.summaryCalcName,
      ),
    );
  // The signals of type A, that of type B. Subject P has the first signal, Q the second.
  expect(draw()).toEqual([
    ['Mean', 'Mean', 'Mean'],
    ['1', '', ''],
    ['2', '', ''],
    ['Mean', 'Mean', 'Mean'],
    ['', '1', '3'],
  ]);
  void dataAccess.uaSetEnabledRegion('A', false);
  expect(draw()).toEqual([['Mean'], ['Mean'], ['3']]);
  void dataAccess.uaSetEnabledRegion('A', true);
  const { columnWidths, rowHeights } = session.table.table2D;
  expect([columnWidths, new Set(rowHeights)]).toEqual([[112, 112, 112], new Set([24])]);
  expect(session.shown[0]!.slice(1)).toEqual(['', '']); // nobody in the group has these signals

  dataAccess.groupDisplayOptions.uaSetGroupExpanded('Group', false);
  signals[1]!.setSubject(new SubjectDescriptor('R'));
  expect(draw()).toEqual([
    ['Mean', 'Mean', 'Mean'],
    ['Mean', 'Mean', 'Mean'],
    ['', '1', '3'],
  ]);
  await session.load();
  expect(session.shown[2]).toEqual(session.shown[1]!.slice(1));
  expect(dataAccess.subjectsContainingRegions.map(({ name }) => name)).toEqual(['p', 'r']);

  // The names of the groups keep their rows, so that those of the subjects stand beside their own values.
  void dataAccess.uaSetEnabledItem('Mean', false);
  expect(draw()).toEqual([
    ['', '', ''],
    ['', '', ''],
    ['', '1', '3'],
  ]);
  const { structure } = session.table;
  const heights = structure
    .getGroupBlocks(dataAccess.regionTypeInfos[0]!)
    .map(({ group }) => structure.getGroupBlockHeightPixels(group, dataAccess.regionTypeInfos[0]!));
  expect(heights).toEqual([24, 48]);
});

test('cycles are found as the settings of their signal say', async () => {
  await sample(9);
  const { dataset } = session.recording;
  const set = SignalSet.create(dataset, 'ECG');
  session.regions.createRegion('a', at(0, 0), at(0, 8900), set);
  session.show();
  await session.load();
  const { calcDescriptors } = session.dataAccess;
  void calcDescriptors.uaAdd('No type', 'ECG', 'V', 'Cycle Count');
  const count = async () => {
    await session.load();
    await vi.waitFor(() => expect(session.shown[1]![1]).not.toBe(''));
    return Number(session.shown[1]![1]);
  };
  const beats = await count();
  const settings = calcDescriptors.settingsDescriptors.all.find(
    ({ descriptor }) => descriptor.category !== 'Statistics',
  )!.settings as TableCyclicMeasurementsSettings;
  const apply = async (change: unknown) => {
    await engine.settle();
    await change;
  };
  // The general preset would count the T waves, too.
  expect([settings.activePreset, settings.value, beats]).toEqual(['Heart - ECG', 1.3, 11]);
  await apply(settings.uaUpdatePreset('General - Simple threshold'));
  await apply(settings.uaUpdateValue(100));
  await apply(settings.uaUpdateValue(1000));
  expect(await count()).toBe(0);
  await apply(session.history.undo());
  expect([settings.value, session.history.currentPositionIndex]).toEqual([0, 1]);
  await apply(session.history.undo());
  expect(await count()).toBe(beats);

  await apply(settings.uaUpdateValue(4));
  await apply(settings.uaUpdatePreset('General - Peaks'));
  await apply(settings.uaUpdateValue(2.5));
  await apply(session.history.undo());
  await apply(settings.uaUpdatePreset('Heart - Pulse'));
  const { value } = settings;
  await apply(settings.uaUpdatePreset('Heart - ECG'));
  expect([value, settings.value]).toEqual([findCyclePreset('Heart - Pulse').value, 4]);

  // From before peak heights had the scale of today.
  await apply(settings.uaUpdateValue(2));
  const { hasFormerHeights: _, ...record } = writeUserAction(
    session.history.actions.at(-1)!,
    new PersistenceContextImpl(),
  );
  const former = readUserAction({ ...record, value: 6, original: 3 }) as SetTableCMDetectionAction;
  former.project = session.project;
  await apply(former.do());
  const done = settings.value;
  await apply(former.undo());
  expect([done, settings.value]).toEqual([2.6, 1.3]);
});

test('a recording that gets another name keeps its place in the table', async () => {
  await showTwoRegions();
  const { dataAccess, project } = session;
  (dataAccess.data.world![1]![0] as ValueCell).onSelect();
  void dataAccess.uaSetCellInclusion(dataAccess.subjectsContainingRegions[0]!, 'EMG', false);
  await project.uaSetRecordingName(project.recordings.recordingHolders[0]!, 'Rat 3');
  const { id } = session.recording;
  expect([
    dataAccess.cellsAreIncluded(id, '', 'EMG'),
    dataAccess.uiState.selection.activeCell?.subject.recordingId,
  ]).toEqual([false, id]);
});

test('a table that was hidden is filled again when it is shown, and shows its panel', async () => {
  await showTwoRegions();
  const { shown, dataAccess, tableProject } = session;
  const { calculations } = dataAccess.regionTypeInfos[0]!.allChannelsList[0]!;
  calculations[0]!.setDecimalPlaces(3);
  expect(mainWindow.uiStore.idOfActiveProperties).toBe('Table Properties');
  tableProject.uaSetViewVisible(false);
  expect([dataAccess.data.allRangeCalcs.length, session.table.table2D.cells.length]).toEqual([0, 0]);
  tableProject.setViewVisible(true, false);
  expect(mainWindow.uiStore.idOfActiveProperties).not.toBe('Table Properties');
  session.show();
  await session.load();
  expect([session.units, session.shown]).toEqual([['mV', 'mV'], shown]);
  tableProject.setViewVisible(true); // once more: it goes on as it is
  expect(session.shown).toEqual(shown);
});
