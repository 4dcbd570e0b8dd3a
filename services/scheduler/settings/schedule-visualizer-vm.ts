/*
 * Works out what is needed to draw one day of a recurring schedule: bounds on full hours, the
 * number of hour columns, and the ranges of recording and waiting. Nothing is stored here; each
 * value is derived from the model when it is read. The ranges and the bounds share the model's
 * start, so both fit on the same scale.
 */
import { DateTime, type Duration } from 'luxon';
import type { RecurringIntervalModel } from '../recurring-interval-model';
import { toClockText } from '../util/schedule-times';
import type { RecurringIntervalState } from './recurring-interval-state';

export interface ScheduleRange {
  start: DateTime;
  end: DateTime;
  duration: Duration;
  type: 'recording' | 'waiting';
}

const kHourMs = 3_600_000;

/** One day of a recurring schedule, in columns of an hour. */
export class ScheduleVisualizerVm {
  readonly name = 'Recurring Schedule';

  constructor(private readonly model: RecurringIntervalModel) {}

  get state(): RecurringIntervalState {
    return this.model.state;
  }
  get start(): DateTime {
    return this.model.start;
  }
  get shouldDisplayVisualizer(): boolean {
    return this.model.durationError === undefined;
  }
  get length(): Duration {
    return this.model.dayDuration;
  }
  get earliestTimeToRender(): DateTime {
    return this.start.startOf('hour');
  }
  /**
   * Rounds up to a full hour: an end at 11:30 gives 12:00, while one at exactly 11:00 stays.
   */
  get latestTimeToRender(): DateTime {
    const end = this.start.plus(this.length);
    const hour = end.startOf('hour');
    return +hour === +end ? end : hour.plus({ hours: 1 });
  }
  numberOfBlocks(): number {
    return Math.round((+this.latestTimeToRender - +this.earliestTimeToRender) / kHourMs);
  }
  /**
   * Wraps at midnight: with a first hour of 22, index 3 gives 25 % 24 = 1.
   */
  startHourForBlockIndex(index: number): number {
    return (this.earliestTimeToRender.hour + index) % 24;
  }

  sampleRanges(): ScheduleRange[] {
    const { samplingDuration: duration, repeat } = this.state;
    return Array.from({ length: repeat.number }, (_, i) => {
      const start = this.startOfBlock(i);
      return { start, end: start.plus(duration), duration, type: 'recording' };
    });
  }
  /**
   * One fewer than the recordings, as nothing is waited for after the last. The maximum keeps the
   * length from going below zero when the number is 0.
   */
  waitRanges(): ScheduleRange[] {
    const { samplingDuration, repeat } = this.state;
    return Array.from({ length: Math.max(0, repeat.number - 1) }, (_, i) => ({
      start: this.startOfBlock(i).plus(samplingDuration),
      end: this.startOfBlock(i + 1),
      duration: repeat.duration.minus(samplingDuration),
      type: 'waiting',
    }));
  }
  /**
   * Counted from the start in milliseconds: with a repeat of 45 minutes, block 2 begins 90 minutes
   * after it.
   */
  private startOfBlock(index: number): DateTime {
    return this.start.plus({ milliseconds: index * this.state.repeat.duration.toMillis() });
  }
}

/** Such as "Recurring Schedule (Recording#1):  9:00 AM  -  9:30 AM". */
export function titleForRange(name: string, { type, start, end }: ScheduleRange, index: number): string {
  const [from, to] = [start, end].map(time => toClockText(time, DateTime.TIME_SIMPLE));
  return `${name} (${type === 'recording' ? 'Recording' : 'Waiting'}#${index + 1}):  ${from}  -  ${to}`;
}
