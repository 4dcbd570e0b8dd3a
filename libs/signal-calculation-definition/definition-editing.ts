import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { CalculationFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import { CalculationGraphModel } from 'libs/signal-calculation-graph/calculation-graph-model';
import { makeUniqueNameForNode } from 'libs/signal-calculation-graph/calculation-graph-model-traits';
import {
  type FunctionNode,
  type GraphNode,
  isFunctionNode,
  isInputNode,
  isParameterNode,
  isSourceNode,
  type OutputNode,
  type ParameterNode,
  type SourceNode,
} from 'libs/signal-calculation-graph/calculation-graph-types';
import type { FunctionNodeState } from 'libs/signal-calculation-graph/node-types/function-node-state';
import type { ParameterRecord } from 'libs/signal-calculation-graph/node-types/parameter-access';
import { requireExists } from 'libs/utility/assert';
import type {
  CalculationInputs,
  CalculationParameters,
  CommonGraphEditOperations,
  InputInfo,
  ParameterValue,
} from './calculation-definition-interfaces';
import { DefinitionSignals } from './definition-signals';

interface Position {
  x: number;
  y: number;
}

/**
 * The edits of a calculation's diagram. Each stores the text and tells the listeners before it answers. A node may be another
 * object afterwards: the one answered is that of the diagram as it is then.
 */
export abstract class DefinitionEditing
  extends DefinitionSignals
  implements CalculationInputs, CalculationParameters, CommonGraphEditOperations
{
  // Whole calculations

  addIdentity(source?: { id: SignalId }): this {
    this.batch(() => {
      this.addSource('Source', source?.id);
      this.addOutput('Output');
      const { sourceNodes, outputNodes } = this.graph;
      this.connect(requireExists(sourceNodes[0]), 0, requireExists(outputNodes[0]), 0);
    });
    return this;
  }

  addSimple(
    func: CalculationFunction,
    sources?: readonly { id: SignalId }[],
    parameters: readonly ParameterValue[] = [],
  ): this {
    this.batch(() => {
      this.addIdentity(sources?.[0]);
      const { state } = this.addFunction(func);
      parameters.forEach((value, i) => {
        const input = func.inputs[i + 1];
        if (value !== undefined && input) this.setFunctionParameterValue(state, input.name, value);
      });
      const { sourceNodes, functionNodes, outputNodes } = this.graph;
      const node = requireExists(functionNodes[0]);
      this.connect(requireExists(sourceNodes[0]), 0, node, 0);
      this.connect(node, 0, requireExists(outputNodes[0]), 0);
    });
    return this;
  }

  /** Leaves nothing of the calculation. */
  clear(): void {
    this.replaceGraph(new CalculationGraphModel());
    this.inputSources = [];
    this.inputParameters = [];
    this.onChange({ type: 'graph changed' });
  }

  // Nodes

  addSource(uniqueName?: string, defaultSignal?: SignalId, atPos?: Position): SourceNode {
    const graph = this.editableGraph;
    if (defaultSignal) this.updateDefaultSource(defaultSignal);
    this.addInputSource();
    return this.placed(graph.addSource(this, uniqueName), atPos);
  }
  addParameter(uniqueName?: string, atPos?: Position): ParameterNode {
    const graph = this.editableGraph;
    return this.placed(graph.addParameter(this, uniqueName), atPos);
  }
  addOutput(uniqueName?: string, _signal?: SignalId, atPos?: Position): OutputNode {
    return this.placed(this.editableGraph.addOutput(this, uniqueName), atPos);
  }
  /** Unconnected. */
  addFunction(func: CalculationFunction, atPos?: Position): FunctionNode {
    return this.placed(this.editableGraph.addFunction(this, func), atPos, false);
  }

  /** Without neighbours it goes to the end of the calculation, when that has only one. */
  insertFunction(
    func: CalculationFunction,
    inNode?: GraphNode,
    inNodeOutputIndex?: number,
    outNode?: GraphNode,
    outNodeInputIndex?: number,
    atPos?: Position,
    sourceOutputType = this.sourceOutputType,
  ): FunctionNode {
    const graph = this.editableGraph;
    const { outputNodes, functionNodes } = graph;
    const onlyOutput = outputNodes.length === 1 ? outputNodes[0] : undefined;
    const node = graph.insertFunction(
      this,
      func,
      inNode ?? (onlyOutput && functionNodes.at(-1)),
      inNodeOutputIndex,
      outNode ?? onlyOutput,
      outNodeInputIndex,
      sourceOutputType,
    );
    if (atPos) node.layout.setPosition(atPos.x, atPos.y);
    return this.afterEdit(node, { type: 'graph changed', clearSelected: false });
  }

  /** Nodes that are no functions stay. */
  replaceFunction(node: GraphNode, func: CalculationFunction): GraphNode {
    if (!isFunctionNode(node)) return node;
    const replacement = this.editableGraph.replaceFunction(this, node, func, this.sourceOutputType);
    return this.afterEdit(replacement, { type: 'graph changed', clearSelected: false });
  }

  readonly remove = (node: GraphNode, maintainConnections?: boolean): GraphNode => {
    const graph = this.editableGraph;
    if (isSourceNode(node)) {
      const index = graph.sourceNodes.indexOf(node);
      this.inputSources = this.inputSources.filter((_source, i) => i !== index);
    }
    graph.removeNode(node, maintainConnections);
    this.onChange({ type: 'graph changed' });
    return node;
  };

  // Connections. The diagram's view holds these as callbacks.

  readonly connect = (from: GraphNode, output: number, to: GraphNode, input: number): void => {
    this.editableGraph.addConnection(from, output, to, input);
    this.onChange({ type: 'graph changed' });
  };
  readonly disconnect = (from: GraphNode, output: number, to: GraphNode, input: number): void => {
    this.editableGraph.removeConnection(from, output, to, input);
    this.onChange({ type: 'graph changed' });
  };
  readonly rerouteConnection = (...connection: Parameters<CalculationGraphModel['rerouteConnection']>): void => {
    this.editableGraph.rerouteConnection(...connection);
    this.onChange({ type: 'graph changed' });
  };

  /** Leads a connection through a function that stands alone, if that takes what the connection carries. */
  putBetween(node: GraphNode, from: GraphNode, output: number, to: GraphNode, input: number): void {
    if (!isFunctionNode(node)) return;
    const graph = this.editableGraph;
    const taking = graph.firstMatchingOutputOfType(node.state.func, from, this.sourceOutputType, output);
    if (taking < 0) return;
    graph.addConnection(from, output, node, taking);
    graph.addConnection(node, 0, to, input);
    graph.traits.placeInsertedNode?.(graph.nodes, from, node, to);
    this.onChange({ type: 'graph changed' });
  }

  // Inputs and parameters, by the names of their nodes

  getInputInfo(inputName: string): InputInfo {
    const node = this.graph.find(inputName);
    if (!node || !isInputNode(node)) return {};
    const { description } = node.state;
    if (!isParameterNode(node)) return { description };
    const { numberType, default: value, range } = node.state;
    return { description, numberType, default: value, range };
  }
  setInputInfo(inputName: string, info: InputInfo): void {
    const node = this.requireInput(inputName, 'parameter');
    if (isSourceNode(node)) node.state.updateInfo(info.description);
    else node.state.updateInfo(info.description, info.numberType, info.default, info.range);
    this.onChange({ type: 'input changed' });
  }
  setInputName(inputName: string, newName: string): void {
    const node = this.requireInput(inputName, 'parameter');
    node.state.updateName(makeUniqueNameForNode(this.editableGraph, newName, node));
    if (isParameterNode(node)) node.state.nameSetByUser = true;
    this.onChange({ type: 'input changed' });
  }
  setInputDefaultValue(inputName: string, value: ParameterValue): void {
    this.requireInput(inputName, 'input').state.setDefaultValue(value);
    this.onChange({ type: 'input changed' });
  }
  setParameterValue(parameterName: string, value: ParameterValue): void {
    const node = this.editableGraph.find(parameterName);
    if (node && isParameterNode(node)) node.state.updateDefaultValue(value, false);
    this.onChange({ type: 'input changed' });
  }
  setFunctionParameterValue(state: FunctionNodeState, parameterName: string, value: ParameterValue): void {
    state.setParameterValue(parameterName, value);
    this.parameterChanged(state, parameterName, value);
  }
  setFunctionParameterValueByIndex(
    state: FunctionNodeState,
    index: number,
    value: ParameterValue,
  ): ParameterRecord | undefined {
    const parameter = state.setParameterValueByIndex(index, value);
    if (parameter) this.parameterChanged(state, parameter.name, value);
    return parameter;
  }

  disableAutoLayout(): void {
    this.autoLayout = false;
  }

  private parameterChanged(state: FunctionNodeState, name: string, value: ParameterValue): void {
    const parameterName = state.makeUniqueParamName(name);
    this.onChange({ type: 'input changed', parameterName, value, funcNodeState: state });
  }

  private requireInput(name: string, kind: 'parameter' | 'input'): SourceNode | ParameterNode {
    const node = this.editableGraph.find(name);
    if (!node || !isInputNode(node)) throw new Error(`There is no ${kind} node named: ${name}`);
    return node;
  }

  private placed<Node extends GraphNode>(node: Node, atPos?: Position, clearSelected?: false): Node {
    if (atPos) {
      node.layout.setPosition(atPos.x, atPos.y);
      this.autoLayout = false;
    }
    return this.afterEdit(node, { type: 'graph changed', ...(clearSelected === false && { clearSelected }) });
  }
}
