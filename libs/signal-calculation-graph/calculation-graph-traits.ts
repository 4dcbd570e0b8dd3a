/** What calculations answer to the diagrams that show them. */
import { getActiveTheme } from 'app/theme/active-theme';
import { CalcParamAttributes } from 'engine/protocol/enums';
import { rgbToHex } from 'libs/color/utility';
import {
  kBorderRadiusPix,
  kDiagramDefaultNodesGap,
  kLineAnchorRadius,
  kNodeDragGripperPadding,
  kNotchWidth,
} from 'libs/diagram/components/diagram-constants';
import type { ConnectionEnd } from 'libs/diagram/diagram-connection';
import {
  type ClickHandlerDescriptor,
  defaultDiagramTraits,
  extentOfNodes,
  type IDiagramTraits,
  type NotchPositioning,
} from 'libs/diagram/diagram-traits';
import { fixupNodePositionsForNoOverlap } from 'libs/diagram/layout/diagram-columns';
import { Pos2d } from 'libs/geometry';
import { hasCalculationDefinitionSignalsAccess } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import {
  type CalculationFunction,
  isCalculationFunctionDescriptor,
} from 'libs/signal-calculation-functions/calculation-function-types';
import { kBorderArithRadiusPix } from './calculation-graph-constants';
import { kCalculationGraphModelTraits, layoutColumnWidth } from './calculation-graph-model-traits';
import { inputHasConnection } from './calculation-graph-queries';
import {
  type FunctionNode,
  type GraphNode,
  GraphNodeTypes,
  isFunctionNode,
  isOutputNode,
  isParameterNode,
  isSourceNode,
} from './calculation-graph-types';
import {
  getHeaderColorForNodeType,
  getNodeHeaderHeight,
  getNodeInputYPositions,
  getNodeOutputYPositions,
  getNodeWidth,
  getNotchTopAndBottomY,
  nodeHeight,
} from './graph-node-model';
import { isInputParamASource } from './input-param-types';

/** What is dragged into a calculation: a function, or an empty node of one of the other kinds. */
export type DraggingEntity = CalculationFunction | 'source' | 'parameter' | 'output';

export const isDraggedFunction = (entity: unknown): entity is CalculationFunction =>
  isCalculationFunctionDescriptor(entity);

type CalculationTraits = IDiagramTraits<GraphNode>;

const { kCalcParamUnknown, kCalcParamNumber, kCalcParamSource } = CalcParamAttributes;
const kCalcParamTypesMask = 255;

/** The bits of what comes out of an end, or of what it takes. */
function getConnectionEndType(end: ConnectionEnd): number {
  const node = end.node as GraphNode;
  if (isSourceNode(node) || isOutputNode(node)) return kCalcParamSource;
  if (node.type === GraphNodeTypes.Number) return kCalcParamNumber;
  if (!isFunctionNode(node)) return kCalcParamUnknown;
  if (end.connectionEndType === 'origin') return kCalcParamSource;
  return node.state.func.inputs[end.index]?.attributes ?? kCalcParamUnknown;
}

function notchPositioning(node: GraphNode): NotchPositioning {
  const rows = { left: getNodeInputYPositions(node), right: getNodeOutputYPositions(node) };
  const getNotch = (side: 'left' | 'right', index: number) => getNotchTopAndBottomY(rows[side][index] ?? 0, node);
  const position = (side: 'left' | 'right', index: number): Pos2d => {
    const { top, bottom } = getNotch(side, index);
    const edge = node.layout.x + (side === 'right' ? getNodeWidth(node) : 0);
    return Pos2d.from(edge + kNotchWidth / 2 - kLineAnchorRadius / 2 - 1, node.layout.y + (top + bottom) / 2);
  };
  return {
    getNotchTopAndBottomY: getNotch,
    getInputPosition: index => position('left', index),
    getOutputPosition: index => position('right', index),
  };
}

/** The function's inputs that take a signal and have none. */
export const unassignedSources = (node: FunctionNode): number[] =>
  node.state.func.inputs.flatMap(({ attributes }, index) =>
    isInputParamASource(attributes) && !inputHasConnection(node, index) ? [index] : [],
  );

function clickHandlersForNode(node: GraphNode, positioning: NotchPositioning): ClickHandlerDescriptor[] {
  const input = (index: number): ClickHandlerDescriptor => ({
    pos: positioning.getInputPosition(index),
    index,
    type: 'input',
  });
  const output = (index: number): ClickHandlerDescriptor => ({
    pos: positioning.getOutputPosition(index),
    index,
    type: 'output',
  });
  if (isFunctionNode(node)) {
    const { outputs = [] } = node.state.func;
    return [...outputs.map((_output, index) => output(index)), ...unassignedSources(node).map(input)];
  }
  if (isOutputNode(node)) return node.inputs.length > 0 ? [] : [input(0)];
  return [output(0)];
}

function nodeContentPadding(node: GraphNode) {
  const { left, right, top, bottom } = defaultDiagramTraits().nodeContentPadding(node);
  const besideConnections = (padding: number, isConnected: boolean) =>
    (isConnected ? padding / 2 : padding) + kNodeDragGripperPadding;
  if (isSourceNode(node)) {
    return { left: besideConnections(left, node.outputs.length > 0), right: right / 2, top, bottom };
  }
  if (isOutputNode(node)) return { left, right: besideConnections(right, node.inputs.length > 0), top, bottom };
  return { left, right: isParameterNode(node) ? right / 2 : right, top, bottom };
}

/** For the editor. The definition knows the signals whose colours the nodes have. */
export function calculationGraphTraits(definition?: object): CalculationTraits {
  function nodeBorderColor(node: GraphNode): string {
    const signal = hasCalculationDefinitionSignalsAccess(definition)
      ? definition.signalForNode(node.state.displayName)
      : undefined;
    if (signal) return rgbToHex(signal.color);
    const theme = getActiveTheme();
    if (isParameterNode(node)) return theme.parameterColor;
    if (isSourceNode(node)) return theme.sourceColor;
    return isOutputNode(node) ? theme.outputColor : '';
  }
  const traits: CalculationTraits = {
    ...defaultDiagramTraits(),
    ...kCalculationGraphModelTraits,
    nodeWidth: getNodeWidth,
    nodeHeight,
    extent: nodes => extentOfNodes(nodes, getNodeWidth, nodeHeight),
    layoutColumnWidth,
    performCustomPostLayoutFixups(nodes) {
      fixupNodePositionsForNoOverlap(nodes, traits as IDiagramTraits);
      for (const { layout } of nodes) layout.setPositionFromDelta(kDiagramDefaultNodesGap, kDiagramDefaultNodesGap);
    },

    nodeContentPadding,
    nodeHasHeader: node => isFunctionNode(node) && !node.state.isArithmetic,
    nodeHeaderHeight: getNodeHeaderHeight,
    nodeHeaderColor: ({ type }) => getHeaderColorForNodeType(type),
    nodeBorderRadius: node =>
      isFunctionNode(node) && node.state.isArithmetic ? kBorderArithRadiusPix : kBorderRadiusPix,
    nodeBorderColor,
    nodeBorderStyle(node) {
      const stroke = nodeBorderColor(node);
      return stroke ? { stroke } : {};
    },

    notchPositioning,
    inputYPositions: getNodeInputYPositions,
    outputYPositions: getNodeOutputYPositions,
    clickHandlersForNode,
    connectionTypesMatch: (a, b) => (getConnectionEndType(a) & getConnectionEndType(b) & kCalcParamTypesMask) !== 0,

    canDropEntityOntoConnection: isDraggedFunction,
    canDropEntityOntoNode: (entity, node) => isFunctionNode(node) && isDraggedFunction(entity),
  };
  return traits;
}

/** For one node outside a calculation: that of a function, or one that is being dragged in. */
export const calculationGraphActiveFunctionTraits = (): CalculationTraits => ({
  ...calculationGraphTraits(),
  selectableEntities: false,
  scrollableView: false,
});

/** For a row of nodes, out of which one can be dragged. */
export const calculationGraphPaletteTraits = (): CalculationTraits => ({
  ...calculationGraphActiveFunctionTraits(),
  nodeWidth: node => 0.8 * getNodeWidth(node),
});
