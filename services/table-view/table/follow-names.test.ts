import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { UnitCreator } from 'libs/chart-dataset/unit-creator';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { runUserAction } from 'libs/undohistory/index';
import { announceName } from 'libs/undohistory/name-keepers';
import type { PrototypeRegion } from 'libs/varn-regions/prototype-region';
import { renameRegionType } from 'libs/varn-regions/region-type-utilities';
import type { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { kRegionsViewService } from 'services/regions-view/regions-view-interfaces';
import { ApplyUnitsConversionAction } from 'services/unit-conversion/apply-units-conversion-action';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTable } from '../testing/open-table';
import { SetCalculatedColumnUnitAction } from './calculated-column-edit-actions';
import type { TableCyclicMeasurementsSettings } from './cyclic-measurements-settings';
import { TableCalcSettingsDescriptor } from './table-calc-settings';
import { kCyclicMeasurementsClass } from './table-definitions';
import { TableChannelDescriptor } from './table-descriptors';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

let opened: Awaited<ReturnType<typeof openTable>>;
let baseline: PrototypeRegion;
beforeEach(async () => {
  opened = await openTable({ subjects: ['Rat', 'Cat'], groups: { Old: ['Rat'], Young: ['Cat'] } });
  const { prototypes } = opened.project.getProjectModelById(kRegionsViewService) as RegionsProjectModel;
  baseline = prototypes.create('Baseline');
  opened.addRegion('1', 0, 0, 1);
  opened.regions.getRegion('1')?.editable?.setType(baseline.id);
  await opened.load();
});
afterEach(() => opened.close());

/** What is shown of a signal, under a region type. */
function describe(regionType: string, title: string): string {
  const { calcDescriptors, regionTypeOptions } = opened.dataAccess;
  const isHidden = regionTypeOptions.isChannelHidden(regionType, title);
  const columns = calcDescriptors.getArray(regionType, title, 'V');
  return (isHidden ? 'hidden ' : '') + columns.map(column => `${column.className} ${column.decimalPlaces}`).join();
}

test('a region type that is renamed is shown as before, and undo leaves nothing under the new name', async () => {
  const { dataAccess, history } = opened;
  const { calcDescriptors, regionTypeOptions } = dataAccess;
  void calcDescriptors.uaAdd('Baseline', 'ECG', 'V', 'Maximum');
  calcDescriptors.get('Baseline', 'ECG', 'V', 'Mean')?.setDecimalPlaces(1);
  void regionTypeOptions.uaSetVisible('Baseline', 'EMG', false);
  const all = (type: string) => ['ECG', 'EMG'].map(title => describe(type, title));
  const before = all('Baseline');
  expect(before).toEqual(['Mean 1,Maximum 3', 'hidden Mean 3']);

  for (const name of ['R', 'Rest']) void baseline.uaUpdateName(name); // as it is typed
  await opened.load();
  expect(all('Rest')).toEqual(before);
  while (baseline.type !== 'Baseline') await history.undo();
  await opened.load();
  expect([all('Baseline'), all('Rest')]).toEqual([before, ['', '']]);
  expect(calcDescriptors.getStored('Rest', 'ECG', 'V')).toEqual([]);
});

test('a type that becomes another one hides nothing of it', async () => {
  const { dataAccess, history, project } = opened;
  const { calcDescriptors, regionOptions, regionTypeOptions } = dataAccess;
  const { prototypes } = project.getProjectModelById(kRegionsViewService) as RegionsProjectModel;
  const typed = prototypes.create('baseline');
  opened.addRegion('2', 0, 0, 1);
  opened.regions.getRegion('2')?.editable?.setType(typed.id);
  await opened.load();
  void calcDescriptors.uaAdd('baseline', 'ECG', 'V', 'Maximum');
  void regionTypeOptions.uaSetVisible('baseline', 'ECG', false);
  regionOptions.setEnabled('baseline', false);
  renameRegionType('Baseline', typed);
  await opened.load();
  expect([describe('Baseline', 'ECG'), regionOptions.disabledRegionsNames]).toEqual(['Mean 3,Maximum 3', ['baseline']]);
  await history.undo();
  expect([describe('Baseline', 'ECG'), describe('baseline', 'ECG')]).toEqual(['Mean 3', 'hidden Mean 3,Maximum 3']);
});

test('a name that has something of its own keeps it', async () => {
  const { calcDescriptors } = opened.dataAccess;
  void calcDescriptors.uaAdd('Baseline', 'ECG', 'V', 'Maximum');
  calcDescriptors.setStored('Rest', 'ECG', 'V', [{ className: 'Minimum', decimalPlaces: 2 }]);
  void baseline.uaUpdateName('Rest');
  await opened.load();
  expect(describe('Rest', 'ECG')).toBe('Minimum 2');
});

test('the expressions of columns go on naming the same columns', async () => {
  const { dataAccess, dataset, history } = opened;
  void dataAccess.uaCreateCalculatedColumn();
  const [column] = dataAccess.calculatedColumns;
  void column!.uaSetCalculationExpression('`Baseline::ECG::V::Mean` * `Baseline::ECG::V::Mean`');
  const look = async () => {
    await opened.load();
    return [column!.calculationExpression, column!.calculationIsValid];
  };
  const steps = [
    () => {},
    () => baseline.uaUpdateName('Rest'),
    () => dataset.signals.find('ECG')?.uaSetSignalName('Heart'),
    () => dataset.signals.find('EMG')?.uaSetSignalName('ECG'),
  ];
  const looks: unknown[] = [];
  for (const step of steps) {
    await step();
    looks.push(await look());
  }
  expect(looks).toEqual([
    ['`Baseline::ECG::V::Mean` * `Baseline::ECG::V::Mean`', true],
    ['`Rest::ECG::V::Mean` * `Rest::ECG::V::Mean`', true],
    ['`Rest::Heart::V::Mean` * `Rest::Heart::V::Mean`', true],
    ['`Rest::Heart::V::Mean` * `Rest::Heart::V::Mean`', true],
  ]);
  for (const before of looks.slice(0, -1).toReversed()) {
    await history.undo();
    expect(await look()).toEqual(before);
  }
});

test('a column of the same signal of several subjects stays with the one that keeps its name', async () => {
  const { dataAccess, dataset } = opened;
  await dataset.signals.find('EMG')?.uaSetSignalName('ECG');
  void dataAccess.uaCreateCalculatedColumn();
  const [column] = dataAccess.calculatedColumns;
  void column?.uaSetCalculationExpression('`Baseline::ECG::V::Mean`');
  await dataset.subjects.uaSetMultiSubject(false);
  await opened.load();
  expect(dataset.signals.recorded.slice(0, 2).map(({ displayName }) => displayName)).toEqual(['ECG', 'ECG (1)']);
  expect(column?.calculationExpression).toBe('`Baseline::ECG::V::Mean`');
});

test('groups that were hidden stay so', () => {
  const { dataAccess, project } = opened;
  void dataAccess.groupDisplayOptions.uaSetGroupEnabled('Old', false);
  void project.groups.uaSetGroupName('Old', 'Very old');
  expect(dataAccess.enabledGroups.map(({ name }) => name)).toEqual(['Young']);
});

test('values that are left out stay so when signals exchange their names, or get another subject', async () => {
  const { dataAccess, dataset } = opened;
  const recordingId = dataset.id;
  void dataAccess.uaSetCellInclusion(
    dataAccess.subjectsContainingRegions.find(({ name }) => name === 'rat')!,
    'ECG',
    false,
  );
  const isLeftOut = () =>
    ['rat ECG', 'rat EMG', 'cat ECG', 'cat EMG', 'dog ECG'].filter(key => {
      const [subject = '', name = ''] = key.split(' ');
      return !dataAccess.cellsAreIncluded(recordingId, subject, name);
    });
  const rename = (id: string, from: string, to: string) => {
    const [names, newNames] = [from, to].map(text => {
      const [subject = '', name = ''] = text.split(' ');
      return { subject, name };
    });
    if (names && newNames) announceName({ of: 'signal', recordingId, id, from: names, to: newNames });
  };
  expect(isLeftOut()).toEqual(['rat ECG']);
  rename('0', 'rat ECG', 'cat EMG');
  rename('1', 'cat EMG', 'rat ECG');
  await Promise.resolve();
  expect(isLeftOut()).toEqual(['cat EMG']);
  rename('0', 'cat EMG', 'dog ECG');
  await Promise.resolve();
  expect(isLeftOut()).toEqual(['dog ECG']);
});

/** 0 mV are 10 of the unit, and 1 mV is 30. */
async function convert(unitName: string, blockStart: number, blockEndInclusive: number): Promise<void> {
  const { recording, signals } = opened;
  const [signal] = signals;
  if (!signal) return;
  const unit = new UnitCreator(signal.getUnit(0).unwrap().createUnitSys());
  unit.setIsOn(true);
  unit.setUnprefixedUnitName(unitName);
  unit.setUnitValue1(10);
  unit.setUnitValue2(30);
  const originalUnits = signal.getUnitsForRange(blockStart, blockEndInclusive);
  const inputs = { signalId: signal.id, unit: unit.createUnit(), blockStart, blockEndInclusive, originalUnits };
  void runUserAction(() => new ApplyUnitsConversionAction({ recording, inputs }));
  await opened.load();
}
const shownUnits = (name = 'ECG') =>
  opened.dataAccess.regionTypeInfos.flatMap(({ regionType, allChannelsList }) =>
    allChannelsList
      .filter(({ title }) => title === name)
      .map(({ unit, calculations }) => [regionType, unit, ...calculations.map(({ className }) => className)].join(' ')),
  );

test.each([
  ['General - Simple threshold', 0.0005, 20],
  ['General - Height', 0.0005, 10],
  ['General - Peaks', 0, 0],
])(
  'a signal has its columns in another unit, too, and a detection by "%s" finds the same',
  async (preset, before, after) => {
    const { calcDescriptors } = opened.dataAccess;
    void calcDescriptors.uaAdd('Baseline', 'ECG', 'V', 'Maximum');
    const getDetection = (unit: string) => {
      const channel = new TableChannelDescriptor('Baseline', 'ECG', unit);
      const descriptor = new TableCalcSettingsDescriptor(channel, kCyclicMeasurementsClass);
      return calcDescriptors.settingsDescriptors.addIfMissing(descriptor) as TableCyclicMeasurementsSettings;
    };
    await getDetection('V').choose({ activePreset: preset, threshold: before, minPeakHeights: {} });
    await convert('kat', 0, kPrototypeBlock);
    expect(shownUnits()).toEqual(['Baseline kat Mean Maximum']);
    expect(getDetection('kat').choice).toMatchObject({ activePreset: preset, threshold: after });
    await opened.history.undo();
    await opened.load();
    expect(shownUnits()).toEqual(['Baseline V Mean Maximum']);
    expect(calcDescriptors.getStored('Baseline', 'ECG', 'kat')).toEqual([]);
  },
);

test('where only a part of the data has another unit, both have the columns', async () => {
  const { dataAccess, dataset, regions, record } = opened;
  void dataAccess.calcDescriptors.uaAdd('Baseline', 'ECG', 'V', 'Maximum');
  await record(2);
  const ofSignal = SignalSet.create(dataset, [dataset.signals.recorded[0]!.id]);
  regions.createRegion('2', makeTickPosition(1, 0), makeTickPosition(1, 500), ofSignal);
  regions.getRegion('2')?.editable?.setType(baseline.id);
  await convert('kat', 1, 1);
  expect(shownUnits()).toEqual(['Baseline V Mean Maximum', 'Baseline kat Mean Maximum']);
});

test('an expression follows a signal to its new unit, and never to other data that have another one', async () => {
  const { dataAccess, dataset, history, regions, record } = opened;
  await record(2);
  const ofSignal = SignalSet.create(dataset, [dataset.signals.recorded[0]!.id]);
  regions.createRegion('2', makeTickPosition(1, 0), makeTickPosition(1, 500), ofSignal);
  regions.getRegion('2')?.editable?.setType(baseline.id);
  await convert('kat', 1, 1);
  void dataAccess.uaCreateCalculatedColumn();
  const [column] = dataAccess.calculatedColumns;
  const named = (unit: string) => `\`Baseline::ECG::${unit}::Mean\``;
  void column!.uaSetCalculationExpression(named('kat'));
  await convert('mol', 1, 1);
  await vi.waitFor(() => expect([column!.calculationExpression, column!.unit]).toEqual([named('mol'), 'mol']));
  await history.undo();
  await opened.load();
  await vi.waitFor(() => expect([column!.calculationExpression, column!.unit]).toEqual([named('kat'), 'kat']));
  void column!.uaSetCalculationExpression(named('V'));
  await convert('V', 1, 1);
  await convert('mol', 1, 1);
  expect(column!.calculationExpression).toBe(named('V'));
});

test('the columns of what is calculated from the signal go along', async () => {
  const { dataAccess, dataset, regions, signals } = opened;
  await defineSignalCalculation().simple('SmoothSeconds', [signals[0]!], [0.1]).build(dataset).commit();
  await opened.finish(dataset.completeEffects());
  const title = dataset.signals.calculated[0]!.displayName;
  regions.createRegion('2', makeTickPosition(0, 0), makeTickPosition(0, 500), SignalSet.create(dataset));
  await opened.load();
  void dataAccess.calcDescriptors.uaAdd('No type', title, 'V', 'Maximum');
  await convert('kat', 0, kPrototypeBlock);
  expect(shownUnits(title)).toEqual(['No type kat Mean Maximum']);
});

test('the name that a user gave the unit of a column is no name for another one', async () => {
  const { dataAccess, history } = opened;
  void dataAccess.uaCreateCalculatedColumn();
  const [column] = dataAccess.calculatedColumns;
  void column!.uaSetCalculationExpression('`Baseline::ECG::V::Mean`');
  await opened.load();
  const look = () => {
    const [cell] = [...(column!.rangeCalculations.values().next().value?.values() ?? [])];
    return `${cell?.displayValue} ${column!.unit}`;
  };
  const [value = '', unit] = look().split(' ');
  expect(unit).toBe('µV');
  void column!.uaSetUnit('N');
  expect(look()).toBe(`${value} N`);
  await convert('kat', 0, kPrototypeBlock);
  await vi.waitFor(() => expect(look()).toMatch(/^1\d(\.\d+)? kat$/));
  await history.undo();
  await opened.load();
  await vi.waitFor(() => expect(look()).toBe(`${value} N`));
});

test('the name of a unit stands for the same one when it is set again, before there are values and after', async () => {
  const { dataAccess, history } = opened;
  void dataAccess.uaCreateCalculatedColumn();
  void dataAccess.calculatedColumns[0]!.uaSetCalculationExpression('`Baseline::ECG::V::Mean`');
  await opened.load();
  void dataAccess.calculatedColumns[0]!.uaSetUnit('N');
  /** What the column is called, and what that stands for. */
  const units = () => {
    const [column] = dataAccess.calculatedColumns;
    const [cell] = [...(column!.rangeCalculations.values().next().value?.values() ?? [])];
    return [column!.unit, cell?.getUnits()];
  };
  expect(units()).toEqual(['N', 'µV']);
  for (let step = 0; step < 3; step++) await history.undo();
  for (let step = 0; step < 3; step++) await history.redo();
  await opened.load();
  expect(units()).toEqual(['N', 'µV']);

  // Former versions did not note what it stood for. It had no prefix.
  const { id } = dataAccess.calculatedColumns[0]!;
  const names = { unit: 'gizmos', namedUnit: undefined, originalUnit: 'N', originalNamedUnit: 'µV' };
  await history.execute(new SetCalculatedColumnUnitAction(opened.project, { id, ...names }));
  expect(units()).toEqual(['gizmos', 'V']);
});
