// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import type { Connection } from 'engine/objects/connection';
import { setConnection } from 'engine/objects/current-connection';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { getUndoHistory, setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { DateTime, Duration, Settings } from 'luxon';
import { runInAction } from 'mobx';
import { MockRecording } from 'services/dev-checks/testing/mock-recording';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatCountdown } from './overview-vm';
import { RecurringDateError, RecurringDurationError, RecurringIntervalModel } from './recurring-interval-model';
import { kScheduledRecordingsModelId, RecordingCreationPolicy } from './scheduler-interfaces';
import { SchedulerModel } from './scheduler-model';
import { DateInput, TimeInput } from './settings/date-and-time-inputs';
import { RecurringViewModel } from './settings/recurring-view-model';
import { beginEditing, ScheduleSettingsContent } from './settings/schedule-settings-dialog';
import { ScheduleVisualizerVm, titleForRange } from './settings/schedule-visualizer-vm';
import { SchedulerCompositeAction } from './settings/scheduler-composite-action';
import { SingleIntervalError } from './single-interval-model';
import { getUpdatedNumberOfDays, willCrossDST } from './util/schedule-times';

// Vitest lifts this call above the imports, so the modules under test already get the silent log
// when they load.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/**
 * Read in the default zone of the moment of the call: the same text means another instant once a
 * test has changed `Settings.defaultZone`.
 */
const at = (text: string) => DateTime.fromISO(text);
// A connection that accepts everything and does nothing, in place before the first model is made.
setConnection(partialImpl<Connection>({ on() {}, onReopened() {}, onClosed() {}, post() {} }));
let scheduler: SchedulerModel;
/**
 * The recording of the chart view that counts as active. A test changes it to open the dialog from
 * another recording.
 */
let activeId: string;

beforeEach(() => {
  // The zone comes before the clock is set, as `at` reads its text in it. Several cases need a
  // zone whose clocks change in April and October.
  Settings.defaultZone = 'Australia/Sydney';
  Settings.defaultLocale = 'en-US';
  // One hour before the first block of the schedule that is set up below.
  vi.useFakeTimers({ now: +at('2025-03-04T08:00') });
  activeId = 'a';
  scheduler = new SchedulerModel();
  const project = partialImpl<FullProject>({
    getProjectModelById: (id: string) => (id === kScheduledRecordingsModelId ? scheduler : undefined),
    recordings: { get: () => undefined },
    getProjectFolderPath: () => '/Rats',
    // A getter, so that a later change of `activeId` is seen; a plain property would keep the
    // first value.
    get anyActiveChartView() {
      return { recording: { id: activeId } };
    },
  });
  setGlobalProjectInstance(project);
  scheduler.onLoad(project);
  // A new history for each test, so that the number of its actions can be checked from zero.
  setProjectUndoHistory(new UndoHistory());
  scheduler.setSourceRecordingId('a');
  // The common starting point: on 4, 5 and 6 March, five blocks of 30 minutes, one each hour from
  // 09:00, so the last ends at 13:30.
  setRecurring(scheduler.recurringInterval, '2025-03-04T09:00', { days: 3 });
});
// The zone and the timers are global and would otherwise carry over to whatever runs next.
afterEach(() => {
  scheduler.dispose();
  vi.useRealTimers();
  Settings.defaultZone = 'system';
});

/**
 * `record` and `every` are in minutes, `times` is the number of blocks a day. What is left out
 * takes the defaults of `setRecurring`.
 */
interface Recurring {
  record?: number;
  every?: number;
  times?: number;
  days?: number;
}
/**
 * Writes the state directly and not through the `ua` methods, whose changes are steps that can be
 * undone.
 */
function setRecurring({ state }: RecurringIntervalModel, start: string, settings: Recurring): void {
  const { record = 30, every = 60, times = 5, days = 1 } = settings;
  state.start = at(start);
  state.samplingDuration = Duration.fromObject({ minutes: record });
  // Number and distance go in together by way of a changed clone, so the repeat is updated once.
  state.repeat.update(
    Object.assign(state.repeat.clone(), { number: times, duration: Duration.fromObject({ minutes: every }) }),
  );
  state.numberOfDays = days;
}

test('the stored form is frozen, and local times stay when the computer is in another zone', () => {
  // The end lies before the start on purpose. A Luxon interval cannot run backwards, so the record
  // below holds the two times in order and marks them as `negative`.
  scheduler.singleInterval.setScheduleState(at('2025-03-04T12:00'), at('2025-03-04T11:00'));
  const record = scheduler.write();
  // Compared as a whole: a field that is renamed, added or given another form fails here, before
  // it can make stored schedules unreadable.
  expect(record).toEqual({
    version: 1,
    state: { mode: 'recurring', sourceRecordingId: 'a', showSleepWarning: true },
    recurringInterval: {
      state: {
        numberOfDays: 3,
        recordingCreationPolicy: 2,
        repeat: { duration: 'PT60M', number: 5 },
        runForever: false,
        samplingDuration: 'PT30M',
        start: '2025-03-04T09:00:00.000+11:00',
      },
    },
    singleInterval: {
      state: { interval: '2025-03-04T11:00:00.000+11:00/2025-03-04T12:00:00.000+11:00', negative: true },
    },
    _typeId_: 'SchedulerModel',
  });
  // The record was written at +11:00 and is now read where the clock is at -05:00.
  Settings.defaultZone = 'America/New_York';
  const read = SchedulerModel.read(undefined, record);
  // Reading and writing again must not rewrite the stored offset, even in the other zone.
  expect(read.write()).toEqual(record);
  // The clock time stays and the instant moves: 09:00 in Sydney becomes 09:00 in New York. The
  // single start is the later of the stored times, because the interval is negative.
  expect([read.recurringInterval.start, read.singleInterval.start].map(time => time.toISO())).toEqual([
    '2025-03-04T09:00:00.000-05:00',
    '2025-03-04T12:00:00.000-05:00',
  ]);
  // A record that does not fit the schema is refused, not filled up with defaults.
  expect(() => SchedulerModel.read(undefined, { ...record, state: {} })).toThrow();
});

// Each row gives the present time, the start, the settings, the day and time of the block
// expected, and the end. A block's end is exclusive: at 09:15 the block of 09:00 still counts, at
// 09:30 it is the one of 10:00. The rows from 22:00 have days that run past midnight, so at 01:30
// on the 5th the next block, at 02:00, still belongs to the 4th.
test.each<[string, string, Recurring, string | undefined, string | undefined]>([
  ['2025-03-04T08:00', '2025-03-04T09:00', {}, '4 09:00', '2025-03-04T13:30'],
  ['2025-03-04T09:15', '2025-03-04T09:00', {}, '4 09:00', '2025-03-04T13:30'],
  ['2025-03-04T09:30', '2025-03-04T09:00', {}, '4 10:00', '2025-03-04T13:30'],
  ['2025-03-04T13:30', '2025-03-04T09:00', {}, undefined, '2025-03-04T13:30'],
  ['2025-03-04T14:00', '2025-03-04T09:00', { days: 3 }, '5 09:00', '2025-03-06T13:30'],
  [
    '2025-03-05T01:30',
    '2025-03-04T22:00',
    { record: 60, every: 120, times: 3, days: 2 },
    '5 02:00',
    '2025-03-06T03:00',
  ],
  [
    '2025-03-05T03:00',
    '2025-03-04T22:00',
    { record: 60, every: 120, times: 3, days: 2 },
    '5 22:00',
    '2025-03-06T03:00',
  ],
  // The clocks go forward, and back.
  ['2025-10-06T13:00', '2025-10-04T09:00', { days: 3 }, '6 13:00', '2025-10-06T13:30'],
  ['2025-10-06T13:30', '2025-10-04T09:00', { days: 3 }, undefined, '2025-10-06T13:30'],
  ['2025-04-07T12:30', '2025-04-05T09:00', { days: 3 }, '8 08:00', '2025-04-07T13:30'],
])('at %s, the next block of a schedule from %s %o starts at %s', (now, start, settings, block, end) => {
  vi.setSystemTime(+at(now));
  const model = new RecurringIntervalModel();
  setRecurring(model, start, settings);
  // Blocks keep their distance while the end goes by the clock. From 5 April at 09:00 the clocks
  // go back once, so the third day's blocks begin at 08:00 and the last is over at 12:30. The
  // clock end of 13:30 is still ahead then, hence the block of 08:00 on the 8th.
  expect(model.recordingInterval?.start?.toLocal().toFormat('d HH:mm')).toBe(block);
  expect(+(model.end ?? 0)).toBe(+at(end ?? ''));
});

// Where several values are wrong, the error that covers the most of them wins. The limits: 24
// hourly blocks of 60 minutes fill exactly a day and pass, while 25 of 30 minutes take 24 * 60 +
// 30 = 1470 minutes and fail. Blocks of 30 minutes every 20 overlap, which does not matter when
// there is only one.
test.each<[Recurring, RecurringDurationError | undefined]>([
  [{ record: 0, every: 0, times: 0 }, RecurringDurationError.AllDurationsAreNotPositive],
  [{ record: 0, every: 0 }, RecurringDurationError.RecordingRepeatAreNotPositive],
  [{ record: 0 }, RecurringDurationError.RecordingIsNotPositive],
  [{ every: 0, times: 1 }, RecurringDurationError.RepeatIsNotPositive],
  [{ times: 0 }, RecurringDurationError.NumOfTimesIsNotPositive],
  [{ record: 60, times: 24 }, undefined],
  [{ times: 25 }, RecurringDurationError.Over24Hrs],
  [{ every: 20, times: 2 }, RecurringDurationError.InvalidRecordingDuration],
  [{ every: 20, times: 1 }, undefined],
])('%o is wrong by %s', (settings, error) => {
  // The schedule starts an hour after the present time, so no row can run into `PastEndTime`.
  const model = new RecurringIntervalModel();
  setRecurring(model, '2025-03-04T09:00', settings);
  expect(model.durationError).toBe(error);
  // No days means that the end date is before the start. The length in days is still given as 1,
  // its lower limit.
  model.state.numberOfDays = 0;
  expect([model.dateError, model.samplingDurationInDays]).toEqual([RecurringDateError.StartAfterEnd, 1]);
});

test('what is edited in the dialog is undone there step by step, and afterwards as a whole', async () => {
  const project = getUndoHistory();
  const { recurringInterval, singleInterval, state } = scheduler;
  // `beginEditing` returns the function that ends the session. One in which nothing was changed
  // must leave no action in the project's history.
  const untouched = beginEditing(scheduler);
  untouched();
  expect(project.actions).toEqual([]);

  // Another recording is active now, and the new session takes it as its source.
  activeId = 'b';
  const end = beginEditing(scheduler);
  // While the session lasts, the current history is the dialog's own, so that its steps stay out
  // of the project's.
  const dialog = getUndoHistory();
  expect([dialog === project, state.sourceRecordingId]).toEqual([false, 'b']);
  // Moving the start keeps the last day, 6 March: from the 5th there are 2 days left, and from the
  // 7th none.
  recurringInterval.state.uaSetStart(at('2025-03-05T10:00'));
  expect(recurringInterval.state.numberOfDays).toBe(2);
  recurringInterval.state.uaSetStart(at('2025-03-07T10:00'));
  expect(recurringInterval.state.numberOfDays).toBe(0);
  // Takes back the last step alone: the start returns to the 5th and the number of days with it.
  await dialog.undo();
  expect([recurringInterval.state.numberOfDays, recurringInterval.start.day]).toEqual([2, 5]);
  // From here on one setting after the other is changed, so that the single action of the project
  // has to carry them all.
  recurringInterval.state.uaSetEnd(at('2025-03-05'));
  recurringInterval.state.uaSetRunForever(true);
  recurringInterval.state.repeat.uaSetNumber(7);
  recurringInterval.setRecordingCreationPolicy(RecordingCreationPolicy.everyBlock);
  state.uaSetSchedulerMode('single');
  singleInterval.setScheduleState(at('2025-03-04T10:00'), at('2025-03-04T11:00'));
  // Noon is after the end at 11:00: the error is reported and the length is -1 hour, as neither
  // time is adjusted to the other.
  singleInterval.uaSetStart(at('2025-03-04T12:00'));
  expect([singleInterval.error, singleInterval.samplingLength.as('hours')]).toEqual([
    SingleIntervalError.StartAfterEnd,
    -1,
  ]);
  singleInterval.uaSetEnd(at('2025-03-04T13:00'));
  expect(singleInterval.error).toBeUndefined();
  // Two steps back, over the end and the start, to the times that `setScheduleState` had set.
  await dialog.undo();
  await dialog.undo();
  expect([singleInterval.start.hour, singleInterval.end.hour]).toEqual([10, 11]);
  state.toggleSleepWarning(false);
  // Kept to compare with after the session has ended and again after the redo.
  const edited = scheduler.write();
  end();

  // Ending the session brings the project's history back with exactly one action more, and leaves
  // the settings as edited.
  expect([getUndoHistory(), project.actions.length, scheduler.write()]).toEqual([project, 1, edited]);
  const [action] = project.actions as [SchedulerCompositeAction];
  // Through JSON and back, so that anything the text form cannot carry would show as a difference.
  const stored = JSON.parse(JSON.stringify(action.doWrite(() => ({}))));
  expect(new SchedulerCompositeAction({ type: 'read', data: stored }).write()).toEqual(action.write());
  // Everything returns to the state before the session, the source recording included, except the
  // sleep warning, which stays switched off.
  await project.undo();
  expect(scheduler.write()).toMatchObject({
    state: { mode: 'recurring', sourceRecordingId: 'a', showSleepWarning: false },
    recurringInterval: { state: { numberOfDays: 3, runForever: false, repeat: { number: 5 } } },
  });
  await project.redo();
  expect(scheduler.write()).toEqual(edited);

  // Only `enabled` matters for the check, so the sampler's state is replaced by an object with
  // nothing else in it.
  runInAction(() => Object.assign(scheduler.sampler, { state: { enabled: true } }));
  expect(action.blockUndoRedo).toContain('while schedule is enabled');
});

test('the summary of a recurring schedule, and its units', () => {
  const vm = new RecurringViewModel(scheduler.recurringInterval, scheduler.state, scheduler.sampler);
  expect(vm.summaryInfo.messages).toEqual([
    'Between 3/4/2025 and 3/6/2025 (3 days), starting at 9:00 AM, Varnel Tarvix will record for 30 minutes every 60 minutes, 5 times a day.',
  ]);
  // The numbers in the summary keep their decimal point under a locale that writes a comma.
  Settings.defaultLocale = 'de-DE';
  vm.setBlockLength(1.5);
  // A change of unit keeps the number, so 1.5 minutes become 1.5 hours.
  vm.setBlockUnit('hours');
  vm.setRepeatLength(2.5);
  vm.setRepeatUnit('hours');
  expect(vm.summaryInfo.messages[0]).toContain('will record for 1.5 hours every 2.5 hours, 5 times');
  Settings.defaultLocale = 'en-US';
  vm.setBlockUnit('minutes');
  vm.setBlockLength(30);
  // The unit is still hours from above; a distance of 1 reads "every hour", without the number.
  vm.setRepeatLength(1);
  // Without an end the summary names only the first date, and a second message is added.
  vm.setRecurringMode('never');
  expect(vm.summaryInfo.messages[0]).toMatch(/^From 3\/4\/2025, starting at 9:00 AM, .* every hour, 5 times a day\.$/);
  expect(vm.summaryInfo.messages).toHaveLength(2);
  // With one block a day the distance means nothing, and the text leaves it out.
  vm.setTimesToRepeat(1);
  expect(vm.summaryInfo.messages[0]).toMatch(/30 minutes, once a day\.$/);
  // A field that is cleared keeps its unit.
  vm.setBlockLength(Number.NaN);
  expect([vm.getRecurringBlockScalar(), vm.getRecurringBlockUnit()]).toEqual([0, 'minutes']);
  expect(vm.summaryInfo).toEqual({ isError: true, messages: ['The recording length must be more than zero.'] });
  expect(vm.getErrorMessage('blockLength')).toBeTruthy();
  vm.setBlockUnit('hours');
  vm.setBlockLength(2);
  expect(scheduler.recurringInterval.samplingLength.as('hours')).toBe(2);
  scheduler.setSchedulerMode('single');
  expect([vm.isRecurringControlEnabled, vm.visibleErrorMessage]).toEqual([false, undefined]);
});

// The expected values are those of the recurring and the single start field, in this order. Only
// the schedule that runs is moved, by the two hours between Sydney and Tokyo: 09:00 becomes 07:00,
// or 12:00 becomes 10:00. The other keeps its clock time.
test.each([
  ['recurring', ['07:00', '12:00']],
  ['single', ['09:00', '10:00']],
] as const)('a %s schedule that runs shows its times by the present clock', (mode, times) => {
  scheduler.setSchedulerMode(mode);
  scheduler.singleInterval.setScheduleState(at('2025-03-04T12:00'), at('2025-03-04T13:00'));
  // The project of this test finds no recordings, so the sampler is given one to run with.
  vi.spyOn(scheduler.sampler, 'sourceRecording', 'get').mockReturnValue(new MockRecording('a'));
  void scheduler.sampler.runScheduler();
  // The zone changes only after the start, when the blocks have been made by the old clock.
  Settings.defaultZone = 'Asia/Tokyo';
  const { unmount } = renderInTheme(<ScheduleSettingsContent model={scheduler} />);
  const fields = ['recurring schedule start time', 'single schedule start time'].map(name =>
    screen.getByLabelText(name),
  );
  expect(fields.map(field => (field as HTMLInputElement).value)).toEqual(times);
  unmount();
});

test('counts, spans and previews', () => {
  const { recurringInterval } = scheduler;
  recurringInterval.state.numberOfDays = 2;
  const blocks = recurringInterval.makeBlocks();
  // At 11:15 the blocks of 09:00 and 10:00 are complete; the one that is running does not count.
  expect(blocks.getNumberOfRecordingsAtTimePoint(at('2025-03-04T11:15'))).toBe(2);
  // Those of 12:00 and 13:00 are left on the first day, and five on the second.
  expect(blocks.getNumberRecordingsUntilScheduleEnd(at('2025-03-04T11:40'))).toBe(7);
  // The third is 86400 + 7200 + 180 + 4 seconds, which uses every unit. The last shows that days
  // are neither cut to two digits nor wrapped.
  expect([184, 7200, 93_784, 8_640_000].map(seconds => formatCountdown(Duration.fromObject({ seconds })))).toEqual([
    '03m 04s',
    '02h 00m 00s',
    '01d 02h 03m 04s',
    '100d 00h 00m 00s',
  ]);
  // Counted by date with both ends included: the 4th to the 6th are 3 days, a later time on the
  // same day is 1, and the day before is 0.
  expect(
    [at('2025-03-06'), at('2025-03-04T23:59'), at('2025-03-03')].map(end =>
      getUpdatedNumberOfDays(end, at('2025-03-04T09:00')),
    ),
  ).toEqual([3, 1, 0]);
  expect(willCrossDST(at('2025-07-01'), at('2025-08-01'))).toBe(false);
  // Both dates are in standard time with a summer between them, so comparing the offsets of the
  // two ends would not be enough.
  expect(willCrossDST(at('2025-06-20'), at('2026-05-20'))).toBe(true);

  const preview = new ScheduleVisualizerVm(recurringInterval);
  // The preview shows one day, whatever the number of days: five blocks with four waits between
  // them.
  expect([preview.numberOfBlocks(), preview.sampleRanges().length, preview.waitRanges().length]).toEqual([5, 5, 4]);
  // Titles count from 1, so the second range is number 2. The dot before AM matches any kind of
  // space, as the time format may put a narrow one there.
  expect(preview.sampleRanges().map((range, i) => titleForRange(preview.name, range, i))[1]).toMatch(
    /^Recurring Schedule \(Recording#2\): {2}10:00.AM {2}- {2}10:30.AM$/,
  );
});

test("fields report good values alone, and show the owner's when they are left", () => {
  const heard: (string | null)[] = [];
  const report = (time: DateTime) => heard.push(time.toISO({ suppressMilliseconds: true, includeOffset: false }));
  // At 2 the clocks go forward.
  const day = at('2025-10-05T09:30');
  // Both fields show the time of their owner. What they report is not handed back to them, so the
  // test can see when they return to the owner's value.
  const draw = (time: DateTime) => (
    <>
      <DateInput date={time} onValidDateChanged={report} ariaLabel="date" />
      <TimeInput dateTime={time} onValidTimeChanged={report} ariaLabel="time" />
    </>
  );
  const { rerender } = renderInTheme(draw(day));
  const [date, time] = ['date', 'time'].map(name => screen.getByLabelText(name) as HTMLInputElement) as [
    HTMLInputElement,
    HTMLInputElement,
  ];
  const enter = (field: HTMLInputElement, value: string) => fireEvent.change(field, { target: { value } });
  enter(date, '');
  expect(date.title).toBe('Enter a valid date');
  // This time does not exist on that day, as the clock goes from 02:00 to 03:00. It is marked as
  // invalid and not reported, nor was the emptied date.
  enter(time, '02:30');
  expect([time.getAttribute('aria-invalid'), heard]).toEqual(['true', []]);
  // Leaving the field drops the bad entry, the mark and the message together.
  fireEvent.blur(time);
  expect([time.value, time.getAttribute('aria-invalid'), time.title]).toEqual(['09:30', null, '09:30']);
  enter(time, '14:05');
  expect(heard).toEqual(['2025-10-05T14:05:00']);
  // A new value from the owner shows in the time field at once, while the date field, not yet
  // left, keeps its emptied entry.
  rerender(draw(at('2025-10-06T07:00')));
  expect([date.value, time.value]).toEqual(['', '07:00']);
  fireEvent.blur(date);
  // The good date is reported, at midnight. The owner does not take it over, so the field shows
  // the 6th again.
  enter(date, '2025-10-08');
  expect([date.value, heard.at(-1)]).toEqual(['2025-10-06', '2025-10-08T00:00:00']);
});
