/** Function states, and nodes that belong to no graph, as those that a user drags into one. */
import type { CalculationFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import { CalculationGraphNode } from '../calculation-graph-node';
import { type GraphNode, GraphNodeTypes } from '../calculation-graph-types';
import { ArithmeticFunctionNodeState, type FunctionNodeOptions, FunctionNodeState } from './function-node-state';
import { OutputNodeState } from './output-node-state';
import { ParameterNodeState } from './parameter-node-state';
import { SourceNodeState } from './source-node-state';

/**
 * The exact name of the function decides the class. The default host is a new empty object for
 * each call, so states made without a host do not share one.
 */
export const makeFunctionNodeState = (
  func: CalculationFunction,
  options: FunctionNodeOptions = {},
  host: object = {},
  uniqueName = func.name,
): FunctionNodeState =>
  new (func.name === 'Arithmetic' ? ArithmeticFunctionNodeState : FunctionNodeState)(host, uniqueName, func, options);

/** Of the nodes that feed it, only the first hears of it. */
export function makeFunctionNode(func: CalculationFunction, inputs: GraphNode['inputs'] = []): CalculationGraphNode {
  // Links the nodes in both directions: the new node gets its inputs, and the first feeding node
  // gets an entry in its outputs. The caller's node is thus changed too. With no inputs the second
  // step is skipped.
  const node = new CalculationGraphNode(GraphNodeTypes.Function, makeFunctionNodeState(func));
  node.inputs = inputs;
  inputs[0]?.node.outputs.push({ node, index: 0, ownIndex: 0 });
  return node;
}
/**
 * Like the two makers below, it gives each call a node, a state and an empty host of its own, so
 * one dragged node does not affect the next.
 */
export const makeEmptySourceNode = (): CalculationGraphNode =>
  new CalculationGraphNode(GraphNodeTypes.Source, new SourceNodeState({}, 'Source'));
export const makeEmptyParameterNode = (): CalculationGraphNode =>
  new CalculationGraphNode(GraphNodeTypes.Parameter, new ParameterNodeState({}, 'Parameter'));
export const makeEmptyOutputNode = (): CalculationGraphNode =>
  new CalculationGraphNode(GraphNodeTypes.Output, new OutputNodeState({}, 'Output'));
