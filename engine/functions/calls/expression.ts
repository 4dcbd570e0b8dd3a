/** A computation as data: what scripts describe in the page and the engine computes. Shared parts stand in it once. */
export interface Expression {
  /** Each node uses only nodes before it. */
  nodes: ExpressionNode[];
  /** The node that gives the result. */
  result: number;
}
export type ExpressionNode = Leaf | { fn: string; args: number[] };

/** `signal`: a channel's id; '' for a signal that only stands for one. A value that is undefined is found automatically. */
export type Leaf =
  | { signal: string }
  | { value: number | string | undefined }
  /** `written`: the value with which the script has made the variable. */
  | { variable: string; value: number; written?: number | undefined };

/** A computation as scripts build it up, call by call. Leaves are those of the expression, so both share variables. */
export type Term = Leaf | Call;
export interface Call {
  fn: string;
  args: readonly Term[];
  /** False for a number that is worked out from numbers. */
  isSignal: boolean;
  /** A recorded signal takes part. */
  isRecorded: boolean;
  /** Calls one after the other that lead to this one. */
  depth: number;
}

/** Each step of a computation asks the one before it, so a chain must end before the stack does. */
export const kDeepestCall = 500;
/** Waveforms inside waveforms are started again for each of their segments, perhaps for each sample. */
export const kDeepestWaveform = 50;

export function isSignal(term: Term): boolean {
  return 'fn' in term ? term.isSignal : 'signal' in term;
}

export function isRecorded(term: Term): boolean {
  return 'fn' in term ? term.isRecorded : 'signal' in term;
}

/** The number that stands there, if one does. */
export function numberOf(node: Term | ExpressionNode): number | undefined {
  return 'value' in node && typeof node.value === 'number' ? node.value : undefined;
}

/**
 * The same, but only when the script itself has written that number. Some stand for something else: −1 repeats are endless, and a
 * period of 0 is none. What people type, and what is worked out from it, becomes such a number by chance, and a subject would feel that.
 */
export function writtenNumberOf(node: Term | ExpressionNode): number | undefined {
  return 'variable' in node && node.value !== node.written ? undefined : numberOf(node);
}

export function toExpression(term: Term): Expression {
  const nodes: ExpressionNode[] = [];
  const places = new Map<Term, number>();
  const placeOf = (next: Term): number => {
    const known = places.get(next);
    if (known !== undefined) return known;
    const node = 'fn' in next ? { fn: next.fn, args: next.args.map(placeOf) } : next;
    places.set(next, nodes.length);
    return nodes.push(node) - 1;
  };
  return { result: placeOf(term), nodes };
}
