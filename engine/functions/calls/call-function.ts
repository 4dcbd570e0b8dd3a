/*
 * Turns the values a script hands over into a node of a computation, or throws an error meant for
 * users. Each value is read into an argument, fitted to its input as a term and checked against
 * that input's range; then the call is checked as a whole. Terms feed the computation, while the
 * arguments beside them keep the names and output types from which the resulting symbol is
 * labelled.
 */
import { QelEnumDataType } from 'engine/protocol/enums';
import { type FunctionDescriptor, type FunctionInput, kAuto } from '../catalogue/descriptor';
import { FormulaError, parseFormula } from '../signals/formula';
import { checkRange, checkTogether } from './check-numbers';
import { argumentErrors } from './errors';
import { type Call, isRecorded, isSignal, kDeepestCall, kDeepestWaveform, type Term } from './expression';
import { type Argument, kLeftOver, readArgument } from './read-argument';
import { kOperators, nameResult } from './result-name';
import { makeSymbol } from './symbol';

/** Results of these need a signal only where they are used as one. */
const kNumberFunctions = [...Object.keys(kOperators), 'Arithmetic'];
const kWaveforms = ['Segment', 'Train', 'Ramp', 'Sine', 'Triangle'];
/** These have as many inputs as values were given, but at least so many. */
const kLeastInputs: Record<string, number> = { Arithmetic: 1, Train: 5 };

/** Checks the arguments in their order, throws at the first that does not fit, and answers what the call describes. */
export function callFunction(descriptor: FunctionDescriptor, given: readonly unknown[]): ReturnType<typeof makeSymbol> {
  const { name, displayName, inputs } = descriptor;
  if (given.length > inputs.length) throw argumentErrors.tooMany(displayName, inputs.length);
  // Inputs left out still get a term, so their defaults are filled in. A Train given 2 values has
  // 5 terms, given 8 it has 8; an Arithmetic given only its text has 1.
  const wanted = inputs.slice(0, Math.max(given.length, kLeastInputs[name] ?? inputs.length));
  const args: (Argument | undefined)[] = [];
  const terms = wanted.map((input, i) => {
    const arg = readArgument(given[i] === null ? valueOfNull(name, i) : given[i]);
    if (arg === kLeftOver) throw argumentErrors.earlier(input.name);
    args.push(arg);
    const term = toTerm(input, arg);
    checkRange(input, term);
    return term;
  });
  checkCall(descriptor, terms, args);
  // Two variables added together give a call that is no signal: it may stand where a number or a
  // signal is taken, but not where a source is needed.
  const call: Call = {
    fn: name,
    args: terms,
    isSignal: !kNumberFunctions.includes(name) || terms.some(isSignal),
    isRecorded: terms.some(isRecorded),
    depth: 1 + Math.max(0, ...terms.map(term => ('fn' in term ? term.depth : 0))),
  };
  // Leaves count 0, so a call on plain signals has depth 1, and one on a call of depth 500 is
  // refused.
  if (call.depth > (kWaveforms.includes(name) ? kDeepestWaveform : kDeepestCall)) throw argumentErrors.tooDeep();
  const signalName = args.find(arg => arg?.signalName)?.signalName;
  return makeSymbol(call, {
    defaultOutputName: nameResult(descriptor, terms, args, signalName),
    signalName,
    outputType: name === 'Shift' ? (args[0] as Argument).outputType : descriptor.outputs[0].outputType,
  });
}

function toTerm(input: FunctionInput, arg: Argument | undefined): Term {
  const isAuto = input.default === kAuto;
  const term = arg?.term;
  if (input.type === 'source') {
    if (term && isSignal(term)) return term;
    // A train plays the segments that are there.
    if (!term && input.name.startsWith('Segment ')) return { value: undefined };
    // Also reached by numbers, and by calls worked out from numbers alone.
    throw argumentErrors.signal(input.name);
  }
  // An undefined value tells the engine to find it automatically, and passes the range check
  // because it is no number.
  if (!term || (isAuto && 'value' in term && term.value === kAuto)) {
    return { value: isAuto ? undefined : input.default };
  }
  if (input.type === 'string') {
    const text = 'value' in term ? String(term.value).trim() : '';
    const options = input.options?.map(option => option.name);
    if (options && !options.includes(text)) throw argumentErrors.option(input.name, options);
    return { value: text };
  }
  // The text "5" is no number here, and neither is NaN. Infinity passes, so only a range stops it.
  const isNumber = 'value' in term && typeof term.value === 'number' && !Number.isNaN(term.value);
  if (isNumber || (input.type === 'source or number' && !('value' in term))) return term;
  throw argumentErrors.number(input.name);
}

function checkCall(descriptor: FunctionDescriptor, terms: readonly Term[], args: readonly (Argument | undefined)[]) {
  const { name, inputs } = descriptor;
  // A variable counts as more than a constant, since its value can change later.
  if (name in kOperators && terms.every(term => 'value' in term && !('variable' in term))) {
    throw argumentErrors.noSignal();
  }
  if (name === 'EventRate' && !((args[0] as Argument).outputType & QelEnumDataType.Event)) {
    throw argumentErrors.events(inputs[0].name);
  }
  if (name === 'Arithmetic') {
    try {
      parseFormula(String((terms[0] as { value: unknown }).value));
    } catch (error) {
      throw error instanceof FormulaError ? argumentErrors.expression(error.character) : error;
    }
  }
  if (kWaveforms.includes(name)) {
    if (terms.some(isRecorded)) throw argumentErrors.waveform();
    // Signals made by other waveforms are refused too, for inputs whose descriptor has a numeric
    // value; 'Input' alone is exempt.
    const changing = terms.findIndex((term, i) => inputs[i].name !== 'Input' && 'value' in inputs[i] && isSignal(term));
    if (changing >= 0) throw argumentErrors.number(inputs[changing].name);
  }
  // Comes last because it compares numbers that must each fit already.
  checkTogether(descriptor, terms);
}

/** Trains take null for "without end" where their records do. */
function valueOfNull(name: string, input: number): number | undefined {
  return name === 'Train' && input === 0 ? -1 : undefined;
}
