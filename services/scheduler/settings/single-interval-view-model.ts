/*
 * Stands between the fields of the single block and its model. Input from a date or time field is
 * joined with the half that was not touched and passed on as an edit of the start or the end. In
 * the other direction the model's error becomes a message for a field, or the block is summed up
 * in a sentence.
 */
import { localise } from 'libs/localisation/localise';
import { DateTime, type Duration } from 'luxon';
import type { SchedulerSampler } from '../scheduler-sampler';
import type { SingleIntervalModel } from '../single-interval-model';
import { combineDateTime, toClockText, toHuman } from '../util/schedule-times';
import { type IntervalMessage, kSingleIntervalMessages, type SingleField } from './interval-messages';
import type { SchedulerState } from './scheduler-state';

export interface SummaryInfo {
  isError: boolean;
  messages: readonly string[];
}

/** What the section of the single block shows, and what its fields change. */
export class SingleIntervalViewModel {
  constructor(
    readonly model: SingleIntervalModel,
    readonly sampler: SchedulerSampler,
    readonly schedulerState: SchedulerState,
  ) {}

  /**
   * The picked day is joined with the present time of the start. A cleared field gives no date and
   * changes nothing.
   */
  startDateInputChange(date?: DateTime): void {
    if (date) this.model.uaSetStart(combineDateTime(date, this.model.start));
  }
  endDateInputChange(date?: DateTime): void {
    if (date) this.model.uaSetEnd(combineDateTime(date, this.model.end));
  }
  startTimeInputChange(time: DateTime): void {
    if (time.isValid) this.model.uaSetStart(combineDateTime(this.model.start, time));
  }
  endTimeInputChange(time: DateTime): void {
    if (time.isValid) this.model.uaSetEnd(combineDateTime(this.model.end, time));
  }

  get isSingleControlDisabled(): boolean {
    return this.schedulerState.mode !== 'single';
  }
  /**
   * An error stays hidden while the recurring mode is chosen, as this block is then not the one to
   * be recorded.
   */
  get visibleError(): IntervalMessage<SingleField> | undefined {
    const { error } = this.model;
    return error === undefined || this.isSingleControlDisabled ? undefined : kSingleIntervalMessages[error];
  }
  getErrorMessage(location: SingleField): string | undefined {
    return this.visibleError?.field.includes(location) ? this.visibleError.error : undefined;
  }
  get shouldDisplayDuration(): boolean {
    return !this.visibleError;
  }
  /**
   * Split into units for reading: 25.5 hours become 1 day, 1 hour and 30 minutes.
   */
  get duration(): Duration {
    return this.model.end.diff(this.model.start, ['days', 'hours', 'minutes']);
  }
  get summaryInfo(): SummaryInfo {
    if (this.visibleError) return { isError: true, messages: [this.visibleError.error] };
    const { start } = this.model;
    const message = localise(
      'single-interval-vm.summary.info',
      'From ${0}, starting at ${1}, Varnel Tarvix will record for ${2}.',
      toClockText(start, DateTime.DATE_SHORT),
      toClockText(start, DateTime.TIME_SIMPLE),
      toHuman(this.duration),
    );
    return { isError: false, messages: [message] };
  }
}
