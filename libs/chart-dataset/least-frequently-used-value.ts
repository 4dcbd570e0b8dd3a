/**
 * The smallest whole number that is not used yet, and once all up to `upTo` are, the smallest of those used the least. Values
 * outside that range do not count.
 */
export function leastFrequentlyUsedValue(usedValues: readonly number[], upTo = 100_000): number {
  const highest = Math.min(Math.max(-1, ...usedValues) + 1, upTo);
  const uses = new Array<number>(highest + 1).fill(0);
  for (const value of usedValues) if (uses[value] !== undefined) uses[value]++;
  return uses.indexOf(Math.min(...uses));
}
