import type { DiagramNode } from 'libs/diagram/diagram-node';
import type { FunctionNodeState } from './node-types/function-node-state';
import type { OutputNodeState } from './node-types/output-node-state';
import type { ParameterNodeState } from './node-types/parameter-node-state';
import type { SourceNodeState } from './node-types/source-node-state';

/** Those of sources, numbers and texts stand in calculation texts, too; the engine knows a source by its one. */
export const GraphNodeTypes = {
  Source: 'source',
  Parameter: 'parameter',
  Number: 'number',
  String: 'string',
  Function: 'function',
  Output: 'output',
  /** There only while a diagram is laid out. */
  HiddenRoot: 'hidden root',
} as const;

export type CalculationNodeState = SourceNodeState | ParameterNodeState | FunctionNodeState | OutputNodeState;
export type GraphNode = DiagramNode<CalculationNodeState>;

export type SourceNode = GraphNode & { state: SourceNodeState };
export type ParameterNode = GraphNode & { state: ParameterNodeState };
export type FunctionNode = GraphNode & { state: FunctionNodeState };
export type OutputNode = GraphNode & { state: OutputNodeState };

type Typed = { type: string };
const { Source, Parameter, Number: kNumber, String: kString, Function: kFunction, Output } = GraphNodeTypes;
const kParameterTypes: readonly string[] = [Parameter, kNumber, kString];

export const isSourceNode = (node: Typed): node is SourceNode => node.type === Source;
export const isParameterNode = (node: Typed): node is ParameterNode => kParameterTypes.includes(node.type);
export const isInputNode = (node: Typed): node is SourceNode | ParameterNode =>
  isSourceNode(node) || isParameterNode(node);
export const isFunctionNode = (node: Typed): node is FunctionNode => node.type === kFunction;
export const isOutputNode = (node: Typed): node is OutputNode => node.type === Output;

/** Whether function nodes give their numbers variables, which a stimulus can change while it plays. */
export enum BuildCalcOptions {
  kDefault = 0,
  kCreateVariablesAsNeeded = 1,
}

/** Bits. */
export enum FunctionParamOptions {
  kDefault = 0,
  kCreateVariable = 1,
  kUseOutputScaling = 2,
  kIsInputArgument = 4,
  kIsLegacyIsoStimCurrent = 8,
  kIsLegacyIsoStimPulseWidth = 16,
}
