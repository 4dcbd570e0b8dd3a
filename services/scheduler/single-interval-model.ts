/*
 * Gives the single block its meaning on top of the ordered ends in its state: start and end as the
 * user set them, errors, and the blocks to record. Edits by the user become actions, whose apply
 * comes back to the setters here. Both setters go through setScheduleState, which keeps the order
 * of the ends and the flag in step.
 */
import { realTime } from 'libs/utility/real-time';
import type { DateTime, Duration } from 'luxon';
import { action } from 'mobx';
import { z } from 'zod';
import { BlockSeries } from './block-series';
import type { SchedulerModel } from './scheduler-model';
import { editSchedule, ScheduleEdit } from './settings/edit-schedule';
import { SingleIntervalState, SingleIntervalStateSchema } from './settings/single-interval-state';
import { atLocalTime } from './util/schedule-times';

export const SingleIntervalModelSchema = z.object({ state: SingleIntervalStateSchema });

/**
 * The first member is 0, so compare an error with undefined; a test for truth would miss it.
 */
export enum SingleIntervalError {
  StartAfterEnd = 0,
  StartEqualsEnd = 1,
  PastEndTime = 2,
}

/** A block that is recorded once, from start to end as the user set them. */
export class SingleIntervalModel {
  constructor(readonly state = new SingleIntervalState()) {}

  static read({ state }: z.infer<typeof SingleIntervalModelSchema>): SingleIntervalModel {
    return new SingleIntervalModel(SingleIntervalState.read(state));
  }
  write(): z.infer<typeof SingleIntervalModelSchema> {
    return { state: this.state.write() };
  }

  /**
   * With ends 9:00 and 10:00 and the flag set, the start is 10:00 and the end 9:00.
   */
  get start(): DateTime {
    return atLocalTime(this.state.ends[this.state.negative ? 1 : 0]);
  }
  set start(start: DateTime) {
    this.setScheduleState(start, this.end);
  }
  get end(): DateTime {
    return atLocalTime(this.state.ends[this.state.negative ? 0 : 1]);
  }
  set end(end: DateTime) {
    this.setScheduleState(this.start, end);
  }
  /**
   * A start of 10:00 and an end of 9:00 are stored as 9:00, 10:00 with negative true. Equal ends
   * are not negative.
   */
  @action setScheduleState(start: DateTime, end: DateTime): void {
    const negative = start > end;
    this.state.ends = negative ? [end, start] : [start, end];
    this.state.negative = negative;
  }

  /**
   * A start in the past is accepted as long as the end is still to come. The last check depends on
   * the clock, so the answer can change without an edit.
   */
  get error(): SingleIntervalError | undefined {
    const { start, end } = this;
    if (this.state.negative) return SingleIntervalError.StartAfterEnd;
    if (+start === +end) return SingleIntervalError.StartEqualsEnd;
    return end < realTime() ? SingleIntervalError.PastEndTime : undefined;
  }
  get hasErrors(): boolean {
    return this.error !== undefined;
  }
  get samplingLength(): Duration {
    return this.end.diff(this.start);
  }

  /** In the time zone of this moment. */
  makeBlocks(): BlockSeries {
    // One block on one day: the distance to a next block has no use, and the length fills it.
    const length = this.samplingLength.toMillis();
    return new BlockSeries({ start: this.start, length, distance: length, blocksPerDay: 1, days: 1 });
  }

  /** The same by the present clock, for a block that was made by another one. */
  asOf({ start, end = start }: BlockSeries): SingleIntervalModel {
    // A new model is filled, so the one being edited stays untouched. A series without an end
    // gives two equal ends.
    const model = new SingleIntervalModel();
    model.setScheduleState(start.toLocal(), end.toLocal());
    return model;
  }

  cloneState(): SingleIntervalState {
    return this.state.clone();
  }
  updateState(state: SingleIntervalState): void {
    this.state.update(state);
  }

  uaSetStart(start: DateTime): void {
    editSchedule(project => new EditStartAction(project, start, this.start));
  }
  uaSetEnd(end: DateTime): void {
    editSchedule(project => new EditEndAction(project, end, this.end));
  }
}

/**
 * Writes through the setter, so the other end is kept and the order is worked out again, also when
 * an undo moves the start across the end.
 */
export class EditStartAction extends ScheduleEdit<DateTime> {
  protected apply({ singleInterval }: SchedulerModel, value: DateTime): void {
    singleInterval.start = value;
  }
}

export class EditEndAction extends ScheduleEdit<DateTime> {
  protected apply({ singleInterval }: SchedulerModel, value: DateTime): void {
    singleInterval.end = value;
  }
}
