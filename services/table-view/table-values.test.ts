/** That each number is what its data and its settings say, whatever else the table shows. */

import { SingleAnnotationGenerator } from 'app/region-generators/annotation-generator';
import { defaultGenerator } from 'app/region-generators/region-generator';
import { RegionGeneratorList } from 'app/region-generators/region-generator-list';
import { UnitPrefix } from 'engine/protocol/enums';
import type { SignalCalculation } from 'libs/chart-dataset/dataset-parts';
import { SignalId } from 'libs/chart-dataset/signal-id';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import 'app/region-generators/dataset-regions-generator';
import { afterEach, expect, test, vi } from 'vitest';
import { getTableCellValue } from './table/table-cells';
import { streamTableToFlattenedCsv } from './table-data-export/flattened-table';
import { openTable } from './testing/open-table';

// Vitest hoists this call above the imports, so the modules under test load with the silent log.
// The factory offers just these two names; code that reads another export of that module would
// fail.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/**
 * Shared by the helpers and the tests. Each test assigns it first, since `eventually`, `summaries`
 * and `markStimulus` read it when called; the tests therefore have to run one after another.
 */
let opened: Awaited<ReturnType<typeof openTable>>;
afterEach(() => opened.close());

/** When the values are there that a change asks for. */
const eventually = (check: () => void) => opened.finish(vi.waitFor(check, 5000));

/** The summaries of the first group, column by column. */
const summaries = () => {
  // Before any data is there this falls back to no rows, so a check that is retried fails on its
  // expectation and not on a missing list.
  const { world = [] } = opened.dataAccess.data;
  // A row with at least one summary cell is kept whole, so the index of a cell is still the index
  // of its column.
  const rows = world.filter(row => row.some(({ type }) => type === 'summary'));
  return rows.map(row => row.map(cell => getTableCellValue(cell)?.displayValue));
};

test('the delta reference changes what cells show, and neither means with other values nor calculated columns', async () => {
  opened = await openTable({ subjects: ['Rat', 'Cat'], groups: { All: ['Rat', 'Cat'] } });
  const { signals, dataset, dataAccess } = opened;
  // Both signals now share one name and so one column, which is the one that the expression below
  // reads.
  signals[1]?.setName('ECG');
  opened.addRegion('1', 0, 0, 1);
  opened.addRegion('2', 1, 0, 1);
  void dataAccess.uaSetEnabledItem('Count', true);
  const setDelta = (...of: number[]) =>
    dataset.datasetSys.setDelta(
      of.map(index => signals[index]?.id.zorbelId ?? ''),
      0,
      100,
    );
  void dataAccess.uaCreateCalculatedColumn();
  void dataAccess.calculatedColumns[0]?.uaSetCalculationExpression('`No type::ECG::V::Mean`');
  // Drops the header line and takes the tenth field of each line, the unit. The plain split holds
  // only while no field before it contains a comma.
  const units = () =>
    [...streamTableToFlattenedCsv(opened.table.structure, dataAccess)].slice(1).map(line => line.split(',')[9]);
  await opened.load();
  // Taken before a reference is set, as the later expectations compare with these very strings.
  const plain = summaries();
  expect([plain, units()]).toEqual([
    [
      [expect.stringMatching(/^-?\d/), expect.stringMatching(/^-?\d/)],
      ['4.000', '4'],
    ],
    ['V', 'V', 'V', 'V'],
  ]);
  setDelta(0);
  // With a reference for one of the two signals, only the units of its own two lines change. The
  // mean would mix differences with plain values, so the summaries have to stay as they were.
  await eventually(() => expect([summaries(), units()]).toEqual([plain, ['V', 'V', 'Δ(V)', 'Δ(V)']]));
  setDelta(0, 1);
  // Once both signals have a reference, the mean alone turns into a difference, marked by Δ and a
  // non-breaking space. The calculated column beside it and the whole row of counts keep their
  // earlier text.
  const differences = [[expect.stringMatching(/^Δ\u00a0-?\d/), plain[0]?.[1]], plain[1]];
  await eventually(() => expect([summaries(), units()]).toEqual([differences, Array(4).fill('Δ(V)')]));
});

test('a calculated column goes by the data, and not by the prefixes of the columns that it is made of', async () => {
  opened = await openTable({ subjects: [''] });
  const { dataAccess } = opened;
  opened.addRegion('1', 0, 0, 1);
  opened.addRegion('2', 1, 0, 1);
  await opened.load();
  void dataAccess.uaSetEnabledItem('Variance', true);
  // Creating and picking up go together in one step, because `at(-1)` finds the new column only
  // until the next one is created. The ratio ends up at index 0 and the sum at index 1.
  const columns = ['/', '+'].map(operator => {
    void dataAccess.uaCreateCalculatedColumn();
    const column = dataAccess.calculatedColumns.at(-1);
    void column?.uaSetCalculationExpression(`\`No type::ECG::V::Mean\` ${operator} \`No type::EMG::V::Mean\``);
    return column;
  });
  await opened.load();
  // The raw numbers, without prefix or rounding: the first row holds the means and the second the
  // variances, each with ECG before EMG.
  const [[ecg = 0, emg = 0] = [], [ecgVariance = 0, emgVariance = 0] = []] = [
    ...dataAccess.data.summaryData.rows.values(),
  ].map(row => row.getSummaryCalcs('No group', 'No type').map(({ value }) => Number(value)));
  // Rounds to four significant digits, and the way back through a number removes trailing zeros
  // and exponents: 2.5 gives "2.500" and then "2.5", 1234567 gives "1.235e+6" and then "1235000".
  const digits = (value: number) => String(Number(value.toPrecision(4)));
  const sum = ecg + emg;
  // The first two cells of a row are the source columns, so what is left is the ratio and the sum.
  const describe = () => [columns.map(column => column?.unit), summaries().map(row => row.slice(2))];
  // Reads the ratio column through all rows. A row whose cell is no summary yields false, which
  // accounts for the last two entries expected below.
  const notes = (dataAccess.data.world ?? []).map(row => row[2]?.type === 'summary' && row[2].getNote());
  expect(notes).toEqual([undefined, 'Calculated from the variances of the columns', false, false]);
  // A ratio has no unit and needs no scaling. A mean in volts is multiplied by 1e6 for µV, but a
  // variance by the square of that: 2e-12 V² is shown as 2 µV².
  const inMicrovolts = [
    ['', 'µV'],
    [
      [digits(ecg / emg), digits(sum * 1e6)],
      [digits(ecgVariance / emgVariance), `${digits((ecgVariance + emgVariance) * 1e12)} µV²`],
    ],
  ];
  expect(describe()).toEqual(inMicrovolts);

  // Showing ECG in another prefix changes its own cells only. If the calculation took the
  // displayed number, 0.001 V would enter as 1000 and both results would move.
  for (const prefix of [UnitPrefix.kMicro, UnitPrefix.kUnity]) {
    dataAccess.calcDescriptors.get('No type', 'ECG', 'V', 'Mean')?.setUnits(prefix);
    expect(describe()).toEqual(inMicrovolts);
  }
  // A unit chosen for the calculated column itself does rescale it: the sum by 1e3 for mV, the
  // ratio by 100 for percent.
  void columns[1]?.uaSetUnit('mV');
  void columns[0]?.uaSetUnit('%');
  expect(summaries()[0]?.slice(2)).toEqual([digits((ecg / emg) * 100), digits(sum * 1e3)]);
});

test('the first values are shown in the prefix that the header will name', async () => {
  opened = await openTable({ subjects: [''] });
  const { dataAccess, table } = opened;
  opened.addRegion('1', 0, 0);
  await opened.load();
  // Has to be read before the header is asked for its units. The second reading below shows that
  // asking did not change the number, so 0.081 was in mV from the start.
  const shown = summaries();
  expect(shown).toEqual([['0.081']]);
  const [channel] = dataAccess.regionTypeInfos[0]?.allChannelsList ?? [];
  expect(channel && table.structure.getColumnUnits('No type', channel)).toEqual(['mV']);
  expect(summaries()).toEqual(shown);
});

/** A stimulus of the subject. */
function markStimulus(id: string, seconds: number, subject: number, amplitude: object) {
  // The index `subject` counts into the signals, and the subject of that signal owns the
  // annotation. Positions have 1000 ticks to the second here, so 2 seconds become tick 2000 of
  // block 0.
  const { dataset, signals } = opened;
  const annotations = dataset.annotations.unwrap() as StandardAnnotations;
  const signalSet = SignalSet.create(dataset, signals[subject]?.subject);
  const annotation = annotations.create(id, at(0, seconds * 1000), signalSet);
  const metadata = { stimulator: { Amplitude: amplitude } } as NonNullable<typeof annotation.metadata>;
  // The spreads keep what `create` has set, such as the properties not named here, and replace
  // only source and metadata. This comes before `add`, so the dataset receives the annotation
  // complete.
  annotation.initSys({
    ...annotation.sys,
    properties: { ...annotation.sys.properties, source: 'stimulator', metadata },
  });
  annotations.add(annotation);
}
const generateAroundStimuli = () =>
  RegionGeneratorList.instance?.addGenerator({
    ...defaultGenerator(),
    generatorType: 'annotation',
    generatorData: { ...SingleAnnotationGenerator.default, signals: 'annotation signals' },
  });

test('what was written on regions keeps its unit in cells, summaries and files', async () => {
  opened = await openTable({ subjects: ['Anna', 'Ben'], groups: { A: ['Anna'], B: ['Ben'], Both: ['Anna', 'Ben'] } });
  const { dataAccess, table } = opened;
  // Gives both subjects an ECG signal, so that their amplitudes meet in one column, and in the
  // group "Both" also in one summary.
  opened.signals[1]?.setName('ECG');
  const { kMilli, kUnity } = UnitPrefix;
  markStimulus('1', 0, 0, { prefixedValue: '400', prefix: kMilli, units: 'V' });
  markStimulus('2', 1, 1, { prefixedValue: '2', prefix: kUnity, units: 'V' });
  generateAroundStimuli();
  await opened.load();
  void dataAccess.uaSetEnabledItem('Count', true);
  dataAccess.calcDescriptors.add('No type', 'ECG', 'V', 'Amplitude');
  await opened.load();
  // Collects the same column from three places: the header unit, the displayed cells and the
  // exported lines of the group "Both". Index 1 is the amplitude, which follows the mean.
  const read = () => {
    const [channel] = dataAccess.regionTypeInfos[0]?.allChannelsList ?? [];
    const unit = channel && table.structure.getColumnUnits('No type', channel)[1];
    const column = (dataAccess.data.world ?? []).map(row => getTableCellValue(row[1])?.displayValue);
    const lines = [...streamTableToFlattenedCsv(table.structure, dataAccess)].filter(line => line.startsWith('Both'));
    // Keeps unit, name and value from the lines about the amplitude; a line without a match adds
    // nothing to the list.
    const values = lines.flatMap(line => /ECG,(.*,Amplitude,.*)\n/.exec(line)?.[1] ?? []);
    return { unit, column, values };
  };
  read(); // the first look at the header settles the prefix
  // Each group lists mean, count and then its cells. For "Both" the mean is (400 + 2000) / 2 =
  // 1200 mV with a count of 2. The file ignores the shared prefix and has plain volts, 0.4 and 2.
  expect(read()).toEqual({
    unit: 'mV',
    column: ['400.000', '1.000', '400', '2000.000', '1.000', '2000', '1200.000', '2.000', '400', '2000'],
    values: ['V,Amplitude,0.4', 'V,Amplitude,2'],
  });

  // An amplitude in amperes among volts. Groups B and Both now mix two units, so their mean and
  // count are blank, while A still has its summary. With no common unit for the header, each cell
  // names its own, and the file has 6.5 mA as 0.0065 A.
  markStimulus('3', 2, 1, { prefixedValue: '6.5', prefix: kMilli, units: 'A' });
  await opened.load();
  read();
  expect(read()).toEqual({
    unit: 'Mixed units!',
    column: ['400.000 mV', '1.000', '400 mV', '', '', '2 V', '6.5 mA', '', '', '400 mV', '2 V', '6.5 mA'],
    values: ['V,Amplitude,0.4', 'V,Amplitude,2', 'A,Amplitude,0.0065'],
  });
});

test('regions of one subject say nothing about another, and stand in the order of time', async () => {
  opened = await openTable({ subjects: ['Anna', 'Ben'], groups: { A: ['Anna'], B: ['Ben'] } });
  const { dataAccess } = opened;
  // The amplitude equals the time in seconds, so a displayed number also tells which region it
  // came from.
  const mark = (id: string, seconds: number, subject: number) =>
    markStimulus(id, seconds, subject, { prefixedValue: seconds, units: 'V' });
  // Marked out of order on purpose: Anna's regions are created as 3 and 1 and have to appear as 1
  // and 3, with a mean of 2.
  mark('1', 3, 0);
  mark('2', 0, 1);
  mark('3', 1, 0);
  generateAroundStimuli();
  await opened.load();
  void dataAccess.uaSetEnabledItem('Count', true);
  dataAccess.calcDescriptors.add('No type', 'ECG', 'V', 'Amplitude');
  await opened.load();
  const { world = [] } = dataAccess.data;
  // Of the first subject the mean, the number and its two cells; then the same of the other one.
  const amplitudes = world.map(([, amplitude]) => getTableCellValue(amplitude)?.displayValue);
  // Ben's signal is not called ECG here, so he has no amplitude in this column: a blank mean, a
  // count of zero and a cell without a value. His own region at second 0 must not borrow Anna's
  // numbers.
  expect(amplitudes).toEqual(['2.000', '2.000', '1', '3', '', '0.000', undefined]);
  expect(summaries().flat()).not.toContain('-');

  // Recording further adds no region, so values already worked out must not be invalidated by it.
  const { anyDataInvalidationCount } = dataAccess.data;
  await opened.record(2);
  expect(dataAccess.data.anyDataInvalidationCount).toBe(anyDataInvalidationCount);
});

test('a calculated column follows a signal into another unit, and has its default name again without one of its own', async () => {
  opened = await openTable({ subjects: ['s10', 's2', 's1'] });
  const { dataAccess } = opened;
  opened.addRegion('1', 0, 0, 1, 2);
  await opened.load();
  // Digits are compared as numbers; by plain text order s10 would come before s2.
  expect(dataAccess.subjectsContainingRegions.map(({ name }) => name)).toEqual(['s1', 's2', 's10']);
  const [first, second] = [0, 1].map(() => {
    void dataAccess.uaCreateCalculatedColumn();
    return dataAccess.calculatedColumns.at(-1);
  });
  // Both terms name EMG, one in mmHg and one in V. The result 0 means that they lead to the same
  // mean although the units in the expression differ.
  void first?.uaSetCalculationExpression('`No type::EMG::mmHg::Mean` - `No type::EMG::V::Mean`');
  await opened.load();
  expect([first?.calculationIsValid, summaries()[0]?.[3]]).toEqual([true, '0']);

  const { name = '' } = second ?? {};
  // The first name replaces the default, and the blank one afterwards has to bring it back.
  for (const typed of ['Mine', ' ']) void second?.uaSetName(typed);
  expect(second?.name).toBe(name);
});

test('a value stays with its signal when another one comes to the same subject under the same name', async () => {
  opened = await openTable({ subjects: ['Rat', '', 'Cat'] });
  const { signals, history } = opened;
  const [rat, , cat] = signals;
  await rat?.uaSetSignalName('Flow');
  await cat?.uaSetSignalName('Flow');
  opened.addRegion('1', 0, 0, 2);
  // Loads anew on each call, so every retry of `eventually` sees fresh cells. The keys join
  // subject and channel; two cells with the same key would overwrite each other, hence the look at
  // the "(1)" suffix.
  const values = async () => {
    await opened.load();
    const cells = (opened.dataAccess.data.world ?? []).flat().filter(cell => cell.type === 'value');
    return Object.fromEntries(
      cells.map(cell => [`${cell.id.subject.name} ${cell.id.channel}`, getTableCellValue(cell)?.displayValue]),
    );
  };
  const before = { 'rat Flow': '0.081', 'cat Flow': '2662.213' };
  await eventually(async () => expect(await values()).toEqual(before));
  await cat?.uaSetSubject('Rat');
  // The moved signal gets a suffix and no longer shares a column with the small value. 2662.213
  // and 2.662 are the same quantity a factor of 1000 apart, so only the prefix has changed.
  await eventually(async () => expect(await values()).toEqual({ 'rat Flow': '0.081', 'rat Flow (1)': '2.662' }));
  await history.undo();
  await eventually(async () => expect(await values()).toEqual(before));
});

test('only those have rows who have data there and a signal that is shown', async () => {
  opened = await openTable({ subjects: ['Anna', 'Anna', 'Ben'] });
  const { recording, dataset, regions, signals, dataAccess, table } = opened;
  // Switches off all inputs after the third before anything is recorded, which leaves data for
  // Anna's two signals and Ben's one.
  for (let input = 3; input < signals.length; input++) {
    recording.deviceManager.updateSetting(`.deviceClasses.QuellanClass.devices.0.streams.${input}.enabled`, false);
  }
  await opened.record(2);
  // Made for the whole dataset and not for one subject, so the rows are narrowed down by the data
  // alone.
  regions.createRegion('1', at(1, 0), at(1, 1000), SignalSet.create(dataset));
  await opened.load();
  const rows = () =>
    [...streamTableToFlattenedCsv(table.structure, dataAccess)].slice(1).map(line => line.split(',')[1]);
  const subjects = () => dataAccess.subjectsContainingRegions.map(({ name }) => name);
  expect([subjects(), rows(), table.table2D.cells.length]).toEqual([['anna', 'ben'], ['anna', 'anna', 'ben'], 3]);

  const [group] = dataAccess.nonEmptyGroups;
  const find = (title: string, unit: string) =>
    group && dataAccess.getUnitsSourceRegionForColumn('No type', group, title, unit, dataset)?.id;
  // Title and unit both have to match: ECG in amperes finds no region, just as a title that is not
  // in the table.
  expect([find('ECG', 'V'), find('ECG', 'A'), find('Flow', 'L/s')]).toEqual(['1', undefined, undefined]);

  // This is the only signal Ben has data for, so hiding it takes away his row, while both of
  // Anna's lines stay.
  dataAccess.regionTypeOptions.setVisible('No type', 'Respiration', false);
  await opened.load();
  expect([rows(), table.table2D.cells.length]).toEqual([['anna', 'anna'], 2]);
});

test('a signal whose calculation has failed keeps its column, which is empty', async () => {
  opened = await openTable({ subjects: [] });
  const { dataset, regions, dataAccess, table } = opened;
  const id = SignalId.fromNewCalcOutput('Output', 'calculation-1', 'Muscle scaled');
  // The signal is the output of a calculation, and its id carries the same calculation id that the
  // failed calculation below reports.
  const signal = dataset.signals.addSignal(id, undefined, true);
  regions.createRegion('1', at(0, 0), at(0, 1000), SignalSet.create(dataset));
  const look = async () => {
    await opened.load();
    const titles = table.structure.regionTypeColumns.flatMap(({ regionTypeInfo }) =>
      regionTypeInfo.allChannelsList.map(({ title }) => title),
    );
    const cells = (dataAccess.data.world ?? []).flat().filter(({ type }) => type === 'value');
    return { titles, cells: cells.length };
  };
  const { titles, cells } = await look();
  signal.setCalculation(partialImpl<SignalCalculation>({ id: 'calculation-1', hasFailed: true }));
  // The title is added at the end while the number of value cells stays the same, so the new
  // column has no cell with a value.
  expect(await look()).toEqual({ titles: [...titles, 'Muscle scaled'], cells });
});
