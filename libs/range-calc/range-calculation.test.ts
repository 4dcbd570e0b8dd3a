import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { getCAFEventMap } from 'libs/caf-impl/event-map';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { openDataset, type RecordedDataset } from 'libs/chart-dataset/testing/recorded-dataset';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { DatasetCAFEventIds } from 'libs/events/dataset-events';
import { UnitPrefix } from 'libs/zorbel-sys/zorbel-enums';
import { autorun } from 'mobx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CalcResult } from './calc-result';
import { CellStateFlags } from './cell-state-flags';
import { getDataCalculationsStore } from './data-calculations-store';
import { type RangeAccess, RangeCalcEvents, type RangeRegion } from './range-calc-interfaces';
import { RangeCalculationImpl } from './range-calculation';
import { formatNumberForTable } from './units-text';

let engine: TestEngine;
let recorded: RecordedDataset;
let dataset: Dataset;
let regions: (RangeRegion & { move(left: number): void })[];
const told: string[] = [];
const group = { hasSubject: (name: string) => name === '' };
beforeEach(async () => {
  engine = startEngine();
  recorded = await openDataset(engine);
  ({ dataset } = recorded);
  await recorded.run.sample(true);
  await engine.clock.advance(2);
  await recorded.run.sample(false);
  await engine.settle();
  regions = [0, 500, 1000].map((left, i) => makeRegion(`region ${i}`, left));
  told.length = 0;
});
afterEach(() => engine.stop());

function makeRegion(id: string, left: number) {
  const region = {
    id,
    dataset,
    leftTickPos: at(0, left),
    rightTickPos: at(0, left + 400),
    blocks: { first: 0 },
    getSignalForSubject: (name: string) => dataset.signals.find(name),
    move: (to: number) => Object.assign(region, { leftTickPos: at(0, to), rightTickPos: at(0, to + 400) }),
  };
  return region;
}

function makeColumn(className: string, category = 'Statistics'): RangeCalculationImpl {
  const channel = dataset.signals.recorded[0]!;
  const access: RangeAccess = {
    dataset,
    regionType: 'a',
    channel,
    channelName: channel.displayName,
    channelUnit: channel.getUnprefixedUnitName(0),
    calculationDescriptor: { className, category, decimalPlaces: 2, unitsPrefix: UnitPrefix.kMilli },
    dataAccess: {
      getOwnRegions: () => regions,
      cellsAreIncluded: () => true,
    },
    valid: true,
    forDataset: other => ({ ...access, dataset: other }),
  };
  return new RangeCalculationImpl(access, { onNotify: event => void told.push(RangeCalcEvents[event]) }, '');
}

const meanOf = ({ leftTickPos: { offsetInBlock } }: RangeRegion) => {
  const values = Array.from({ length: 400 }, (_, i) => dataset.datasetSys.getSignalValue(0, '0', 0, offsetInBlock + i));
  return values.reduce((sum, value) => sum + value, 0) / values.length;
};

test('a cell is worked out when it is read, and again when its region has moved', async () => {
  const column = makeColumn('Mean');
  const [region] = regions as [(typeof regions)[0]];
  const waiting = { displayValue: '', isCalculating: true, valueIsContinuous: true, isError: false };
  expect([column.getCellState(region), column.getUnits()]).toEqual([waiting, 'undefined']);
  await engine.settle();
  const shown = () => column.getCellState(region).displayValue;
  expect([shown(), column.getUnits(), told]).toEqual([(meanOf(region) * 1000).toFixed(2), 'mV', ['kQueuedCalcDone']]);

  getCAFEventMap().notifyCAF(dataset, DatasetCAFEventIds.kRegionPositionPreChange, region);
  expect(column.getCellState(region)).toEqual(waiting);
  region.move(1200);
  getCAFEventMap().notifyCAF(dataset, DatasetCAFEventIds.kRegionPositionPostChange, region);
  expect([shown(), told.slice(1)]).toEqual(['', ['kClearedColumn', 'kQueueVisibleRows']]);
  await engine.settle();
  expect(shown()).toBe((meanOf(region) * 1000).toFixed(2));

  told.length = 0;
  const { kRegionPositionPreChange, kRegionPositionPostChange } = DatasetCAFEventIds;
  const ofAnotherType = makeRegion('of another type', 0);
  for (const event of [kRegionPositionPreChange, kRegionPositionPostChange]) {
    getCAFEventMap().notifyCAF(dataset, event, ofAnotherType);
  }
  expect([column.getUnits(), told]).toEqual(['mV', []]);
  column.dispose();
  expect([column.getCellState(region), column.getCyclicMeasurementsMinPeakHeight()]).toEqual([waiting, -1]);
});

test('a summary gets each value once, shares what is under way, and is told when it is void', async () => {
  const column = makeColumn('Mean');
  const summaries = [{}, {}] as const;
  const first = column.getValuesForRegions(regions, group, summaries[0]);
  const shared = column.getValuesForRegions(regions, group, summaries[1]);
  const withoutTheSignal = { ...makeRegion('without the signal', 0), getSignalForSubject: () => undefined };
  const repeated = column.getValuesForRegions([withoutTheSignal, ...regions], group, summaries[0]);
  expect([await first, await shared]).toEqual([
    { success: false, reason: 'cancelled' },
    { success: false, reason: 'cancelled' },
  ]);
  await engine.settle();
  const values = regions.map(region => expect.closeTo(meanOf(region), 6));
  expect(await repeated).toEqual({ success: true, values, differences: [] });

  told.length = 0;
  expect(await column.getValuesForRegions(regions, group, summaries[1])).toEqual({
    success: true,
    values,
    differences: [],
  });
  expect(told).toEqual(['kQueuedCalcDone']);
  const late = column.getValuesForRegions([...regions, makeRegion('another', 1500)], group, summaries[1]);
  getCAFEventMap().notifyCAF(dataset, DatasetCAFEventIds.kRegionGeneratorPreChange);
  expect(await late).toEqual({ success: false, reason: 'cancelled' });
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
  expect(await column.getValuesForRegions([], { hasSubject: () => false }, {})).toMatchObject({ reason: 'invalid' });
});

test('whoever follows the units of a column looks once at the answers that came together', async () => {
  const column = makeColumn('Mean');
  column.getCellState(regions[0]!);
  await engine.settle();
  const stop = autorun(() => column.unitPrefix);
  const look = vi.spyOn(column.rangeAccess.dataAccess, 'getOwnRegions');
  for (const region of regions) column.getCellState(region);
  await engine.settle();
  expect(look).toHaveBeenCalledOnce();
  stop();
});

test('cyclic measurements wait for their settings', async () => {
  const column = makeColumn('Cycle Rate', 'Cyclic Measurements');
  const region = Object.assign(regions[0]!, { rightTickPos: at(0, 1999) });
  expect(await column.getValuesForRegions(regions, group, {})).toEqual({ success: false, reason: 'too early' });
  column.getCellState(region);
  await engine.settle();
  expect([column.getCellState(region).isCalculating, told]).toEqual([true, []]);
  const set = column.setCyclicMeasurementsPreset('General - Peaks', 0.5);
  await engine.settle();
  await set;
  expect(told).toEqual(['kQueueVisibleRows']);
  column.getCellState(region);
  await engine.settle();
  expect([column.getCellState(region).isCalculating, column.getUnprefixedUnitsName()]).toEqual([false, 'BPM']);
  const copy = await RangeCalculationImpl.fromOther(column);
  expect([copy?.getCyclicMeasurementsPreset(), copy?.getCyclicMeasurementsMinPeakHeight()]).toEqual([
    'General - Peaks',
    0.5,
  ]);
});

test.each([
  [0.0015, 'mV', false, '1.50', CellStateFlags.kMilli],
  [0.0015, 'Δ(mV)', false, 'Δ\u00a01.50', CellStateFlags.kMilli | CellStateFlags.kIsDelta],
  ['Discontinuous', '', false, '', CellStateFlags.kMilli | CellStateFlags.kValueDiscontinuous],
  ['Multiple Units', '', false, 'Multiple Units', CellStateFlags.kMilli],
  ['', '', true, '', CellStateFlags.kMilli | CellStateFlags.kIsError],
])('%s %s is shown as a cell', (value, units, isError, text, flags) => {
  const result = new CalcResult();
  result.complete(value, units, UnitPrefix.kMilli, isError);
  expect([result.getDisplayValue(2, UnitPrefix.kMilli), result.flags]).toEqual([text, flags]);
});

test.each([
  [0.0065, 3, '0.007'],
  [(0.0065 * 3) / 3 - 1e-17, 3, '0.007'],
  [-0.0065, 3, '-0.007'],
  [0.006_499_9, 3, '0.006'],
  [100, 12, '100.000000000000'],
  [-0.0004, 3, '0.000'],
])('%d with %d decimals is %s', (value, decimalPlaces, text) => {
  expect(formatNumberForTable(value, decimalPlaces)).toBe(text);
});

test('the store knows the calculations by class and by name', () => {
  const store = getDataCalculationsStore();
  expect(store.calculationGroups.map(({ name }) => name)).toContain('Statistics');
  expect(store.getCalculationClass('Mean')).toMatchObject({ name: 'Mean', groupName: 'Statistics' });
  expect([store.getClassName('RMS'), store.getClassName('none')]).toEqual(['RMS', undefined]);
  const keys = ['Waveform', 'Mean'].map(name => ({ name, category: 'stimulator' }));
  store.getMetadataKeys = () => keys;
  expect(store.calculationGroups.at(-1)).toMatchObject({
    name: 'Region Metadata',
    calculations: [{ className: 'Waveform', metadataCategory: 'stimulator', metadataCategoryName: 'Stimulator' }],
  });
  expect(store.getCalculationClass('Mean')!.groupName).toBe('Statistics');
});
