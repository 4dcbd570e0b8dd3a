import { realTime } from 'libs/utility/real-time';
import { DateTime, type Duration, Interval } from 'luxon';
import { action } from 'mobx';
import { z } from 'zod';
import type { RecordingCreationPolicy } from './scheduler-interfaces';
import { RecurringIntervalState, RecurringIntervalStateSchema } from './settings/recurring-interval-state';
import { atLocalTime, kDayMs, multiplyDuration } from './util/schedule-times';

export const RecurringIntervalModelSchema = z.object({ state: RecurringIntervalStateSchema });

export enum RecurringDurationError {
  AllDurationsAreNotPositive = 0,
  RecordingRepeatAreNotPositive = 1,
  RecordingIsNotPositive = 2,
  RepeatIsNotPositive = 3,
  NumOfTimesIsNotPositive = 4,
  Over24Hrs = 5,
  InvalidRecordingDuration = 6,
  PastEndTime = 7,
}

export enum RecurringDateError {
  StartAfterEnd = 0,
}

const fromUtc = (ms: number): DateTime => DateTime.fromMillis(ms, { zone: 'utc' });

/**
 * Blocks that are recorded every day. A day of the schedule begins at the time of its start and lasts 24 hours: when the
 * clocks change, the blocks keep their distance and fall at other clock times, of which the settings dialog warns. Every
 * answer takes the same time, however long the schedule has been running.
 */
export class RecurringIntervalModel {
  constructor(readonly state = new RecurringIntervalState()) {}

  static read({ state }: z.infer<typeof RecurringIntervalModelSchema>): RecurringIntervalModel {
    return new RecurringIntervalModel(RecurringIntervalState.read(state));
  }
  write(): z.infer<typeof RecurringIntervalModelSchema> {
    return { state: this.state.write() };
  }

  get start(): DateTime {
    return atLocalTime(this.state.start);
  }
  set start(start: DateTime) {
    this.state.start = start;
  }
  get utcStart(): DateTime {
    return this.start.toUTC();
  }
  get endDate(): DateTime {
    return atLocalTime(this.state.endDate);
  }
  /** From the start of a day's first block to the end of its last one. */
  get dayDuration(): Duration {
    const { repeat, samplingDuration } = this.state;
    return multiplyDuration(repeat.duration, repeat.number - 1).plus(samplingDuration);
  }
  /** By the clock. Nothing for a schedule without end. */
  get end(): DateTime | undefined {
    return this.state.runForever ? undefined : this.endDate.plus(this.dayDuration);
  }
  get samplingDurationInDays(): number {
    return Math.max(1, this.state.numberOfDays);
  }
  get samplingLength(): Duration {
    return this.state.samplingDuration;
  }

  get durationError(): RecurringDurationError | undefined {
    const { repeat, samplingDuration, runForever } = this.state;
    const recording = samplingDuration.toMillis();
    const distance = repeat.duration.toMillis();
    // Also of a text that could not be read.
    const [noRecording, noDistance, noBlocks] = [recording, distance, repeat.number].map(value => !(value > 0));
    if (noRecording && noDistance && noBlocks) return RecurringDurationError.AllDurationsAreNotPositive;
    if (noRecording && noDistance) return RecurringDurationError.RecordingRepeatAreNotPositive;
    if (noRecording) return RecurringDurationError.RecordingIsNotPositive;
    if (noDistance) return RecurringDurationError.RepeatIsNotPositive;
    if (noBlocks) return RecurringDurationError.NumOfTimesIsNotPositive;
    if (this.dayDuration.toMillis() > kDayMs) return RecurringDurationError.Over24Hrs;
    if (recording > distance && repeat.number !== 1) return RecurringDurationError.InvalidRecordingDuration;
    const isPast = !runForever && realTime() > this.endDate.plus(this.dayDuration);
    return isPast ? RecurringDurationError.PastEndTime : undefined;
  }
  get dateError(): RecurringDateError | undefined {
    const { runForever, numberOfDays } = this.state;
    return !runForever && numberOfDays < 1 ? RecurringDateError.StartAfterEnd : undefined;
  }
  get hasErrors(): boolean {
    return this.durationError !== undefined || this.dateError !== undefined;
  }

  /** The block that runs now or, failing that, the next one, until the clock shows the end. */
  get recordingInterval(): Interval | undefined {
    const now = realTime();
    const { end } = this;
    return end && now >= end ? undefined : this.findBlock(now);
  }

  /**
   * The same at any time, and by the number of days that were asked for: when the clocks change in between, the last day
   * has neither a block less nor one more.
   */
  getBlockAt(time: DateTime): Interval | undefined {
    const block = this.findBlock(time);
    if (!block?.start || this.state.runForever) return block;
    const isOver = +block.start >= +this.utcStart + this.state.numberOfDays * kDayMs;
    return isOver ? undefined : block;
  }

  /** Nothing before the first day. */
  get currentStartOfScheduleDay(): DateTime | undefined {
    return this.getStartOfScheduleDay(realTime());
  }
  getStartOfScheduleDay(time: DateTime): DateTime | undefined {
    const start = +this.utcStart;
    const passed = +time - start;
    return passed < 0 ? undefined : fromUtc(start + Math.floor(passed / kDayMs) * kDayMs);
  }

  @action setRecordingCreationPolicy(policy: RecordingCreationPolicy): void {
    this.state.uaSetRecordingCreationPolicy(policy);
  }

  private findBlock(time: DateTime): Interval | undefined {
    const { repeat, samplingDuration } = this.state;
    const length = Math.round(samplingDuration.toMillis());
    const distance = Math.round(repeat.duration.toMillis());
    if (length > kDayMs) return undefined;
    const start = +this.utcStart;
    const days = countEnded(+time, start + (repeat.number - 1) * distance + length, kDayMs);
    const firstEnd = start + days * kDayMs + length;
    const end = firstEnd + countEnded(+time, firstEnd, distance) * distance;
    return Interval.fromDateTimes(fromUtc(end - length), fromUtc(end));
  }
}

/** Of a series, the first of which ends at `firstEnd`. One that ends now has ended. */
const countEnded = (now: number, firstEnd: number, distance: number): number =>
  now < firstEnd ? 0 : Math.floor((now - firstEnd) / distance) + 1;
