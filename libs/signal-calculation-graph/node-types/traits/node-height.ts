/** How high the nodes of calculations are. In compact diagrams, functions have room beside their rows for their signals. */
import { kNodeBottomVerticalPadding } from 'libs/diagram/components/diagram-constants';
import { type FunctionNode, type GraphNode, isFunctionNode } from '../../calculation-graph-types';
import { functionRowsHeight, getNodeHeaderHeight, getNodeHeight } from '../../graph-node-model';

export const nodeHeight = (node: GraphNode, isLite = false): number =>
  isFunctionNode(node) ? functionNodeHeight(node, isLite) : getNodeHeight(node);

export const functionNodeHeight = (node: FunctionNode, isLite = false): number =>
  getNodeHeaderHeight(node) + functionRowsHeight(node, isLite) + kNodeBottomVerticalPadding;
