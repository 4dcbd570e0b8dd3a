/**
 * What a calculation definition can do, each told by a characteristic member: nobody asks for its class. Definitions of
 * stimulus waveforms offer other parts than those of signals.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { CalculationFunction, ScriptFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import type { CalculationGraphModel } from 'libs/signal-calculation-graph/calculation-graph-model';
import type { FunctionNode, GraphNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import type { FunctionNodeState } from 'libs/signal-calculation-graph/node-types/function-node-state';
import type { Result } from 'libs/utility/result';
import { type Cloneable, isCloneable, requireCloneableUsingOptions } from 'libs/varn-interfaces/cloneable';
import { requireInterface } from 'libs/varn-interfaces/query-interface';

/** The display name of a definition without a function, and the choice of none. */
export const kNoCalculation = 'No calculation';

/**
 * Undefined stands for a parameter without a value. It is stored as null, since JSON has no
 * undefined.
 */
export type ParameterValue = number | string | undefined;
export type NumberType = 'integer' | 'decimal';

export interface InputInfo {
  description?: string;
  numberType?: NumberType;
  default?: ParameterValue;
  range?: { rangeMin?: number; rangeMax?: number };
}

/**
 * Tells listeners what to bring up to date. The view model lays the diagram out again for 'graph
 * changed', 'layout changed' and 'edit refused'; 'graph changed' also drops the selection unless
 * clearSelected is false.
 */
export type DefinitionChange =
  | { type: 'graph changed'; clearSelected?: boolean }
  | { type: 'layout changed' }
  | { type: 'input changed'; parameterName?: string; value?: unknown; funcNodeState?: FunctionNodeState }
  | { type: 'output changed' }
  | { type: 'output signal visibility changed' }
  /** The diagram is another object, and says what it said before. */
  | { type: 'edit refused' };

export interface CalculationInputs {
  getInputInfo(inputName: string): InputInfo;
  setInputInfo(inputName: string, info: InputInfo): void;
  setInputName(inputName: string, newName: string): void;
}

export interface CalculationOutputs {
  /** Of the signal that the output makes. */
  setRequestedSignalName(outputName: string, requestedName: string | undefined): void;
  setOutputDescription(outputName: string, description: string): void;
}

export interface CalculationParameters {
  setParameterValue(parameterName: string, value: ParameterValue): void;
  setFunctionParameterValue(state: FunctionNodeState, parameterName: string, value: ParameterValue): void;
  setFunctionParameterValueByIndex(state: FunctionNodeState, index: number, value: ParameterValue): object | undefined;
}

export interface CalculationScript {
  readonly functionJs: string | undefined;
  setFunctionJs(functionJs: string | undefined): void;
}

export interface CalculationDefinitionSignalsAccess {
  readonly dataset: Dataset | undefined;
  /** Feeds the sources that have no signal of their own. */
  readonly defaultSource: SignalId | undefined;
  readonly allSignals: readonly Signal[];
  /** Those from which no output of this calculation is made. */
  readonly availableSources: readonly Signal[];
  readonly visibleSignals: readonly SignalId[];
  readonly allSourcesHaveZorbelIds: boolean;
  initCalculationDefinitionSignalsAccess(dataset: Dataset | undefined): void;
  isInputSource(signalId: SignalId): boolean;
  getSourceSignal(sourceName: string): SignalId | undefined;
  /** Takes the engine's id of a signal, too. */
  setSourceSignal(sourceName: string, source: SignalId | string | undefined): void;
  setSources(sources: readonly (SignalId | undefined)[]): void;
  setOutputSignal(outputName: string, signalId: SignalId): void;
  signalForOutput(outputName: string): Signal | undefined;
  sourceOutputType(signalId: SignalId): number;
  onOutputSignalVisibilityChanged(): void;
}

/**
 * Both methods answer the definition itself, so calls can be chained.
 */
export interface CommonGraphEditOperations {
  /** The source, straight to an output. */
  addIdentity(source?: { id: SignalId }): this;
  /** One function between a source and an output. The parameters are those behind the function's first input. */
  addSimple(
    func: CalculationFunction,
    sources?: readonly { id: SignalId }[],
    parameters?: readonly ParameterValue[],
  ): this;
}

/**
 * A text that fails gives an error Result from apply(). What toFunction() answers is the function
 * together with the text it was made from.
 */
export interface ICalculationDefinition {
  apply(dataset: Dataset, functions: object): Result<Record<string, unknown>>;
  toFunction(withName: string): { func: ScriptFunction; functionJs: string };
}

/**
 * The method onShow() doubles as the mark of a definition with a diagram:
 * isCalculationGraphDefinition() looks for it alone and does not read the graph.
 */
export interface CalculationGraphDefinition {
  readonly graph: CalculationGraphModel;
  autoLayout: boolean;
  onShow(): void;
}

/**
 * The matching type guard asks for insertFunction and remove besides onShow, but not for
 * replaceFunction, so an implementer has to see to it that all three are there.
 */
export interface EditableCalculationGraphDefinition extends CalculationGraphDefinition {
  insertFunction(func: CalculationFunction): FunctionNode;
  replaceFunction(node: GraphNode, func: CalculationFunction): GraphNode;
  remove(node: GraphNode, maintainConnections?: boolean): GraphNode;
}

/**
 * Without a dataset the sources keep the signal ids they have. An absent copyVisibility counts as
 * true.
 */
export interface CloneDefinitionOptions {
  /** In which the copy is to work. */
  dataset?: Dataset;
  /** False: all signals of the copy are shown. */
  copyVisibility?: boolean;
}

/**
 * Null and undefined are included because the tests below take any value: optional chaining then
 * finds no member, and the answer is false.
 */
type Members = Record<string, unknown> | null | undefined;
/**
 * Asks for functions, inherited ones included. A plain value of the right name, as in {
 * setFunctionJs: 1 }, does not count.
 */
const offers = (object: unknown, ...members: string[]): boolean =>
  members.every(member => typeof (object as Members)?.[member] === 'function');
/**
 * Weaker than offers(): any value but undefined counts, so { onShow: null } passes here and would
 * fail there.
 */
const has = (object: unknown, ...members: string[]): boolean =>
  members.every(member => (object as Members)?.[member] !== undefined);

/**
 * One characteristic method stands for the whole interface. An object that has getInputInfo() must
 * therefore offer setInputInfo() and setInputName() too, as callers will rely on them.
 */
export const hasCalculationInputs = (object: unknown): object is CalculationInputs => offers(object, 'getInputInfo');
export const hasCalculationOutputs = (object: unknown): object is CalculationOutputs =>
  offers(object, 'setRequestedSignalName', 'setOutputDescription');
export const hasCalculationParameters = (object: unknown): object is CalculationParameters =>
  offers(object, 'setParameterValue');
/**
 * The setter is asked for and not functionJs, which may be undefined on a definition that has no
 * text.
 */
export const hasCalculationScript = (object: unknown): object is CalculationScript => offers(object, 'setFunctionJs');
export const hasCalculationDefinitionSignalsAccess = (object: unknown): object is CalculationDefinitionSignalsAccess =>
  offers(object, 'initCalculationDefinitionSignalsAccess');
export const hasCommonCalcGraphEditOperations = (object: unknown): object is CommonGraphEditOperations =>
  offers(object, 'addIdentity', 'addSimple');
/**
 * Both names are needed, since ordinary JavaScript functions have an apply() as well.
 */
export const isCalculationDefinition = (object: unknown): object is ICalculationDefinition =>
  offers(object, 'apply', 'toFunction');
export const isCalculationDefinitionCloneable = isCloneable;
export const isCalculationGraphDefinition = (object: unknown): object is CalculationGraphDefinition =>
  has(object, 'onShow');
export const isEditableCalculationGraphDefinition = (object: unknown): object is EditableCalculationGraphDefinition =>
  has(object, 'onShow', 'insertFunction', 'remove');

/**
 * The cast ties the result to the type of the object passed in, so a caller gets its own type back
 * with a clone() that takes CloneDefinitionOptions. It changes nothing at run time.
 */
export const requireCalcDefnCloneable = requireCloneableUsingOptions<CloneDefinitionOptions>() as <T>(
  object: T,
) => Cloneable<CloneDefinitionOptions, T>;
/**
 * For callers that cannot go on without an editable graph; those with another way to go on use the
 * type guard.
 */
export const requireDefinitionWithEditableGraph = (object: unknown): EditableCalculationGraphDefinition =>
  requireInterface(object, isEditableCalculationGraphDefinition);
