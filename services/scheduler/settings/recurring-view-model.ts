/*
 * Turns the recurring interval into the values, error messages and summary that the settings
 * dialog shows, and turns input from its fields into edits. Nothing is stored here: getters read
 * the model and its state afresh, and setters go through the uaSet methods of the state. Error
 * codes from the model are looked up in the message tables, but only while the controls are
 * enabled. The summary then shows either these errors or a sentence that describes the schedule,
 * with notes after it.
 */
import { localise } from 'libs/localisation/localise';
import { DateTime, Duration } from 'luxon';
import type { RecurringIntervalModel } from '../recurring-interval-model';
import type { SchedulerSampler } from '../scheduler-sampler';
import { combineDateTime, toClockText, toHuman, willCrossDST } from '../util/schedule-times';
import {
  type IntervalMessage,
  kRecurringDateMessages,
  kRecurringDurationMessages,
  type RecurringField,
} from './interval-messages';
import type { RecurringIntervalState } from './recurring-interval-state';
import type { SchedulerState } from './scheduler-state';
import type { SummaryInfo } from './single-interval-view-model';

export const kDay = localise('recurring-interval-vm.day', 'day');
export const kDays = localise('recurring-interval-vm.days', 'days');
const kHour = localise('recurring-interval-vm.hour', 'hour');
const kMinute = localise('recurring-interval-vm.minute', 'minute');
const kTimes = localise('recurring-interval-vm.times', 'times');
const kOnce = localise('recurring-interval-vm.once', 'once');
const kRecordingCrossesMidnightText = localise(
  'recurring-interval-vm.crosses-midnight',
  'The last recording ends after midnight, on the day after the end date.',
);
const kDSTCrossingWarning = localise(
  'recurring-interval-vm.dst-crossing',
  'Recordings keep their distance of 24 hours: when the clocks change for daylight saving, they start an hour earlier or later by the clock.',
);

export type LengthUnit = 'minutes' | 'hours';
export type RecurringMode = 'never' | 'on';

const isUnit = (unit: string): unit is LengthUnit => unit === 'minutes' || unit === 'hours';
/** One without an amount keeps the unit that it was made with. */
const unitOf = (duration: Duration): LengthUnit =>
  duration.minutes === 0 && 'hours' in duration.toObject() ? 'hours' : 'minutes';
/**
 * The amount in the unit that unitOf picks: 2 hours give 2, 90 minutes give 90, and a length made
 * as 0 hours gives 0 and still counts as hours.
 */
const scalarOf = (duration: Duration): number => duration[unitOf(duration)];
/**
 * An emptied field arrives as NaN, which Luxon does not accept as an amount. Zero under the same
 * unit key lets the dropdown keep its unit while the user types a new number.
 */
const makeLength = (amount: number, unit: LengthUnit): Duration =>
  Duration.fromObject({ [unit]: Number.isNaN(amount) ? 0 : amount });

/** What the section of the daily blocks shows, and what its fields change. */
export class RecurringViewModel {
  constructor(
    readonly model: RecurringIntervalModel,
    readonly schedulerState: SchedulerState,
    readonly sampler: SchedulerSampler,
  ) {}

  get state(): RecurringIntervalState {
    return this.model.state;
  }
  get start(): DateTime {
    return this.model.start;
  }
  get durationInDays(): number {
    return this.model.samplingDurationInDays;
  }

  updateStartTime(time: DateTime): void {
    // The day comes from the present start and the time from the input. An invalid input changes
    // nothing.
    if (time.isValid) this.state.uaSetStart(combineDateTime(this.start, time));
  }
  updateStartDate(date: DateTime): void {
    // The reverse of updateStartTime: new day, present time. The edit behind it keeps the last day
    // and adapts the number of days.
    if (date.isValid) this.state.uaSetStart(combineDateTime(date, this.start));
  }
  updateEndDate(date: DateTime): void {
    if (date.isValid) this.state.uaSetEnd(date);
  }
  getRecurringMode(): RecurringMode {
    return this.state.runForever ? 'never' : 'on';
  }
  setRecurringMode(mode: string): void {
    // Any other string is ignored, so the state is not changed by a value outside the two modes.
    if (mode === 'never' || mode === 'on') this.state.uaSetRunForever(mode === 'never');
  }
  setTimesToRepeat(times: number): void {
    this.state.repeat.uaSetNumber(times);
  }

  getRecurringBlockScalar(): number {
    return scalarOf(this.state.samplingDuration);
  }
  getRecurringBlockUnit(): LengthUnit {
    return unitOf(this.state.samplingDuration);
  }
  setBlockLength(amount: number): void {
    this.state.uaSetSamplingDuration(makeLength(amount, this.getRecurringBlockUnit()));
  }
  setBlockUnit(unit: string): void {
    // Keeps the figure and changes the unit, so 2 hours become 2 minutes, not 120.
    if (isUnit(unit)) this.state.uaSetSamplingDuration(makeLength(this.getRecurringBlockScalar(), unit));
  }
  getRecurringRepeatScalar(): number {
    return scalarOf(this.state.repeat.duration);
  }
  getRecurringRepeatUnit(): LengthUnit {
    return unitOf(this.state.repeat.duration);
  }
  setRepeatLength(amount: number): void {
    this.state.repeat.uaSetDuration(makeLength(amount, this.getRecurringRepeatUnit()));
  }
  setRepeatUnit(unit: string): void {
    if (isUnit(unit)) this.state.repeat.uaSetDuration(makeLength(this.getRecurringRepeatScalar(), unit));
  }
  /** As a number field shows it. */
  removeZeroInFrontOfNumber(number: number): string {
    return String(number);
  }

  get isRecurringControlEnabled(): boolean {
    // Visible errors depend on this too: with the sampler enabled or another mode chosen, they
    // disappear together with the input.
    return !this.sampler.state.enabled && this.schedulerState.mode === 'recurring';
  }
  get isSamplingOneBlock(): boolean {
    return this.state.repeat.number === 1;
  }
  get willCrossDST(): boolean {
    return willCrossDST(this.start, this.model.end);
  }

  get visibleDurationErrorMessage(): IntervalMessage<RecurringField> | undefined {
    const { durationError } = this.model;
    // Compared with undefined instead of tested for truth, so that an error whose enum value is 0
    // would count as well.
    const isShown = durationError !== undefined && this.isRecurringControlEnabled;
    return isShown ? kRecurringDurationMessages[durationError] : undefined;
  }
  get visibleDateErrorMessage(): IntervalMessage<RecurringField> | undefined {
    const { dateError } = this.model;
    return dateError !== undefined && this.isRecurringControlEnabled ? kRecurringDateMessages[dateError] : undefined;
  }
  private get visibleMessages(): IntervalMessage<RecurringField>[] {
    // The date error comes first. This order sets the sequence in the summary, and decides which
    // message a field gets when both name it.
    return [this.visibleDateErrorMessage, this.visibleDurationErrorMessage].filter(message => message !== undefined);
  }
  get visibleErrorMessage(): string | undefined {
    // Adds the full stop that the tables leave out. Without errors the joined text is empty and
    // becomes undefined, which summaryInfo takes as the sign to show the sentence.
    return this.visibleMessages.map(({ error }) => `${error}.`).join(' ') || undefined;
  }
  getErrorMessage(field: RecurringField): string | undefined {
    // The first match wins, so an endDate named by both errors shows the one about the dates.
    return this.visibleMessages.find(message => message.field.includes(field))?.error;
  }

  get summaryInfo(): SummaryInfo {
    const { visibleErrorMessage } = this;
    // All errors form one message here, and the sentence is held back, since it would describe a
    // schedule that cannot run as entered.
    if (visibleErrorMessage) return { isError: true, messages: [visibleErrorMessage] };
    return { isError: false, messages: this.intervalSummary };
  }
  get intervalSummary(): string[] {
    const { end, endDate } = this.model;
    const notes = [this.sentence];
    // Compares the day of the month: a last block from 23:45 to 00:15 ends on another day than
    // endDate, which adds the note. A missing end adds none.
    if (end && end.day !== endDate.day) notes.push(kRecordingCrossesMidnightText);
    if (this.willCrossDST) notes.push(kDSTCrossingWarning);
    return notes;
  }

  private get sentence(): string {
    const { number } = this.state.repeat;
    const time = toClockText(this.start, DateTime.TIME_SIMPLE);
    const [startDate, endDate] = [this.start, this.model.endDate].map(date => toClockText(date, DateTime.DATE_SHORT));
    const days = this.durationInDays;
    const dates = this.state.runForever
      ? localise(
          'recurring-interval-vm.summary.indefinite.interval.part.one',
          'From ${0}, starting at ${1}, ',
          startDate,
          time,
        )
      : localise(
          'recurring-interval-vm.recurring.summary.info.part.one',
          'Between ${0} and ${1} (${2} ${3}), starting at ${4}, ',
          startDate,
          endDate,
          days,
          days > 1 ? kDays : kDay,
          time,
        );
    const length = localise(
      'recurring-interval-vm.recurring.summary.info.part.two',
      'Varnel Tarvix will record for ${0}',
      toHuman(this.state.samplingDuration),
    );
    // The parts are joined without a separator, so each brings its own spaces and commas. With 5
    // blocks an hour apart, this part is " every hour, " and the next "5 times a day."; with one
    // block they are ", " and "once a day."
    const distance = this.isSamplingOneBlock
      ? ', '
      : localise('recurring-interval-vm.recurring.summary.info.part.three', ' every ${0}, ', this.distanceInWords);
    const times = localise(
      'recurring-interval-vm.recurring.summary.info.part.four',
      '${0} a day.',
      number > 1 ? `${number} ${kTimes}` : kOnce,
    );
    return dates + length + distance + times;
  }
  private get distanceInWords(): string {
    // An amount of 1 uses the bare noun, for "every hour" instead of a phrase with the number in
    // it.
    if (this.getRecurringRepeatScalar() !== 1) return toHuman(this.state.repeat.duration);
    return this.getRecurringRepeatUnit() === 'hours' ? kHour : kMinute;
  }
}
