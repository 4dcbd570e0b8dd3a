// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import type { ProjectUserActionV2 } from 'libs/undohistory/index';
import { readUserAction } from 'libs/undohistory/stored-actions';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import { getProject, getProjectOrThrow } from 'libs/varn-project/project-access';
import { DatasetRegions } from 'libs/varn-regions/dataset-regions';
import { createRegionType, RegionTypePicker, renameRegionType } from 'libs/varn-regions/region-type-utilities';
import { kNewType, kNoType } from 'libs/varn-regions/regions-interfaces';
import { type ChartWithRegions, openChartWithRegions } from 'libs/varn-regions/testing/chart-with-regions';
import { cast } from 'libs/varn-testing/partial-impl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PrototypeRegions } from './prototype-regions';
import { AddSearchTagInRegionsViewAction } from './region-search-actions';
import { RegionsProjectModel } from './regions-project-model';

preparePageForPopups();

let engine: TestEngine;
let chart: ChartWithRegions;
let model: RegionsProjectModel;
// The chart gets a function instead of the model, because the model is made after the chart is
// opened and some tests later put another one in the same variable. `onCreate` is called by hand
// so that the search store knows the project's recordings.
beforeEach(async () => {
  engine = startEngine();
  chart = await openChartWithRegions(engine, () => model);
  model = new RegionsProjectModel(getProjectOrThrow());
  model.onCreate(getProjectOrThrow());
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

const names = () => model.prototypes.types.map(({ type }) => type);

test('regions show their type, and lose it while it is deleted', async () => {
  const { history, addRegion } = chart;
  const region = addRegion('a', at(0, 100), at(0, 500));
  const other = addRegion('b', at(0, 100), at(0, 500));
  const [work, rest] = ['Work', 'Rest'].map(name => createRegionType(name, model.prototypes)!);
  // A name in use gives back the id of the type that has it. A blank name and the two reserved
  // entries of the picker give undefined.
  expect(createRegionType('Work', model.prototypes)).toBe(work);
  for (const name of [' ', kNoType, kNewType]) expect(createRegionType(name, model.prototypes)).toBeUndefined();
  region.uaSetType(work!);
  other.uaSetType(rest!);
  expect(history.actions.at(-1)).toMatchObject({
    shortDescription: 'Change region type',
    longDescription: 'From none to Rest',
  });
  region.prototype.uaUpdateName('Effort');
  region.prototype.uaUpdateColor(2);
  expect([region.type, region.tagsIncludingType.at(-1)?.name, names()]).toEqual([
    'Effort',
    'Effort',
    ['Effort', 'Rest', kNoType],
  ]);

  model.prototypes.uaDelete(work!);
  expect([region.typeId, region.type, other.type]).toEqual([kNoType, kNoType, 'Rest']);
  // As after a crash
  const record = JSON.parse(JSON.stringify(writeUserAction(history.actions.at(-1)!, new PersistenceContextImpl())));
  const action = readUserAction(record) as ProjectUserActionV2;
  // The JSON text cannot carry the project, so the action is given it before `undo()`.
  action.setActionSubject(getProject()!);
  action.undo();
  // Name and colour come back as they were at the deletion, but the place in the list does not:
  // the type was first and now follows 'Rest'.
  expect([region.type, region.prototype.colorIndex, names()]).toEqual(['Effort', 2, ['Rest', 'Effort', kNoType]]);
  // Unlike `createRegionType`, which returns the existing id, `create` throws on a name in use.
  expect(() => model.prototypes.create('Rest')).toThrow("type 'Rest' already exists");
});

test('a recording brings the types of its regions into another project', () => {
  const [a, b] = ['a', 'b'].map(id => chart.addRegion(id, at(0, 100), at(0, 500)));
  const [work, rest] = ['Work', 'Rest'].map(name => model.prototypes.create(name, 3));
  a!.setType(work!.id);
  b!.setType(rest!.id);
  const stored = JSON.parse(JSON.stringify(chart.regions.write()));

  model = new RegionsProjectModel(getProjectOrThrow());
  model.onCreate(getProjectOrThrow());
  const own = model.prototypes.create('Rest', 1);
  const regions = DatasetRegions.read(stored);
  const shown = () => regions.items.map(({ type, prototype }) => [type, prototype.colorIndex]);
  expect(shown()[0]).toEqual([kNoType, expect.anything()]);
  const action = { type: 'AddRecordingToProjectAction' as const, recording: { id: 'x', dataset: { regions } } };
  // 'Work' is new here and comes in with its colour 3. 'Rest' is matched by name, so its region
  // takes the project's own type with colour 1, not the 3 that it was stored with.
  model.onAction(action, { type: 'do' });
  expect([names(), shown()]).toEqual([
    ['Rest', 'Work', kNoType],
    [
      ['Work', 3],
      ['Rest', 1],
    ],
  ]);
  // The rename shows what the regions hold on to: the second one follows to 'Pause' because it now
  // has the id of `own`, while 'Work' kept the id from its first project.
  own.setType('Pause');
  const record = JSON.parse(JSON.stringify(model.prototypes.write()));
  model.prototypes = PrototypeRegions.read(record, model);
  expect(regions.items.map(({ type }) => type)).toEqual(['Work', 'Pause']);
  expect(regions.typesInUse.map(({ id }) => id)).toEqual([work!.id, own.id]);
});

test('a recording out of a copy of the project keeps the names that its types were given there', () => {
  const [rest, exercise] = ['Rest', 'Exercise'].map(name => model.prototypes.create(name));
  const project = JSON.parse(JSON.stringify(model.prototypes.write()));
  // From here on the types in `project` and those of the recording share ids but differ in name:
  // 'Rest' becomes 'Standing' under its old id, and the new 'Rest' gets an id of its own.
  void rest!.uaUpdateName('Standing');
  void exercise!.uaUpdateName('Cold water');
  const types = { rest, exercise, newRest: model.prototypes.create('Rest') };
  for (const [id, type] of Object.entries(types)) chart.addRegion(id, at(0, 100), at(0, 500)).setType(type!.id);
  const stored = JSON.parse(JSON.stringify(chart.regions.write()));

  // The id of 'Standing' now stands for 'Rest' again, so a match by id alone would turn the first
  // region into 'Rest'. The renamed types have to come in as types of their own, while `newRest`
  // joins 'Rest' by its name.
  model.prototypes = PrototypeRegions.read(project, model);
  const regions = DatasetRegions.read(stored);
  const action = { type: 'AddRecordingToProjectAction' as const, recording: { id: 'x', dataset: { regions } } };
  const ids: string[][] = [];
  for (const phase of ['do', 'undo', 'redo'] as const) {
    model.onAction(action, { type: phase });
    if (phase === 'undo') continue;
    expect(regions.items.map(({ id, type }) => `${id}: ${type}`)).toEqual([
      'rest: Standing',
      'exercise: Cold water',
      'newRest: Rest',
    ]);
    expect(names()).toEqual(['Rest', 'Exercise', 'Standing', 'Cold water', kNoType]);
    ids.push(regions.items.map(({ typeId }) => typeId));
  }
  // Later steps know the types by them.
  expect(ids[1]).toEqual(ids[0]);
});

test('a type that gets the name of another one becomes that one, until it is undone', async () => {
  const { history, addRegion } = chart;
  // The two names differ in case alone, and both can exist side by side.
  const [typed, rest] = ['rest', 'Rest'].map(name => model.prototypes.create(name));
  const regions = [typed, rest].map(type => {
    const region = addRegion(`of ${type!.type}`, at(0, 100), at(0, 500));
    region.setType(type!.id);
    return region;
  });
  const look = () => [regions.map(({ type }) => type), names()];
  const before = look();
  // The spaces are cut off before the name is looked up. 'Rest' is found, so the type 'rest'
  // leaves the list and its region shows the other type.
  renameRegionType(' Rest ', typed!);
  expect(look()).toEqual([
    ['Rest', 'Rest'],
    ['Rest', kNoType],
  ]);
  // The first region now reaches the merged type through `prototype`, so one rename shows on both,
  // and deleting by the id of `rest` takes the type from both.
  renameRegionType('Pause', regions[0]!.prototype);
  expect(regions.map(({ type }) => type)).toEqual(['Pause', 'Pause']);
  model.prototypes.uaDelete(rest!.id);
  expect(regions.map(({ type }) => type)).toEqual([kNoType, kNoType]);
  // The names label the three steps, latest first; the loop just counts them. The last undo has to
  // split the merged types again.
  for (const _ of ['delete', 'rename', 'merge']) await history.undo();
  expect(look()).toEqual(before);
  // Where `createRegionType` returns undefined for this reserved name, a rename goes through with
  // a number added to it.
  renameRegionType(kNoType, rest!);
  expect(regions[1]!.type).toBe(`${kNoType} (1)`);
});

test('undoing the addition of a recording takes its types away again', () => {
  chart.addRegion('a', at(0, 100), at(0, 500)).setType(model.prototypes.create('Work').id);
  const regions = DatasetRegions.read(JSON.parse(JSON.stringify(chart.regions.write())));
  model = new RegionsProjectModel(getProjectOrThrow());
  const action = { type: 'AddRecordingToProjectAction' as const, recording: { id: 'x', dataset: { regions } } };
  // The second undo shows that the redo noted the brought types anew, as the first undo had
  // dropped that note.
  for (const phase of ['do', 'undo', 'redo', 'undo'] as const) {
    model.onAction(action, { type: phase });
    expect(names()).toEqual(phase === 'undo' ? [kNoType] : ['Work', kNoType]);
  }
});

test('types and the search are stored with the project', () => {
  model.prototypes.create('Work', 3);
  model.regionsViewStore.regionsSearch.addTag({ name: 'Work', type: 'REGION' });
  const record = JSON.parse(JSON.stringify(model.write(createSerialize(new PersistenceContextImpl()))));
  // The keys are part of the stored form, and their order is that of the object built in `write`.
  expect(Object.keys(record)).toEqual(['prototypes', '_regionsViewStore', '_typeId_', 'version']);
  const read = RegionsProjectModel.read(getProject()!, record, createDeserialize(new PersistenceContextImpl()));
  expect(read.prototypes.items[0]).toMatchObject({ id: model.prototypes.items[0]!.id, type: 'Work', colorIndex: 3 });
  expect(read.regionsViewStore.regionsSearch.searchTags).toMatchObject([{ name: 'Work', type: 'REGION' }]);
});

test('regions are found by tags: one of each kind', () => {
  const { addRegion, dataset } = chart;
  const { displayName } = dataset.signals.all[0]!;
  const search = model.regionsViewStore.regionsSearch;
  // Both calls with 'Work' give the same id, so `a` and `b` share one type. Their signal indices
  // differ, which lets the CHANNEL search tell them apart.
  addRegion('a', at(0, 100), at(0, 500), [0]).setType(createRegionType('Work', model.prototypes)!);
  addRegion('b', at(0, 600), at(0, 900), [1]).setType(createRegionType('Work', model.prototypes)!);
  addRegion('c', at(1, 100), at(1, 500), [0]).addTag('calm');
  const find = (...tags: string[]) => {
    search.setSearchTags(tags.map(text => ({ type: text.split(':')[0] as 'REGION', name: text.split(':')[1]! })));
    return search.regionResults.map(({ id }) => id).join('');
  };
  dataset.metadata.addTag({ name: 'pilot', type: 'GENERAL' });
  // Tags of one kind are alternatives, while different kinds must hold together: 'Work' or 'calm'
  // finds a, b and c, and adding the channel of signal 0 leaves a and c. Without tags nothing is
  // found, and 'not set' as the subject matches the three regions here.
  expect([
    find(),
    find('GROUP:Work'),
    find('REGION:Work'),
    find('REGION:Work', 'REGION:calm'),
    find('REGION:Work', 'REGION:calm', `CHANNEL:${displayName}`),
    find('GENERAL:Work'),
    find('GENERAL:pilot', 'REGION:calm'),
    find('SUBJECT:not set'),
    find('SUBJECT:Rat'),
  ]).toEqual(['', '', 'ab', 'abc', 'ac', '', 'c', 'abc', '']);
  const tag = { name: 'Work', type: 'REGION' as const };
  search.setSearchTags([]);
  const action = new AddSearchTagInRegionsViewAction({ project: getProjectOrThrow(), inputs: { tag } });
  action.do();
  expect(search.searchTags).toEqual([tag]);
  action.undo();
  expect(search.searchTags).toEqual([]);
});

test('a type is chosen, or a new one is named', async () => {
  const [choose, name] = [vi.fn(), vi.fn()];
  const types = [
    { id: '1', type: 'Work' },
    { id: kNoType, type: kNoType },
  ];
  const picker = (id: string, type: string) => (
    <RegionTypePicker selected={{ id, type }} types={types} onSelected={choose} onCommitted={name} autoFocus={false} />
  );
  const { rerender } = renderInTheme(picker('1', 'Work'));
  const list = cast<HTMLSelectElement>(screen.getByTestId('region-type-dropdown'));
  expect([...list.options].map(({ text }) => text)).toEqual([kNewType, 'Work', kNoType]);
  await userEvent.selectOptions(list, kNewType);
  expect(choose.mock.calls).toEqual([[kNewType]]);
  rerender(picker(kNewType, kNoType));
  // Plays the parent that selects the new type once it is named, which swaps the text field for
  // the list.
  name.mockImplementation(() => rerender(picker('1', 'Work')));
  // The space in front and the no-break space at the end are both cut off before the name is
  // committed.
  await userEvent.type(screen.getByPlaceholderText('Define the region type'), ' Rest\u00a0{Enter}');
  expect(name.mock.calls).toEqual([['Rest']]);
  // The text field that had the focus is gone, so the list has to take it over, even with
  // `autoFocus` off.
  expect(document.activeElement).toBe(screen.getByTestId('region-type-dropdown'));
});
