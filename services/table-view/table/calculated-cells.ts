/** The cells of columns that the user defined. */
import { productUnit, quotientUnit } from 'engine/functions/units';
import { UnitPrefix } from 'engine/protocol/enums';
import { type CalculatedColumnExpression, combine } from './calculated-column-expression';
import type { SummaryCellCalculationImpl } from './summary-cell-calculation';
import type { GroupRangeCalculation } from './table-definitions';

const kUndefined = 'undefined';

/** One value, replaced by a new cell when it changes. */
export class CalculatedCell implements GroupRangeCalculation {
  readonly calculationClassName = '';
  readonly calculationCategory = '';
  readonly valueIsContinuous = true;

  constructor(
    readonly value: number | string | undefined,
    readonly displayValue: string,
    private readonly units: string,
    readonly isCalculating = false,
    readonly isError = false,
  ) {}
  getUnits(): string {
    return this.units;
  }
  getUnprefixedUnitsName(): string {
    return this.units;
  }
  /** The value is in the unit as it is shown. */
  getUnitPrefixForColumn(): UnitPrefix {
    return UnitPrefix.kUndefinedPrefix;
  }
  dispose(): void {}
}

export const kColumnErrorText = 'Unable to calculate value for column';
/** Stands in every cell that cannot be worked out. */
export const kErrorCalculation = new CalculatedCell('', kColumnErrorText, kUndefined, false, true);

type Unit = string | undefined;

/** Nothing where sums mix units, or some unit is not known. */
function joinUnits(operator: string, a: Unit, b: Unit): Unit {
  if (a === undefined || b === undefined) return undefined;
  if (operator === '*') return productUnit(a, b);
  if (operator === '/') return quotientUnit(a, b);
  return a === b ? a : undefined;
}
const known = (unit: string): Unit => (unit === kUndefined ? undefined : unit);

/**
 * Evaluates the expression on one summary of each of its columns. Nothing when some column has no number there. The result is
 * in the units that the columns show, so that small values keep their digits; where these do not fit, in plain units.
 */
export function calculateCell(
  expression: CalculatedColumnExpression,
  sources: readonly SummaryCellCalculationImpl[],
): CalculatedCell | undefined {
  if (sources.some(({ isCalculating }) => isCalculating)) return new CalculatedCell(undefined, '', kUndefined, true);
  const shownUnit = combine(
    expression.tokens,
    sources.map(source => known(source.getUnits())),
    joinUnits,
  );
  const isAsShown = shownUnit !== undefined;
  const values = sources.map(source => (isAsShown ? source.prefixedValue : source.value));
  if (!values.every(value => typeof value === 'number')) return undefined;
  const value = expression.evaluate(values);
  if (value === undefined) return undefined;
  const plainUnits = sources.map(source => known(source.getUnprefixedUnitsName()));
  const unit = shownUnit ?? combine(expression.tokens, plainUnits, joinUnits) ?? kUndefined;
  return new CalculatedCell(value, String(value), unit);
}
