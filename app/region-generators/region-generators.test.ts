/*
 * Fills a RegionGeneratorList with generators and checks which regions a chart on a test engine
 * then has. beforeEach puts a new engine, chart and list into the shared variables, so no test
 * depends on what another left behind. A test adds generators, often made by every or aroundEach,
 * changes the data, the list or the history, and compares the regions, often as the short strings
 * that places gives. The first imports are there for their effect: the class in time-generator,
 * for one, registers itself through its decorator when its module is loaded.
 */
import './time-generator';
import './annotation-generator';
import './dataset-regions-generator';
import { RecordMode, UnitPrefix } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { DeleteSelectionUserAction } from 'libs/varn-recordings/delete-selection-action';
import type { Recording } from 'libs/varn-recordings/recording';
import { DatasetRegions } from 'libs/varn-regions/dataset-regions';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { type ChartWithRegions, openChartWithRegions } from 'libs/varn-regions/testing/chart-with-regions';
import { Selection } from 'libs/varn-selection/selection';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { makeWaveformCalculation } from 'services/stimulator-view/stimulator-calculation';
import { StimulatorPreviewDataset } from 'services/stimulator-view/stimulator-preview-dataset';
import { loadShippedWaveformsHere } from 'services/stimulator-view/testing/load-waveforms';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Condition } from './conditions/annotation-conditions';
import {
  getSyntheticRegions,
  getSyntheticRegionsAtPosition,
  getSyntheticRegionsInRange,
  regionFromSyntheticRegionId,
} from './generate';
import { defaultGenerator, type RegionGenerator } from './region-generator';
import { RegionGeneratorList } from './region-generator-list';
import {
  getGeneratedRegionId,
  getGeneratorName,
  isSyntheticRegionId,
  makeSyntheticRegionId,
} from './synthetic-region-id';

/**
 * Set anew before each test; the helpers below read them when they are called, not when they are
 * defined.
 */
let engine: TestEngine;
let chart: ChartWithRegions;
let list: RegionGeneratorList;
beforeEach(async () => {
  engine = startEngine();
  chart = await openChartWithRegions(engine);
  list = new RegionGeneratorList();
  // The list is given a project to register with, so a partial one whose two methods do nothing is
  // enough.
  list.initialize(partialImpl<FullProject>({ register: () => {}, unregister: () => {} }));
});
afterEach(async () => {
  // In the reverse order of the setup: the regions go while their engine still runs.
  chart.regions.dispose();
  await engine.stop();
  vi.unstubAllGlobals();
});

const seconds = (duration: number) => ({ duration, unit: 's' });
/**
 * Kind and name stay as defaultGenerator gives them, and tests rely on both: the data are read as
 * those of the kind 'time', and the name is 'Generator'.
 */
const every = (offset: number, length: number, period: number): RegionGenerator => ({
  ...defaultGenerator(),
  generatorData: { offset: seconds(offset), length: seconds(length), period: seconds(period) },
});
/**
 * The end is given without its block, as a region lies within one. From 500 to 1000 in the second
 * block reads '1:500-1000'.
 */
const places = () =>
  chart.regions.allRegions.map(
    ({ leftTickPos: left, rightTickPos: right }) => `${left.blockIndex}:${left.offsetInBlock}-${right.offsetInBlock}`,
  );

/** Two blocks of 2000 ticks, a thousand in a second. */
test.each([
  { name: 'with gaps', times: [0, 0.5, 0.8], found: ['0-500', '800-1300'] },
  { name: 'one after the other, none beyond the end', times: [0.5, 0.6, 0.6], found: ['500-1100', '1100-1700'] },
  { name: 'overlapping, also before the offset', times: [0.5, 1.2, 0.4], found: ['100-1300', '500-1700'] },
  {
    name: 'at a third of a second',
    times: [0, 1 / 3, 1 / 3],
    found: ['0-333', '333-667', '667-1000', '1000-1333', '1333-1667', '1667-2000'],
  },
  { name: 'none for a period of nothing', times: [0, 1, 0], found: [] },
])('regions at regular times, $name', ({ times: [offset = 0, length = 0, period = 0], found }) => {
  // With offset 500, length 1200 and period 400, one step back begins at 100 and fits, two steps
  // back would begin at -300, and one step on would end at 2100. That leaves 100-1300 and
  // 500-1700.
  list.addGenerator(every(offset, length, period));
  // Counting begins anew in each block, so both must hold the same places.
  expect(places()).toEqual([0, 1].flatMap(block => found.map(place => `${block}:${place}`)));
});

test('a region is the same object until something about it changes, and belongs to the ticks before its end', () => {
  const { regions } = chart;
  list.addGenerator(every(0, 1, 1));
  const [first, second] = regions.allRegions;
  // Tick 1000 ends the first region and starts the second; the end is exclusive, so only the
  // second has it.
  expect(regions.findRegionsAtPosition(at(0, 1000))).toEqual([second]);
  expect(regions.findRegionsInRange(at(0, 100), at(0, 900))).toEqual([first]);
  expect(regions.getRegion(first!.id)).toBe(first);
  // Adds one region to each of the two blocks, 4 + 2 = 6. The first generator has not changed, so
  // its regions must still be the same objects.
  list.addGenerator({ ...every(0, 2, 2), name: 'Other' });
  expect(regions.allRegions[0]).toBe(first);
  expect(regions.allRegions).toHaveLength(6);
  // Goes by the name of the generator. The two regions of 'Other' remain, and the id of a region
  // that is gone finds nothing.
  void list.uaEnableGenerator('Generator', false);
  expect(regions.allRegions).toHaveLength(2);
  expect(regions.getRegion(first!.id)).toBeUndefined();
});

test('regions are made for a part of the recording, for a place, and for an id', () => {
  const { dataset } = chart;
  const ofSecond = every(0, 1, 1);
  const starts = (found: readonly ReadonlyRegion[]) =>
    found.map(({ leftTickPos: { blockIndex, offsetInBlock } }) => `${blockIndex}:${offsetInBlock}`);
  // Begins inside the region 1000-2000 and ends on the first tick of the next block. Touching the
  // range is enough, so both regions are found whole.
  const window = { left: at(0, 1500), right: at(1, 0) };
  expect(starts(getSyntheticRegionsInRange(ofSecond, dataset, window))).toEqual(['0:1000', '1:0']);
  const inPlace = (generator: RegionGenerator, tick: number) =>
    starts(getSyntheticRegionsAtPosition(at(0, tick), generator, dataset));
  // Tick 400 lies before the offset of 500, and a region one period earlier would begin at -500,
  // outside the block.
  expect([inPlace(ofSecond, 1000), inPlace(every(0.5, 1, 1), 400)]).toEqual([['0:1000'], []]);
  // Regions of 30 ticks, one every 10. The three that begin at 10, 20 and 30 hold tick 30; one
  // from 0 would end there and so not hold it.
  expect(inPlace(every(0.01, 0.03, 0.01), 30)).toEqual(['0:10', '0:20', '0:30']);

  const all = getSyntheticRegions(ofSecond, dataset);
  expect(starts(all)).toEqual(['0:0', '0:1000', '1:0', '1:1000']);
  const find = (generator: RegionGenerator) => regionFromSyntheticRegionId(all[1]!.id, generator, dataset);
  // The id belongs to 1000-2000. With an offset of 100 a block has only 100-1100, so nothing fits
  // the id, and under another generator name it fails because the id itself holds the name.
  expect([find(ofSecond)?.id, find(every(0.1, 1, 1)), find({ ...ofSecond, name: 'Other' })]).toEqual([
    all[1]!.id,
    undefined,
    undefined,
  ]);
});

test('regions cover the signals of the names given, where a recording has any', () => {
  const [, second] = chart.dataset.signals.all;
  // A name that the recording lacks is passed over as long as another one is found. If none is
  // found, as for 'Elsewhere', no region is made, so both regions here come from this generator.
  list.addGenerator({ ...every(0, 2, 2), signals: [second!.displayName, 'of another recording'] });
  list.addGenerator({ ...every(0, 2, 2), name: 'Elsewhere', signals: ['of another recording'] });
  expect(chart.regions.allRegions.map(({ signalSet }) => signalSet.signals)).toEqual([[second], [second]]);
});

test('what a stimulus looks like is shown without regions', async () => {
  loadShippedWaveformsHere();
  list.addGenerator(every(0, 0.5, 1));
  const waveformCalculationFunction = makeWaveformCalculation('Pulse')!;
  const unit = { unitName: 'V', unitPrefix: UnitPrefix.kNoPrefix };
  const preview = new StimulatorPreviewDataset({ id: '0', waveformCalculationFunction, ...unit });
  preview.startSampling(1000);
  preview.samplingUpdate(3000);
  await engine.settle();
  // The preview has 3000 ticks of data, so the empty list is not for want of room.
  expect([preview.blockLengths, preview.regions.allRegions]).toEqual([[3000], []]);
  await preview.dispose();
});

test('regions come while the data does', async () => {
  list.addGenerator(every(0, 0.5, 1));
  const hasChanged = vi.spyOn(chart.regions, 'onProviderChange');
  await chart.run.sample(true);
  await engine.clock.advance(1.7);
  // What is being recorded is the third block, hence 2. After 1.7 seconds the region 1000-1500 is
  // complete, and the next would begin at 2000.
  expect(places().filter(place => place.startsWith('2'))).toEqual(['2:0-500', '2:1000-1500']);
  expect(hasChanged).not.toHaveBeenCalled(); // or the table would begin anew with each of them
  await chart.run.sample(false);
});

test('regions that come with the data are those that the whole of it gives', async () => {
  // In ticks an offset of 0.5, a length of 4.2 and a period of 1.3: the regions overlap and their
  // places need rounding, so an error where one batch joins the next would show.
  const generator = list.addGenerator(every(0.0005, 0.0042, 0.0013));
  await chart.run.sample(true);
  for (let step = 0; step < 5; step++) {
    await engine.clock.advance(0.3);
    // Reading the regions at each step lets them grow piece by piece with the data, instead of all
    // being made at the end.
    void chart.regions.allRegions.length;
  }
  await chart.run.sample(false);
  await engine.settle();
  const grown = places();
  const first = chart.regions.allRegions[0];
  // Setting an equal copy asks for the regions again, now with all the data there. The places must
  // not differ, and the first region must even be the same object.
  list.setGenerator(0, { ...generator });
  expect([places(), places().length > 3000]).toEqual([grown, true]);
  expect(chart.regions.allRegions[0]).toBe(first);
});

test('what is only monitored gets no regions, and does not count for how many there are', async () => {
  list.addGenerator(every(0, 0.001, 0.001));
  await chart.run.sample(true, RecordMode.kMonitor);
  // Eight seconds would bring 8000 more regions if monitored data counted. The two recorded blocks
  // give 4000, and that number must hold during the monitoring and after it.
  await engine.clock.advance(8);
  const whileMonitoring = places();
  await chart.run.sample(false);
  expect([whileMonitoring.length, places().length, list.generators[0]?.enabled]).toEqual([4000, 4000, true]);
});

test('thousands of regions may lag behind the data, but not beyond the end of the recording', async () => {
  list.addGenerator(every(0, 0.001, 0.001));
  await chart.run.sample(true);
  await engine.clock.advance(1);
  await chart.run.sample(false);
  // Regions may still be missing when sampling stops, so they get time to catch up before they are
  // counted.
  await engine.settle();
  // With one region to a tick, the third block must have as many regions as ticks; one beyond the
  // end would make it too many.
  expect(places().filter(place => place.startsWith('2'))).toHaveLength(chart.dataset.blockLengths[2]!);
});

test('regions around the annotations that meet all conditions', () => {
  const { dataset } = chart;
  const annotations = dataset.annotations.unwrap() as StandardAnnotations;
  for (const [name, tick] of [
    ['Grip', 500],
    [' grip ', 1200],
    ['Release', 900],
    ['Grip 2', 100],
  ] as const) {
    annotations.add(annotations.create(String(tick), at(0, tick), undefined, false, name), true);
  }
  const around = (...conditions: Condition[]) => {
    // Replaces the generator of the call before. At the first call the list is empty and there is
    // nothing to delete.
    list.deleteGenerator(0);
    // From 200 ticks before an annotation to 100 after it: the one at 500 gives 300-600.
    const duration = { start: seconds(-0.2), end: seconds(0.1) };
    const generatorData = { conditions, duration, offset: seconds(0), signals: 'annotation signals' };
    list.addGenerator({ ...defaultGenerator(), generatorType: 'annotation', generatorData });
    return places();
  };
  const name = (test: 'matches' | 'contains' | 'excludes', pattern: string) =>
    ({ target: 'name', test, pattern }) as const;
  expect(around()).toHaveLength(3); // the one at 100 would begin before the block
  // Neither case nor the spaces around a name count, so ' grip ' at 1200 matches too.
  expect(around(name('matches', 'GRIP'))).toEqual(['0:300-600', '0:1000-1300']);
  // Both conditions must hold: each name has an 'r' in it, and excluding 'grip' leaves only
  // 'Release' at 900.
  expect(around(name('contains', 'r'), name('excludes', 'grip'))).toEqual(['0:700-1000']);
  expect(around({ target: 'tag', tags: [{ name: 'x', type: 'GENERAL' }] })).toEqual([]);
});

/**
 * Without conditions, each annotation gives a region if there is room for it in the block.
 */
const aroundEach = (start: number, end: number): RegionGenerator => {
  const duration = { start: seconds(start), end: seconds(end) };
  const generatorData = { conditions: [], duration, offset: seconds(0), signals: 'annotation signals' };
  return { ...defaultGenerator(), generatorType: 'annotation', generatorData };
};

test('an annotation that a drag has left between two ticks lies in its region', () => {
  const annotations = chart.dataset.annotations.unwrap() as StandardAnnotations;
  // Rounded to the nearest tick this would be 501, and the region would begin after its own
  // annotation.
  annotations.add(annotations.create('1', at(0, 500.52)), true);
  list.addGenerator(aroundEach(0, 0.3));
  expect(places()).toEqual(['0:500-800']);
});

test('a region that is made editable keeps the values and the signals of its annotation', async () => {
  const { dataset, regions } = chart;
  await dataset.subjects.uaSetMultiSubject(true);
  // The first two signals share a subject and the third has another, so 'ann' stands for the
  // signals 0 and 1.
  const [first, second, third] = dataset.signals.recorded;
  await first!.uaSetSubject('ann');
  await second!.uaSetSubject('ann');
  await third!.uaSetSubject('carl');
  const annotations = dataset.annotations.unwrap() as StandardAnnotations;
  const [weak, strong] = [300, 500].map((tick, place) => {
    const ofAnn = SignalSet.create(dataset, new SubjectDescriptor('ann'));
    const annotation = annotations.add(annotations.create(String(place + 1), at(0, tick), ofAnn), true);
    const metadata = { stimulator: { [`${place + 1} V`]: { prefixedValue: 1 } } };
    // Gives each annotation a value to be told by: '1 V' for the one at 300, '2 V' for the one at
    // 500.
    vi.spyOn(annotation, 'metadata', 'get').mockReturnValue(metadata);
    return annotation;
  });
  // The regions are 100-250 and 300-450. Neither holds its own annotation, and the second even
  // holds that of the first, so the values cannot have been found by place.
  list.addGenerator(aroundEach(-0.2, -0.05));
  const look = ({ metadata, signalSet }: ReadonlyRegion) =>
    `${Object.keys(metadata?.stimulator ?? {})} on ${signalSet.signals.map(({ id }) => dataset.signals.ids.indexOf(id))}`;
  const before = regions.allRegions.map(look);
  expect(before).toEqual(['1 V on 0,1', '2 V on 0,1']);
  for (const region of regions.allRegions) void list.uaModifyGeneratedRegion(0, region);
  // Passes through JSON as a stored project would, so that what is read below shares no objects
  // with the regions here.
  const stored = JSON.parse(JSON.stringify(regions.write()));
  // As former versions stored it
  for (const region of stored.items) region.signalSet = SignalSet.create(dataset, new SubjectDescriptor('ann')).write();
  const read = DatasetRegions.read(stored);
  // Must come before the subjects change: at this point 'ann' still means the signals 0 and 1.
  read.setDependencies(dataset);

  // After these two changes no signal has the subject 'ann', so a region that still went by the
  // subject could not show 0 and 1.
  await first!.uaSetSubject('anna');
  await second!.uaSetSubject('carl');
  for (const { items } of [regions, read]) expect(items.map(look)).toEqual(before);
  // As one that was drawn by hand
  annotations.deleteAnnotation(strong!.id);
  annotations.deleteAnnotation(weak!.id);
  // The values were those of the annotation and go with it, which leaves nothing before ' on'. The
  // signals stay.
  expect(regions.items.map(look)).toEqual([' on 0,1', ' on 0,1']);
  read.dispose();
});

test('a generated region is removed or made editable, and comes back with its id', async () => {
  const { regions, history } = chart;
  list.addGenerator(every(0, 1, 1));
  const ids = () => regions.allRegions.map(({ id }) => id);
  const before = ids();
  void list.uaDeleteGeneratedRegion(0, regions.allRegions[1]!);
  expect(ids()).toEqual(before.filter((_, index) => index !== 1));
  await history.undo();
  expect(ids()).toEqual(before);

  void list.uaModifyGeneratedRegion(0, regions.allRegions[0]!);
  const [real] = regions.items;
  // The editable region takes the place of the generated one, becomes the current one and has an
  // id of its own.
  expect(regions.currentRegion).toBe(real);
  expect(ids()).toEqual([real!.id, ...before.slice(1)]);
  await history.undo();
  expect(ids()).toEqual(before);
  // Redo must give the region the same id as the first time, or whatever refers to it would lose
  // it.
  await history.redo();
  expect(ids()).toEqual([real!.id, ...before.slice(1)]);
});

/** Half a second each, of which those at 500 in the first block and at 1000 in the second were removed. */
test.each([
  {
    name: 'before both',
    from: at(0, 0),
    to: at(0, 500),
    left: ['0:500-1000', '0:1000-1500', '1:0-500', '1:500-1000', '1:1500-2000'],
  },
  {
    name: 'behind one of them',
    from: at(0, 1000),
    to: at(0, 1500),
    left: ['0:0-500', '1:0-500', '2:0-500', '2:500-1000', '2:1500-2000'],
  },
  {
    name: 'a part of one',
    from: at(0, 900),
    to: at(0, 1000),
    left: ['0:0-500', '1:0-500', '1:500-1000', '2:0-500', '2:500-1000', '2:1500-2000'],
  },
  { name: 'the block of one', from: at(0, 0), to: at(0, 2000), left: ['0:0-500', '0:500-1000', '0:1500-2000'] },
  {
    name: 'so that regions begin elsewhere in what is left of it',
    from: at(0, 100),
    to: at(0, 300),
    left: ['1:1000-1500', '2:0-500', '2:500-1000', '2:1500-2000'],
  },
  {
    name: 'the middle of one',
    from: at(0, 600),
    to: at(0, 700),
    left: ['0:0-500', '1:500-1000', '2:0-500', '2:500-1000', '2:1500-2000'],
  },
])('what was removed stays so when data are deleted, $name', async ({ from, to, left }) => {
  const { regions, recording, dataset, history } = chart;
  list.addGenerator(every(0, 0.5, 0.5));
  for (const place of [at(0, 500), at(1, 1000)]) {
    // Each block has four regions; this removes 0:500-1000 and 1:1000-1500, which leaves six.
    void list.uaDeleteGeneratedRegion(0, regions.findRegionsAtPosition(place)[0] as ReadonlyRegion);
  }
  const before = places();
  const selection = new Selection(dataset, undefined, from, to);
  // Deleting from the middle of a block splits it, so the former second block then has index 2. If
  // the whole first block goes, the second takes index 0, and what was removed must follow.
  await history.execute(new DeleteSelectionUserAction({ recording: recording as Recording, inputs: { selection } }));
  // When 100-300 is deleted, the rest of the block begins at the former tick 300, and the removed
  // 500-1000 becomes 200-700. The regions 0-500 and 500-1000 there both overlap it and stay away,
  // so 1000-1500 is the first one left.
  expect(places()).toEqual(left);
  // Undo must bring back the exclusions as they were, not just the data.
  await history.undo();
  expect([places(), before.length]).toEqual([before, 6]);
});

test('a removed region takes no more with it than it must, however often data before it are deleted', async () => {
  const { regions, recording, dataset, history } = chart;
  // The first block has 0-1000, 500-1500 and 1000-2000. The second of them is removed, and the two
  // that overlap it stay.
  list.addGenerator(every(0, 1, 0.5));
  void list.uaDeleteGeneratedRegion(0, regions.allRegions[1]!);
  const inFirstBlock = () => places().filter(place => place.startsWith('0'));
  const found = [inFirstBlock()];
  for (let times = 0; times < 2; times++) {
    const selection = new Selection(dataset, undefined, at(0, 0), at(0, 250));
    await history.execute(new DeleteSelectionUserAction({ recording: recording as Recording, inputs: { selection } }));
    // The first deletion moves the removed region to 250-1250, and both regions that fit into the
    // 1750 ticks left stay away. The second moves it to 0-1000, so only the region at that place
    // is missing and 500-1500 comes back.
    found.push(inFirstBlock());
  }
  expect(found).toEqual([['0:0-1000', '0:1000-2000'], [], ['0:500-1500']]);
});

test('what was removed from regions of one length leaves those of another one alone, also after a deletion', async () => {
  const { regions, recording, dataset, history } = chart;
  const generator = list.addGenerator(every(0, 0.3, 0.3));
  // This is 600-900, which the deletion of 100 ticks moves to 500-800. There it overlaps 300-600
  // and 600-900, so both are missing below.
  void list.uaDeleteGeneratedRegion(0, regions.allRegions[2]!);
  const selection = new Selection(dataset, undefined, at(0, 0), at(0, 100));
  await history.execute(new DeleteSelectionUserAction({ recording: recording as Recording, inputs: { selection } }));
  const inFirstBlock = () => places().filter(place => place.startsWith('0'));
  const before = inFirstBlock();
  expect(before).toEqual(['0:0-300', '0:900-1200', '0:1200-1500', '0:1500-1800']);
  // At the new length 0-900 appears although it covers 500-800. The exclusion is not lost, though:
  // it works again as soon as the old length returns.
  void list.uaEditGenerator(0, every(0, 0.9, 0.9));
  expect(inFirstBlock()).toEqual(['0:0-900', '0:900-1800']);
  void list.uaEditGenerator(0, generator);
  expect(inFirstBlock()).toEqual(before);
});

test('what was removed stays so in a copy of the recording', () => {
  const { regions, dataset } = chart;
  list.addGenerator(every(0, 0.5, 0.5));
  void list.uaDeleteGeneratedRegion(0, regions.findRegionsAtPosition(at(1, 1000))[0] as ReadonlyRegion);
  const original = places();
  // What was removed is written along with the regions, and so reaches the copy.
  const copy = DatasetRegions.read(JSON.parse(JSON.stringify(regions.write())));
  list.setExclusions(0, []); // the copy has another id
  copy.setDependencies(dataset);
  // Puts what the copy remembers into the exclusions that were emptied above, so that the same
  // seven regions are left. forgetLeftOut below takes it out again.
  copy.takeOverLeftOut();
  expect([places(), original.length]).toEqual([original, 7]);
  copy.forgetLeftOut();
  expect(list.generators[0]?.exclusions).toEqual([]);
  copy.dispose();
});

test('a generator that makes too many regions is switched off, and the user is told', async () => {
  list.addGenerator(every(0, 0.001, 0.001));
  expect(places()).toHaveLength(4000);
  await chart.run.sample(true);
  // Adds 47000 regions of one tick to the 4000 there were, more than a generator may make.
  await engine.clock.advance(47);
  await chart.run.sample(false);
  // The generator is not switched off at the very moment sampling ends, so the test waits for it.
  await vi.waitFor(() => expect(list.generators[0]?.enabled).toBe(false));
  expect(places()).toEqual([]);
  expect(getLightNotificationStore().data?.title).toBe('Too many generated regions');
  // Switching off leaves no action in the history, so undo cannot turn the generator on again.
  expect(chart.history.actions).toEqual([]);
});

test('the list is stored with what it cannot read, and follows recordings that are renamed', () => {
  const generator = { ...every(0, 1, 1), recordings: ['a', 'b'], exclusions: [{ recording: 'a', id: 'L0/0R0/1000' }] };
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // The second entry lacks the fields of a generator. It is not among the generators and causes
  // one warning, but must be written back as it was.
  const read = RegionGeneratorList.read(JSON.parse(JSON.stringify([generator, { name: 'of later' }])));
  expect([read.generators, read.write(), warn.mock.calls.length]).toEqual([
    [generator],
    [generator, { name: 'of later' }],
    1,
  ]);
  read.onEvent({ type: 'DatasetIdChanged', data: { oldId: 'a', newId: 'c' } });
  // The id of a recording stands in two places, the recordings and the exclusions, and both must
  // follow the new one.
  expect(read.generators[0]).toMatchObject({ recordings: ['c', 'b'], exclusions: [{ recording: 'c' }] });
  // afterEach does not restore spies, so the console would stay silent in later tests.
  warn.mockRestore();
});

test('the editor keeps the settings of each kind, and its place while the list changes', () => {
  const time = list.addGenerator(every(1, 2, 3));
  list.setPartial(time, 0);
  // Goes to another kind and then back with empty data; the times that were set before must be
  // there again.
  list.setPartial({ ...time, generatorType: 'annotation', generatorData: { conditions: [] } });
  list.setPartial({ ...time, generatorData: {} });
  expect(list.partial).toEqual(time);
  // Putting one in front moves the edited generator from 0 to 1. Deleting it there ends the
  // editing.
  list.addGenerator({ ...time, name: 'First' }, 0);
  expect(list.partialIndex).toBe(1);
  list.deleteGenerator(1);
  expect([list.partial, list.partialIndex]).toEqual([undefined, undefined]);
});

test('ids of generated regions can be taken apart, whatever the names hold', () => {
  // The names hold the colon, hyphen and percent sign that the form of an id uses itself, and the
  // last part has a hyphen of its own.
  const id = makeSyntheticRegionId('Grip-1: 50%', 'Recordings/a-b:c.vrn', 'annotation-7');
  expect([isSyntheticRegionId(id), getGeneratorName(id), getGeneratedRegionId(id)]).toEqual([
    true,
    'Grip-1: 50%',
    'annotation-7',
  ]);
  expect(isSyntheticRegionId('162debe8-8928-4eaa-9426-522f4616e5ac')).toBe(false);
});
