/** What a result is called until the user names it: "ECG smoothed", "(ECG + Pulse) × Flow". */
import type { FunctionDescriptor } from '../catalogue/descriptor';
import type { Term } from './expression';
import type { Argument } from './read-argument';

export const kOperators: Record<string, string> = { Add: '+', Subtract: '−', Multiply: '×', Divide: '÷' };
const kLongestName = 100;

export function nameResult(
  { name, shortName }: FunctionDescriptor,
  terms: readonly Term[],
  args: readonly (Argument | undefined)[],
  signalName: string | undefined,
): string {
  const operator = kOperators[name];
  if (operator) {
    const [a = '', b = ''] = terms.map((term, i) => args[i]?.name ?? String((term as { value: unknown }).value));
    const isProduct = operator === '×' || operator === '÷';
    const left = enclose(a, isProduct ? '+−' : '');
    const right = enclose(b, { '+': '', '−': '+−', '×': '+−', '÷': '+−×÷' }[operator] ?? '');
    return shorten(`${left} ${operator} ${right}`);
  }
  if (!signalName) return 'Signal';
  const measured = name === 'MovingStatistic' || name === 'CyclicMeasurement';
  const result = measured ? String((terms[1] as { value: unknown }).value).toLowerCase() : shortName;
  return shorten(`${enclose(signalName, '+−×÷')} ${result}`);
}

/**
 * In parentheses when one of the operators stands in it outside any: else the name would state another formula. Whether a
 * formula was worked out just now, or is the name of a signal that was calculated before, makes no difference.
 */
function enclose(name: string, operators: string): string {
  let outside = name;
  for (let before = ''; before !== outside; ) {
    before = outside;
    outside = outside.replace(/\([^()]*\)/g, '');
  }
  return [...operators].some(operator => outside.includes(` ${operator} `)) ? `(${name})` : name;
}

/** Names of names grow quickly. */
function shorten(name: string): string {
  return name.length > kLongestName ? `${name.slice(0, kLongestName - 1)}…` : name;
}
