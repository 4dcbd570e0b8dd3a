/** Which sampling rates the inputs of a recording's devices offer, and which of them all can take. Rates are in samples per second. */
import { localise } from 'libs/localisation/localise';

interface OffersRates {
  readonly rateNumberOptions: readonly number[];
}

/** The inputs offer different rates. */
export function checkConflictedRateDetected(streams: readonly OffersRates[]): boolean {
  const first = streams[0]?.rateNumberOptions ?? [];
  return streams.some(
    ({ rateNumberOptions: rates }) => rates.length !== first.length || rates.some(rate => !first.includes(rate)),
  );
}

/** Some input cannot take the rate that was chosen for all. */
export const showConflictRateWarning = (
  streams: readonly OffersRates[],
  allSignalRate: number | undefined,
  conflictedRatesDetected: boolean,
): boolean =>
  conflictedRatesDetected &&
  Boolean(allSignalRate) &&
  streams.some(({ rateNumberOptions }) => !rateNumberOptions.includes(Number(allSignalRate)));

export const getAllRateOptions = (signalRates: readonly (readonly number[])[]): number[] => [
  ...new Set(signalRates.flat()),
];

export const getCompatibleRateOptions = (signalRates: readonly (readonly number[])[]): number[] =>
  getAllRateOptions(signalRates).filter(rate => signalRates.every(rates => rates.includes(rate)));

/** Those at which the primary device would be left behind by another one. */
export function getDisabledRateOptions(
  primaryRates: readonly number[],
  signalRates: readonly (readonly number[])[],
): number[] {
  const fastest = Math.max(...primaryRates);
  return getAllRateOptions(signalRates).filter(rate => rate > fastest);
}

export function getWarningTitle(
  rate: number,
  compatibleRates: readonly number[],
  disabledRates: readonly number[],
): string | undefined {
  if (disabledRates.includes(rate)) {
    return localise(
      'rates-dropdown.disabled.rate.title',
      'This rate is not available. The primary device cannot sample at a slower rate than the secondary device.',
    );
  }
  if (compatibleRates.includes(rate)) return undefined;
  return localise('rates-dropdown.rate.warning.title', 'This rate is not compatible with every device');
}

export interface RateGroup<Item = number, Title = string> {
  title: Title;
  values: Item[];
}

/** Groups in the order in which they are met. */
export function partition<Item, Title>(
  items: readonly Item[],
  getTitle: (item: Item) => Title,
): RateGroup<Item, Title>[] {
  const groups = new Map<Title, Item[]>();
  for (const item of items) {
    const title = getTitle(item);
    const values = groups.get(title);
    if (values) values.push(item);
    else groups.set(title, [item]);
  }
  return [...groups].map(([title, values]) => ({ title, values }));
}

const kTitles = ['Slow', 'Medium', 'Fast'];
const columnOf = (rate: number): number => (rate < 1 ? 0 : rate < 10_000 ? 1 : 2);

/** The columns of a list, each with its fastest rate first. */
export function getSortedGroupRates(rates: readonly number[]): RateGroup[] {
  const sorted = [...rates].sort((a, b) => columnOf(a) - columnOf(b) || b - a);
  return partition(sorted, rate => kTitles[columnOf(rate)]);
}
