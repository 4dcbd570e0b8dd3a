/** Sums with the times of a schedule. */
import { getTranslationSource } from 'libs/localisation/translations';
import { realTime } from 'libs/utility/real-time';
import { DateTime, type DateTimeFormatOptions, Duration, type DurationLikeObject } from 'luxon';

export const kDayMs = 86_400_000;

/** The next full hour. */
export const createDefaultStart = (): DateTime => realTime().startOf('hour').plus({ hours: 1 });

/** The same date and clock time in the zone where the computer is now. */
export const atLocalTime = (time: DateTime): DateTime => (time.isValid ? DateTime.fromObject(time.toObject()) : time);

/** Each unit for itself: 1 h 30 min twice is 2 h 60 min. */
export const multiplyDuration = (duration: Duration, factor: number): Duration =>
  duration.mapUnits(amount => amount * factor);

export const divideDuration = (dividend: Duration, divisor: Duration): number =>
  dividend.toMillis() / divisor.toMillis();

/** The day of one and the hour and minute of the other. */
export const combineDateTime = (date: DateTime, { hour, minute }: DateTime): DateTime =>
  date.startOf('day').set({ hour, minute });

/** Words are in the language of the texts around them. Only dates and times have the form that the system gives them. */
export const localeOfWords = (): string => getTranslationSource().getLanguageForTranslations();

/** Such as "1 hour, 30 minutes". Units without an amount are left out. */
export function toHuman(duration: Duration): string {
  const amounts = Object.entries(duration.normalize().toObject()).filter(([, amount]) => amount > 0);
  return Duration.fromObject(Object.fromEntries(amounts) as DurationLikeObject, { locale: localeOfWords() }).toHuman();
}

/** By the computer's clock. The formats of the browser, once made, keep the time zone that the computer had then. */
export const toClockText = (time: DateTime, format: DateTimeFormatOptions): string =>
  time.toLocal().setZone('Etc/UTC', { keepLocalTime: true }).toLocaleString(format);

/** Both dates counted; zero and less when the end lies before the start. */
export function getUpdatedNumberOfDays(end: DateTime, start: DateTime): number {
  const dateOf = (time: DateTime) => time.setZone('utc', { keepLocalTime: true }).startOf('day');
  return Math.round(+dateOf(end) - +dateOf(start)) / kDayMs + 1;
}

/**
 * Whether the clocks change between two times, which makes blocks 24 hours apart fall at other clock times. Without an end,
 * they will one day wherever the zone is not a fixed one.
 */
export function willCrossDST(start: DateTime, end?: DateTime): boolean {
  if (!end) return !start.zone.isUniversal;
  if (!start.zone.equals(end.zone)) {
    throw new Error('Cannot determine DST crossing, as supplied times do not share the same timezone');
  }
  if (start.zone.isUniversal) return false;
  if (end.diff(start).toMillis() >= 365 * kDayMs) return true;
  for (let months = 1; start.plus({ months }) < end; months++) {
    if (start.plus({ months }).isInDST !== start.isInDST) return true;
  }
  return end.isInDST !== start.isInDST;
}
