import { RecordMode } from 'engine/protocol/enums';
import { type BusyActivity, type BusyDetails, IBusyActivity, IBusyChecker } from 'libs/busy';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { isSomethingTyped } from 'libs/components/typed-text';
import { instances, is } from 'libs/factory';
import { localise } from 'libs/localisation/localise';
import { PromiseWithResolve } from 'libs/utility/promise';
import { realTime } from 'libs/utility/real-time';
import { getVarnApi } from 'libs/varn-api/varn-api';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { findShell } from 'libs/varn-project/find-shell';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getShownRecording, noteTurn } from 'libs/varn-recordings/active-recording';
import { takeBackLostContact } from 'libs/varn-recordings/device-messages';
import type { Recording } from 'libs/varn-recordings/recording';
import { kWindowRequests } from 'libs/window-manager/window-requests';
import { findRuns, type ScheduledRun, tellOfScheduledRun } from 'libs/zorbel';
import { settle } from 'libs/zorbel/settle';
import { DateTime, Duration, type Interval } from 'luxon';
import { action, compareStructural, observable, observableRef, reaction, runInAction, when } from 'mobx';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { recordingsOf } from 'services/device-recording/recordings-of';
import type { BlockSeries } from './block-series';
import { getNextRecording, makesRecordings, type NameOfNew } from './next-recording';
import type { RecurringIntervalModel } from './recurring-interval-model';
import {
  report,
  reportDisconnection,
  reportInterruption,
  reportLostSchedule,
  reportNotRecording,
  reportRecordingBefore,
  reportSleep,
} from './schedule-reports';
import {
  presentAutoRecordingWarning,
  presentManualRecordingWarning,
  presentReenableScheduleWarning,
  presentStopRecordingWarning,
  withdrawWarning,
} from './schedule-warnings';
import { isScheduled, setScheduled } from './scheduled-projects';
import { SamplerPhase, type SamplingState } from './scheduler-interfaces';
import type { SchedulerState } from './settings/scheduler-state';
import type { SingleIntervalModel } from './single-interval-model';

/** Asked again at every use: the parts are replaced when a project is read. */
export interface Schedule {
  readonly project: FullProject | undefined;
  readonly state: SchedulerState;
  readonly recurringInterval: RecurringIntervalModel;
  readonly selectedIntervalModel: SingleIntervalModel | RecurringIntervalModel;
  readonly isErrorVisible: boolean;
}

/** One for each time that the schedule is enabled, and one for the time between. */
class RunState {
  readonly enabledTime = realTime();
  /** Whose recording was started. One that goes on after an interruption counts once. */
  @observable accessor blocksCompleted = 0;
  private lastBlock = 0;
  /** The user has ended its recording, and has not resumed it since. */
  @observable accessor stoppedBlock: number | undefined;
  @observableRef accessor samplingState: SamplingState | undefined;
  /** Of the block, or the day, for which the present recording was chosen. */
  startOfSamplingForCurrentRecording: DateTime | undefined;
  newestName: NameOfNew | undefined;

  /** `blocks` are those of a schedule that is enabled. They stay what they were then: the computer may change its time zone. */
  constructor(readonly blocks?: BlockSeries) {}

  get enabled(): boolean {
    return this.blocks !== undefined;
  }

  /** One that was not made does not count later either. */
  countBlock(start: DateTime, isMade = true): void {
    if (this.lastBlock === +start) return;
    this.lastBlock = +start;
    if (isMade) this.blocksCompleted++;
  }
}

/** Names the schedule among those who keep the computer awake. */
const kPowerSaveHolder = 'schedule';
/** Before a block, so that its first samples wait neither for the unit to stop nor for a new recording. */
const kStopMonitoringMs = 1000;
const kCreationMs = 5000;
const kRetryMs = 1000;
/** What refuses to start, as on a full disk, or ends again and again, is asked less and less often. */
const kLongestRetryMs = 30_000;
/** A recording that was just made, or a unit that another one has just left, may need a moment. */
const kPatienceMs = 3000;
const kReconnectDelayMs = 500;
/** A unit that has started gives them sooner. */
const kFirstSamplesMs = 1000;
/** The clock ticks several times a second: where it has jumped so far, the computer has slept, or its date was changed. */
const kLeastSleepMs = 30_000;

/** By which two looks at the clock may differ although nobody has set it back. */
const kClockStepMs = 1000;

interface MissingUnit {
  readonly serial: string;
  /** As the messages of the recording call it. */
  readonly name: string;
}

type WhyCancelled = 'disabled' | 'suspended';

/**
 * Carries out the schedule of a project: monitors between the blocks, records each block, and keeps the computer awake. It
 * looks at the clock and never counts, so that it is right after a sleep or when the clock is set. Nothing but the user, a
 * unit that is unplugged, and the end of the schedule ends a run; what goes wrong in a block is shown, and tried again until
 * the block is over.
 */
@is(IBusyActivity)
export class SchedulerSampler implements BusyActivity {
  @observableRef accessor state = new RunState();
  /** How long it took to choose or make the recording of the present block. */
  @observableRef accessor recordingCreationTime: Duration = Duration.fromMillis(0);

  /** Into which the latest block was recorded. Who starts it again in the same block goes on with it. */
  private begun: { recording: Recording; block: number } | undefined;
  /** Ends the waits of the present block. */
  private cancellation = new AbortController();
  /** From the moment the computer falls asleep until it has woken. */
  private sleep: PromiseWithResolve | undefined;
  private lastAwake = DateTime.now();
  private stopWatchingSleep: (() => void)[] = [];
  private stopDisconnectionWatch: (() => void) | undefined;
  private stopReenableWatch: (() => void) | undefined;
  private readonly stopTellingEngine: () => void;
  private readonly stopNoting: () => void;
  private readonly busyDisposers: (() => void)[];
  private isDisposed = false;

  constructor(private readonly schedule: Schedule) {
    this.busyDisposers = instances(IBusyChecker).map(checker => checker.registerActivity(this));
    this.stopTellingEngine = reaction(() => this.scheduledRun, tellOfScheduledRun, { equals: compareStructural });
    this.stopNoting = reaction(
      () => this.scheduledProject,
      (folder, former) => {
        if (former !== undefined) setScheduled(former, false);
        if (folder !== undefined) setScheduled(folder, true);
      },
    );
  }

  // What others read

  get sourceRecording(): Recording | undefined {
    const { project, state } = this.schedule;
    if (!state.sourceRecordingId || !project) return undefined;
    return recordingsOf(project).get(state.sourceRecordingId);
  }
  set sourceRecording(recording: Recording | undefined) {
    this.schedule.state.sourceRecordingId = recording?.id ?? '';
  }
  get blocks(): BlockSeries {
    return this.state.blocks ?? this.schedule.selectedIntervalModel.makeBlocks();
  }
  /** The block that runs now or, failing that, the next one. */
  get currentRecordingInterval(): Interval | undefined {
    return this.blocks.getBlockAt(realTime());
  }
  getStartDateTime(): DateTime | undefined {
    return this.currentRecordingInterval?.start ?? undefined;
  }
  get startSamplingTime(): DateTime | undefined {
    return this.getStartDateTime()?.plus(this.recordingCreationTime);
  }
  get shouldBeSampling(): boolean {
    return this.state.enabled && (this.currentRecordingInterval?.contains(realTime()) ?? false);
  }
  /** Whatever interrupts it, the schedule goes on with it until its block ends. */
  isCarriedOn(recording: object): boolean {
    const { begun, state } = this;
    return (
      this.shouldBeSampling &&
      begun?.recording === recording &&
      begun.block === Number(this.getStartDateTime()) &&
      begun.block !== state.stoppedBlock
    );
  }
  get deviceConnectionInterrupted(): boolean {
    return this.sourceRecording?.sessionRecording.disconnectedDeviceError ?? false;
  }
  /** Of the source recording, also while it samples. */
  private get missingUnits(): readonly MissingUnit[] {
    const missing = this.sourceRecording?.deviceManager.missingDevices ?? [];
    return missing.map(({ displayName: name, lastUsedPhysicalDeviceInfo: { serial } }) => ({ name, serial }));
  }

  /** As the engine has to know it, should this page die. */
  private get scheduledRun(): ScheduledRun | undefined {
    const { phase, time, duration } = this.state.samplingState ?? {};
    const end = phase === SamplerPhase.WaitingToStop && duration && time?.plus(duration);
    return end ? { recordingId: this.schedule.state.sourceRecordingId, endUtc: +end } : undefined;
  }
  private get scheduledProject(): string | undefined {
    return this.state.enabled ? this.schedule.project?.getProjectFolderPath() : undefined;
  }

  isBusy(): BusyDetails | undefined {
    if (!this.state.enabled) return undefined;
    return {
      message: localise('close-warning.schedule-running-warning', 'You currently have a schedule running'),
      detail: localise(
        'close-warning.schedule-running-additional-warning',
        'Closing the project will prevent scheduled recordings from occurring.',
      ),
      // Closing ends it, and the user knows.
      interrupt: () => {
        if (this.scheduledProject !== undefined) setScheduled(this.scheduledProject, false);
        return true;
      },
    };
  }

  // Running

  /** Resolves when the schedule has ended. Does nothing while it is running. */
  async runScheduler(): Promise<void> {
    if (this.state.enabled || this.isDisposed) return;
    this.startSchedule();
    try {
      await this.runBlocks();
      await this.stopMonitoring();
    } catch (error) {
      report(localise('scheduler-sampler.failed', 'The schedule has ended'), getErrorObject(error).message);
    } finally {
      this.stopSchedule();
    }
  }

  /** A recording that is under way goes on: only the user knows whether it is still of use. */
  disableScheduler(): void {
    this.cancel('disabled');
    this.stopDisconnectionWatch?.();
  }

  /** The project closes. Unless the user was asked, whoever opens it next is told that its schedule has ended. */
  leaveProject(): void {
    this.stopNoting();
    this.disableScheduler();
  }

  dispose(): void {
    this.isDisposed = true;
    this.stopNoting();
    for (const dispose of this.busyDisposers) dispose();
    this.stopReenableWatch?.();
    this.disableScheduler();
    this.stopSchedule();
    this.stopTellingEngine();
  }

  @action private startSchedule(): void {
    this.cancellation = new AbortController();
    this.state = new RunState(this.blocks);
    const { messages } = findShell() ?? {};
    messages?.send(kWindowRequests.kBlockPowerSaveMode, kPowerSaveHolder);
    this.lastAwake = DateTime.now();
    this.stopWatchingSleep = [
      reaction(realTime, () => void this.tellOfSleep()),
      messages?.on(kWindowRequests.kAppSuspend, () => this.onSuspend()),
      messages?.on(kWindowRequests.kAppResume, () => this.onResume()),
    ].filter(stop => stop !== undefined);
    this.stopReenableWatch?.();
    this.stopDisconnectionWatch?.();
    // The blocks are recorded without those that are missing from the beginning, until they are connected.
    let neverThere = this.missingUnits.map(({ serial }) => serial);
    this.stopDisconnectionWatch = reaction(
      () => ({ missing: this.missingUnits, isInterrupted: this.deviceConnectionInterrupted }),
      ({ missing, isInterrupted }) => {
        neverThere = neverThere.filter(serial => missing.some(unit => unit.serial === serial));
        const lost = missing.filter(({ serial }) => !neverThere.includes(serial));
        // Units lose their power while the computer sleeps.
        if (!isInterrupted || lost.length === 0 || this.sleep) return;
        reportDisconnection(this.sourceRecording);
        this.disableScheduler();
        this.showNotificationWhenDeviceFixed(lost);
      },
      { equals: compareStructural },
    );
  }

  @action private stopSchedule(): void {
    if (!this.state.enabled) return;
    findShell()?.messages.send(kWindowRequests.kUnblockPowerSaveMode, kPowerSaveHolder);
    for (const stop of this.stopWatchingSleep) stop();
    this.stopDisconnectionWatch?.();
    this.onResume();
    this.state = new RunState();
  }

  private async runBlocks(): Promise<void> {
    let last: Interval | undefined;
    for (;;) {
      const block = this.getNextBlock(last);
      const { signal } = this.cancellation;
      if (!block || signal.aborted) return;
      try {
        if (await this.runBlock(block, signal)) last = block;
      } catch (error) {
        if (!signal.aborted) throw error;
      }
      if (signal.reason === 'disabled') return;
      if (signal.reason === 'suspended') await this.sleepThrough();
    }
  }

  /** A clock that is set back a little does not bring back the block that has just ended. */
  private getNextBlock(last: Interval | undefined): Interval | undefined {
    const now = realTime();
    const block = this.blocks.getBlockAt((last?.contains(now) && last.end) || now);
    const isLeftOut = !last && block && this.isAllButOver(block) && !this.sourceRecording?.isRecording;
    return isLeftOut && block.end ? this.blocks.getBlockAt(block.end) : block;
  }
  /** A new recording for it would stay empty. One that is under way is only ended in time. */
  private isAllButOver({ start, end }: Interval): boolean {
    const now = realTime();
    return start !== null && end !== null && start < now && end <= now.plus(this.preparationMs);
  }
  private get preparationMs(): number {
    return makesRecordings(this.schedule) ? kCreationMs : kStopMonitoringMs;
  }

  /** False when the clock has jumped before the block began: another one may be next. */
  private async runBlock(block: Interval, signal: AbortSignal): Promise<boolean> {
    const { start, end } = block;
    if (!start || !end) {
      throw new Error(localise('scheduler-timer.set-schedule-timer.input-error', 'Invalid input'));
    }
    runInAction(() => {
      this.recordingCreationTime = Duration.fromMillis(0);
    });
    const now = realTime();
    const isAwaited = now <= start;
    if (isAwaited) await this.startMonitoring();
    this.updateSamplingState({ phase: SamplerPhase.WaitingToStart, time: start });
    const due = start.minus(this.preparationMs);
    const isSetBack = () => realTime() < now.minus(kClockStepMs);
    await when(() => realTime() >= due || isSetBack(), { signal });
    if (realTime() >= end || isSetBack()) return false;
    this.updateSamplingState({ phase: SamplerPhase.Starting });
    const recording = await this.prepareRecording(block, start);
    await waitFor(start, signal);
    if (isAwaited && recording.isRecording) {
      this.state.countBlock(start, false);
      reportRecordingBefore(recording, start);
    }
    await this.record(recording, start, end, signal);
    this.updateSamplingState({ phase: SamplerPhase.Stopping });
    await stopSampling(this.sourceRecording);
    return true;
  }

  @action private updateSamplingState(state: SamplingState): void {
    this.state.samplingState = state;
  }

  /**
   * Resolves at the end of the block, whether or not anything could be recorded. A recording that a fault has ended is started
   * again; one that the user has stopped waits for the user.
   */
  private async record(recording: Recording, start: DateTime, end: DateTime, signal: AbortSignal): Promise<void> {
    const isOver = waitFor(end, signal);
    isOver.catch(() => {}); // heard of where it is awaited
    const until = (isDone: () => boolean) => when(() => realTime() >= end || isDone(), { signal });
    const patience = realTime().plus(kPatienceMs);
    const isStoppedByHand = () => this.state.stoppedBlock === +start;
    let retryMs = kRetryMs;
    const hasBegun = () => this.begun?.block === +start; // perhaps before the computer has slept
    let isReported = false;
    if (isStoppedByHand()) {
      // Before the computer has slept. That holds until the block ends, or the user resumes it.
      this.updateSamplingState({ phase: SamplerPhase.ManuallyStopped });
      await this.startMonitoring();
      await until(() => recording.isRecording);
      if (!recording.isRecording) return;
    }
    // A short block may be over before its start is answered, or even asked for. It is recorded all the same.
    do {
      if (recording.isRecording) {
        this.onBlockRecorded(recording, start, end);
        await until(() => !recording.isRecording);
        const stopped = realTime();
        if (stopped >= end) break;
        const failure = isStoppedByHand() ? undefined : recording.sessionRecording.failure;
        if (!failure) {
          this.onStoppedByHand(start);
          await until(() => recording.isRecording);
          continue;
        }
        this.updateSamplingState({ phase: SamplerPhase.Starting });
        await Promise.race([waitFor(stopped.plus(retryMs), signal), isOver]); // a unit that is gone ends the schedule
        retryMs = Math.min(2 * retryMs, kLongestRetryMs);
        if (!isReported) reportInterruption(recording, start, failure);
        isReported = true;
        if (realTime() >= end) break;
      }
      await this.stopMonitoring(recording); // begun anew by a panel that was closed
      const isAsked = canStart(recording);
      const goesOn = hasBegun() && this.begun?.recording === recording;
      if (isAsked) await recording.setSampling(true, RecordMode.kRecord, goesOn);
      if (recording.isRecording) continue;
      if (!isReported && recording.idle && realTime() > patience) {
        isReported = true;
        if (hasBegun()) reportInterruption(recording, start);
        else reportNotRecording(recording, start);
      }
      await Promise.race([waitFor(realTime().plus(retryMs), signal), isOver]);
      if (isAsked) retryMs = Math.min(2 * retryMs, kLongestRetryMs);
    } while (realTime() < end || (recording.isRecording && !hasBegun()));
    if (!hasBegun() && !isReported) reportNotRecording(recording, start);
    await isOver;
    // Its first samples are on their way. A question to the user, which may stay open, does not hold up the next block.
    const latest = realTime().plus(kFirstSamplesMs);
    await when(() => !recording.sessionRecording.isPreparing || realTime() >= latest, { signal });
  }
  @action private onBlockRecorded(recording: Recording, start: DateTime, end: DateTime): void {
    this.begun = { recording, block: +start };
    this.state.countBlock(start);
    this.onResumed(start, end.diff(start));
  }
  @action private onStoppedByHand(start: DateTime): void {
    this.state.stoppedBlock = +start;
    this.updateSamplingState({ phase: SamplerPhase.ManuallyStopped });
  }
  @action private onResumed(time: DateTime, duration: Duration): void {
    this.state.stoppedBlock = undefined;
    this.updateSamplingState({ phase: SamplerPhase.WaitingToStop, time, duration });
  }

  // Recordings

  private async startMonitoring(): Promise<void> {
    const { sourceRecording } = this;
    if (!sourceRecording) throw noSource();
    // One that is recording would go on without being kept.
    if (!sourceRecording.idle) return;
    this.setChartViewRecording(sourceRecording);
    if (!canStart(sourceRecording)) {
      log('Schedule failed to start monitoring');
      return;
    }
    void sourceRecording.setSampling(true, RecordMode.kMonitor); // never fails, and may wait for the user
  }

  private async stopMonitoring(recording = this.sourceRecording): Promise<void> {
    if (this.isDisposed) return; // a project that closes stops its recordings
    if (recording?.deviceManager.recordMode === RecordMode.kMonitor) await stopSampling(recording);
  }

  /** For a project that is opened after its schedule has ended with the window, or with the whole program. */
  async reportLostSchedule(): Promise<void> {
    const folder = this.schedule.project?.getProjectFolderPath();
    if (folder === undefined || !isScheduled(folder)) return;
    const { runs } = await settle(findRuns);
    if (this.isDisposed || this.state.enabled) return;
    setScheduled(folder, false);
    reportLostSchedule(runs.find(({ endUtc }) => endUtc !== null)?.endUtc ?? undefined);
  }

  /** Leaves the recording of the block ready to start, and makes it the source of the next one. */
  private async prepareRecording(block: Interval, start: DateTime): Promise<Recording> {
    const began = realTime();
    await this.stopMonitoring();
    const source = this.sourceRecording;
    if (!source) throw noSource();
    const isUnderWay = source.isRecording && this.isAllButOver(block);
    const recording = isUnderWay ? source : await getNextRecording(this.schedule, this.state, source, start);
    // At once: undo takes a new recording away as long as it is not the source.
    runInAction(() => {
      this.sourceRecording = recording;
      this.recordingCreationTime = realTime().diff(began);
    });
    // They share their units, and nobody would stop it any more.
    if (recording !== source) await stopSampling(source);
    this.setChartViewRecording(recording);
    return recording;
  }

  /**
   * Nothing is recorded unseen. Who samples another one, or is about to, keeps it in the chart with its "Stop" and its marks, and who is
   * typing what he types into.
   */
  private setChartViewRecording(recording: Recording): void {
    const { project } = this.schedule;
    const shown = getShownRecording(project);
    const isInUse = project?.recordingInTheMaking || (shown && shown !== recording && !shown.idle);
    if (isInUse || isSomethingTyped()) return;
    if (shown !== recording) {
      noteTurn();
      withdrawWarning();
    }
    this.showInChart(recording);
  }
  private showInChart({ id: recordingId }: Recording): void {
    const chart = getChartViewAccess(this.schedule.project);
    if (!chart) return;
    if (chart.activeSubjectSet?.recordingId !== recordingId) {
      chart.navigateToSubjectSet(new SubjectSet({ recordingId }));
    } else if (!chart.viewVisible) chart.setViewVisible(true, true);
  }

  // Interruptions

  private cancel(why: WhyCancelled): void {
    // Who disables a schedule also means the one that would go on after the sleep.
    if (this.cancellation.signal.aborted && why === 'disabled') this.cancellation = new AbortController();
    this.cancellation.abort(why);
  }

  /** May come only when the computer has woken, with `onResume` at once after it. */
  private onSuspend(): void {
    this.sleep ??= new PromiseWithResolve();
    this.cancel('suspended');
  }
  private onResume(): void {
    void this.tellOfSleep();
    this.sleep?.resolve();
    this.sleep = undefined;
  }
  /**
   * The clock knows of a sleep as soon as the computer is awake, the messages of some systems come later. It jumps, too, when the
   * window was busy, while everything was recorded.
   */
  private async tellOfSleep(): Promise<void> {
    const [since, now] = [this.lastAwake, DateTime.now()];
    this.lastAwake = now;
    if (+now - +since <= kLeastSleepMs) return;
    const due = this.findDue(since, now);
    if (!due) return;
    const wokeAt = await settle(findRuns).then(
      found => found.wokeAt,
      () => +now, // the engine has not come through it
    );
    if (wokeAt !== null && wokeAt > +since) reportSleep(due, now);
  }
  /** Since when something was to be recorded between two moments, if anything was. */
  private findDue(since: DateTime, until: DateTime): DateTime | undefined {
    const present = this.blocks.getBlockAt(since);
    const isStoppedByHand = present?.start && +present.start === this.state.stoppedBlock;
    const from = (isStoppedByHand && present.end) || since;
    const { start, end } = this.blocks.getBlockAt(from) ?? {};
    return start && end && end > from && start < until ? DateTime.max(start, from) : undefined;
  }
  private async sleepThrough(): Promise<void> {
    const { cancellation } = this;
    await stopSampling(this.sourceRecording);
    await this.sleep?.promise;
    if (this.cancellation === cancellation) this.cancellation = new AbortController();
  }

  /** What the user records meanwhile is left alone: a schedule that is enabled then would end it. */
  private showNotificationWhenDeviceFixed(lost: readonly MissingUnit[]): void {
    const isFixed = () =>
      this.sourceRecording?.idle === true &&
      !this.missingUnits.some(({ serial }) => lost.some(unit => unit.serial === serial));
    const offer = () => {
      if (this.state.enabled || this.isDisposed) return;
      if (isFixed()) this.offerToReenable(lost);
      else this.showNotificationWhenDeviceFixed(lost);
    };
    this.stopReenableWatch?.();
    this.stopReenableWatch = when(isFixed, () => setTimeout(offer, kReconnectDelayMs));
  }
  private offerToReenable(lost: readonly MissingUnit[]): void {
    // That a unit was gone stands before the offer, and would take it along when it is dismissed.
    for (const { name } of lost) takeBackLostContact(this.schedule.state.sourceRecordingId, name);
    presentReenableScheduleWarning(() => {
      if (this.schedule.isErrorVisible) (getVarnApi('scheduler') as (() => void) | undefined)?.();
      else void this.runScheduler();
    });
  }

  // The sampling button

  /** Whether the user wants to go on with what the button does. */
  async presentSamplingWarnings(isRecording: boolean, recording: Recording): Promise<boolean> {
    if (!this.isSource(recording)) return true;
    const block = this.currentRecordingInterval;
    const isInBlock = this.shouldBeSampling;
    if (isRecording && !isInBlock) return true;
    // The questions stand beside the button in the chart, and there is another button in a window of its own.
    this.showInChart(recording);
    const shell = findShell();
    shell?.messages.send(kWindowRequests.kFocusWindow, shell.windowId);
    if (!block?.start || !isInBlock) return presentManualRecordingWarning(block?.start ?? undefined);
    const goesOn = await (isRecording ? presentStopRecordingWarning() : presentAutoRecordingWarning());
    // The block may have ended before the answer.
    if (goesOn && block.contains(realTime())) {
      if (isRecording) this.onStoppedByHand(block.start);
      else this.onResumed(block.start, block.toDuration());
    }
    return goesOn;
  }

  /** While the schedule is on, the button changes between monitoring and recording. True when it did. */
  async onSamplingButtonClicked(isSampling: boolean, recording: Recording): Promise<boolean> {
    if (!this.isSource(recording)) return false;
    const stopsRecording = isSampling && recording.deviceManager.recordMode === RecordMode.kRecord;
    await stopSampling(recording);
    await recording.setSampling(true, stopsRecording ? RecordMode.kMonitor : RecordMode.kRecord);
    return true;
  }

  private isSource({ id }: Recording): boolean {
    return this.state.enabled && this.schedule.state.sourceRecordingId === id;
  }
}

/** Fails when the signal does. */
export async function waitFor(time: DateTime, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted();
  if (realTime() < time) await when(() => realTime() >= time, { signal });
}

/** Resolves when it has stopped, also when there is nothing to stop. */
export async function stopSampling(recording: Recording | undefined): Promise<void> {
  if (recording && !recording.idle) await recording.setSampling(false);
}

/** Looks at the hardware: a recording that nobody shows does not follow it. */
function canStart(recording: Recording): boolean {
  if (!recording.idle) return false;
  recording.deviceManager.refreshSamplingAvailable();
  return recording.canSample;
}

const noSource = (): Error =>
  new Error(localise('scheduler-sampler.no-source', 'The source recording is no longer in the project.'));
