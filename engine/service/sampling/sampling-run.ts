import { communicationProblem } from 'engine/devices/lost-contact';
import { kPreparing, kSamplingState, kSuspended, type SamplingStart } from 'engine/devices/messages';
import type { SamplingPlan } from 'engine/devices/sampling-plan';
import { kOutputsChanged, type OutputStates, type Stimulation } from 'engine/devices/stimulus-messages';
import {
  AlertTypes,
  RecordMode,
  SamplingRecordFlags,
  SysEventType,
  TMessageFlags,
  TMessageSeverity,
} from 'engine/protocol/enums';
import type { DeviceMessage } from 'engine/protocol/event-data';
import type { RecordedBlock } from 'engine/protocol/records';
import type { SamplingAnswer } from 'engine/protocol/types';
import type { Alarm } from 'engine/service/clock';
import type { BlockWriter, SamplingStore } from 'engine/service/samples/block-writer';
import type { Service } from 'engine/service/service';
import type { Unit } from '../devices/unit';
import { RunOutputs } from '../stimulator/run-outputs';
import { deviceEvent, gapWarning, managerError, nameIn, outputAlert } from './device-events';
import { InputFeed } from './input-feed';

const kUpdateEvery = 50;
/** For a page that has much to set, on a computer that has much to do. One that dies ends the run at once. */
const kSecondsToPrepare = 30;
const kMostSecondsAtOnce = 1;
const kNothingToRecord =
  'The devices of the recording were changed while it began, so nothing can be recorded. Start again.';
/** Milliseconds by which the computer's date may run ahead between two updates; more begins a new block. */
const kLeastStep = 5000;
/** The page ends a scheduled block itself, unless it is gone. */
const kPageGoesFirst = 1000;

/**
 * One run of the devices into one dataset, from the preparation to the last event. The page sees the events 13, then 1, 6 …,
 * 2 for each block, then 12 and 14, whatever happens in between; nothing but the preparation needs a page.
 */
export class SamplingRun {
  /** Answers the start: once, before the devices begin. */
  readonly answer: Promise<SamplingAnswer>;
  private answerStart: (answer: SamplingAnswer) => void = () => {};
  private phase: 'preparing' | 'asking' | 'sampling' | 'ended' = 'preparing';
  private recordMode: number;
  private plan: SamplingPlan;
  private nextPlan: SamplingPlan | undefined;
  private feeds: InputFeed[] = [];
  readonly outputs: RunOutputs;
  /** Of the scheduled block that is being recorded. */
  endUtc: number | null = null;
  private writer: BlockWriter | undefined;
  /** The block before the present one, if it is kept. */
  private former: RecordedBlock | undefined;
  private startedAt = 0;
  /** Ticks of the run before the present block, and those written so far. */
  private blockStart = 0;
  /** When the present block began, or the former one ended. */
  private blockUtc = Number.NEGATIVE_INFINITY;
  private writtenTicks = 0;
  /** The date at which the clock would have begun. It moves on while the computer sleeps. */
  private clockUtc = 0;
  private nextFlags = SamplingRecordFlags.kFirstRecordAfterDevicesStartSampling;
  private hasSampled = false;
  private hasRecorded = false;
  private suspender = 0;
  private timer: Alarm;

  constructor(
    private readonly service: Service,
    readonly store: SamplingStore,
    readonly request: SamplingStart,
    readonly units: ReadonlyMap<string, Unit>,
    private readonly onEnded: (run: SamplingRun) => void,
    formerOutputs?: RunOutputs,
  ) {
    const page = {
      outputsChanged: () => this.tellOutputs(),
      outputAlert: (unit: Unit, outputIndex: number, alertFlags: number) =>
        this.takeOutputAlert(unit, alertFlags, outputIndex),
      outputLeftSilent: (unit: Unit, outputIndex: number) =>
        store.warn(
          `The stimulus of output ${outputIndex + 1} of ${nameIn(this.plan, unit)} was cut off, and it is not known how much of it was given. The recording goes on without the rest. Start the stimulus again if you still want it.`,
        ),
    };
    this.outputs = new RunOutputs(units.values(), page, formerOutputs);
    this.recordMode = request.recordMode;
    this.plan = request.plan;
    this.answer = new Promise(resolve => {
      this.answerStart = resolve;
    });
    store.onWriteFailure = message => this.fail(message);
    store.raise(SysEventType.kOnPrepareForSampling);
    service.send(kPreparing, { store: store.number });
    this.timer = this.waitForPage(kSecondsToPrepare);
  }

  /** From the first samples on. */
  get isSampling(): boolean {
    return this.phase === 'sampling' && this.hasSampled;
  }

  /** It needs the page no more. */
  get hasBegun(): boolean {
    return this.phase === 'sampling';
  }

  /** The page has handled event 13, and what it did there is in force. */
  prepared(): void {
    if (this.phase !== 'preparing') return;
    this.timer.cancel();
    this.phase = 'asking';
    this.answerStart({ type: 'RECORDING_PENDING' });
    // Behind the answer, which leaves in a later step of this turn.
    queueMicrotask(() => this.askDevices());
  }

  releaseSuspender(suspender: number, allowSampling: boolean): void {
    if (this.phase !== 'asking' || suspender !== this.suspender) return;
    if (allowSampling) this.askDevices();
    else this.end();
  }

  /** The next block begins at the next tick. */
  setRecordMode(mode: number): void {
    if (mode === this.recordMode) return;
    this.startNewBlock(0, mode);
  }

  startNewBlock(recordFlags: number, mode = this.recordMode): void {
    if (this.phase === 'sampling') this.sample();
    this.endBlock();
    this.recordMode = mode;
    this.nextFlags |= recordFlags;
    if (this.nextPlan) this.adopt(this.nextPlan);
  }

  /** What is being recorded keeps the settings that it began with; the next block takes the new ones. */
  changePlan(plan: SamplingPlan): void {
    this.nextPlan = plan;
    if (this.phase !== 'sampling') this.adopt(plan);
    else if (!this.isRecorded && !this.follows(plan)) this.startNewBlock(0);
  }

  /** What is only looked at shows a new zero without a new block. */
  private follows(plan: SamplingPlan): boolean {
    const { feeds } = this;
    return plan.inputs.length === feeds.length && feeds.every((feed, place) => feed.follow(plan.inputs[place]));
  }

  /** What an input reads now, in volts, before gain and offset. */
  levelOf(unit: Unit, input: number): number | undefined {
    if (this.phase === 'sampling') this.sample();
    return this.feeds.find(feed => feed.isOf(unit, input))?.level;
  }

  /** Takes the samples up to now and ends the run like a user's stop. */
  stop(): void {
    if (this.phase === 'sampling') this.sample();
    this.end();
  }

  /** Ends the run with a message of error severity; what was sampled is kept. */
  fail(message: string, unit?: Unit): void {
    if (this.phase === 'ended') return;
    if (this.phase === 'preparing') {
      this.refuse(message, unit);
      return;
    }
    this.tellError(message, unit);
    this.end();
  }

  /** It was unplugged, or answers no more. */
  loseContact(unit: Unit): void {
    this.fail(communicationProblem(nameIn(this.plan, unit)), unit);
  }

  /** Some of its samples are missing. */
  tellOfGap(unit: Unit, reason: string): void {
    this.raiseDeviceEvent(unit, gapWarning(nameIn(this.plan, unit), reason));
  }

  /** The device gives no samples any more. Others go on without it. */
  lose(unit: Unit, reason: string): void {
    const message = `${nameIn(this.plan, unit)}: ${reason}`;
    if ([...this.units.values()].some(one => one !== unit && !one.isLost)) {
      this.tellError(message, unit, TMessageSeverity.kMessageWarn);
    } else this.fail(message, unit);
  }

  private tellError(message: string, unit?: Unit, severity?: TMessageSeverity): void {
    this.store.raise(SysEventType.kOnDeviceManagerError, managerError(this.plan, unit, message, severity));
  }

  /** Event 9 from one of its units. */
  raiseDeviceEvent(unit: Unit, data: DeviceMessage): void {
    const message = deviceEvent(this.plan, unit);
    const stream = { ...message.streamInDevice, ...data.streamInDevice };
    this.store.raise(SysEventType.kOnDeviceEvent, { ...message, ...data, streamInDevice: stream });
  }

  /** From a unit. What its output gave until then is in the samples, with its marks. */
  raiseOutputAlert(unit: Unit, alertFlags: number, outputIndex: number): void {
    if (this.phase === 'sampling') this.sample();
    this.takeOutputAlert(unit, alertFlags, outputIndex);
  }

  /** An alert that means a shutdown has stopped the output. */
  private takeOutputAlert(unit: Unit, alertFlags: number, outputIndex: number): void {
    if (alertFlags & AlertTypes.kDeviceShutdown) {
      this.outputs.shutDown(unit, outputIndex, alertFlags);
      this.tellOutputs();
    }
    this.raiseDeviceEvent(unit, outputAlert(unit, alertFlags, outputIndex));
  }

  private tellOutputs(): void {
    this.service.send(kOutputsChanged, { store: this.store.number, states: this.outputs.states });
  }

  /** Takes effect at the next tick, for all outputs. */
  stimulate(stimulation: Stimulation): OutputStates {
    if (this.phase === 'sampling') this.sample();
    this.outputs.act(stimulation, this.service.clock.utc());
    return this.outputs.states;
  }

  /** Takes effect at the next tick. */
  stopStimuli(): void {
    if (this.phase === 'sampling') this.sample();
    this.outputs.stop();
    this.tellOutputs();
  }

  /** The tick now, counted from the start of the run. */
  get tick(): number {
    return this.writtenTicks;
  }

  /** Of what happened so long ago. The samples are there: who marks them does not write past the end of a block. */
  placeOf(millisecondsAgo: number): { block: number; tick: number } | undefined {
    // The samples may have to be waited for.
    const seconds = this.secondsOfRun - millisecondsAgo / 1000;
    if (this.phase === 'sampling') this.sample();
    const { writer, former, blockStart } = this;
    const { samplesPerSec } = this.plan;
    const tick = Math.floor(seconds * samplesPerSec + 1e-6) - blockStart;
    if (tick < 0 && former) {
      const ticksBeforeEnd = Math.round(-tick / samplesPerSec / former.secsPerTick);
      return { block: former.number, tick: Math.max(0, former.ticks - ticksBeforeEnd) };
    }
    return writer && { block: writer.block.number, tick: Math.max(0, Math.min(tick, this.writtenTicks - blockStart)) };
  }

  channelIdsOf(unit: Unit): string[] {
    return this.plan.inputs.filter(input => input.serial === unit.serial).map(input => input.setup.id);
  }

  /** Second by second: however long the computer sleeps, that is one of them. */
  private waitForPage(seconds: number): Alarm {
    return this.service.clock.after(1000, () => {
      if (seconds > 1) this.timer = this.waitForPage(seconds - 1);
      else this.refuse('The devices were not prepared in time. Try again.');
    });
  }

  /** What is sampled is kept. */
  get isRecorded(): boolean {
    return this.recordMode !== RecordMode.kMonitor && this.store.filePath !== undefined;
  }

  /** Each device may ask the user once; then all begin at the same tick. */
  private askDevices(): void {
    if (this.phase !== 'asking') return;
    for (const unit of this.units.values()) {
      const { question } = unit;
      if (question === undefined) continue;
      unit.question = undefined;
      const data = {
        ...deviceEvent(this.plan, unit),
        flags: TMessageFlags.kMessageQueryStop,
        severity: TMessageSeverity.kMessageWarn,
        message: question,
      };
      this.service.send(kSuspended, { store: this.store.number, suspender: ++this.suspender, data });
      return;
    }
    this.begin();
  }

  private begin(): void {
    for (const unit of this.units.values()) {
      try {
        unit.start();
      } catch (error) {
        this.fail(error instanceof Error ? error.message : String(error), unit);
        return;
      }
    }
    this.phase = 'sampling';
    this.startedAt = this.service.clock.now();
    this.makeFeeds();
    this.timer = this.service.clock.every(kUpdateEvery, () => this.update());
  }

  private update(): void {
    try {
      if (this.endUtc !== null && this.service.clock.utc() >= this.endUtc + kPageGoesFirst) this.stop();
      else if (this.feeds.length === 0 && this.isRecorded) this.fail(kNothingToRecord);
      else {
        this.followDate();
        // A plug-in whose first answer was late gives the next one soon only when that is short.
        this.sample(this.hasSampled ? kMostSecondsAtOnce : kUpdateEvery / 1000);
      }
    } catch (error) {
      // Nobody must take it for a recording that goes on.
      this.fail(error instanceof Error ? error.message : String(error));
    }
  }

  /**
   * The computer's date goes on while it sleeps, and may be set, also back. After a step forward what follows has another date
   * than it would have in the present block.
   */
  private followDate(): void {
    const { clock } = this.service;
    const step = clock.utc() - clock.now() - this.clockUtc;
    this.clockUtc += step;
    if (step < kLeastStep || !this.writer || !this.isRecorded) return;
    this.startNewBlock(0);
    this.store.warn(
      `The computer has slept for ${Math.round(step / 1000)} seconds, or its date was changed. The recording goes on in a new block.`,
    );
  }

  private adopt(plan: SamplingPlan): void {
    this.nextPlan = undefined;
    // The first tick was written when it began.
    const seconds = Math.min(this.writtenTicks / this.plan.samplesPerSec, this.secondsOfRun);
    this.plan = plan;
    this.writtenTicks = Math.ceil(seconds * plan.samplesPerSec - 1e-6);
    if (this.phase === 'sampling') this.makeFeeds();
  }

  private makeFeeds(): void {
    this.feeds = this.plan.inputs.flatMap(input => {
      const unit = this.units.get(input.serial);
      if (!unit) return [];
      const sourceAt = (samplesPerSec: number) =>
        this.outputs.source(unit, input.input, samplesPerSec) ?? unit.source(input.input, samplesPerSec);
      return new InputFeed(input, unit, this.plan.samplesPerSec, sourceAt);
    });
    this.blockStart = this.writtenTicks;
    for (const feed of this.feeds) feed.beginBlock(this.blockStart);
  }

  private get secondsOfRun(): number {
    return this.phase === 'sampling' ? (this.service.clock.now() - this.startedAt) / 1000 : 0;
  }

  /**
   * Brings the block up to now. However late it comes, nothing is left out; after a long pause of the computer the timer
   * catches up second by second, so that the samples can be written in between.
   */
  private sample(mostSeconds = Number.POSITIVE_INFINITY): void {
    const { samplesPerSec } = this.plan;
    const seconds = this.secondsOfRun;
    const most = this.writtenTicks + Math.max(1, mostSeconds * samplesPerSec);
    // The first sample is there at the start: it comes with the first update, however long the next one takes.
    const least = seconds >= kUpdateEvery / 1000 ? 1 : 0;
    const ticks = Math.max(least, Math.min(Math.floor(seconds * samplesPerSec + 1e-6), most));
    if (ticks <= this.writtenTicks || this.feeds.length === 0) return;
    if (!this.hasSampled && !this.areThereSamples(ticks)) return;
    const writer = this.writer ?? this.tryToBeginBlock();
    if (!writer) return;
    // The outputs have not played yet what lies in the rest of the first tick.
    const played = Math.min(ticks / samplesPerSec, seconds + 1e-6);
    // Marks stand at the first tick at which a signal shows what they tell of.
    const comments = this.outputs.advance(played, at => Math.ceil(at * samplesPerSec - this.blockStart - 1e-6));
    for (const [channel, feed] of this.feeds.entries()) {
      try {
        feed.write(writer, channel, ticks - this.blockStart);
      } catch (error) {
        this.fail(`The samples could not be kept: ${error instanceof Error ? error.message : error}`);
        return;
      }
    }
    this.writtenTicks = ticks;
    writer.publish();
    for (const comment of comments) writer.comment(comment);
  }

  /** Of plug-ins nobody knows it before. The first block waits for one; a start that gets none leaves no block behind. */
  private areThereSamples(ticks: number): boolean {
    for (const feed of this.feeds) if (feed.unit.isFromPlugin) feed.fetch(ticks - this.blockStart);
    return this.feeds.some(({ unit }) => unit.givesSamples);
  }

  /** The disk may be full, or the file gone. */
  private tryToBeginBlock(): BlockWriter | undefined {
    try {
      return this.beginBlock();
    } catch (error) {
      this.fail(error instanceof Error ? error.message : String(error));
      return undefined;
    }
  }

  private beginBlock(): BlockWriter {
    const { clock } = this.service;
    this.clockUtc = clock.utc() - clock.now();
    const date = this.clockUtc + this.startedAt + (1000 * this.blockStart) / this.plan.samplesPerSec;
    // However far the computer's date is set back meanwhile, no block begins before the end of the one before.
    const startUtc = Math.max(date, this.blockUtc);
    this.blockUtc = startUtc;
    const isMonitored = this.recordMode === RecordMode.kMonitor;
    let flags = this.nextFlags | (isMonitored ? SamplingRecordFlags.kOnlineMonitorMode : 0);
    if (!isMonitored && !this.hasRecorded) flags |= SamplingRecordFlags.kFirstRecordedRecordInSamplingSession;
    this.hasRecorded ||= !isMonitored;
    this.nextFlags = 0;
    if (!this.hasSampled) {
      this.hasSampled = true;
      this.service.send(kSamplingState, { store: this.store.number, state: 'sampling' });
    }
    this.writer = this.store.begin({
      secsPerTick: Number((1 / this.plan.samplesPerSec).toPrecision(15)),
      startUtc,
      zoneMinutes: clock.zoneMinutesAt(startUtc),
      flags,
      channels: this.feeds.map(feed => feed.setup),
    });
    return this.writer;
  }

  private endBlock(): void {
    const { writer } = this;
    if (!writer) return;
    this.writer = undefined;
    this.blockUtc += (1000 * (this.writtenTicks - this.blockStart)) / this.plan.samplesPerSec;
    this.blockStart = this.writtenTicks;
    for (const feed of this.feeds) feed.beginBlock(this.blockStart);
    writer.end();
    this.former = this.isRecorded ? writer.block : undefined;
  }

  /** Before the devices began: the reason is the answer. */
  private refuse(reason: string, unit?: Unit): void {
    this.answerStart({ type: 'SET_RECORDING_FAILED', reason });
    this.timer.cancel();
    queueMicrotask(() => {
      if (unit || this.request.tellsAllFailures) this.tellError(reason, unit);
      this.end();
    });
  }

  private end(): void {
    if (this.phase === 'ended') return;
    this.phase = 'ended';
    this.timer.cancel();
    this.answerStart({ type: 'RECORDING_STOPPED' });
    this.store.onWriteFailure = undefined;
    this.endBlock();
    this.service.send(kSamplingState, { store: this.store.number, state: 'stopped' });
    this.store.raise(SysEventType.kOnSamplingStopped);
    // The units are free before the page hears that the run is over.
    this.onEnded(this);
    this.store.raise(SysEventType.kOnCleanupAfterSampling);
    this.service.send(kSamplingState, { store: this.store.number, state: 'over' });
  }
}
