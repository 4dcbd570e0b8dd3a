import { UnitPrefix } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { varnDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { describe, expect, test } from 'vitest';
import { ColumnUnit, calculateCell } from './calculated-cells';
import { CalculatedColumnExpression, renameInExpression, writeReference } from './calculated-column-expression';
import { TableCyclicMeasurementsSettings } from './cyclic-measurements-settings';
import { RegionMetadataRangeCalc } from './region-metadata-range-calc';
import type { SingleRangeAccess } from './single-range-access';
import { getSummaryCalculationsStore } from './summary-calculations';
import { TableDatasetSubject } from './table-dataset-subject';
import type { ColumnSummary } from './table-definitions';

function parse(text: string): CalculatedColumnExpression {
  const expression = new CalculatedColumnExpression();
  expression.setCalculationInput(text);
  return expression;
}
const [a, b, c] = ['a', 'b', 'c'].map(name => `\`type::${name}::V::Mean\``);

describe('expressions of columns', () => {
  test.each([
    [`${a} - ${b} - ${c}`, [10, 3, 2], 5],
    [`${a}+${b}*${c}`, [1, 2, 3], 7],
    [`( ${a} + ${b} )  * ${c}`, [1, 2, 3], 9],
    [`${a} - ${b}`, [1, -2], 3],
    [`${a} / ${b}`, [1, 0], Number.POSITIVE_INFINITY],
    [`${a} / ${b}`, [1, 3], 0.3333],
    [`${a}`, [0.00005], 0],
    [`${a}`, [12345.678], 12350],
    [`${a}`, [0.00012346], 0.0001235],
    [`${a}`, [999.96], 1000],
    [`${a}`, [123456], 123456],
  ])('%s of %j is %d', (text, values, result) => {
    const expression = parse(text);
    expect([expression.valid, expression.evaluate(values)]).toEqual([true, result]);
  });

  test.each([
    ['', "Invalid expression: unexpected character ''"],
    [`${a} * 2`, "Invalid expression: unexpected character '2'"],
    [`${a}+`, "Invalid expression: unexpected character ''"],
    [`${a} ${b}`, 'Incomplete expression: expected operator'],
    [`(${a}`, "Incomplete expression: expected ')'"],
    [`${a}) + ${b}`, "Invalid expression: unexpected character ')'"],
    ['`type::a', "Incomplete column descriptor: expected ':'"],
    ['`type::a::V::Mean', "Incomplete column descriptor: expected '`'"],
  ])('%s is refused', (text, message) => {
    const { valid, errorMessage, tokens, calculationInput } = parse(text);
    expect([valid, errorMessage, tokens, calculationInput]).toEqual([false, message, [], text]);
  });

  test('a name may have anything in it but what ends it', () => {
    expect(parse('` my type::a:b::mm Hg::Full Comment Text`').columnIdentifiers).toEqual([
      expect.objectContaining({
        regionType: ' my type',
        channelName: 'a:b',
        unit: 'mm Hg',
        calcName: 'Full Comment Text',
      }),
    ]);
    expect(parse('`type::Ratio::::Mean`').columnIdentifiers).toMatchObject([{ unit: '', calcName: 'Mean' }]);
    expect([parse(`${a}+${b}`).isAdditive, parse(`(${a}+${b})`).isAdditive]).toEqual([true, false]);
    expect(() => parse(`${a}`).evaluate([])).toThrow('received 0, expected 1');
  });
});

test.each([
  ['of volts', 'V', `${a} / ${b}`, '50'],
  ['as the sum of two', 'V', `${a} / ${b} + ${a} / ${b}`, '100'],
  ['that is in percent already, perhaps', '', `${a} + ${b}`, '3'],
])('a share %s is shown in percent', (_, unit, text, shown) => {
  const expression = parse(text);
  const sources = expression.columnIdentifiers.map(({ channelName }) =>
    partialImpl<ColumnSummary>({ plainValue: channelName === 'a' ? 1 : 2, getUnprefixedUnitsName: () => unit }),
  );
  const result = calculateCell(expression, sources);
  if (!result || result === 'calculating') throw new Error('There is no result');
  expect(ColumnUnit.choose([result], '%').makeCell(result).displayValue).toBe(shown);
});

test.each([
  [[], [undefined, undefined, undefined, undefined, 0, undefined, undefined]],
  [[5], [5, undefined, undefined, undefined, 1, 5, 5]],
  [
    [1, 2, 3, 4],
    [2.5, Math.sqrt(1.25), Math.sqrt(1.25) / 2, 1.25, 4, 4, 1],
  ],
])('summaries of %j', (values, results) => {
  expect(getSummaryCalculationsStore().items.map(({ calculate }) => calculate(values))).toEqual(results);
});

test('a subject of the table belongs to a recording, and equals plain ones of its name', () => {
  const rat = new TableDatasetSubject('Rat', 'folder/Day 1.vtxrec');
  expect([rat.name, rat.recordingName, rat.displayName]).toEqual(['rat', 'Day 1', 'rat (Day 1)']);
  expect(new TableDatasetSubject('', 'folder/Day 1.vtxrec').displayName).toBe('Day 1');
  const others = [
    new SubjectDescriptor('RAT'),
    new TableDatasetSubject('rat', 'Day 1.vtxrec'),
    new TableDatasetSubject('rat', 'Day 2.vtxrec'),
    undefined,
  ];
  expect(others.map(other => rat.equals(other))).toEqual([true, true, false, false]);
});

test.each([
  ['of all presets', { version: 1, minPeakHeight: 6 }, [2.6, 1.4, 1.5, 7]],
  [
    'by preset',
    { version: 2, minPeakHeights: { 'Heart - ECG': 3, 'Heart - Pulse': 3, 'General - Peaks': 3 } },
    [1.3, 2.8, 3, 7],
  ],
])('peak heights of an older project find the same cycles: %s', (_, heights, expected) => {
  const stored = {
    _typeId_: 'TableCyclicMeasurementsSettings',
    objIdx: 0,
    activePreset: 'Heart - ECG',
    threshold: 7,
    ...heights,
  };
  const read = (record: object) =>
    varnDeserialize(TableCyclicMeasurementsSettings, record, { persistenceContext: new PersistenceContextImpl() });
  const settings = read(stored);
  const again = read(createSerialize(new PersistenceContextImpl())(settings) as object);
  for (const opened of [settings, again]) {
    const values = ['Heart - ECG', 'Heart - Pulse', 'General - Peaks', 'General - Height'].map(activePreset => {
      opened.activePreset = activePreset;
      return opened.value;
    });
    expect(values).toEqual(expected);
  }
});

test.each([
  ['Baseline:', 'ECG'],
  ['a::b', ':ECG'],
  ['`quoted`', 'back\\slash\\'],
  ['\\::', '::\\`'],
])('a column of region type %j and signal %j is read as it was written, also after it was renamed', (type, name) => {
  const reference = { regionType: type, channelName: name, unit: 'V', calcName: 'Mean' };
  const text = `${writeReference(reference)} + ${b}`;
  expect(parse(text).columnIdentifiers[0]).toMatchObject(reference);
  const renamed = renameInExpression(text, (regionType, channelName, unit) => [channelName, regionType, unit]);
  expect(parse(renamed).columnIdentifiers).toMatchObject([
    { ...reference, regionType: name, channelName: type },
    { regionType: 'b', channelName: 'type' },
  ]);
});

describe('what is written on regions', () => {
  const { kMilli, kUnity } = UnitPrefix;
  const dataset = partialImpl<Dataset>({});
  const calculate = async (...entries: (object | undefined)[]) => {
    const regions = entries.map(entry =>
      partialImpl<ReadonlyRegion>({ metadata: { stimulator: { Amplitude: entry } } }),
    );
    const access = {
      dataset,
      metadataCategory: 'stimulator',
      calculationDescriptor: { className: 'Amplitude' },
      dataAccess: { cellsAreIncluded: () => true, getOwnRegions: () => regions },
    };
    const calculation = new RegionMetadataRangeCalc(partialImpl<SingleRangeAccess>(access), '');
    const answer = await calculation.getValuesForRegions(regions);
    return [answer.success && (answer.cannotBeSummarised ?? answer.values), calculation.getUnits()];
  };
  const volts = (prefixedValue: unknown, prefix = kMilli) => ({ prefixedValue, prefix, units: 'V' });

  test.each([
    ['values of one unit', [volts(1), undefined, volts('2')], [[0.001, 0.002], 'mV']],
    ['a value that was left blank', [volts(1), volts(' ')], [[0.001], 'mV']],
    ['none', [undefined], [[], '']],
    ['a word among them', [volts(1), volts('high')], [true, 'mV']],
    ['another unit among them', [volts(1), { prefixedValue: 2 }], [true, '']],
    ['another prefix among them', [volts(1, kUnity), volts(2), volts(3, kUnity)], [true, 'V']],
    ['the first without a unit', [{ prefixedValue: 2 }, volts(1)], [[2, 0.001], 'mV']],
  ])('%s', async (_, entries, expected) => {
    expect(await calculate(...entries)).toEqual(expected);
  });
});
