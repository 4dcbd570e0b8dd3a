/** What the model of a calculation's graph asks of its domain. The traits for views add to this. */
import { generateUniqueName, kAppendNumberPolicy } from 'libs/chart-dataset/generate-unique-name';
import { kDiagramDefaultNodesGap, kNotchWidth } from 'libs/diagram/components/diagram-constants';
import type { IDiagramModelTraits } from 'libs/diagram/diagram-interfaces';
import type { DiagramNode } from 'libs/diagram/diagram-node';
import { adjustPosForNewOutput, makeSpaceForNewOutput } from 'libs/diagram/layout/place-node';
import { type GraphNode, GraphNodeTypes, isOutputNode } from './calculation-graph-types';
import { getNodeWidth } from './graph-node-model';
import { nodeHeight } from './node-types/traits/node-height';

export const kDefaultParameterName = 'Parameter';

const kNames: Readonly<Record<string, string>> = {
  [GraphNodeTypes.Function]: 'Function',
  [GraphNodeTypes.Output]: 'Output',
  [GraphNodeTypes.Source]: 'Source',
};

export interface CalculationGraphModelTraits extends IDiagramModelTraits<GraphNode> {
  /** Where a function goes that was put behind a node, or between two. Without it, it stays at the corner. */
  placeInsertedNode?(nodes: readonly GraphNode[], before: GraphNode, inserted: GraphNode, after?: GraphNode): void;
}

/** From a node to one that is put behind it. */
export const layoutColumnWidth = (node: GraphNode): number =>
  getNodeWidth(node) + kNotchWidth + kDiagramDefaultNodesGap;

const kSizes = { layoutColumnWidth, nodeWidth: getNodeWidth, nodeHeight } as {
  [size in 'layoutColumnWidth' | 'nodeWidth' | 'nodeHeight']: (node: DiagramNode) => number;
};

export const kCalculationGraphModelTraits: CalculationGraphModelTraits = {
  defaultNameForNewNode: (type, nodes) =>
    generateUniqueName(
      kNames[type] ?? kDefaultParameterName,
      nodes.map(({ state }) => state.displayName),
      kAppendNumberPolicy,
    ),
  containsErrors: nodes => nodes.some(({ state }) => Boolean(state.error)),
  connectedOutputNodes: nodes => nodes.filter(node => isOutputNode(node) && node.inputs.length > 0).length,
  disconnectedOutputNodes: nodes => nodes.filter(node => isOutputNode(node) && node.inputs.length === 0).length,
  placeInsertedNode(nodes, before, inserted, after) {
    adjustPosForNewOutput(nodes, before, inserted, after, kSizes);
    if (after) makeSpaceForNewOutput(after, kSizes);
  },
};

/** The name itself, unless another node of the graph bears it. */
export const makeUniqueNameForNode = (
  graph: { nodes: readonly GraphNode[] },
  desiredName: string,
  node?: GraphNode,
): string =>
  generateUniqueName(
    desiredName,
    graph.nodes.filter(other => other !== node).map(({ state }) => state.displayName),
    kAppendNumberPolicy,
  );
