// @vitest-environment jsdom
import { act, screen } from '@testing-library/react';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, test } from 'vitest';
import type { TableDataAccess } from '../table/table-data-access';
import { kTableRowHeightPixels as kRow } from '../table/table-layout';
import { TableModel } from '../table/table-model';
import { SubjectsColumn } from './subjects-column';

preparePageForPopups();

test('the name of a subject stays beside those of its rows that are in sight', () => {
  setUIStore(new UIStore({ getProjectManager: () => undefined, getWindowManager: () => ({}) }));
  const rows: Record<string, number> = { Eva: 0, Ines: 30, Jonas: 20 };
  const subjects = Object.keys(rows).map(name => ({ recordingId: 'a', name, displayName: name, hasSubject: true }));
  const table = new TableModel(
    partialImpl<TableDataAccess>({
      enabledGroups: [{ id: 'g', name: 'Runners' }],
      subjectsContainingRegions: subjects,
      summaryOptions: { enabledSummaries: [{ name: 'Mean' }] },
      groupDisplayOptions: { isGroupExpanded: () => true },
      data: { summaryData: { getRow: () => ({}) } },
      getSubjectsInGroup: () => subjects,
      getMaximumRegionsOfSameTypeInSubject: ({ name }: { name: string }) => rows[name],
      getSignalsForTableDatasetSubject: () => [],
    }),
  );
  table.onLoadChannelProperties();
  table.drawn = { ...table.drawn, names: table.structure.getNamesOfRows() };
  renderInTheme(<SubjectsColumn table={table} />);
  const offsets = () =>
    ['Ines', 'Jonas'].map(name => {
      const place = screen.getByRole('button', { name }).closest<HTMLElement>('[style*="translateY"]');
      return Number.parseInt(place?.style.transform.slice('translateY('.length) ?? '', 10) / kRow;
    });
  // The line between the group and its subjects stands above the first one that has rows.
  expect(document.querySelector('[data-first]')?.getAttribute('title')).toBe('Ines');
  const at = (row: number) => {
    act(() => table.onScrollY(row * kRow));
    return offsets();
  };
  // The first row is that of the group's mean.
  expect([at(0), at(11), at(30.5), at(33)]).toEqual([
    [0, 0],
    [10, 0],
    [29, 0],
    [29, 2],
  ]);
});
