/*
 * Exercises the model of the region panels on a chart run by a test engine: typed times, naming a
 * type, tags, a block that is still being recorded, and export. Before each test a region is laid
 * over ticks 500 to 1500 of block 1 and a model is made for it. The tests then act on the model
 * and look at the region and at the undo history. `ends` and `messages` read the shared `region`
 * and `model` when called, so a test may replace both.
 */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { getProject, getProjectOrThrow } from 'libs/varn-project/project-access';
import type { Region } from 'libs/varn-regions/region';
import { kNewType, kNoType } from 'libs/varn-regions/regions-interfaces';
import { type ChartWithRegions, openChartWithRegions } from 'libs/varn-regions/testing/chart-with-regions';
import { cast, partialImpl } from 'libs/varn-testing/partial-impl';
import { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { setShell } from 'shell/page/current-shell';
import type { Shell } from 'shell/page/shell';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RegionPropertiesModel } from './region-properties-model';

let engine: TestEngine;
let chart: ChartWithRegions;
let projectModel: RegionsProjectModel;
let region: Region;
let model: RegionPropertiesModel;
beforeEach(async () => {
  engine = startEngine();
  // Takes a function because this test's `projectModel` is made only on the next line, from the
  // project that is open by then.
  chart = await openChartWithRegions(engine, () => projectModel);
  projectModel = new RegionsProjectModel(getProjectOrThrow());
  region = chart.addRegion('a', at(1, 500), at(1, 1500));
  const { regions } = chart;
  // The region has to be added before this, because the constructor keeps the region that is
  // active at that moment.
  model = new RegionPropertiesModel(
    partialImpl<RegionsProjectModel>({
      prototypes: projectModel.prototypes,
      // A getter, so that the model finds the current region on each read and not the one of the
      // setup.
      get activeEditRegion() {
        return regions.currentRegion;
      },
    }),
  );
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

/**
 * In ticks, of which 1000 make a second here: 0.5 s reads as 500.
 */
const ends = () => [region.leftTickPos.offsetInBlock, region.rightTickPos.offsetInBlock];
const messages = () => [model.timeInputsValidity.start.message, model.timeInputsValidity.end.message];

/** The region lies between 0.5 s and 1.5 s of a block of 2 s. */
test.each([
  { name: 'an earlier start', change: () => model.setStartTime(0), found: [0, 1500], said: ['', ''] },
  { name: 'a later end', change: () => model.setEndTime(2), found: [500, 2000], said: ['', ''] },
  { name: 'a length', change: () => model.setLength(0.25), found: [500, 750], said: ['', ''] },
  {
    name: 'a start after the end',
    // 1.6 s is tick 1600, past the end at 1500. The order is wrong for both edges, so both get a
    // message.
    change: () => model.setStartTime(1.6),
    found: [500, 1500],
    said: ['Start time must be before the end time', 'End time must be after the start time'],
  },
  {
    name: 'an end after that of the block',
    // 2.5 s is tick 2500 in a block of 2000. The edges are in order, so the start has nothing to
    // report.
    change: () => model.setEndTime(2.5),
    found: [500, 1500],
    said: ['', 'End time must be less than 2 s'],
  },
])('of typed times, $name', ({ change, found, said }) => {
  // Each case begins with the fresh region of the setup. The length of 0.25 s is added to the
  // start at 0.5 s, which puts the end at 0.75 s, tick 750.
  change();
  expect(ends()).toEqual(found);
  expect(messages()).toEqual(said);
});

// The end of 0.2 s is refused because the region starts at 0.5 s. The start of 0.1 s is then
// accepted and the refused end forgotten, so the end is still at 1500.
test('a time is checked against the region as it is, not against what was refused', () => {
  model.setEndTime(0.2);
  model.setStartTime(0.1);
  expect([ends(), messages()]).toEqual([
    [100, 1500],
    ['', ''],
  ]);
  const steps = chart.history.actions.length;
  // The end lies at 1.5 s already, so nothing is set and the history gets no further step.
  model.setEndTime(1.5);
  expect(chart.history.actions).toHaveLength(steps);
});

test('a region keeps its type until the new one has a name', async () => {
  const { prototypes } = projectModel;
  const [baseline] = ['Baseline', 'Rest'].map(name => prototypes.create(name));
  void region.uaSetType(baseline?.id ?? '');
  const { history } = chart;
  const say = () => [model.shownTypeId === kNewType ? 'naming' : 'chosen', region.type, history.actions.length];
  // Counted after the first type was set, so the lines below can show that beginning and leaving
  // the naming add no step.
  const [, , steps] = say();
  model.onTypeIdSelected(kNewType);
  expect(say()).toEqual(['naming', 'Baseline', steps]);
  model.onTypeNameInputBlur();
  expect(say()).toEqual(['chosen', 'Baseline', steps]);

  model.onTypeIdSelected(kNewType);
  model.onTypeNameInputCommitted('Rest');
  // The count is cut off, since choosing a type is a step of its own, the one that is undone next.
  expect(say().slice(0, 2)).toEqual(['chosen', 'Rest']);
  await history.undo();
  expect(region.type).toBe('Baseline');

  region.setType(kNewType); // as one is made from a selection
  // This time the region itself has the "new" type, not just the picker, so leaving the field
  // without a name falls back to no type.
  model.onTypeNameInputBlur();
  expect(region.typeId).toBe(kNoType);
});

test('a tag is added once, and not to a region that was removed while it was typed', () => {
  const { history, regions } = chart;
  const steps = history.actions.length;
  // The second 'drug' finds the tag in place and adds no step.
  for (const name of ['drug', 'drug']) model.onAddTag({ name });
  expect([region.tags.map(({ name }) => name), history.actions.length]).toEqual([['drug'], steps + 1]);
  regions.deleteRegion(region.id);
  model.onAddTag({ name: 'late' });
  expect(history.actions).toHaveLength(steps + 1);
});

test('in the block that is being recorded an end may lie ahead', async () => {
  await chart.run.sample(true);
  await engine.clock.advance(1);
  region = chart.addRegion('b', at(2, 100), at(2, 500));
  const { regions } = chart;
  // A model stays with the region it was made for, so the second region needs its own.
  model = new RegionPropertiesModel(partialImpl<RegionsProjectModel>({ activeEditRegion: regions.currentRegion }));
  // 5 s is tick 5000, far past what has been recorded; a block that is filling sets no upper
  // limit.
  model.setEndTime(5);
  expect(ends()).toEqual([100, 5000]);
  await chart.run.sample(false);
});

test('the data of the region are exported as text', () => {
  const saveFile = vi.fn(async () => ({}));
  setShell(partialImpl<Shell>({ dialogs: { saveFile } }));
  // The partial access of the setup has no `project`, which the export passes on to the dialog.
  cast<{ project: unknown }>(model.regionAccess).project = { ...getProject(), createSession: () => {} };
  model.onExportRegion();
  expect(saveFile.mock.calls).toMatchObject([
    [{ defaultPath: `*/${chart.recording.name}-No type`, filters: [{ extensions: ['txt'] }] }],
  ]);
});
