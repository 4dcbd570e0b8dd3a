export interface Figure {
  name: string;
  value: number;
  unit: string;
  /** What the value may reach at most */
  budget: number;
  /** For figures of which more is better: the budget is the least */
  isMinimum?: boolean;
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;
}
