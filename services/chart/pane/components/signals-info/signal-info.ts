/** What is known of one signal in one block, gathered anew whenever it is shown. */
import type { Signal } from 'libs/chart-dataset/signal';
import type { Unit } from 'libs/chart-dataset/unit';
import { DateTime, Duration } from 'luxon';
import {
  getExtraSettings,
  getNumericSamplingRateInHz,
  getRangeValue,
  getRecordedSignalDeviceInfo,
  getRecordedSignalRateInfo,
  parseSettingsDocument,
} from './settings-document';

/**
 * Left wholly empty when the block has no channel for the signal, hence the optional fields.
 */
interface BlockInfo {
  lengthInSamples?: number;
  duration?: Duration;
  /** When the last block of the recording ended. */
  modifiedDate?: string;
  modifiedTime?: string;
}

export interface SignalInfo extends BlockInfo {
  hasDataForBlock: boolean;
  isCalculated: boolean;
  subject: string;
  /**
   * Zero-based; the block row adds one for display.
   */
  blockIndex: number;
  rateInHertz?: number | undefined;

  // Recorded signals
  deviceDescription?: string | undefined;
  deviceSourceChannel?: string | undefined;
  rangeString?: string | undefined;
  lowerRange?: string;
  upperRange?: string;
  extraSettings?: readonly string[];
  unit?: Unit | undefined;

  // Calculated signals
  calculationName?: string;
  calculationSources?: readonly string[];
}

/**
 * The part of a calculation that is read here. Signal's own type is cast to it, so the compiler
 * will not notice if the two drift apart.
 */
interface CalculationOfSignal {
  definition?: { displayName?: string };
  sourceSignals: readonly Signal[];
}

export const kNotAvailable = 'n/a';

/**
 * Parses the settings once and reads rate, device, range and extra settings from the result. The
 * rate has to be known before getBlockInfo, which divides the sample count by it.
 */
export function getRecordedSignalInfo(blockIndex: number, signal: Signal): SignalInfo {
  const settings = parseSettingsDocument(getSettingsText(signal, blockIndex, false));
  const rateInHertz = getRecordedSignalRateInfo(settings);
  return {
    hasDataForBlock: blockInfoExists(signal, blockIndex),
    rateInHertz,
    ...getBlockInfo(blockIndex, signal, rateInHertz),
    ...getRecordedSignalDeviceInfo(settings),
    ...getRangeLimits(blockIndex, signal),
    rangeString: getRangeValue(settings),
    extraSettings: getExtraSettings(settings),
    unit: getUnitInfo(blockIndex, signal),
    isCalculated: false,
    subject: signal.subject.name,
    blockIndex,
  };
}

/**
 * Takes the rate from the text form of the settings, not from the parsed document. A missing or
 * empty rate text leaves rateInHertz undefined, which hides the rate row and makes the duration
 * zero.
 */
export function getCalculatedSignalInfo(blockIndex: number, signal: Signal): SignalInfo {
  const rateText = getCalculatedSignalRateString(blockIndex, signal);
  const rateInHertz = rateText ? getNumericSamplingRateInHz(rateText) : undefined;
  return {
    ...getCalculationNameAndSources(signal),
    rateInHertz,
    ...getBlockInfo(blockIndex, signal, rateInHertz),
    hasDataForBlock: blockInfoExists(signal, blockIndex),
    isCalculated: true,
    subject: signal.subject.name,
    blockIndex,
  };
}

/**
 * A missing system object, a missing method and a null answer all end as an empty string, so
 * callers can parse or split the result without a check.
 */
function getSettingsText({ dataset, id }: Signal, blockIndex: number, asText: boolean): string {
  return dataset.datasetSysSafe?.getSignalSettingsInfo?.(id.zorbelId ?? '', blockIndex, asText) ?? '';
}

const getBlockChannel = ({ dataset, id }: Signal, blockIndex: number) => dataset.getBlockChannel(blockIndex, id);

/**
 * A channel with zero samples counts as no data, just like a missing channel.
 */
const blockInfoExists = (signal: Signal, blockIndex: number): boolean =>
  (getBlockChannel(signal, blockIndex)?.numberOfSamples ?? 0) > 0;

const getUnitInfo = (blockIndex: number, signal: Signal): Unit | undefined => getBlockChannel(signal, blockIndex)?.unit;

/**
 * Length in time is samples divided by rate: 3000 samples at 1000 Hz give 3 seconds. An unknown or
 * zero rate gives a zero duration instead of a division by zero.
 */
export function getBlockInfo(blockIndex: number, signal: Signal, rateInHertz: number | undefined): BlockInfo {
  const blockChannel = getBlockChannel(signal, blockIndex);
  if (!blockChannel) return {};
  const { numberOfSamples } = blockChannel;
  // Asked of the dataset without a block index, so stepping between blocks that have a channel
  // does not change it. The date is written with English names, while the time follows the locale
  // of the runtime.
  const modified = signal.dataset.getDateOfCreationOrLastRecording();
  return {
    lengthInSamples: numberOfSamples,
    duration: Duration.fromObject({ seconds: rateInHertz && rateInHertz > 0 ? numberOfSamples / rateInHertz : 0 }),
    modifiedDate: DateTime.fromJSDate(modified).setLocale('en-US').toFormat('ccc, LLL d, yyyy'),
    modifiedTime: modified.toLocaleTimeString(),
  };
}

/**
 * Three significant digits, not three decimals: -0.5 becomes -0.500 and 1234 becomes 1.23e+3.
 * Without a channel or a default range both limits are left out.
 */
export function getRangeLimits(blockIndex: number, signal: Signal): { lowerRange?: string; upperRange?: string } {
  const range = getBlockChannel(signal, blockIndex)?.defaultYRange;
  return range ? { lowerRange: range.min.toPrecision(3), upperRange: range.max.toPrecision(3) } : {};
}

export function getCalculationNameAndSources(signal: Signal): {
  calculationName?: string;
  calculationSources?: string[];
} {
  const calculation = signal.calculation as unknown as CalculationOfSignal | undefined;
  if (!calculation) return {};
  // A calculation without a definition or display name still gets a name, n/a; a signal without a
  // calculation gets neither field.
  return {
    calculationName: calculation.definition?.displayName ?? kNotAvailable,
    calculationSources: calculation.sourceSignals.map(({ displayName }) => displayName),
  };
}

export function getCalculatedSignalSources({
  calculationSources: sources,
}: SignalInfo): { text: string; title: string } | undefined {
  if (!sources) return undefined;
  const title = sources.join('\n');
  // A single source is named outright, and other counts are summed up, so an empty list reads "0
  // input signals". The title lists the names one to a line.
  return { text: sources.length === 1 ? title : `${sources.length} input signals`, title };
}

export function getCalculatedSignalRateString(blockIndex: number, signal: Signal): string | undefined {
  if (!signal.id.zorbelId) return undefined;
  // Splitting an empty text still gives one empty string, so firstLine is a string even without
  // settings. A line "Rate = 1 k/s" loses its equals sign, then "Rate ", and the last trim leaves
  // "1 k/s".
  const [firstLine] = getSettingsText(signal, blockIndex, true).split('\n');
  return firstLine.trim().replace('=', '').replace('Rate ', '').trim();
}

/** Days, minutes and seconds: there are no hours. */
export function formatLength(duration: Duration): string {
  // Luxon carries what would be hours into the minutes: 7200 seconds become 120 minutes, and
  // 90061.005 seconds become 1 day, 61 minutes, 1 second and 5 milliseconds.
  const { days, minutes, seconds, milliseconds } = duration
    .shiftTo('days', 'minutes', 'seconds', 'milliseconds')
    .toObject() as Record<'days' | 'minutes' | 'seconds' | 'milliseconds', number>;
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  // Padding must come before the zeros are cut: 5 ms becomes 005 and stays so, while 500 ms
  // becomes 5. At most two zeros go, so 0 ms still leaves one digit.
  const thousandths = String(Math.floor(milliseconds))
    .padStart(3, '0')
    .replace(/0{1,2}$/, '');
  return `${days} : ${twoDigits(minutes)} : ${twoDigits(seconds)} .${thousandths}`;
}
