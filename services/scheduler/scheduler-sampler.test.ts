/*
 * Runs the real scheduler model and its sampler against fake recordings, one fake unit, a fake
 * connection and a fake clock, and compares the blocks that were recorded with those that were
 * due. Each test sets the clock and the schedule, starts runScheduler without awaiting it, moves
 * the clock by runUntil, and awaits the run when it should have ended. What happens in between,
 * such as a sleep, an unplugged unit or a pressed button, is played through the shared variables
 * and listeners, which beforeEach puts back where they could disturb the next test.
 */
import type { FoundRuns } from 'engine/devices/messages';
import type { Connection } from 'engine/objects/connection';
import { setConnection } from 'engine/objects/current-connection';
import { RecordMode } from 'engine/protocol/enums';
import type { Cb, PhysicalDeviceInfo } from 'engine/protocol/types';
import { BusyChecker } from 'libs/busy';
import { generateUniqueName } from 'libs/chart-dataset/generate-unique-name';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { notifyServices } from 'libs/service-api/service-api';
import { ServiceEvents } from 'libs/service-api/service-api-interfaces';
import { Result } from 'libs/utility/result';
import { getProject, setGlobalProjectInstance } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getNotificationsStore, resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { DateTime, Duration, Settings } from 'luxon';
import { observable, runInAction } from 'mobx';
import { MockRecording } from 'services/dev-checks/testing/mock-recording';
import { setShell } from 'shell/page/current-shell';
import type { Shell } from 'shell/page/shell';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { OverviewPanelVm } from './overview-vm';
import { kScheduledRecordingsModelId, RecordingCreationPolicy, SamplerPhase } from './scheduler-interfaces';
import { SchedulerModel } from './scheduler-model';
import './scheduler-service';

// Vitest moves this above the imports, so the modules under test already load with the silent log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

// Gives code that speaks of window something to find where the test environment has none. An
// existing window is kept.
(globalThis as { window?: unknown }).window ??= globalThis;
/**
 * Whoever holds the computer awake at present. After a schedule has ended this must be empty, or
 * the computer would be kept from sleeping for nothing.
 */
const awake = new Set<unknown>();
const listeners = new Map<string, () => void>();
const messages = {
  // Whatever message is not the one that blocks power saving takes the holder out again, so
  // blocking twice and releasing once leaves nobody in the set.
  send: (name: string, holder: unknown) => (name === 'blockPowerSaveMode' ? awake.add(holder) : awake.delete(holder)),
  on: (name: string, listener: () => void) => {
    listeners.set(name, listener);
    return () => listeners.delete(name);
  },
};
setShell(partialImpl<Shell>({ messages }));

/** Else whatever time is skipped was a sleep. */
let isAlwaysAwake = false;
/**
 * Answers at once, in the same call: no runs, and a waking time of just now unless the test says
 * that the computer never slept.
 */
const request = ((_call: object, _question: object, tell: Cb<FoundRuns>) =>
  tell(null, { runs: [], wokeAt: isAlwaysAwake ? null : Date.now() })) as Connection['request'];
setConnection(partialImpl<Connection>({ on() {}, onReopened() {}, onClosed() {}, post() {}, request }));

/** All recordings share one unit. */
const unit = observable({ isPresent: true, failsToStart: false, isUnplugged: false });

const kUnit = partialImpl<DeviceProxy>({
  displayName: 'Quellan Q8',
  lastUsedPhysicalDeviceInfo: partialImpl<PhysicalDeviceInfo>({ serial: 'Q8-0001' }),
});

/**
 * Stands for a recording that is idle, monitors or records, told by mode being undefined, kMonitor
 * or kRecord. Tests read from blocks when it really recorded; monitoring leaves no trace there.
 */
class FakeRecording extends MockRecording {
  @observable accessor mode: RecordMode | undefined;
  /**
   * The mode last asked for. It is kept even when the start fails or sampling stops, and the
   * device manager reports it as its record mode.
   */
  lastMode = RecordMode.kRecord;
  /**
   * A block has one time while it is being recorded and gets its second when recording stops.
   */
  readonly blocks: [start: DateTime, end?: DateTime][] = [];

  constructor(
    name: string,
    private readonly others: FakeRecording[],
  ) {
    super(name);
    // Making a recording is enough to put it in the shared list, where the fake project finds it
    // and where it counts for canSample.
    others.push(this);
    const { deviceManager } = this;
    vi.spyOn(deviceManager, 'recordMode', 'get').mockImplementation(() => this.lastMode);
    vi.spyOn(deviceManager, 'refreshSamplingAvailable').mockReturnValue(true);
    vi.spyOn(deviceManager, 'missingDevices', 'get').mockImplementation(() => (unit.isUnplugged ? [kUnit] : []));
  }

  override get name() {
    return this.id;
  }
  override get idle() {
    return this.mode === undefined;
  }
  override get isRecording() {
    return this.mode === RecordMode.kRecord;
  }
  override get canSample() {
    // The list contains this recording too, so it cannot start while it is itself sampling. Going
    // from monitoring to recording takes a stop first.
    return unit.isPresent && !unit.isUnplugged && this.others.every(({ idle }) => idle);
  }
  override async setSampling(on: boolean, mode = RecordMode.kRecord) {
    if (on) this.lastMode = mode;
    await Promise.resolve();
    // A failed start neither throws nor returns anything. Whoever calls has to look at the mode to
    // learn whether sampling began.
    if (on && (unit.failsToStart || !this.canSample)) return;
    runInAction(() => {
      // The end has to be noted before the mode changes, because isRecording is derived from the
      // mode. For the same reason a new block is opened after it.
      if (this.isRecording && !on) this.blocks.at(-1)?.push(DateTime.now());
      this.mode = on ? mode : undefined;
      if (this.isRecording) this.blocks.push([DateTime.now()]);
    });
  }
}

const kZone = 'Europe/Berlin';
const at = (text: string) => DateTime.fromISO(text, { zone: kZone });

let recordings: FakeRecording[];
let scheduler: SchedulerModel;
let creationFails: boolean;

beforeEach(() => {
  Settings.defaultZone = kZone;
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  resetNotificationsStore();
  Object.assign(unit, { isPresent: true, failsToStart: false, isUnplugged: false });
  recordings = [];
  creationFails = false;
  isAlwaysAwake = false;
  // The constructor adds it to the list, so the result need not be kept.
  new FakeRecording('Rat 3', recordings);
  const project = partialImpl<FullProject>({
    recordings: { get: (id: string) => recordings.find(recording => recording.id === id) },
    // Gives a failure as a Result, not as an exception. On success the name is made unique among
    // the present recordings, and the new recording enters the list by its constructor.
    createSessionFromRecordingAsync: async (
      _source: object,
      { name }: { name: string },
    ): Promise<Result<FakeRecording>> =>
      creationFails
        ? Result.error('full')
        : Result.ok(
            new FakeRecording(
              generateUniqueName(
                name,
                recordings.map(one => one.name),
              ),
              recordings,
            ),
          ),
    getProjectModelById: ((id: string) =>
      id === kScheduledRecordingsModelId ? scheduler : undefined) as FullProject['getProjectModelById'],
    getActiveRecording: () => undefined,
    getProjectFolderPath: () => '/Rats',
  });
  setGlobalProjectInstance(project);
  scheduler = new SchedulerModel();
  scheduler.onLoad(project);
  // No project event is sent to the model here, so the source recording is not filled in by
  // itself.
  scheduler.setSourceRecordingId('Rat 3');
});
afterEach(() => {
  // Ends what the sampler still has under way while the fake clock is in force, before the real
  // timers come back.
  scheduler.dispose();
  vi.useRealTimers();
  Settings.defaultZone = 'system';
});

/** The clock goes in steps of this length, by as many ticks as the program would see if the time between were skipped. */
async function runUntil(time: DateTime | string, stepMs = 10_000): Promise<void> {
  const end = +(typeof time === 'string' ? at(time) : time);
  while (Date.now() < end) {
    // Setting the time fires no timers; the 250 ms that follow do. With steps of 10 seconds from
    // 09:00:00 the clock is put to 09:00:09.750 and then runs to 09:00:10. The minimum makes the
    // last step land exactly on the end, and an end that has passed already leaves the clock
    // alone.
    vi.setSystemTime(Math.min(end, Date.now() + stepMs) - 250);
    await vi.advanceTimersByTimeAsync(250);
  }
}

/** So many minutes of every so many, so many times a day. */
function setRecurring(start: string, record: number, every: number, times: number, days: number): void {
  // The spacing counts from start to start, not from an end to the next start. From 09:00, 30
  // minutes of every 60, twice on two days, gives 09:00-09:30 and 10:00-10:30 on both.
  const { state } = scheduler.recurringInterval;
  state.start = at(start);
  state.samplingDuration = Duration.fromObject({ minutes: record });
  state.repeat.duration = Duration.fromObject({ minutes: every });
  state.repeat.number = times;
  state.numberOfDays = days;
}

/**
 * Writes a finished block as "4 09:00-4 09:30", day of the month first, and one still being
 * recorded as "4 09:00" alone. Without an argument it tells of the first recording.
 */
const minutes = (recording = recordings[0]) =>
  recording?.blocks.map(block => block.map(time => time?.setZone(kZone).toFormat('d HH:mm')).join('-'));
const reports = () => getNotificationsStore().notifications.map(({ options }) => options.title);

test('random schedules over days, also when the clocks change: each block on time, none left out, none too many', async () => {
  let seed = 11;
  const random = (from: number, to: number) => {
    // A generator with a fixed seed, so each run of the test goes through the same 24 schedules
    // and a failing round can be repeated. Both bounds can come up.
    seed = (seed * 48_271) % 2_147_483_647;
    return from + (seed % (to - from + 1));
  };
  for (let round = 0; round < 24; round++) {
    const [recording] = recordings as [FakeRecording];
    recording.blocks.length = 0;
    const record = random(1, 50);
    const every = record + random(0, 60);
    // The last block of a day must end within 24 hours of the first start. With 50 minutes of
    // every 60 that allows floor(1390 / 60) + 1 = 24 blocks, the last from minute 1380 to minute
    // 1430.
    const times = random(1, Math.floor((1440 - record) / every) + 1);
    const days = random(1, 4);
    // Before and after the nights in which the clocks go forward and back.
    const start = at(['2026-03-28T00:00', '2026-10-24T00:00'][round % 2] ?? '').plus({ minutes: random(0, 1439) });
    // Enabled anywhere from ten hours before the first start to fifteen hours after it, so some
    // rounds begin within a block or after several have passed.
    const enabled = start.plus({ minutes: random(-600, 900) });
    setRecurring(start.toISO() ?? '', record, every, times, days);

    const first = +start;
    const expected = Array.from({ length: days * times }, (_, i) => {
      // A day is 24 elapsed hours here, whatever the wall clock does in the night of the change.
      // With two blocks a day, number 3 is the second of the second day: one day and one spacing
      // after the first start.
      const begins = first + Math.floor(i / times) * 86_400_000 + (i % times) * every * 60_000;
      // A block under way when the schedule is enabled begins at that moment and keeps its end.
      // Those that are already over are filtered out below.
      return [Math.max(begins, +enabled), begins + record * 60_000] as const;
    }).filter(([, end]) => end > +enabled);

    vi.setSystemTime(+enabled);
    const run = scheduler.sampler.runScheduler();
    await runUntil(start.plus({ days: days + 1 }), 30_000);
    await run;
    const story = `round ${round}: ${record} min every ${every}, ${times} times on ${days} days from ${start}, enabled ${enabled}`;
    const late = recording.blocks.map(([begin, end], i) => [
      +begin - (expected[i]?.[0] ?? 0),
      +(end ?? 0) - (expected[i]?.[1] ?? 0),
    ]);
    // Compared first, because the differences pair blocks by position and mean nothing once one is
    // missing or too many.
    expect(recording.blocks.length, story).toBe(expected.length);
    expect(Math.min(0, ...late.flat()), story).toBe(0);
    // The clock moves in steps of 30,000 ms, so a start or an end may be noticed one step and one
    // tick of 250 ms late. The line above allows none to be early.
    expect(Math.max(0, ...late.flat()), story).toBeLessThanOrEqual(30_250);
    expect([scheduler.sampler.state.enabled, recording.idle, [...awake]], story).toEqual([false, true, []]);
  }
});

// The zone is part of each start. In the last row the local time 02:30 comes twice that night, and
// +02:00 says that the first one is meant.
test.each([
  ['the computer is taken from Berlin to Tokyo', 'Europe/Berlin', '2026-05-04T09:00+02:00', 'Asia/Tokyo'],
  ['the computer is taken from Tokyo to Berlin', 'Asia/Tokyo', '2026-05-04T09:00+09:00', 'Europe/Berlin'],
  ['summer time ends in the hour in which it began', 'Europe/Berlin', '2026-10-25T02:30+02:00', 'Europe/Berlin'],
])('%s: a schedule that runs keeps its blocks', async (_what, zone, start, laterZone) => {
  Settings.defaultZone = zone;
  const first = +DateTime.fromISO(start);
  const days = laterZone === zone ? 1 : 2;
  vi.setSystemTime(first - 60_000);
  setRecurring(start, 5, 20, 6, days);
  // setRecurring has turned the start into Berlin time. This puts it back in the zone the computer
  // is in when the schedule begins.
  scheduler.recurringInterval.state.start = DateTime.fromISO(start);
  const run = scheduler.sampler.runScheduler();
  const moment = (minute: number) => DateTime.fromMillis(first + 60_000 * minute);
  await runUntil(moment(2));
  // The zone changes two minutes into the first block of five, so the sampler and the overview
  // both have to go on counting by moments, not by local time.
  Settings.defaultZone = laterZone;
  const vm = new OverviewPanelVm(scheduler);
  expect([vm.recordingsMade, vm.daysCompleted]).toEqual([`1 / ${6 * days}`, 0]);
  await runUntil(moment(1440 * days));
  await run;
  // Rounded down to whole minutes, which leaves out the few seconds that the steps of the clock
  // add.
  const starts = recordings[0]?.blocks.map(([begin]) => Math.floor((+begin - first) / 60_000));
  // Six starts a day, 20 minutes apart: 0, 20 and so on to 100, then 1440, 1460 and so on if there
  // is a second day.
  expect(starts).toEqual(Array.from({ length: days * 6 }, (_, i) => Math.floor(i / 6) * 1440 + (i % 6) * 20));
});

test('a project that could not be closed records nothing more where nobody sees it', async () => {
  vi.setSystemTime(+at('2026-05-04T08:00'));
  setRecurring('2026-05-04T09:00', 30, 60, 3, 1);
  const run = scheduler.sampler.runScheduler();
  await runUntil('2026-05-04T09:45');
  // Sent between two blocks. The blocks of 10:00 and 11:00 must then stay out, and the mode must
  // end undefined: not even monitoring goes on.
  notifyServices(ServiceEvents.kProjectWillChange, getProject() as FullProject);
  await runUntil('2026-05-04T11:45');
  await run;
  expect([minutes(), recordings[0]?.mode]).toEqual([['4 09:00-4 09:30'], undefined]);
});

test('a single block: monitoring before it, and one that began already is recorded at once', async () => {
  vi.setSystemTime(+at('2026-05-01T08:00'));
  scheduler.setSchedulerMode('single');
  scheduler.singleInterval.setScheduleState(at('2026-05-01T09:00'), at('2026-05-01T10:00'));
  // The policy belongs to recurring schedules. A single block must not follow it, which the count
  // of one recording shows at the end.
  scheduler.recurringInterval.state.recordingCreationPolicy = RecordingCreationPolicy.everyBlock;
  const { sampler } = scheduler;
  const run = sampler.runScheduler();
  void sampler.runScheduler(); // a second press changes nothing
  await runUntil('2026-05-01T08:30');
  const [recording] = recordings as [FakeRecording];
  expect([recording.mode, [...awake], sampler.isBusy()?.message]).toEqual([
    RecordMode.kMonitor,
    ['schedule'],
    'You currently have a schedule running',
  ]);
  expect(new BusyChecker().anyBusy()?.interrupt?.(), 'the user may close all the same').toBe(true);
  await runUntil('2026-05-01T09:30');
  // A block counts as completed as soon as its recording is under way, here half an hour before
  // its end.
  expect([sampler.state.samplingState?.phase, sampler.state.blocksCompleted]).toEqual([SamplerPhase.WaitingToStop, 1]);
  await runUntil('2026-05-01T11:00');
  await run;
  expect([minutes(), recordings.length, sampler.isBusy()]).toEqual([['1 09:00-1 10:00'], 1, undefined]);

  // Puts the clock back into the block that was just recorded and enables the same schedule again.
  // The second run must record the rest, although the first run had covered that time.
  vi.setSystemTime(+at('2026-05-01T09:15'));
  const again = sampler.runScheduler();
  await runUntil('2026-05-01T11:00');
  await again;
  expect(minutes()?.[1]).toBe('1 09:15-1 10:00');
});

// Two blocks on each of two days give four new recordings, one a day, or none. The new names end
// in the plain "Rat 3", so time stamps do not pile up although the source by then is a stamped
// recording.
test.each([
  [
    RecordingCreationPolicy.everyBlock,
    ['Rat 3', ...['04T090000', '04T100000', '05T090000', '05T100000'].map(stamp => `202605${stamp} Rat 3`)],
  ],
  [RecordingCreationPolicy.every24Hrs, ['Rat 3', '20260504T090000 Rat 3', '20260505T090000 Rat 3']],
  [RecordingCreationPolicy.useExisting, ['Rat 3']],
])('new recordings by policy %i', async (policy, names) => {
  vi.setSystemTime(+at('2026-05-04T08:00'));
  setRecurring('2026-05-04T09:00', 30, 60, 2, 2);
  scheduler.recurringInterval.state.recordingCreationPolicy = policy;
  const run = scheduler.sampler.runScheduler();
  await runUntil('2026-05-06T00:00', 60_000);
  await run;
  expect(recordings.map(({ name }) => name)).toEqual(names);
  expect(recordings.flatMap(recording => minutes(recording))).toEqual([
    '4 09:00-4 09:30',
    '4 10:00-4 10:30',
    '5 09:00-5 09:30',
    '5 10:00-5 10:30',
  ]);
  // The source moves on with each new recording, so it ends as the one made last.
  expect(scheduler.state.sourceRecordingId).toBe(names.at(-1));
});

test('a name that another recording has is numbered, and the next one, which is free, is not', async () => {
  vi.setSystemTime(+at('2026-05-04T08:00'));
  setRecurring('2026-05-04T09:00', 30, 60, 2, 1);
  scheduler.recurringInterval.state.recordingCreationPolicy = RecordingCreationPolicy.everyBlock;
  // Takes the name that the first block would get. The number added there must not be carried over
  // to the name for 10:00.
  new FakeRecording('20260504T090000 Rat 3', recordings);
  const run = scheduler.sampler.runScheduler();
  await runUntil('2026-05-04T11:00', 60_000);
  await run;
  expect(recordings.slice(2).map(({ name }) => name)).toEqual(['20260504T090000 Rat 3 (1)', '20260504T100000 Rat 3']);
});

test('a new recording belongs to the schedule before the former one is stopped: else undo could take it away', async () => {
  vi.setSystemTime(+at('2026-05-04T08:50'));
  setRecurring('2026-05-04T09:00', 30, 60, 1, 1);
  scheduler.recurringInterval.state.recordingCreationPolicy = RecordingCreationPolicy.everyBlock;
  const [recording] = recordings as [FakeRecording];
  const run = scheduler.sampler.runScheduler();
  await runUntil('2026-05-04T08:51');
  // Makes the former recording one that records, so that it has to be stopped when the block
  // begins.
  await scheduler.sampler.onSamplingButtonClicked(true, recording);
  const sources: string[] = [];
  // Notes the source at the moment when the former recording is told to stop. By then it must
  // already be the new one. The mode is cleared as well, or the unit would stay taken and the new
  // recording could not start.
  vi.spyOn(recording, 'setSampling').mockImplementation(async () => {
    sources.push(scheduler.state.sourceRecordingId);
    runInAction(() => {
      recording.mode = undefined;
    });
  });
  await runUntil('2026-05-04T10:00');
  await run;
  expect(sources).toEqual(['20260504T090000 Rat 3']);
});

test.each([
  [false, []],
  [true, ['4 09:29-4 09:30']],
])(
  'a schedule that is enabled when a block is all but over makes no recording for it; one is under way: %s',
  async (isUnderWay, blocks) => {
    // One and a half seconds before the end of the first block.
    vi.setSystemTime(+at('2026-05-04T09:29:58.500'));
    setRecurring('2026-05-04T09:00', 30, 60, 2, 1);
    scheduler.recurringInterval.state.recordingCreationPolicy = RecordingCreationPolicy.everyBlock;
    if (isUnderWay) await recordings[0]?.setSampling(true);
    const run = scheduler.sampler.runScheduler();
    // Small steps take the sampler through the end of the block tick by tick; the usual ten
    // seconds would jump over it.
    await runUntil('2026-05-04T09:31', 250);
    await runUntil('2026-05-04T11:00');
    await run;
    expect([recordings.map(({ name }) => name), minutes(), reports()]).toEqual([
      ['Rat 3', '20260504T100000 Rat 3'],
      blocks,
      [],
    ]);
  },
);

/**
 * Plays the system's message to whoever listens, and does nothing when nobody does.
 */
const sleep = () => listeners.get('suspend')?.();
const wake = () => listeners.get('resume')?.();

// Each row disturbs the same schedule, 09:00-09:30 and 10:00-10:30, enabled at 08:00, and then
// tells what the recording must hold. The clock runs on to 12:00 after the disturbance.
test.each<[string, (go: (time: string) => Promise<void>) => Promise<void>, string[]]>([
  [
    'a sleep over a start',
    async go => {
      await go('2026-05-04T08:30');
      sleep();
      // Lets what the message has set going finish before the clock jumps, as it would before a
      // real sleep.
      await vi.advanceTimersByTimeAsync(1);
      vi.setSystemTime(+at('2026-05-04T09:10'));
      wake();
    },
    ['4 09:10-4 09:30', '4 10:00-4 10:30'],
  ],
  [
    'a sleep of which the program hears when it is over',
    async go => {
      await go('2026-05-04T09:10');
      // The clock jumps first and both messages come after it. Nothing could stop the recording in
      // time, so its first block lasts until 10:05, and what is left of the second follows.
      vi.setSystemTime(+at('2026-05-04T10:05'));
      sleep();
      wake();
    },
    ['4 09:00-4 10:05', '4 10:05-4 10:30'],
  ],
  [
    'a sleep in the middle of a block',
    async go => {
      await go('2026-05-04T09:10');
      sleep();
      await vi.advanceTimersByTimeAsync(1);
      vi.setSystemTime(+at('2026-05-04T09:20'));
      wake();
    },
    ['4 09:00-4 09:10', '4 09:20-4 09:30', '4 10:00-4 10:30'],
  ],
  [
    'a sleep after the user has stopped a block, and the next one',
    async go => {
      const stop = async () => {
        // Stops the recording directly, not by the button, so the sampler has to notice it by
        // itself. Sleeping and waking must not undo the user's stop.
        await recordings[0]?.setSampling(false);
        await vi.advanceTimersByTimeAsync(1);
        expect(scheduler.sampler.state.samplingState?.phase).toBe(SamplerPhase.ManuallyStopped);
        sleep();
        await vi.advanceTimersByTimeAsync(1);
        wake();
      };
      await go('2026-05-04T09:10');
      await stop();
      await go('2026-05-04T09:15');
      expect([recordings[0]?.mode, scheduler.sampler.state.samplingState?.phase]).toEqual([
        RecordMode.kMonitor,
        SamplerPhase.ManuallyStopped,
      ]);
      await go('2026-05-04T10:10');
      await stop();
      await go('2026-05-04T10:20');
      await scheduler.sampler.onSamplingButtonClicked(false, recordings[0]!);
    },
    ['4 09:00-4 09:10', '4 10:00-4 10:10', '4 10:20-4 10:30'],
  ],
  [
    'a clock that is set back a second when a block has ended',
    async go => {
      await go('2026-05-04T09:30');
      // Brings the clock back inside the block that has just ended. Its last second must not be
      // recorded once more.
      vi.setSystemTime(+at('2026-05-04T09:29:59'));
    },
    ['4 09:00-4 09:30', '4 10:00-4 10:30'],
  ],
  [
    'a clock that is set back before a start',
    async go => {
      await go('2026-05-04T08:59');
      vi.setSystemTime(+at('2026-05-04T07:00'));
    },
    ['4 09:00-4 09:30', '4 10:00-4 10:30'],
  ],
  [
    'a clock that is set back between two blocks, to before the first',
    async go => {
      await go('2026-05-04T09:40');
      // Here the clock goes back to before the first start, so that start comes round a second
      // time and the block is recorded again, unlike after the single second above.
      vi.setSystemTime(+at('2026-05-04T08:40'));
    },
    ['4 09:00-4 09:30', '4 09:00-4 09:30', '4 10:00-4 10:30'],
  ],
  [
    'a recording that the user has begun',
    async go => {
      await go('2026-05-04T08:30');
      // The user's recording is not cut at 09:00. It runs on to the end of the block.
      await scheduler.sampler.onSamplingButtonClicked(true, recordings[0]!);
    },
    ['4 08:30-4 09:30', '4 10:00-4 10:30'],
  ],
  [
    'a unit that comes late',
    async go => {
      unit.isPresent = false;
      await go('2026-05-04T09:10');
      expect(reports()).toEqual(['A scheduled recording has not started on time']);
      expect(scheduler.sampler.state.samplingState?.phase).toBe(SamplerPhase.Starting);
      unit.isPresent = true;
    },
    ['4 09:10-4 09:30', '4 10:00-4 10:30'],
  ],
  [
    'a unit that does not start in one block',
    async go => {
      // Lasts through the whole first block, which is lost. The sampler must give it up and still
      // be ready for the second.
      unit.failsToStart = true;
      await go('2026-05-04T09:40');
      unit.failsToStart = false;
    },
    ['4 10:00-4 10:30'],
  ],
])('%s', async (_name, disturb, expected) => {
  vi.setSystemTime(+at('2026-05-04T08:00'));
  setRecurring('2026-05-04T09:00', 30, 60, 2, 1);
  const run = scheduler.sampler.runScheduler();
  await disturb(runUntil);
  await runUntil('2026-05-04T12:00');
  await run;
  expect(minutes()).toEqual(expected);
  expect([scheduler.sampler.state.enabled, [...awake]]).toEqual([false, []]);
});

describe.each([
  ['which is told before', true],
  ['of which some systems tell only some time after it', false],
])('a sleep, %s', (_when, isToldBefore) => {
  // Gives the time of falling asleep and of waking, the blocks that still got a recording, and the
  // time that the notice must name. Asleep from 08:30 to 10:45, two blocks are missed but one
  // notice tells of them, due since 09:00. When the sleep begins within a block, the time is that
  // of the sleep, 09:10.
  test.each<[string, string, string, string[], string[]]>([
    ['over two blocks', '08:30', '10:45', ['11:00', '12:00'], ['2026-05-04 09:00:00']],
    ['from one block into another', '09:10', '11:10', ['09:00', '11:00', '12:00'], ['2026-05-04 09:10:00']],
    ['between two blocks', '09:40', '09:50', ['09:00', '10:00', '11:00', '12:00'], []],
    ['beyond the end of the schedule', '11:45', '14:00', ['09:00', '10:00', '11:00'], ['2026-05-04 12:00:00']],
  ])('%s: what it has kept from being recorded is told once', async (_what, from, to, blocks, since) => {
    vi.setSystemTime(+at('2026-05-04T08:00'));
    setRecurring('2026-05-04T09:00', 30, 60, 4, 1);
    // One recording for each block, so the names show which blocks were kept.
    scheduler.recurringInterval.state.recordingCreationPolicy = RecordingCreationPolicy.everyBlock;
    const run = scheduler.sampler.runScheduler();
    await runUntil(`2026-05-04T${from}`);
    if (isToldBefore) sleep();
    await vi.advanceTimersByTimeAsync(1);
    vi.setSystemTime(+at(`2026-05-04T${to}`));
    if (!isToldBefore) {
      // The sampler runs for three seconds after the jump before it hears of the sleep. The
      // messages that come late must not lead to a second notice.
      await vi.advanceTimersByTimeAsync(3000);
      sleep();
    }
    wake();
    await runUntil('2026-05-04T15:00');
    await run;
    // Shortens "20260504T110000 Rat 3" to "11:00". The source recording comes first in the list
    // and is left out.
    const recorded = recordings.slice(1).map(({ name }) => name.replace(/^20260504T(..)(..).*/, '$1:$2'));
    expect([recorded, recordings.slice(1).every(one => one.blocks.length > 0)]).toEqual([blocks, true]);
    expect(getNotificationsStore().notifications.map(({ options }) => options.details)).toEqual(
      since.map(time => expect.stringContaining(`due since ${time}`)),
    );
  });
});

test('a window that was busy for a minute has missed nothing', async () => {
  // The clock skips as it does in a sleep, but the engine now says that there was none. The
  // minutes skipped must then neither split the block nor bring up a notice.
  isAlwaysAwake = true;
  vi.setSystemTime(+at('2026-05-04T08:59'));
  setRecurring('2026-05-04T09:00', 30, 60, 1, 1);
  const run = scheduler.sampler.runScheduler();
  await runUntil('2026-05-04T09:10');
  await runUntil('2026-05-04T10:00', 60_000);
  await run;
  expect([minutes(), reports()]).toEqual([['4 09:00-4 09:30'], []]);
});

test('a block that has begun on time is not called late when its unit needs long after a sleep', async () => {
  vi.setSystemTime(+at('2026-05-04T08:59'));
  setRecurring('2026-05-04T09:00', 30, 60, 1, 1);
  const run = scheduler.sampler.runScheduler();
  await runUntil('2026-05-04T09:10');
  sleep();
  await vi.advanceTimersByTimeAsync(1);
  // The unit is away from the waking until 09:12. The block had begun at 09:00, so the notice must
  // speak of an interruption, not of a late start, and the block ends up in two parts.
  unit.isPresent = false;
  wake();
  await runUntil('2026-05-04T09:12');
  unit.isPresent = true;
  await runUntil('2026-05-04T10:00');
  await run;
  expect([minutes()?.length, reports()]).toEqual([2, ['A scheduled recording was interrupted']]);
});

test('a recording that runs when a block begins is not the one of the schedule, which says so', async () => {
  vi.setSystemTime(+at('2026-05-04T08:00'));
  setRecurring('2026-05-04T09:00', 30, 60, 2, 1);
  const { sampler } = scheduler;
  const run = sampler.runScheduler();
  await runUntil('2026-05-04T08:30');
  await sampler.onSamplingButtonClicked(true, recordings[0]!);
  await runUntil('2026-05-04T09:10');
  // At 09:10 the user's recording from 08:30 is still going, so the first block is not counted.
  // The second, begun by the schedule, brings the count to 1 without a further notice.
  expect([sampler.state.blocksCompleted, reports()]).toEqual([
    0,
    ['The schedule has not begun a recording of its own'],
  ]);
  await runUntil('2026-05-04T10:10');
  expect([sampler.state.blocksCompleted, reports().length]).toEqual([1, 1]);
  await runUntil('2026-05-04T11:00');
  await run;
  expect(minutes()).toEqual(['4 08:30-4 09:30', '4 10:00-4 10:30']);
});

test('another recording has the unit, and a new one cannot be made: the block is kept all the same', async () => {
  vi.setSystemTime(+at('2026-05-04T08:00'));
  setRecurring('2026-05-04T09:00', 30, 60, 1, 1);
  scheduler.recurringInterval.state.recordingCreationPolicy = RecordingCreationPolicy.everyBlock;
  // With no new recording to be had, the block goes into "Rat 3". It begins at 09:05, when "Rat 4"
  // gives the unit back, hence the two notices in this order.
  creationFails = true;
  const other = new FakeRecording('Rat 4', recordings);
  await other.setSampling(true);
  const run = scheduler.sampler.runScheduler();
  await runUntil('2026-05-04T09:05');
  await other.setSampling(false);
  await runUntil('2026-05-04T10:00');
  await run;
  expect(minutes()).toEqual(['4 09:05-4 09:30']);
  expect(reports()).toEqual([
    'The schedule could not make a new recording',
    'A scheduled recording has not started on time',
  ]);
});

test('an unplugged unit ends the schedule, which is offered again when the unit is back', async () => {
  vi.setSystemTime(+at('2026-05-04T08:00'));
  setRecurring('2026-05-04T09:00', 30, 60, 2, 1);
  const run = scheduler.sampler.runScheduler();
  await runUntil('2026-05-04T08:10');
  // One action, so that observers see the unit gone and the recording stopped together and cannot
  // take this for a stop by the user.
  runInAction(() => {
    unit.isUnplugged = true;
    (recordings[0] as FakeRecording).mode = undefined;
  });
  // The run must end without the clock being moved.
  await run;
  await vi.advanceTimersByTimeAsync(1000);
  expect([scheduler.sampler.state.enabled, reports()]).toEqual([false, ['The schedule has ended']]);
  runInAction(() => {
    unit.isUnplugged = false;
  });
  await vi.advanceTimersByTimeAsync(600);
  expect(reports()).toEqual(['The schedule has ended', 'Schedule Disabled']);
  // Presses OK on the offer, which is the second notice. The schedule is enabled again early
  // enough to record both blocks.
  getNotificationsStore().notifications[1]?.options.actions?.[0]?.performAction?.();
  await runUntil('2026-05-04T11:00');
  expect(minutes()).toEqual(['4 09:00-4 09:30', '4 10:00-4 10:30']);
});

test('the sampling button during a schedule', async () => {
  vi.setSystemTime(+at('2026-05-04T07:00'));
  setRecurring('2026-05-04T09:00', 30, 60, 1, 1);
  const { sampler } = scheduler;
  const [recording] = recordings as [FakeRecording];
  // Asks twice before pressing: while the first question is open, the second must be answered with
  // no. The first answer is awaited after the press, since it would not come before. On a yes the
  // button's own work follows, as it would in the program.
  const press = async (button: string) => {
    const answer = sampler.presentSamplingWarnings(recording.isRecording, recording);
    const { details, actions } = getNotificationsStore().notifications[0]?.options ?? {};
    expect(await sampler.presentSamplingWarnings(recording.isRecording, recording)).toBe(false);
    actions?.find(({ text }) => text === button)?.performAction?.();
    resetNotificationsStore();
    if (await answer) await sampler.onSamplingButtonClicked(!recording.idle, recording);
    return details;
  };
  const run = sampler.runScheduler();
  await vi.advanceTimersByTimeAsync(250);
  // 250 ms after 07:00 the start is 1 hour, 59 minutes and 59.75 seconds away. The whole hours are
  // told and the rest is cut off, so the text says 1 hour.
  expect(await press('Cancel')).toContain('will start in 1 hour');
  expect(recording.mode).toBe(RecordMode.kMonitor);
  await runUntil('2026-05-04T09:10');
  expect(await press('Stop recording anyway')).toContain('will interrupt');
  // Stopping within a block takes the recording back to monitoring, and the block stays open to be
  // resumed.
  expect([recording.mode, sampler.state.samplingState?.phase]).toEqual([
    RecordMode.kMonitor,
    SamplerPhase.ManuallyStopped,
  ]);
  await runUntil('2026-05-04T09:20');
  await press('Resume');
  expect(sampler.state.samplingState?.phase).toBe(SamplerPhase.WaitingToStop);
  await runUntil('2026-05-04T10:00');
  await run;
  expect(minutes()).toEqual(['4 09:00-4 09:10', '4 09:20-4 09:30']);
  // Without a schedule the button is its own master.
  expect(await sampler.presentSamplingWarnings(false, recording)).toBe(true);
  // False tells that the schedule has not dealt with the press.
  expect(await sampler.onSamplingButtonClicked(false, recording)).toBe(false);
});
