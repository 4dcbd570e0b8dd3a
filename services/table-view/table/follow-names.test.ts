import { announceName } from 'libs/undohistory/name-keepers';
import type { PrototypeRegion } from 'libs/varn-regions/prototype-region';
import { renameRegionType } from 'libs/varn-regions/region-type-utilities';
import type { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { kRegionsViewService } from 'services/regions-view/regions-view-interfaces';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTable } from '../testing/open-table';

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
