/*
 * Answers two questions about the connections of a node: whether an input slot is taken, and which
 * signal name an output asks for.
 */
import { type GraphNode, isFunctionNode, type OutputNode } from './calculation-graph-types';

export const inputHasConnection = (node: GraphNode, inputIndex: number): boolean =>
  node.inputs.some(({ ownIndex }) => ownIndex === inputIndex);

/** "explicit": what the user asked for. "inherited": what the function that feeds the output asks for. */
export type NameDeclaration = 'explicit' | 'inherited';

export function queryRequestedSignalName(node: OutputNode, declaration: NameDeclaration): string | undefined {
  if (declaration === 'explicit') return node.state.requestedSignalName;
  // The first function found decides, even if it asks for no name; sources and parameters are
  // passed over.
  for (const { node: origin, index } of node.inputs) {
    if (!isFunctionNode(origin)) continue;
    const output = origin.state.func.outputs?.[index];
    return output?.requestedSignalName ?? output?.___inherited___?.requestedSignalName;
  }
  return undefined;
}

/**
 * An empty explicit name counts as none and gives way to the inherited one.
 */
export const getRequestedSignalName = (node: OutputNode): string | undefined =>
  queryRequestedSignalName(node, 'explicit') || queryRequestedSignalName(node, 'inherited');
