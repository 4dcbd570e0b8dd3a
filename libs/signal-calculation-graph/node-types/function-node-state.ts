/*
 * Keeps the values of one function call, reads what is typed for them and writes unconnected
 * inputs as script text. The constructor makes one record per argument in the order of the inputs,
 * and lookups by index rely on that order. Typed text is parsed here but handed to the host; the
 * setters are what store a value, and they announce it through one atom that the getters by name
 * and by input observe. When variables are created as needed, a record may bear its variable's
 * name, so inputs are then found by index and not by name.
 */
import { CalcParamAttributes } from 'engine/protocol/enums';
import { isDiagramNodeConnection } from 'libs/diagram/diagram-interfaces';
import {
  hasCalculationParameters,
  type ParameterValue,
} from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { CalculationFunction, FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import { ToggleShowing } from 'libs/utility/toggle-showing';
import { CalcVariableSys } from 'libs/zorbel-sys/zorbel-calc-types';
import { queryCast } from 'libs/zorbel-sys/zorbel-interfaces';
import { createAtom } from 'mobx';
import { escapeJsString, makeValidJsVariableName } from '../calculation-function-string-sanitize';
import { BuildCalcOptions, type GraphNode, GraphNodeTypes, isParameterNode } from '../calculation-graph-types';
import { isInputParamANumber, isInputParamASource, isInputParamAString, isInputParamAuto } from '../input-param-types';
import { NodeStateBase } from './node-state-base';
import { type ParameterRecord, setValueOnParam, valueFromParam } from './parameter-access';

export interface FunctionNodeOptions {
  /** Of the call, by input: connections, numbers, texts, variables or nothing. */
  arguments?: readonly unknown[];
  error?: string;
  /** What the engine makes of the call. */
  zorbelSymbol?: unknown;
  buildOptions?: BuildCalcOptions;
  nodeVariant?: string;
}

/** Stands in a text for a value that the engine is to find. */
const kNothing = 'undefined';
const kOperators = ['Add', 'Subtract', 'Multiply', 'Divide'];

/** One call of a calculation function. */
export class FunctionNodeState extends NodeStateBase {
  /** By input, as far as the call has arguments. */
  readonly parameterValues: ParameterRecord[];
  /** The popup that says what the function does. */
  readonly calculationInfoPopupModel = new ToggleShowing();
  /** The values are not observed one by one. */
  private readonly changes = createAtom('the values of a function');

  constructor(
    host: object,
    uniqueName: string,
    readonly func: CalculationFunction,
    readonly options: FunctionNodeOptions = {},
  ) {
    super(host, uniqueName, GraphNodeTypes.Function, options.error);
    this.nodeVariant = options.nodeVariant ?? 'calculation';
    // Inputs beyond the given arguments get no record, and surplus arguments are ignored: three
    // inputs and two arguments make two records.
    this.parameterValues = func.inputs
      .slice(0, this.arguments?.length ?? 0)
      .map((input, i) => createParameterValue(valueOfArgument(this.arguments?.[i]), input));
  }

  get arguments(): readonly unknown[] | undefined {
    return this.options.arguments;
  }
  get isArithmetic(): boolean {
    return kOperators.includes(this.func.name);
  }
  getExpectedInputs(): readonly FunctionInput[] {
    return this.func.inputs;
  }

  getParameter(name: string): ParameterRecord | undefined {
    return this.parameterValues.find(parameter => parameter.name === name);
  }
  getParameterValue(name: string): unknown {
    // Makes an observer run again after a change to any value of this function, as one atom stands
    // for them all.
    this.changes.reportObserved();
    return valueFromParam(this.getParameter(name));
  }
  /**
   * Does not report to the atom itself; getInputValue does so before coming here.
   */
  getParameterValueByIndex(index: number): unknown {
    return valueFromParam(this.parameterValues[index]);
  }
  /** Of the function's own input, which a record that was made from a variable does not bear the name of. */
  getInputValue(input: FunctionInput): unknown {
    // The input is found by identity, so it must be the very object from func.inputs. A copy would
    // give index -1 and an undefined value.
    this.changes.reportObserved();
    return this.createsVariables
      ? this.getParameterValueByIndex(this.func.inputs.indexOf(input))
      : this.getParameterValue(input.name);
  }

  setParameterValue(name: string, value: ParameterValue): ParameterRecord {
    const parameter = this.storeParameterValue(name, value);
    // Announced only after storing, because observers may run at once and have to find the new
    // value.
    this.changes.reportChanged();
    return parameter;
  }
  private storeParameterValue(name: string, value: ParameterValue): ParameterRecord {
    const known = this.getParameter(name);
    if (known) {
      setValueOnParam(known, value);
      return known;
    }
    // A name without a record gets a new one, typed by its value: 5 makes a number, anything else
    // a string. It is added at the end, so the indexes of the earlier records stay valid.
    const attributes =
      typeof value === 'number' ? CalcParamAttributes.kCalcParamNumber : CalcParamAttributes.kCalcParamString;
    const parameter = { name, default: value, attributes };
    this.parameterValues.push(parameter);
    return parameter;
  }
  setParameterValueByIndex(index: number, value: ParameterValue): ParameterRecord | undefined {
    // An index without a record changes nothing and returns undefined. Otherwise the record's own
    // name is used, which may be that of a variable.
    const parameter = this.parameterValues[index];
    return parameter && this.setParameterValue(parameter.name, value);
  }

  /** The variables of a stimulus stand beside those of its other functions. */
  makeUniqueParamName(inputName: string): string {
    // With variables, an input "width" of a function displayed as "Pulse" becomes "Pulse_width"
    // before it is made a valid name.
    return makeValidJsVariableName(this.createsVariables ? `${this.displayName}_${inputName}` : inputName);
  }

  /** Text without a number in front changes nothing where a number is expected. */
  onParameterValueChanged(parameterName: string, text: string, inputIndex?: number): void {
    const byIndex = inputIndex !== undefined && this.createsVariables;
    const parameter = byIndex ? this.parameterValues[inputIndex] : this.getParameter(parameterName);
    // An input for which the call has no argument has no record, and its text is dropped.
    if (!parameter) return;
    const value = readTyped(text, parameter);
    // "abc" ends here and leaves the old value, while "12abc" goes on as 12. This comes before the
    // check of the host, so unusable text does not make that check throw.
    if (typeof value === 'number' && Number.isNaN(value)) return;
    if (!hasCalculationParameters(this.host)) throw new Error();
    if (byIndex) this.host.setFunctionParameterValueByIndex(this, inputIndex, value);
    else this.host.setFunctionParameterValue(this, parameterName, value);
  }

  /** The value of an input that nothing is connected to, as the end of a line of the text. */
  toJs(input: FunctionInput, localName: string): string {
    const given = this.getInputValue(input);
    const mayUseDefault = isInputParamANumber(input.attributes) || isInputParamAString(input.attributes);
    // A given 0 or empty text is kept, since only null and undefined fall through. The default is
    // not used for inputs that the engine can work out; these are written as undefined.
    const value = given ?? (mayUseDefault && !isInputParamAuto(input.attributes) ? input.default : undefined);
    // Text is quoted and escaped, except the word that stands for no value, which must reach the
    // script bare.
    const isText = isInputParamAString(input.attributes) && value !== undefined && value !== kNothing;
    const written = isText ? `'${escapeJsString(String(value))}'` : String(value ?? kNothing);
    // It is the declared value of the input that has to be a number here, not the given one. With
    // a local name "x" and a value of 5 the result is "Calculations.CreateVariable('x', 5);",
    // otherwise just "5;".
    const isVariable =
      this.createsVariables && typeof input.value === 'number' && isInputParamASource(input.attributes);
    return isVariable ? `Calculations.CreateVariable('${localName}', ${written});` : `${written};`;
  }

  updateValue(zorbelSymbol: unknown, error?: string): void {
    this.updateError(error);
    // Writes into the options object that was passed to the constructor, so whoever else holds
    // that object sees the new symbol.
    this.options.zorbelSymbol = zorbelSymbol;
  }

  private get createsVariables(): boolean {
    return this.options.buildOptions === BuildCalcOptions.kCreateVariablesAsNeeded;
  }
}

/** Takes as many inputs as the call has arguments. */
export class ArithmeticFunctionNodeState extends FunctionNodeState {
  override getExpectedInputs(): readonly FunctionInput[] {
    return this.func.inputs.slice(0, this.arguments?.length ?? 0);
  }
}

/**
 * A connection has a value of its own only if it leads to a parameter node; from other nodes it
 * gives undefined. Anything that is no connection is passed through.
 */
function valueOfArgument(argument: unknown): unknown {
  if (!isDiagramNodeConnection(argument)) return argument;
  const node = argument.node as GraphNode;
  return isParameterNode(node) ? node.state.value : undefined;
}

/**
 * The given value replaces the function's default in the record, even when it is undefined, which
 * is why toJs takes defaults from the input. For a variable the record takes over its name and
 * present value and keeps the variable itself as value.
 */
function createParameterValue(given: unknown, input: FunctionInput): ParameterRecord {
  const variable = queryCast(CalcVariableSys, given);
  if (!variable) return { ...input, default: given, value: undefined };
  const { name, value } = variable;
  return { ...input, name, default: value, value: variable, attributes: CalcParamAttributes.kCalcParamSourceOrNumber };
}

function readTyped(text: string, { attributes, resolution }: ParameterRecord): ParameterValue {
  // Has to come first: for a number, empty text would otherwise parse to NaN and the value could
  // not be cleared.
  if (text === '' && isInputParamAuto(attributes)) return kNothing;
  if (isInputParamANumber(attributes)) {
    const number = Number.parseFloat(text);
    // Rounds to the nearest step: with a resolution of 0.5, 1.3 becomes 1.5. NaN passes through
    // unchanged, which the caller relies on to reject the text.
    return resolution ? Math.round(number / resolution) * resolution : number;
  }
  if (isInputParamAString(attributes)) return text;
  throw new Error();
}
