import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { typedNumber } from 'libs/components/number-text';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { getHost } from 'shell/host/current-host';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TableCalculationPropertiesImpl } from './properties/table-calculation-properties-model';
import { TableCellPropertiesImpl } from './properties/table-cell-properties-model';
import type { ValueCell } from './table/table-cells';
import { TableDatasetSubject } from './table/table-dataset-subject';
import { CellDescriptor, TableChannelDescriptor } from './table/table-descriptors';
import { TableSelection } from './table/table-selection';
import { exportTableDataToFile } from './table-data-export/export-table-data';
import type { TableExport } from './table-data-export/table-exports';
import { assemble2DTableForSelection, toClipboardText } from './table-view-copy-utils';
import { openTable } from './testing/open-table';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

let opened: Awaited<ReturnType<typeof openTable>>;
beforeEach(async () => {
  opened = await openTable({ subjects: ['Rat', 'Cat', 'Rat'], groups: { Old: ['Rat'], All: ['Rat', 'Cat'] } });
  // Two subjects may have a signal of the same name.
  opened.signals[1]?.setName('ECG');
});
afterEach(async () => {
  vi.restoreAllMocks();
  await opened.close();
});

/** From the top, within one column. */
function cellsOf(column: number): ValueCell[] {
  const cells = opened.dataAccess.data.world?.map(row => row[column]) ?? [];
  return cells.filter(cell => cell?.type === 'value');
}
function drag(from: ValueCell | undefined, to: ValueCell | undefined): void {
  from?.onSelect();
  from?.onStartDrag();
  to?.onMouseMove();
  to?.onEndDrag();
}
async function write(form: TableExport): Promise<string[]> {
  const file = `${getHost().facts.documents}/table.csv`;
  await opened.finish(exportTableDataToFile(opened.project, file, form));
  return getHost().readText(file).trimEnd().split(/\r?\n/);
}

test('a dragged block is copied with its gaps, and without the summaries between groups', async () => {
  opened.addRegion('1', 0, 0);
  opened.addRegion('2', 1, 2);
  opened.addRegion('3', 2, 0);
  await opened.load();
  const [first, third, , last] = cellsOf(0);
  const texts = cellsOf(0).map(cell => cell.getRangeCalc()?.getCellState(cell.region).displayValue);
  drag(first, third);
  expect(assemble2DTableForSelection(opened.project)).toEqual([[texts[0]], [''], [texts[1]]]);
  drag(last, first);
  const copied = [texts[0], '', texts[1], texts[0], '', texts[1]];
  expect(assemble2DTableForSelection(opened.project)).toEqual(copied.map(text => [text]));
});

test('a subject of two groups is written once for GraphPad, counts are whole, and unknown units are left blank', async () => {
  opened.addRegion('1', 0, 0, 1);
  await opened.load();
  const { calcDescriptors } = opened.dataAccess;
  await calcDescriptors.uaAdd('No type', 'ECG', 'V', 'Cycle Count');
  await calcDescriptors.uaRemove('No type', 'ECG', 'V', 'Mean');
  await opened.dataAccess.uaCreateCalculatedColumn();
  await opened.load();
  expect(await write('graphpad')).toEqual([
    ',Old No type ECG Cycle Count ,All No type ECG Cycle Count ',
    expect.stringMatching(/^rat \(Recording 1\),(\d+),\1$/),
    expect.stringMatching(/^cat \(Recording 1\),,\d+$/),
  ]);
  const displayed = await write('as-displayed');
  expect(displayed.slice(0, 4)).toEqual(['\uFEFF,,No type,New column', ',,ECG,', ',,Cycle Count,', ',,,']);
  expect(displayed[4]).toMatch(/^Old:,Mean,\d+\.000,-$/);

  for (const signal of opened.signals) signal.setName('=HYPERLINK(C5)');
  await opened.load();
  expect((await write('as-displayed'))[1]).toContain(`,'=HYPERLINK(C5)`);
});

test.each([
  [
    'values',
    [
      ['1', ''],
      ['', '2'],
    ],
    false,
    '1\t\n\t2',
  ],
  ['a comment with signs of its own', [['say "a"\tb']], false, '"say ""a""\tb"'],
  [
    'a column with its headers',
    [['"Ratio"'], ['"of "a""'], [''], ['""'], ['2.5'], ['']],
    true,
    '"Ratio"\n"of ""a"""\n\n\n2.5\n',
  ],
  [
    'a name that would be a formula',
    [['=A1', '@SUM(A1)', "+cmd|'x'!A", '-dP/dt', '-2.5', '+1']],
    false,
    "'=A1\t'@SUM(A1)\t'+cmd|'x'!A\t-dP/dt\t-2.5\t+1",
  ],
])('%s on the clipboard', (_, table, hasQuotedHeaders, text) => {
  expect(toClipboardText(table, hasQuotedHeaders)).toBe(text);
});

test('spreadsheets get decimal commas where their language has them, programs never', async () => {
  opened.addRegion('1', 0, 0);
  await opened.load();
  const value = (text: string | undefined) => /\d[.,]\d{3}(?=\D|$)/.exec(text ?? '')?.[0][1];
  const look = async () => {
    const [displayed, graphpad, flattened] = [
      await write('as-displayed'),
      await write('graphpad'),
      await write('flattened'),
    ];
    return [displayed[4], graphpad[1], flattened[1]?.replace(/(\.\d{3})\d+$/, '$1')].map(value);
  };
  expect(await look()).toEqual(['.', '.', '.']);
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue('1,5');
  expect(await look()).toEqual([',', '.', '.']);
  expect((await write('as-displayed'))[0]).toBe('\uFEFF;;No type');
  expect(toClipboardText([['73.994', 'Δ\u00a0-0.5', '1.2e-7', '12:30:01.5', 'Rat 1.5', '405']], false)).toBe(
    '73,994\tΔ\u00a0-0,5\t1,2e-7\t12:30:01.5\tRat 1.5\t405',
  );
  // As it is pasted into a field.
  expect(typedNumber('73,994')).toBe(73.994);
});

test('each kind of selection is stored with the project', async () => {
  opened.addRegion('1', 0, 0);
  opened.addRegion('2', 1, 0);
  await opened.load();
  await opened.dataAccess.uaCreateCalculatedColumn();
  await opened.load();
  const { dataAccess } = opened;
  const { selection } = dataAccess.uiState;
  const [info] = dataAccess.regionTypeInfos;
  const [channel] = info?.allChannelsList ?? [];
  const [first, second] = cellsOf(0);
  const copied = () => assemble2DTableForSelection(opened.project);
  const isSelected = () => cellsOf(0).map(cell => cell.getIsSelected());
  for (const select of [
    () => first?.onSelect(),
    () => drag(first, second),
    () => info && selection.setRegionType(info),
    () => channel && selection.setChannel(channel),
    () => selection.setCalculatedColumn(dataAccess.calculatedColumns[0]?.id ?? ''),
  ]) {
    select();
    const before = [selection.active?.type, copied(), isSelected()];
    const record = JSON.parse(JSON.stringify(selection.write(createSerialize(new PersistenceContextImpl()))));
    const again = TableSelection.read(record, createDeserialize(new PersistenceContextImpl()));
    again.setDependencies(dataAccess);
    dataAccess.uiState.selection = again;
    expect([again.active?.type, copied(), isSelected()]).toEqual(before);
    dataAccess.uiState.selection = selection;
  }
});

test('cells of copies of a recording are told apart by its folder', () => {
  const channel = new TableChannelDescriptor('Rest', 'ECG', 'V');
  const describe = (recording: string) =>
    new CellDescriptor('g', new TableDatasetSubject('rat', recording), '1', channel, 0);
  const cell = describe('Monday/Rest.vtxrec');
  expect([cell.equals(describe('Monday/Rest.vtxrec')), cell.equals(describe('Friday/Rest.vtxrec'))]).toEqual([
    true,
    false,
  ]);
});

test('the panel on a cell previews the signal of its subject', async () => {
  opened.addRegion('1', 0, 0, 1);
  await opened.load();
  const panel = new TableCellPropertiesImpl(opened.project, opened.dataAccess);
  panel.onDidFirstShow();
  const previewed = cellsOf(0).map(cell => {
    cell.onSelect();
    return [cell.id.subject.name, panel.preview?.main?.lanes[0]?.signals[0]?.subject.name];
  });
  panel.dispose();
  expect(previewed).toEqual([
    ['rat', 'rat'],
    ['cat', 'cat'],
    ['rat', 'rat'],
  ]);
});

test('the panel on the detection goes round through the regions, however many are left', async () => {
  for (const seconds of [0, 1, 2]) opened.addRegion(String(seconds), seconds, 0);
  await opened.load();
  await opened.dataAccess.calcDescriptors.uaAdd('No type', 'ECG', 'V', 'Cycle Count');
  await opened.load();
  const panel = new TableCalculationPropertiesImpl(
    new TableChannelDescriptor('No type', 'ECG', 'V'),
    opened.dataAccess,
  );
  panel.onDidFirstShow();
  const say = () => [panel.regionNavigationDisplayString, panel.preview?.region.id];
  expect(say()).toEqual(['Previewing region 1 of 3', '0']);
  panel.updatePreviewRegionIndex('decrement');
  expect(say()).toEqual(['Previewing region 3 of 3', '2']);
  const { regions } = opened.dataset as unknown as { regions: { deleteRegion(id: string): void } };
  regions.deleteRegion('2');
  expect(say()).toEqual(['Previewing region 1 of 2', '0']);
  expect([panel.label, panel.suffix, panel.hasSlider]).toEqual(['Min peak height', 'StdDev', true]);
  await opened.finish(panel.uaUpdatePreset('General - Height'));
  expect([panel.label, panel.suffix, panel.hasSlider]).toEqual(['Threshold', 'V', false]);
  panel.dispose();
  expect(panel.preview).toBeUndefined();
});

test('what is written right after a step has the summaries of all regions that are there', async () => {
  opened.addRegion('1', 0, 0);
  void opened.dataAccess.uaSetEnabledItem('Mean', false);
  void opened.dataAccess.uaSetEnabledItem('Count', true);
  await opened.load();
  const writeCount = async () => (await write('as-displayed'))[4];
  expect(await writeCount()).toBe('Old:,Count,1.000');
  opened.addRegion('2', 1, 0);
  expect(await writeCount()).toBe('Old:,Count,2.000');
  opened.regions.deleteRegion('1');
  expect(await writeCount()).toBe('Old:,Count,1.000');
  opened.signals[0]?.setSubject(new SubjectDescriptor('Cat'));
  expect(await writeCount()).toBe('All:,Count,1.000');
});
