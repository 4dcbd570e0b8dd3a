import type { CalcVariableSys } from 'engine/protocol/types';
import { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import type {
  DefinitionChange,
  ParameterValue,
} from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { JsCalculation, VarnCalculationFunction } from 'libs/signal-calculation-functions/calculation-function';
import { throwPluginError } from 'libs/signal-calculation-functions/function-results';
import { buildCalculationGraph } from 'libs/signal-calculation-graph/build-graph/build-calculation-graph';
import {
  BuildCalcOptions,
  type FunctionNode,
  FunctionParamOptions,
  type GraphNode,
  isFunctionNode,
} from 'libs/signal-calculation-graph/calculation-graph-types';
import { makeFunctionNodeState } from 'libs/signal-calculation-graph/node-types/calculation-node-factory';
import type { FunctionNodeState } from 'libs/signal-calculation-graph/node-types/function-node-state';
import { type ParameterRecord, setValueOnParam } from 'libs/signal-calculation-graph/node-types/parameter-access';
import { Result } from 'libs/utility/result';
import { CalcVariableSys as CalcVariable } from 'libs/zorbel-sys/zorbel-calc-types';
import { queryCast } from 'libs/zorbel-sys/zorbel-interfaces';
import { observable } from 'mobx';

/** A parameter of a function inside a waveform, or of the waveform itself. */
type Argument = (ParameterRecord & { paramOptions?: FunctionParamOptions }) | undefined;

const hasOption = (argument: Argument, option: FunctionParamOptions): boolean => {
  const { paramOptions = 0 } = queryCast(CalcVariable, argument?.value) ?? argument ?? {};
  return (paramOptions & option) !== 0;
};
export const isInputArgument = (argument: Argument): boolean =>
  hasOption(argument, FunctionParamOptions.kIsInputArgument);
export const isUseOutputScalingArgument = (argument: Argument): boolean =>
  hasOption(argument, FunctionParamOptions.kUseOutputScaling);

export type WaveformChange = DefinitionChange & { param?: ParameterRecord };

/**
 * A waveform as a diagram, in which the functions inside it can be edited too. The numbers that these are given become variables
 * of their own, so they can change while the waveform plays.
 */
export class WaveformDefinition extends CalculationDefinition {
  /** The preview plays. */
  @observable accessor isOutputSampling = false;
  /** Of the waveform as one function. */
  readonly scriptFuncState: FunctionNodeState;

  constructor(
    readonly calculation: VarnCalculationFunction,
    readonly calculationArgs: readonly CalcVariableSys[] = [],
    private readonly onJsRefresh?: () => void,
  ) {
    super({ functionName: calculation.name });
    const options = { arguments: calculationArgs, nodeVariant: 'stimulator' };
    this.scriptFuncState = makeFunctionNodeState(
      calculation,
      options,
      this,
      calculation.description || calculation.name,
    );
  }

  /** What the diagram computes now. */
  functionFromGraph(): Result<JsCalculation> {
    this.save();
    return this.functionJs ? super.evaluate() : Result.error('functionJs missing!');
  }
  override evaluate(): Result<JsCalculation> {
    return this.functionJs ? super.evaluate() : Result.ok<JsCalculation>(this.calculation);
  }

  override build(): void {
    const calculation = this.evaluate();
    if (calculation.isError) return;
    const graph = buildCalculationGraph(
      this,
      failingWithItsError(calculation.value),
      this.calculationArgs,
      this.functions,
      BuildCalcOptions.kCreateVariablesAsNeeded,
    );
    // The stage knows them by these names, which a new line to a function would change.
    for (const { state } of graph.parameterNodes) state.nameSetByUser = true;
    this.replaceGraph(graph);
  }
  /** What the waveform is given, and what it gives, has to stay. */
  override readonly remove = (node: GraphNode, maintainConnections?: boolean): GraphNode => {
    if (!isFunctionNode(node)) return node;
    this.edit({ type: 'graph changed' }, graph => graph.removeNode(this.present(node), maintainConnections));
    return node;
  };
  override refreshFromJs(nodeKeys?: readonly number[]): void {
    super.refreshFromJs(nodeKeys);
    this.onJsRefresh?.();
  }

  /** Nothing when no train holds the others. */
  getOuterTrainNode(): FunctionNode | undefined {
    return this.graph.functionNodes.findLast(({ state }) => state.func.name === 'Train');
  }
  getLastNonTrainFunctionNode(): FunctionNode | undefined {
    return this.graph.functionNodes.findLast(({ state }) => state.func.name !== 'Train');
  }

  // Values

  override setInputDefaultValue(inputName: string, value: ParameterValue): void {
    setValueOnParam(this.scriptFuncState.getParameter(inputName), value);
    if (this.graph.isIncomplete) void this.emit({ type: 'input changed' });
    else super.setInputDefaultValue(inputName, value);
  }
  override setFunctionParameterValue(state: FunctionNodeState, parameterName: string, value: ParameterValue): void {
    this.parameterHasChanged(state, state.setParameterValue(parameterName, value), value);
  }
  override setFunctionParameterValueByIndex(
    state: FunctionNodeState,
    index: number,
    value: ParameterValue,
  ): ParameterRecord | undefined {
    const parameter = state.setParameterValueByIndex(index, value);
    this.parameterHasChanged(state, parameter, value);
    return parameter;
  }

  private parameterHasChanged(
    state: FunctionNodeState,
    param: ParameterRecord | undefined,
    value: ParameterValue,
  ): void {
    if (!param) return;
    // The text has the latest value as the input's default.
    if (isInputArgument(param)) {
      this.graph.inputNodes.find(({ state: node }) => node.displayName === param.name)?.state.setDefaultValue(value);
    }
    const parameterName = queryCast(CalcVariable, param.value)?.name ?? state.makeUniqueParamName(param.name);
    const change: WaveformChange = { type: 'input changed', param, parameterName, value, funcNodeState: state };
    // A waveform that has no diagram is played by its own script.
    if (this.graph.isIncomplete) void this.emit(change);
    else this.edit(change, () => {});
  }
}

/** One that answers its failure is no diagram of that answer. */
const failingWithItsError = (calculation: JsCalculation): JsCalculation =>
  Object.create(calculation, {
    apply: { value: (...args: Parameters<JsCalculation['apply']>) => throwPluginError(calculation.apply(...args)) },
  });
