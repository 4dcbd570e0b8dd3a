/** Times of day, durations and positions in a recording as texts. Seconds are plain numbers throughout. */
import { SysTimeMode } from 'engine/protocol/enums/time';
import type { TickPosition } from 'engine/protocol/types';
import type { Duration } from 'luxon';

export const kTimeDecimalPlacesPrecision = 7;
const kFixedDecimalPlaces = 2;

/** Stands before every time and value that is measured from the delta reference. */
export const kDeltaUISymbol = 'Δ';

/** "max": at most so many decimals, without trailing zeros. "fixed": exactly so many. */
export type DecimalPlaceFormat = 'max' | 'fixed';
export type TimeType = 'time' | 'duration';

/** What is read of a dataset to name one of its positions. */
export interface TimedDataset {
  datasetSys: {
    secsPerTick(block: number): number;
    QelPositionToSeconds(block: number, offset: number, timeMode: number): number;
    QelPositionToDate(block: number, offset: number, timeMode: number): string;
  };
  deltaStart?: { position?: TickPosition };
}

const kDayMs = 86_400_000;
/** A twelfth of the calendar's mean year of 365.2425 days. */
const kMonthMs = 2_629_746_000;
const kSmallUnits: [length: number, unit: string][] = [
  [7 * kDayMs, 'w'],
  [kDayMs, 'd'],
  [3_600_000, 'h'],
  [60_000, 'm'],
];

/** The long form, such as "1 h 2 m 3.456 s". Less than a second shows only when nothing larger does. */
export function formatDuration(duration: Duration): string {
  // Seconds that were turned into milliseconds may lie a hair below the whole one.
  const total = Math.floor(duration.toMillis() + 1e-4);
  const parts: string[] = [];

  const months = Math.floor(total / kMonthMs);
  if (months >= 12) parts.push(`${Math.floor(months / 12)} y`);
  if (months % 12) parts.push(`${months % 12} M`);
  // Weeks and smaller units count from the whole day at which the months end.
  let rest = Math.max(0, total - Math.round((months * kMonthMs) / kDayMs) * kDayMs);

  for (const [length, unit] of kSmallUnits) {
    const count = Math.floor(rest / length);
    if (count) parts.push(`${count} ${unit}`);
    rest -= count * length;
  }
  if (rest >= 1000 || !parts.length) {
    const milliseconds = rest % 1000;
    const fraction = milliseconds ? `.${String(milliseconds).padStart(3, '0')}` : '';
    parts.push(`${Math.floor(rest / 1000)}${fraction} s`);
  }
  return parts.join(' ');
}

/** The whole seconds and the digits after their point. A fraction that rounds up to a second is carried over. */
function splitSeconds(seconds: number, places: number, format: DecimalPlaceFormat): [whole: number, digits: string] {
  const whole = Math.floor(seconds);
  const fraction = (seconds - whole).toFixed(places);
  const carried = fraction.startsWith('1') ? whole + 1 : whole;
  const digits = fraction.slice(2);
  return [carried, format === 'max' ? digits.replace(/0+$/, '') : digits];
}

export const decimalPartAsString = (seconds: number, places: number, format: DecimalPlaceFormat): string =>
  splitSeconds(seconds, places, format)[1];

const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** The clock form, such as "1:02:05.5", for seconds that are not negative. */
export function formatDurationAlternate(seconds: number, places: number, format: DecimalPlaceFormat): string {
  const [whole, digits] = splitSeconds(seconds, places, format);
  const fraction = digits && `.${digits}`;
  if (whole < 60) return `${whole}${fraction}`;
  const minutes = Math.floor(whole / 60);
  const tail = `${twoDigits(whole % 60)}${fraction}`;
  return minutes < 60 ? `${minutes}:${tail}` : `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}:${tail}`;
}

/** The seconds are those of a clock that began on 1970-01-01 in the zone where the data was acquired. */
function formatTimeOfDay(seconds: number, places: number, format: DecimalPlaceFormat): string {
  const [whole, digits] = splitSeconds(seconds, places, format);
  const second = ((whole % 86_400) + 86_400) % 86_400;
  const hour = Math.floor(second / 3600);
  const clock = `${hour % 12 || 12}:${twoDigits(Math.floor(second / 60) % 60)}:${twoDigits(second % 60)}`;
  const fraction = digits && (format === 'fixed' || hasMilliseconds(seconds)) ? `.${digits}` : '';
  return `${clock}${fraction} ${hour < 12 ? 'AM' : 'PM'}`;
}

/** At today's date a stored time lies up to a quarter of a microsecond beside its millisecond. */
const hasMilliseconds = (seconds: number): boolean => (seconds - Math.floor(seconds)) * 1000 + 1e-3 >= 1;

export function formatTimeForString(
  seconds: number,
  type: TimeType,
  places = kTimeDecimalPlacesPrecision,
  format: DecimalPlaceFormat = 'max',
): string {
  if (type === 'time') return formatTimeOfDay(seconds, places, format);
  if (type === 'duration') return formatDurationAlternate(seconds, places, format);
  throw new Error(`Unexpected type supplied for formatTimeForString: ${type}`);
}

/** Durations as seconds alone; a time of day has no such form. */
export function formatTimeForOnlySeconds(
  seconds: number,
  type: TimeType,
  places = kTimeDecimalPlacesPrecision,
  format: DecimalPlaceFormat = 'max',
): string {
  if (type === 'time') return '';
  if (type !== 'duration') throw new Error(`Unexpected type supplied for formatTimeForOnlySeconds: ${type}`);
  return format === 'max' ? tickTimeAsSecondsToString(seconds, places) : seconds.toFixed(places);
}

/** At most so many decimals, without trailing zeros. */
export function tickTimeAsSecondsToString(seconds: number, places = kTimeDecimalPlacesPrecision): string {
  const text = seconds.toFixed(places);
  return places > 0 ? text.replace(/\.?0+$/, '') : text;
}

/** As many as the shortest decimal text of the tick has digits. */
export const decimalPlacesToShowForTickRate = (secondsPerTick: number): number =>
  Math.min(21, Math.max(1, String(secondsPerTick).length - 1));

/** The readout of a position: in the time mode, or from the delta reference when that lies in the same block. */
export function formatTimeForTickPos(
  dataset: TimedDataset,
  position: TickPosition,
  timeMode: SysTimeMode,
  format: DecimalPlaceFormat = 'max',
): string {
  const { datasetSys, deltaStart } = dataset;
  const block = position.blockIndex;
  const places =
    format === 'fixed' ? kFixedDecimalPlaces : decimalPlacesToShowForTickRate(datasetSys.secsPerTick(block));
  const secondsAt = (offset: number, mode: SysTimeMode) =>
    datasetSys.QelPositionToSeconds(block, Math.round(offset), mode);
  const duration = (seconds: number) => {
    const text = formatDurationAlternate(seconds, places, format);
    return text.includes(':') ? text : `${text} s`;
  };

  const delta = deltaStart?.position;
  if (delta?.blockIndex === block) {
    const distance =
      secondsAt(position.offsetInBlock, SysTimeMode.kFromStartOfBlock) -
      secondsAt(delta.offsetInBlock, SysTimeMode.kFromStartOfBlock);
    return `${kDeltaUISymbol} ${distance < 0 ? '-' : ''}${duration(Math.abs(distance))}`;
  }

  const seconds = secondsAt(position.offsetInBlock, timeMode);
  return timeMode === SysTimeMode.kTimeOfDay ? formatTimeOfDay(seconds, places, format) : duration(seconds);
}

/** The engine's text of the date, the same in every time mode. */
export const formatDateForTickPos = (dataset: TimedDataset, position: TickPosition, _timeMode?: SysTimeMode): string =>
  dataset.datasetSys.QelPositionToDate(position.blockIndex, Math.round(position.offsetInBlock), SysTimeMode.kTimeOfDay);
