import { realTime } from 'libs/utility/real-time';
import type { DateTime, Duration, Interval } from 'luxon';
import { action } from 'mobx';
import { z } from 'zod';
import { BlockSeries } from './block-series';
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

/**
 * Blocks that are recorded every day, by the clock of the computer: in another time zone they begin at the same clock time. A
 * schedule that runs keeps to the moments that `makeBlocks` gave it, so they keep their distance when the clocks change, of which
 * the settings dialog warns.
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

  /** In the time zone of this moment. The last day has as many blocks as the others, also when the clocks change before. */
  makeBlocks(days = this.state.runForever ? Number.POSITIVE_INFINITY : this.state.numberOfDays): BlockSeries {
    const { repeat, samplingDuration } = this.state;
    return new BlockSeries({
      start: this.start,
      length: Math.round(samplingDuration.toMillis()),
      distance: Math.round(repeat.duration.toMillis()),
      blocksPerDay: repeat.number,
      days,
    });
  }

  /** The same settings by the present clock, for blocks that were made by another one. */
  asOf({ start }: BlockSeries): RecurringIntervalModel {
    const state = this.state.clone();
    state.start = start.toLocal();
    return new RecurringIntervalModel(state);
  }

  /** The block that runs now or, failing that, the next one, until the clock shows the end. */
  get recordingInterval(): Interval | undefined {
    const now = realTime();
    const { end } = this;
    const isOver = (end && now >= end) || this.state.samplingDuration.toMillis() > kDayMs;
    return isOver ? undefined : this.makeBlocks(Number.POSITIVE_INFINITY).getBlockAt(now);
  }
  /** Nothing before the first day. */
  get currentStartOfScheduleDay(): DateTime | undefined {
    return this.makeBlocks().getStartOfDay(realTime());
  }

  @action setRecordingCreationPolicy(policy: RecordingCreationPolicy): void {
    this.state.uaSetRecordingCreationPolicy(policy);
  }
}
