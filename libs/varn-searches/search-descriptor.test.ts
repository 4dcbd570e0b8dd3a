/*
 * Checks which periods a day belongs to, and that a search survives being stored. Time is faked,
 * since isInRange compares with the start of the current day; the tests move the clock to a change
 * of clocks or to midnight. The last test runs the same expectations on fresh descriptors and on
 * those read back from JSON.
 */
import { makeTag } from 'libs/chart-dataset/tags';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { DateTime, Settings } from 'luxon';
import { autorun } from 'mobx';
import { afterEach, beforeEach, expect, it, onTestFinished, test, vi } from 'vitest';
import { getSearchLabel, isInRange, SearchDescriptor, type SearchType } from './search-descriptor';

// Months count from 0, so this is 10 May 2024, in the afternoon of local time.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 4, 10, 15, 30) }));
afterEach(() => void vi.useRealTimers());

/**
 * The filter keeps this order, so the expected strings must follow it.
 */
const kPeriods: SearchType[] = ['TODAY', 'YESTERDAY', 'WEEK', 'MONTH', 'YEAR', 'OLDER'];

// The first day of a period is the one after the same day a period ago: 4 May plus 7 days is 11
// May, later than today, while 3 May lands on today and is out of the week.
test.each([
  ['2024-05-11', 'WEEK MONTH YEAR'],
  ['2024-05-10', 'TODAY WEEK MONTH YEAR'],
  ['2024-05-09', 'YESTERDAY WEEK MONTH YEAR'],
  ['2024-05-04', 'WEEK MONTH YEAR'],
  ['2024-05-03', 'MONTH YEAR'],
  ['2024-04-11', 'MONTH YEAR'],
  ['2024-04-10', 'YEAR'],
  ['2023-05-11', 'YEAR'],
  ['2023-05-10', ''],
  ['2023-05-09', 'OLDER'],
])('%s is in %j', (day, periods) => {
  // With a time but no zone the string is read as local time; a bare date would be read as UTC.
  const date = new Date(`${day}T00:00`);
  expect(kPeriods.filter(period => isInRange(date, period)).join(' ')).toBe(periods);
  expect(isInRange(date, 'ALL SESSIONS') || isInRange(date, [])).toBe(false);
});

it.each([
  // Clocks that change at midnight: 8 September 2024 began at 1 o'clock.
  ['2024-09-08T15:00Z', [2024, 9, 7], 'YESTERDAY WEEK MONTH YEAR'],
  ['2024-09-08T15:00Z', [2024, 9, 1], 'MONTH YEAR'],
  ['2024-09-15T15:00Z', [2024, 9, 8], 'MONTH YEAR'],
  ['2024-10-08T15:00Z', [2024, 9, 8], 'YEAR'],
] as const)('at %s, %j is in %j', (now, [year, month, day], periods) => {
  // The zone is global to luxon, hence the reset when the test ends, also when it fails.
  Settings.defaultZone = 'America/Santiago';
  onTestFinished(() => {
    Settings.defaultZone = 'system';
  });
  vi.setSystemTime(now);
  // The third row shows why both sides are brought to the start of a day: 8 September began at
  // 01:00, and 7 days later 01:00 would be past the midnight that began 15 September, putting the
  // day in the week.
  const date = DateTime.local(year, month, day).startOf('day');
  expect(kPeriods.filter(period => isInRange(date, period)).join(' ')).toBe(periods);
});

it('tells whoever observes it of midnight', () => {
  vi.setSystemTime(new Date(2024, 4, 10, 23, 59, 59));
  const seen: boolean[] = [];
  // An autorun runs at once, which gives the first true; the disposer it returns ends it after the
  // test.
  onTestFinished(autorun(() => void seen.push(isInRange(new Date(2024, 4, 10), 'TODAY'))));
  vi.advanceTimersByTime(2000);
  expect(seen).toEqual([true, false]);
});

it('is a built-in search or one for tags, also when stored', () => {
  const tags = [makeTag('x'), makeTag('ECG', 'CHANNEL', '3')];
  const searches = [new SearchDescriptor('TODAY'), new SearchDescriptor(tags), new SearchDescriptor([])];
  const readBack = searches.map(search => {
    const json = JSON.stringify(createSerialize(new PersistenceContextImpl({ filter: 'setting' }))(search));
    return createDeserialize(new PersistenceContextImpl())<SearchDescriptor>(JSON.parse(json));
  });
  for (const [today, tagged, empty] of [searches, readBack]) {
    expect([today, tagged, empty].map(one => [one?.activeSearch, one?.isTagsSearch])).toEqual([
      ['TODAY', false],
      [tags, true],
      [[], false],
    ]);
    expect([today, tagged, empty].map(one => getSearchLabel(one!.activeSearch))).toEqual([
      'Today',
      'Saved search',
      'Saved search',
    ]);
  }
});
