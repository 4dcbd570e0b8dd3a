/*
 * Holds the settings of a recurring schedule as MobX observables and converts them to and from
 * plain data in which times and lengths are ISO strings. The uaSet methods do not write to the
 * state: they pass editSchedule a function that builds an edit from the new and the former value.
 * The apply method of an edit then writes to the recurring interval of the scheduler model that it
 * is given, so an edit keeps no reference to the state that made it. Reading, cloning and updating
 * set the fields directly, without an edit.
 */
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { DateTime, Duration } from 'luxon';
import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import { RecordingCreationPolicy } from '../scheduler-interfaces';
import type { SchedulerModel } from '../scheduler-model';
import { createDefaultStart, getUpdatedNumberOfDays } from '../util/schedule-times';
import { editSchedule, ScheduleEdit } from './edit-schedule';

/**
 * The strings hold ISO texts. The schema checks that they are strings, and parsing them is left to
 * read.
 */
export const RecurringIntervalStateSchema = z.object({
  numberOfDays: z.number(),
  recordingCreationPolicy: z.enum(RecordingCreationPolicy),
  repeat: z.object({ duration: z.string(), number: z.number() }),
  runForever: z.boolean(),
  samplingDuration: z.string(),
  start: z.string(),
});

/** How often a block is recorded each day. */
export class RepeatState {
  @observable accessor number = 5;
  /** From the start of one block to the start of the next. */
  @observableRef accessor duration: Duration = Duration.fromObject({ hours: 1 });

  clone(): RepeatState {
    // Object.assign goes through the accessors, so the copy is observable like any other instance.
    // Sharing the Duration does no harm, as Luxon durations are immutable.
    return Object.assign(new RepeatState(), { number: this.number, duration: this.duration });
  }
  /**
   * As one action, it lets observers see the new number and the new length together, never one
   * without the other.
   */
  @action update({ number, duration }: RepeatState): void {
    this.number = number;
    this.duration = duration;
  }

  uaSetNumber(number: number): void {
    editSchedule(project => new EditRepeatNumberAction(project, number, this.number));
  }
  uaSetDuration(duration: Duration): void {
    editSchedule(project => new EditRepeatDurationAction(project, duration, this.duration));
  }
}

/** Blocks that are recorded every day. Any values are kept; the model says what is wrong with them. */
export class RecurringIntervalState {
  /** The first day, and the time at which every day begins. */
  @observableRef accessor start = createDefaultStart();
  /** The first and the last one counted. */
  @observable accessor numberOfDays = 1;
  @observable accessor runForever = false;
  /** Of one block. */
  @observableRef accessor samplingDuration: Duration = Duration.fromObject({ minutes: 30 });
  @observable accessor recordingCreationPolicy = RecordingCreationPolicy.useExisting;
  /**
   * The object stays the same for the life of the state, and update writes into it. Code that
   * holds on to it therefore keeps seeing the current values.
   */
  readonly repeat = new RepeatState();

  static read(data: z.infer<typeof RecurringIntervalStateSchema>): RecurringIntervalState {
    const { numberOfDays, recordingCreationPolicy, runForever, repeat } = data;
    const state = new RecurringIntervalState();
    // The nested object is readonly, so its values are copied into it instead of replacing it.
    state.repeat.update(
      Object.assign(new RepeatState(), { number: repeat.number, duration: Duration.fromISO(repeat.duration) }),
    );
    // With setZone, the start keeps the offset it was saved with: 09:00 at +02:00 stays 09:00 at
    // +02:00 and is not converted to the zone of the computer.
    return Object.assign(state, {
      numberOfDays,
      recordingCreationPolicy,
      runForever,
      samplingDuration: Duration.fromISO(data.samplingDuration),
      start: DateTime.fromISO(data.start, { setZone: true }),
    });
  }
  write(): z.infer<typeof RecurringIntervalStateSchema> {
    const { numberOfDays, recordingCreationPolicy, repeat, runForever, samplingDuration, start } = this;
    // Luxon returns null instead of an ISO text for an invalid value, and the schema accepts only
    // strings, hence the fallbacks.
    return {
      numberOfDays,
      recordingCreationPolicy,
      repeat: { duration: repeat.duration.toISO() ?? '', number: repeat.number },
      runForever,
      samplingDuration: samplingDuration.toISO() ?? '',
      start: start.toISO() ?? '',
    };
  }

  /** The last day, at the time of the start. */
  get endDate(): DateTime {
    // The first day counts, so one is taken off: 1 day ends on the day of the start, and 3 days
    // from a Monday end on Wednesday.
    return this.start.plus({ days: this.numberOfDays - 1 });
  }

  clone(): RecurringIntervalState {
    const copy = new RecurringIntervalState();
    copy.update(this);
    return copy;
  }
  /**
   * Also does the work of clone, so a new field must be added here or copies silently keep its
   * default. The schema, read and write need it as well if it is to be saved.
   */
  @action update(other: RecurringIntervalState): void {
    this.start = other.start;
    this.numberOfDays = other.numberOfDays;
    this.runForever = other.runForever;
    this.samplingDuration = other.samplingDuration;
    this.recordingCreationPolicy = other.recordingCreationPolicy;
    this.repeat.update(other.repeat);
  }

  uaSetStart(start: DateTime): void {
    editSchedule(project => new EditStartAction(project, start, this.start));
  }
  uaSetEnd(endDate: DateTime): void {
    editSchedule(project => new EditEndAction(project, endDate, this.endDate));
  }
  uaSetSamplingDuration(duration: Duration): void {
    editSchedule(project => new EditSamplingDurationAction(project, duration, this.samplingDuration));
  }
  uaSetRunForever(runForever: boolean): void {
    editSchedule(project => new EditRunForeverAction(project, runForever));
  }
  uaSetRecordingCreationPolicy(policy: RecordingCreationPolicy): void {
    editSchedule(project => new EditRecordingCreationPolicyAction(project, policy, this.recordingCreationPolicy));
  }
}

/** The last day stays, and the number of days changes. */
export class EditStartAction extends ScheduleEdit<DateTime> {
  protected apply({ recurringInterval }: SchedulerModel, value: DateTime): void {
    // Must be read before the start is replaced. An end that is worked out from the start and the
    // number of days would otherwise move along with the new start, and the last day would not
    // stay.
    const { endDate } = recurringInterval;
    recurringInterval.start = value;
    recurringInterval.state.numberOfDays = getUpdatedNumberOfDays(endDate, value);
  }
}

export class EditEndAction extends ScheduleEdit<DateTime> {
  protected apply({ recurringInterval }: SchedulerModel, value: DateTime): void {
    // No end date is stored, just the number of days counted from the present start.
    recurringInterval.state.numberOfDays = getUpdatedNumberOfDays(value, recurringInterval.start);
  }
}

export class EditSamplingDurationAction extends ScheduleEdit<Duration> {
  protected apply({ recurringInterval }: SchedulerModel, value: Duration): void {
    recurringInterval.state.samplingDuration = value;
  }
}

export class EditRunForeverAction extends ScheduleEdit<boolean> {
  constructor(project: FullProject, runForever: boolean) {
    // A flag has two values, so the former one is the opposite of the new one. This holds as long
    // as the edit is made for a real change.
    super(project, runForever, !runForever);
  }

  protected apply({ recurringInterval }: SchedulerModel, value: boolean): void {
    recurringInterval.state.runForever = value;
  }
}

export class EditRepeatNumberAction extends ScheduleEdit<number> {
  protected apply({ recurringInterval }: SchedulerModel, value: number): void {
    recurringInterval.state.repeat.number = value;
  }
}

export class EditRepeatDurationAction extends ScheduleEdit<Duration> {
  protected apply({ recurringInterval }: SchedulerModel, value: Duration): void {
    recurringInterval.state.repeat.duration = value;
  }
}

export class EditRecordingCreationPolicyAction extends ScheduleEdit<RecordingCreationPolicy> {
  protected apply({ recurringInterval }: SchedulerModel, value: RecordingCreationPolicy): void {
    recurringInterval.state.recordingCreationPolicy = value;
  }
}
