/** What calculations make of unprefixed unit names: "V" and "A" give "V·A", "L/min" over time gives "L". '' is no unit. */

const kPowers = new Map([
  [2, '²'],
  [3, '³'],
]);

export function productUnit(a: string, b: string): string {
  if (a === '' || b === '') return a + b;
  const rest = withoutDivisor(a, b) ?? withoutDivisor(b, a);
  if (rest !== undefined) return rest;
  return a === b ? powerUnit(a, 2) : `${enclosed(a)}·${enclosed(b)}`;
}

export function quotientUnit(a: string, b: string): string {
  if (b === '') return a;
  if (a === b) return '';
  if (a === '') return b === 's' ? 'Hz' : b === 'Hz' ? 's' : `1/${enclosed(b)}`;
  return withoutFactor(a, b) ?? `${enclosed(a)}/${enclosed(b)}`;
}

/** The unit of a slope. */
export function perTime(unit: string): string {
  if (unit === '') return 'Hz';
  const rest = withoutFactor(unit, 's');
  if (rest !== undefined) return rest;
  return unit.endsWith('/s') ? `${unit}²` : `${enclosed(unit)}/s`;
}

/** The unit of an area over seconds, and what values in the old unit times seconds are multiplied by. */
export function timesTime(unit: string): { unit: string; factor: number } {
  if (unit.endsWith('/min')) return { unit: withoutDivisor(unit, 'min') ?? '', factor: 1 / 60 };
  if (unit.endsWith('/s²')) return { unit: unit.slice(0, -1), factor: 1 };
  return { unit: productUnit(unit, 's'), factor: 1 };
}

export function powerUnit(unit: string, power: number): string {
  if (unit === '' || power === 0) return '';
  return power === 1 ? unit : enclosed(unit) + (kPowers.get(power) ?? `^${power}`);
}

/** Tells a difference from the delta reference from a value. */
export const unitOfDifference = (unit: string): string => `Δ(${unit})`;

export function squareRootUnit(unit: string): string {
  return unit.endsWith('²') && !isCompound(unit) ? opened(unit.slice(0, -1)) : '';
}

/**
 * Whether a result may be shown with the prefix of a signal in `unit`: "mV/s" says what it means, but "mV²" would be read
 * as the square of millivolts.
 */
export function keepsPrefix(result: string, unit: string): boolean {
  if (result === unit) return true;
  return unit !== '' && result.startsWith(unit) && !/^[²³^]/.test(result.slice(unit.length));
}

/** "X/Y" times Y is X; "Hz" is "1/s". */
function withoutDivisor(quotient: string, divisor: string): string | undefined {
  if (quotient === 'Hz') return divisor === 's' ? '' : undefined;
  const end = `/${enclosed(divisor)}`;
  if (!quotient.endsWith(end)) return undefined;
  const rest = quotient.slice(0, -end.length);
  return rest === '1' ? '' : isWhole(rest) ? opened(rest) : undefined;
}

/** "X·Y" over Y, or over X. */
function withoutFactor(product: string, factor: string): string | undefined {
  const name = enclosed(factor);
  if (product === `${name}²`) return factor;
  for (const rest of [
    product.endsWith(`·${name}`) && product.slice(0, -name.length - 1),
    product.startsWith(`${name}·`) && product.slice(name.length + 1),
  ]) {
    if (rest && isWhole(rest)) return opened(rest);
  }
  return undefined;
}

/** Compound names stand in parentheses inside others. */
function enclosed(unit: string): string {
  return isCompound(unit) ? `(${unit})` : unit;
}

function opened(unit: string): string {
  const inner = unit.slice(1, -1);
  return unit.startsWith('(') && unit.endsWith(')') && isWhole(inner) ? inner : unit;
}

/** A dot or a stroke stands outside all parentheses. */
function isCompound(unit: string): boolean {
  let depth = 0;
  for (const character of unit) {
    if (character === '(') depth++;
    else if (character === ')') depth--;
    else if (depth === 0 && (character === '·' || character === '/')) return true;
  }
  return false;
}

/** Every parenthesis that is opened here is closed here. */
function isWhole(unit: string): boolean {
  let depth = 0;
  for (const character of unit) {
    if (character === '(') depth++;
    if (character === ')' && --depth < 0) return false;
  }
  return depth === 0;
}
