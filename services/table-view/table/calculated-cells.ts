/**
 * The cells of columns that the user defined. They are worked out in plain units, so that no result depends on how the columns
 * are shown that it comes from. How a column itself is shown follows from its results.
 */
import { powerUnit, productUnit, quotientUnit } from 'engine/functions/units';
import { UnitPrefix } from 'engine/protocol/enums';
import { kUnknownUnits } from 'libs/range-calc/range-calc-interfaces';
import { choosePrefix, scaleUnitsToPrefixedUnits, unprefixedToPrefixedUnitsName } from 'libs/range-calc/units-text';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import { type CalculatedColumnExpression, combine, roundResult, toFourDigits } from './calculated-column-expression';
import type { ColumnSummary, GroupRangeCalculation } from './table-definitions';

/** One value, replaced by a new cell when it changes. */
export class CalculatedCell implements GroupRangeCalculation {
  readonly calculationClassName = '';
  readonly calculationCategory = '';
  readonly valueIsContinuous = true;

  constructor(
    /** In plain units. */
    readonly value: number | string | undefined,
    readonly displayValue: string,
    private readonly plainUnit = kUnknownUnits,
    private readonly prefix = UnitPrefix.kUndefinedPrefix,
    readonly isCalculating = false,
    readonly isError = false,
  ) {}
  getUnits(): string {
    return unprefixedToPrefixedUnitsName(this.plainUnit, this.prefix);
  }
  getUnprefixedUnitsName(): string {
    return this.plainUnit;
  }
  getUnitPrefixForColumn(): UnitPrefix {
    return this.prefix;
  }
  dispose(): void {}
}

export const kColumnErrorText = 'Unable to calculate value for column';
/** Stands in every cell that cannot be worked out. */
export const kErrorCalculation = new CalculatedCell('', kColumnErrorText, undefined, undefined, false, true);

type Unit = string | undefined;

/** In plain units. The unit is not known where sums mix several, or where that of some column is not. */
export interface PlainResult {
  readonly value: number;
  readonly unit: Unit;
  /** Or made of quotients alone: without a unit it is a share, which can be shown in percent. */
  readonly isQuotient: boolean;
}

function joinUnits(operator: string, a: Unit, b: Unit): Unit {
  if (a === undefined || b === undefined) return undefined;
  if (operator === '*') return productUnit(a, b);
  if (operator === '/') return quotientUnit(a, b);
  return a === b ? a : undefined;
}
const joinQuotients = (operator: string, a: boolean, b: boolean): boolean => operator === '/' || (a && b);
const known = (unit: string): Unit => (unit === kUnknownUnits ? undefined : unit);

/** The expression of one summary of each of its columns. Nothing when some column has no number there. */
export function calculateCell(
  expression: CalculatedColumnExpression,
  sources: readonly ColumnSummary[],
): PlainResult | 'calculating' | undefined {
  if (sources.some(({ isCalculating }) => isCalculating)) return 'calculating';
  const values = sources.map(({ plainValue }) => plainValue);
  if (!values.every(value => typeof value === 'number')) return undefined;
  const value = expression.calculate(values);
  if (value === undefined) return undefined;
  const units = sources.map(source => known(source.getUnprefixedUnitsName()));
  const areQuotients = sources.map(() => false);
  return {
    value,
    unit: combine(expression.tokens, units, joinUnits),
    isQuotient: combine(expression.tokens, areQuotients, joinQuotients),
  };
}

/**
 * What a column is shown in: the unit that most of its summaries have, with the prefix that the user typed or one that suits. A
 * name that the user gave a unit keeps the prefix which that one had.
 */
export class ColumnUnit {
  private constructor(
    private readonly plain: Unit,
    private readonly prefix: UnitPrefix,
    private readonly isPercent = false,
  ) {}

  static choose(results: readonly PlainResult[], typedUnit: string, namedUnit?: string): ColumnUnit {
    const units = results.flatMap(({ unit }) => unit ?? []);
    const plain = units.find(unit => unit !== '') ?? units[0];
    if (!plain) {
      const isPercent = plain === '' && typedUnit.trim() === '%' && !namedUnit;
      return new ColumnUnit(plain, UnitPrefix.kNoPrefix, isPercent);
    }
    if (typedUnit) {
      const prefix = readPrefix(typedUnit.trim(), plain) ?? readPrefix(namedUnit ?? plain, plain);
      if (prefix !== undefined) return new ColumnUnit(plain, prefix);
    }
    const ofUnit = results.filter(({ unit }) => unit === plain).map(({ value }) => Math.abs(value));
    return new ColumnUnit(plain, choosePrefix(plain, Math.max(...ofUnit.filter(Number.isFinite), 0)));
  }

  get name(): string {
    return this.plain === undefined ? kUnknownUnits : unprefixedToPrefixedUnitsName(this.plain, this.prefix);
  }

  /** Variances and counts have another unit than the column, and say so beside the number. */
  makeCell({ value, unit, isQuotient }: PlainResult): CalculatedCell {
    const { plain, prefix, name, isPercent } = this;
    const scale = isPercent && isQuotient ? 100 : scaleUnitsToPrefixedUnits(prefix);
    if (unit === plain) return new CalculatedCell(value, String(roundResult(value * scale)), unit, prefix);
    if (plain && unit === powerUnit(plain, 2)) {
      return new CalculatedCell(value, `${roundResult(value * scale ** 2)} ${powerUnit(name, 2)}`, unit);
    }
    return new CalculatedCell(value, `${toFourDigits(value)}${unit ? ` ${unit}` : ''}`, unit);
  }
}

/** "mV" says how volts are to be shown. Nothing for other units. */
function readPrefix(text: string, plain: string): UnitPrefix | undefined {
  if (!text.endsWith(plain)) return undefined;
  const prefix = kUnitPrefixes.getEnumForPrefixName(text.slice(0, -plain.length));
  return prefix === UnitPrefix.kUndefinedPrefix ? undefined : prefix;
}
