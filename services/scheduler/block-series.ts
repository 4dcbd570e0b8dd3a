import { DateTime, Interval } from 'luxon';
import { kDayMs } from './util/schedule-times';

interface Times {
  start: DateTime;
  /** Milliseconds that one block lasts, and from the start of one to the start of the next. */
  length: number;
  distance: number;
  blocksPerDay: number;
  /** Infinite for a schedule without end. */
  days: number;
}

const fromUtc = (ms: number): DateTime => DateTime.fromMillis(ms, { zone: 'utc' });

/**
 * The blocks of a schedule as moments: they stay where they are when the computer gets another time zone or the clocks change.
 * A day of the schedule begins at the time of its start and lasts 24 hours. Every answer takes the same time, however many
 * blocks there are.
 */
export class BlockSeries {
  readonly start: DateTime;

  constructor(private readonly times: Times) {
    this.start = times.start.toUTC();
  }

  get total(): number {
    return Math.max(0, this.times.days) * this.times.blocksPerDay;
  }
  /** Of the last block. Nothing for a schedule without end. */
  get end(): DateTime | undefined {
    const { days } = this.times;
    return days === Number.POSITIVE_INFINITY ? undefined : fromUtc(+this.start + (days - 1) * kDayMs + this.dayLength);
  }
  private get dayLength(): number {
    const { length, distance, blocksPerDay } = this.times;
    return (blocksPerDay - 1) * distance + length;
  }

  /** The block that runs at a time or, failing that, the next one. */
  getBlockAt(time: DateTime): Interval | undefined {
    const { length, distance, days } = this.times;
    const endedDays = countEnded(+time, +this.start + this.dayLength, kDayMs);
    if (endedDays >= days) return undefined;
    const firstEnd = +this.start + endedDays * kDayMs + length;
    const end = firstEnd + countEnded(+time, firstEnd, distance) * distance;
    return Interval.fromDateTimes(fromUtc(end - length), fromUtc(end));
  }

  /** When the day of the schedule began in which a time lies. Nothing before the first one. */
  getStartOfDay(time: DateTime): DateTime | undefined {
    const passed = +time - +this.start;
    return passed < 0 ? undefined : fromUtc(+this.start + Math.floor(passed / kDayMs) * kDayMs);
  }

  /** How many have ended then. */
  getNumberOfRecordingsAtTimePoint(time: DateTime): number {
    const { length, distance, blocksPerDay } = this.times;
    const day = this.getStartOfDay(time);
    if (!day) return 0;
    const today = Math.min(countEnded(+time, +day + length, distance), blocksPerDay);
    return Math.min(this.total, ((+day - +this.start) / kDayMs) * blocksPerDay + today);
  }
  getNumberRecordingsUntilScheduleEnd(time: DateTime): number {
    return this.total - this.getNumberOfRecordingsAtTimePoint(time);
  }
}

/** Of a series, the first of which ends at `firstEnd`. One that ends now has ended. */
const countEnded = (now: number, firstEnd: number, distance: number): number =>
  now < firstEnd ? 0 : Math.floor((now - firstEnd) / distance) + 1;
