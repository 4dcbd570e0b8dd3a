import { QelEnumDataType } from 'engine/protocol/enums';
import { queryVariable } from './calculation-variable';
import { type Expression, type Term, toExpression } from './expression';

/** What a caller handed over, whatever form it had. */
export interface Argument {
  term: Term;
  /** As it stands in the names of results. */
  name: string;
  /** The first signal from which it was made; undefined when no signal was. */
  signalName: string | undefined;
  outputType: number;
}

/** What remains of a call that failed. */
export const kLeftOver = Symbol('left over');

/** A symbol of an earlier call, or a signal. Both survive a shallow copy, so they are known by their members. */
interface Described {
  term: Term;
  defaultOutputName: string;
  outputType?: number;
  signalName?: string;
}

/**
 * Takes numbers, texts, variables, signals, symbols and their copies, records of symbols, the function `BadResult` itself,
 * and the nodes of a diagram that stand for values when a calculation is only looked at. undefined: nothing was given.
 */
export function readArgument(given: unknown): Argument | undefined | typeof kLeftOver {
  if (given === undefined || given === null) return undefined;
  if (typeof given === 'number' || typeof given === 'string') {
    return { term: { value: given }, name: String(given), signalName: undefined, outputType: QelEnumDataType.Float };
  }
  if (typeof given !== 'object' && typeof given !== 'function') return kLeftOver;
  if ('term' in given) return ofDescribed(given as Described);
  const variable = queryVariable(given);
  if (variable) {
    const { name, value, written } = variable;
    return { term: { variable: name, value, written }, name, signalName: undefined, outputType: QelEnumDataType.Float };
  }
  if (isSourceNode(given)) {
    const name = given.state?.displayName || 'Signal';
    const outputType = QelEnumDataType.kQelEnumDataTypeEventOrFloatEx;
    return { term: { signal: '' }, name, signalName: name, outputType };
  }
  if (Object.hasOwn(given, 'default')) return readArgument((given as { default: unknown }).default);
  const first: unknown = Object.values(given)[0];
  if (typeof first === 'object' && first !== null && 'term' in first) return ofDescribed(first as Described);
  return kLeftOver;
}

/**
 * What a script answers for one of its outputs, ready to be computed: a symbol in any form, or a signal passed straight on.
 * undefined where nothing came out.
 */
export function readOutput(
  given: unknown,
): { expression: Expression; defaultName: string; outputType: number } | undefined {
  const output = readArgument(given);
  if (!output || output === kLeftOver) return undefined;
  return { expression: toExpression(output.term), defaultName: output.name, outputType: output.outputType };
}

function ofDescribed({ term, defaultOutputName, outputType, signalName }: Described): Argument {
  return {
    term,
    name: defaultOutputName,
    signalName: 'signal' in term ? defaultOutputName : signalName,
    outputType: outputType ?? QelEnumDataType.Float,
  };
}

function isSourceNode(given: object): given is { state?: { displayName?: string } } {
  return (given as { type?: unknown }).type === 'source';
}
