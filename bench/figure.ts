export interface Figure {
  name: string;
  value: number;
  unit: string;
  /** What the value may reach at most */
  budget: number;
  /** For figures of which more is better: the budget is the least */
  isMinimum?: boolean;
  /** Where the value is how many times a limit is reached that was measured in the same run: both, with their unit */
  measured?: { ours: number; limit: number; unit: string };
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;
}

/** What was measured by turns, so that whatever else the machine does slows both. */
export function against(
  limitName: string,
  name: string,
  unit: string,
  rounds: readonly { ours: number; limit: number }[],
  budget = 2,
): Figure {
  const ratio = ({ ours, limit }: { ours: number; limit: number }) => ours / limit;
  const middle = rounds.toSorted((a, b) => ratio(a) - ratio(b))[rounds.length >> 1];
  if (!middle) throw new Error(`${name} was not measured.`);
  return { name, value: ratio(middle), unit: `× ${limitName}`, budget, measured: { ...middle, unit } };
}
