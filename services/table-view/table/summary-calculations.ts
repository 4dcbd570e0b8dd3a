/** What a group's values are summarised to. Values are in units without a prefix. */
import { powerUnit } from 'engine/functions/units';
import type { UnitPrefix } from 'engine/protocol/enums';
import { localise } from 'libs/localisation/localise';
import { kUnknownUnits } from 'libs/range-calc/range-calc-interfaces';
import { scaleUnitsToPrefixedUnits } from 'libs/range-calc/units-text';

export interface SummaryCalculation {
  /** Stored in projects: never change one. */
  readonly name: string;
  calculate(values: readonly number[]): number | undefined;
  /** From the unit of the values to that of the result, which is then shown beside it. */
  convertUnits?(unit: string): string;
  /** In place of the factor of the column's prefix. */
  scaleUnitsToPrefixedUnits?(prefix: UnitPrefix): number;
  /** The result is no difference, even where the values are. */
  readonly deltaNotRelevant?: boolean;
  /** What its name does not say. */
  readonly note?: string;
  /** In its place, of the number that a calculated column has here, which is no summary of the column's own values. */
  readonly noteForColumns?: string;
}

function mean(values: readonly number[]): number | undefined {
  if (values.length === 0) return undefined;
  let sum = 0;
  for (const value of values) sum += value;
  return sum / values.length;
}

function variance(values: readonly number[]): number | undefined {
  const average = mean(values);
  if (average === undefined || values.length < 2) return undefined;
  let sum = 0;
  for (const value of values) sum += (value - average) ** 2;
  return sum / values.length;
}

function deviation(values: readonly number[]): number | undefined {
  const square = variance(values);
  return square === undefined ? undefined : Math.sqrt(square);
}

function error(values: readonly number[]): number | undefined {
  const spread = deviation(values);
  return spread === undefined ? undefined : spread / Math.sqrt(values.length);
}

/** Not by spreading: there may be more values than a call has arguments. */
const extreme =
  (isBetter: (value: number, best: number) => boolean) =>
  (values: readonly number[]): number | undefined => {
    let [best] = values;
    for (const value of values) if (best === undefined || isBetter(value, best)) best = value;
    return best;
  };

/** Other programs may take one less, which makes more of a difference the fewer subjects there are. */
const kDividedByNumber = localise(
  'table-summary.divided-by-number',
  'Divided by the number of values, not by one less',
);

const squared = (unit: string): string => (unit === kUnknownUnits ? unit : powerUnit(unit, 2));

const kSummaryCalculations: readonly SummaryCalculation[] = [
  { name: 'Mean', calculate: mean },
  {
    name: 'Standard Deviation',
    calculate: deviation,
    note: kDividedByNumber,
    noteForColumns: localise('table-summary.of-deviations', 'Calculated from the standard deviations of the columns'),
  },
  {
    name: 'Standard Error',
    calculate: error,
    note: kDividedByNumber,
    noteForColumns: localise('table-summary.of-errors', 'Calculated from the standard errors of the columns'),
  },
  {
    name: 'Variance',
    calculate: variance,
    note: kDividedByNumber,
    convertUnits: squared,
    scaleUnitsToPrefixedUnits: prefix => scaleUnitsToPrefixedUnits(prefix) ** 2,
    noteForColumns: localise('table-summary.of-variances', 'Calculated from the variances of the columns'),
  },
  {
    name: 'Count',
    calculate: ({ length }) => length,
    convertUnits: () => '',
    scaleUnitsToPrefixedUnits: () => 1,
    deltaNotRelevant: true,
    noteForColumns: localise('table-summary.of-counts', 'Calculated from the counts of the columns'),
  },
  {
    name: 'Maximum',
    calculate: extreme((value, best) => value > best),
    noteForColumns: localise('table-summary.of-maxima', 'Calculated from the maxima of the columns'),
  },
  {
    name: 'Minimum',
    calculate: extreme((value, best) => value < best),
    noteForColumns: localise('table-summary.of-minima', 'Calculated from the minima of the columns'),
  },
];

const store = { items: kSummaryCalculations };
export type SummaryCalculationsStore = typeof store;
export const getSummaryCalculationsStore = (): SummaryCalculationsStore => store;
