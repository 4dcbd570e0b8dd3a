/** What is wrong with a schedule, and which fields it is about. Without a final full stop. */
import { localise } from 'libs/localisation/localise';
import { RecurringDateError, RecurringDurationError } from '../recurring-interval-model';
import { SingleIntervalError } from '../single-interval-model';

/**
 * The type parameter ties a table to the fields of its own section, so a misspelt field name does
 * not compile.
 */
export interface IntervalMessage<Field = string> {
  /**
   * The recurring view model adds the full stop when it joins errors for the summary, and leaves
   * it out for the title of a field.
   */
  error: string;
  /**
   * Each field listed here is marked as invalid, so a rule between two values names both of them.
   */
  field: readonly Field[];
}

export type SingleField = 'start' | 'end';
export type RecurringField = 'startDate' | 'endDate' | 'blockLength' | 'repeatLength' | 'times';

/**
 * As a Record over the enum, the table must have an entry for each error: a new enum member does
 * not compile until it has a text and its fields.
 */
export const kSingleIntervalMessages: Record<SingleIntervalError, IntervalMessage<SingleField>> = {
  [SingleIntervalError.StartAfterEnd]: {
    error: localise('single-interval.error.start-after-end', 'The start must be before the end'),
    field: ['start', 'end'],
  },
  [SingleIntervalError.StartEqualsEnd]: {
    error: localise('single-interval.error.start-equals-end', 'The start and the end must differ'),
    field: ['start', 'end'],
  },
  [SingleIntervalError.PastEndTime]: {
    error: localise('single-interval.error.past-end', 'The end is in the past'),
    field: ['end'],
  },
};

/**
 * An error marks the fields through which the user can resolve it. Over24Hrs names three, since a
 * shorter recording, a shorter interval or fewer recordings may each be enough. PastEndTime is the
 * one entry here that marks a date, so endDate can get its message from this table or from the one
 * for dates.
 */
export const kRecurringDurationMessages: Record<RecurringDurationError, IntervalMessage<RecurringField>> = {
  [RecurringDurationError.AllDurationsAreNotPositive]: {
    error: localise(
      'recurring-interval.error.all',
      'The recording length, the repeat interval and the number of recordings must be more than zero',
    ),
    field: ['blockLength', 'repeatLength', 'times'],
  },
  [RecurringDurationError.RecordingRepeatAreNotPositive]: {
    error: localise(
      'recurring-interval.error.lengths',
      'The recording length and the repeat interval must be more than zero',
    ),
    field: ['blockLength', 'repeatLength'],
  },
  [RecurringDurationError.RecordingIsNotPositive]: {
    error: localise('recurring-interval.error.recording', 'The recording length must be more than zero'),
    field: ['blockLength'],
  },
  [RecurringDurationError.RepeatIsNotPositive]: {
    error: localise('recurring-interval.error.repeat', 'The repeat interval must be more than zero'),
    field: ['repeatLength'],
  },
  [RecurringDurationError.NumOfTimesIsNotPositive]: {
    error: localise('recurring-interval.error.times', 'The number of recordings must be more than zero'),
    field: ['times'],
  },
  [RecurringDurationError.Over24Hrs]: {
    error: localise('recurring-interval.error.over-a-day', 'The recordings of a day must fit into 24 hours'),
    field: ['blockLength', 'repeatLength', 'times'],
  },
  [RecurringDurationError.InvalidRecordingDuration]: {
    error: localise(
      'recurring-interval.error.overlap',
      'The recording length must not be longer than the repeat interval',
    ),
    field: ['blockLength', 'repeatLength'],
  },
  [RecurringDurationError.PastEndTime]: {
    error: localise('recurring-interval.error.past-end', 'The last recording of the schedule is in the past'),
    field: ['endDate'],
  },
};

/**
 * Kept apart from the table for durations because the model reports both kinds separately, and
 * both can apply at once.
 */
export const kRecurringDateMessages: Record<RecurringDateError, IntervalMessage<RecurringField>> = {
  [RecurringDateError.StartAfterEnd]: {
    error: localise('recurring-interval.error.start-after-end', 'The first day must not be after the last day'),
    field: ['startDate', 'endDate'],
  },
};
