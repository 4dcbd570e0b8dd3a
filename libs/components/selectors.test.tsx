// @vitest-environment jsdom
import { act, cleanup, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { lightTheme } from 'app/theme/light-theme';
import { addVarnApi } from 'libs/varn-api/varn-api';
import { observable } from 'mobx';
import { expect, test, vi } from 'vitest';
import { LockedRateSelector, RateSelector } from './rates-dropdown';
import { makeRatesModel } from './rates-model';
import { RecordingSelectorContent } from './recording-selector-content';
import { SearchField } from './search-field';
import { SelectDropdown } from './select-dropdown';
import { type RecordingSelection, SelectedRecordingText } from './selected-recording-text';
import { SignalBadge } from './signal-badge';
import { getOptions, SignalSelector } from './signal-selector';
import type { SelectableSignal } from './signal-selector-button';
import { preparePageForPopups } from './testing/prepare-page-for-popups';
import { renderInTheme } from './testing/render-in-theme';

// Called while the module loads, so it is done before the first test renders anything.
preparePageForPopups();

test('rates stand in columns, the fastest first', () => {
  const select = vi.fn();
  // The current rate is a floating-point quotient that need not be exactly 100 000. The model is
  // still expected to mark the 100 kHz item as selected and, when it is clicked, to hand over the
  // exact number from the list.
  const { columns } = makeRatesModel([0.5, 1, 400, 10_000, 20_000, 100_000], 1 / 0.00001, select);
  // The rates went in with the slowest first and come out reversed within each column. A rate
  // below 1 Hz is written as its period: 0.5 Hz gives 1 / 0.5 = 2 s/sample.
  expect(columns.map(({ title, list }) => [title, ...list.items.map(({ name }) => name)])).toEqual([
    ['Slow:', '2 s/sample'],
    ['Medium:', '400 Hz', '1 Hz'],
    ['Fast:', '100 kHz', '20 kHz', '10 kHz'],
  ]);
  const current = columns[2].list.items.filter(({ selected }) => selected);
  expect(current.map(({ id }) => id)).toEqual(['100000']);
  columns[2].list.onItemClicked(current[0]);
  expect(select).toHaveBeenCalledWith(100_000);
  expect(makeRatesModel([1, 1500], undefined, select).columns.length).toBe(1);
});

test('a rate is chosen from the list, which then closes', async () => {
  const select = vi.fn();
  renderInTheme(<RateSelector options={[400, 1500]} currentRate={400} onItemSelected={select} />);
  await userEvent.click(screen.getByText('400 Hz'));
  await userEvent.click(screen.getByLabelText('rates 1.50 kHz'));
  // Comparing the whole call list checks the argument and also that there was just one call.
  expect(select.mock.calls).toEqual([[1500]]);
  expect(screen.queryByLabelText('rates 400 Hz')).toBeNull();
});

test('several rate selectors on a page do not share an id', () => {
  const draw = () =>
    renderInTheme(
      <>
        <LockedRateSelector displayValue="1 kHz" />
        <LockedRateSelector displayValue="2 kHz" />
      </>,
    );
  // The first pair is drawn only to be removed. The second pair must start again at the id without
  // a number, which shows that ids become free when their selectors unmount.
  draw().unmount();
  draw();
  expect(screen.getAllByRole('button').map(({ id }) => id)).toEqual(['select-rates-button', 'select-rates-button-2']);
});

const recordings = ['Rat 1', 'Rat 2', 'Mouse'].map(name => ({ id: `Recordings/${name}.vtxrec`, name }));
const [rat1, rat2, mouse] = recordings.map(({ id }) => id);

// Each row gives the mode, the selection before, and what onSelected must receive after a click on
// Rat 1 while the search hides Mouse. Starting from undefined, only the listed Rat 2 remains,
// without the hidden Mouse. Starting from [mouse], the hidden Mouse is kept and Rat 1 goes behind
// it. Taking away the last one gives an empty list and not undefined, which would mean all.
test.each<[string, 'single' | 'multiple', RecordingSelection, unknown]>([
  ['one', 'single', rat1, rat1],
  ['taken out of all that are listed', 'multiple', undefined, [rat2]],
  ['added at the end', 'multiple', [mouse], [mouse, rat1]],
  ['the last one taken away', 'multiple', [rat1], []],
])('recordings: %s', async (_name, selection, selectedRecordingId, expected) => {
  addVarnApi({ name: 'project', api: { recordings: { allRecordings: recordings } } });
  const onSelected = vi.fn();
  const onClose = vi.fn();
  renderInTheme(
    <RecordingSelectorContent {...{ selection, selectedRecordingId, onSelected, onClose }} heading="Recordings" />,
  );
  const field = screen.getByRole<HTMLInputElement>('searchbox');
  await userEvent.type(field, 'RAT');
  // The field itself turns the typed capitals into small letters, and the names are matched
  // regardless of case.
  expect([field.value, screen.queryByRole('button', { name: 'Mouse' })]).toEqual(['rat', null]);
  await userEvent.click(screen.getByRole('button', { name: 'Rat 1' }));
  expect(onSelected.mock.calls).toEqual([[expected]]);
  // A single choice closes the selector; with several to choose it stays open for the next click.
  expect(onClose).toHaveBeenCalledTimes(selection === 'single' ? 1 : 0);
});

test('a recording that comes while the list is open is listed', () => {
  // An observable array, because a push to a plain one would not make an observer component draw
  // again.
  const allRecordings = observable.array(recordings.slice(0, 1));
  addVarnApi({ name: 'project', api: { recordings: { allRecordings } } });
  const ignore = () => undefined;
  renderInTheme(<RecordingSelectorContent selection="single" heading="" onSelected={ignore} onClose={ignore} />);
  // act lets React finish the new drawing before the next line looks for it; void drops the length
  // that push returns.
  act(() => void allRecordings.push(recordings[2]));
  expect(screen.getByRole('button', { name: 'Mouse' })).toBeTruthy();
});

test.each<[RecordingSelection, string]>([
  [undefined, 'All recordings'],
  ['', 'None selected'],
  [[], 'None selected'],
  [rat1, 'Rat 1'],
  [[rat1], 'Rat 1'],
  [[rat1, rat2, mouse], '3 recordings selected'],
])('the choice %s in words', (selection, expected) => {
  const { container } = renderInTheme(<SelectedRecordingText selectedRecordingId={selection} />);
  expect(container.textContent).toBe(expected);
});

/**
 * The local id joins name and subject, so two signals called ECG from different rats still have
 * ids of their own.
 */
const signal = (displayName: string, subject: string): SelectableSignal => ({
  id: { localId: `${displayName} ${subject}` },
  displayName,
  color: { r: 200, g: 100, b: 50 },
  isCalculated: false,
  subject: { name: subject },
});

/**
 * Leaving out the chosen list makes a region that follows all signals. Its signalSet is a plain
 * object and uaSetSignals only records, so a click never alters the selection that the next click
 * starts from.
 */
function region(all: SelectableSignal[], chosen?: SelectableSignal[]) {
  const signalSet = { isAll: !chosen, signals: chosen ?? all, dataset: { signals: { all } } };
  return { signalSet, uaSetSignals: vi.fn<(signals?: SelectableSignal[]) => void>() };
}

test('signals are grouped by subject, those without one last', () => {
  const names = (...subjects: string[]) =>
    Object.entries(getOptions(region(subjects.map((subject, i) => signal(String(i), subject))))).map(
      ([group, signals]) => `${group}: ${signals.length}`,
    );
  expect(names('rat a', '', 'rat b', 'rat a')).toEqual(['rat a: 2', 'rat b: 1', 'No subject: 1']);
  // A subject really named like the placeholder shares its group with the signals that have no
  // subject. The group then keeps the earlier place, because a Set ignores a later duplicate.
  expect(names('No subject', 'rat', '')).toEqual(['No subject: 2', 'rat: 1']);
  // JavaScript objects list integer-like keys first and in ascending order, so subjects named by
  // numbers move to the front whatever their order in the recording. The group for no subject
  // exists even when it is empty.
  expect(names('2', 'rat', '1')).toEqual(['1: 1', '2: 1', 'rat: 1', 'No subject: 0']);
});

test('a region follows all signals, or a list that never gets empty', async () => {
  // Pressure is first in the recording but has no subject, so it comes last in the options.
  // Switching to a list therefore begins with all[1], the first signal of the first group.
  const all = [signal('Pressure', ''), signal('ECG', 'rat a'), signal('ECG', 'rat b')];
  const followsAll = region(all);
  const { rerender } = renderInTheme(<SignalSelector region={followsAll} />);
  await userEvent.click(screen.getByText('All signals in recording (including subsequently added)')); // as it is
  await userEvent.click(screen.getByText('Select signals'));
  expect(followsAll.uaSetSignals.mock.calls).toEqual([[[all[1]]]]);

  const hasOne = region(all, [all[1]]);
  rerender(<SignalSelector region={hasOne} />);
  const [first, second] = screen.getAllByRole('button', { name: 'Toggle signal ECG' });
  expect(first.title).toBe('Cannot remove all signals');
  // The only chosen signal has a disabled button, so this click must leave no call behind; the
  // first recorded call comes from the second button.
  await userEvent.click(first);
  await userEvent.click(second);
  await userEvent.click(screen.getByText('All signals in recording (including subsequently added)'));
  // The empty entry is a call without arguments, which is how a region is told to follow all
  // signals again.
  expect(hasOne.uaSetSignals.mock.calls).toEqual([[[all[1], all[2]]], []]);

  const empty = region([]);
  rerender(<SignalSelector region={empty} />);
  await userEvent.click(screen.getByText('Select signals'));
  // With no signals there is nothing to start a list with, and an empty list must not be set.
  expect(empty.uaSetSignals).not.toHaveBeenCalled();
});

test('the edge of a badge is a tint of its colour', () => {
  const badge = <SignalBadge signalColor={{ r: 200, g: 100, b: 50 }} title="ECG" />;
  renderInTheme(badge);
  // Each channel is multiplied by 1.4 and held at 255: 200 gives 280 and so 255, 100 gives 140, 50
  // gives 70. The light theme below uses 0.6, which gives 120, 60 and 30.
  expect(screen.getByRole('img').style.borderColor).toBe('rgb(255, 140, 70)');
  // The first badge has to go, or getByRole would find two images and throw.
  cleanup();
  renderInTheme(badge, lightTheme);
  expect(screen.getByRole('img').style.borderColor).toBe('rgb(120, 60, 30)');
});

test('Escape clears a search, and the next one is for the dialog around it', async () => {
  const change = vi.fn();
  // Listening on the document shows the event after it has bubbled out of the field, so the
  // returned value tells whether the field has claimed the key.
  const released = vi.fn((event: KeyboardEvent) => event.defaultPrevented);
  document.addEventListener('keyup', released);
  const { rerender } = renderInTheme(<SearchField value="ecg" valueDidChange={change} />);
  await userEvent.click(screen.getByRole('searchbox'));
  await userEvent.keyboard('{Escape}');
  // The field shows the value it is given, so the test plays the owner and passes the cleared text
  // back. The second Escape then finds an empty field and is left unclaimed.
  rerender(<SearchField value="" valueDidChange={change} />);
  await userEvent.keyboard('{Escape}');
  document.removeEventListener('keyup', released);
  expect(change.mock.calls).toEqual([['']]);
  expect(released.mock.results.map(({ value }) => value)).toEqual([true, false]);
});

test('options: blanks at the ends do not count, and the selected one may stand first', () => {
  const options = [
    { id: 'a', value: ' ECG ' },
    { id: 'b', value: 'EMG', selected: true, disabled: true },
  ];
  renderInTheme(<SelectDropdown options={options} value="ECG" selectedOnTop onChange={() => undefined} />);
  expect(screen.getByRole<HTMLSelectElement>('combobox', { name: 'dropdown' }).value).toBe('ECG');
  const drawn = screen.getAllByRole<HTMLOptionElement>('option');
  // The selected option b moves to the front and is drawn enabled although it was given as
  // disabled. The value of a has lost its blanks, which is why 'ECG' matches it above.
  expect(drawn.map(({ id, value, disabled }) => [id, value, disabled])).toEqual([
    ['b', 'EMG', false],
    ['a', 'ECG', false],
  ]);
});
