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
import type { DiagramNode } from 'libs/diagram/diagram-node';
import {
  type ClickHandlerDescriptor,
  defaultDiagramTraits,
  extentOfNodes,
  type IDiagramTraits,
  type NotchPositioning,
} from 'libs/diagram/diagram-traits';
import { DiagramColumns, fixupNodePositionsForNoOverlap } from 'libs/diagram/layout/diagram-columns';
import { Pos2d } from 'libs/geometry';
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
  isInputNode,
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
} from './graph-node-model';
import { isInputParamASource } from './input-param-types';
import { nodeHeight } from './node-types/traits/node-height';

/** What is dragged into a calculation: a function, or an empty node of one of the other kinds. */
export type DraggingEntity = CalculationFunction | 'source' | 'parameter' | 'output';

export const isDraggedFunction = (entity: unknown): entity is CalculationFunction =>
  isCalculationFunctionDescriptor(entity);

type CalculationTraits = IDiagramTraits<GraphNode>;

const { kCalcParamUnknown, kCalcParamNumber, kCalcParamSource } = CalcParamAttributes;
/**
 * Attributes may carry other bits above the lowest eight. Masking them keeps two ends from
 * matching merely because they share such a bit.
 */
const kCalcParamTypesMask = 255;

/** The bits of what comes out of an end, or of what it takes. */
function getConnectionEndType(end: ConnectionEnd): number {
  const node = end.node as GraphNode;
  // Sources give signals and outputs take them, so both answer the same bits, whichever end is
  // asked about.
  if (isSourceNode(node) || isOutputNode(node)) return kCalcParamSource;
  if (node.type === GraphNodeTypes.Number) return kCalcParamNumber;
  if (!isFunctionNode(node)) return kCalcParamUnknown;
  // Whatever comes out of a function is a signal. What goes in depends on the input, and a slot
  // that the function lacks counts as unknown.
  if (end.connectionEndType === 'origin') return kCalcParamSource;
  return node.state.func.inputs[end.index]?.attributes ?? kCalcParamUnknown;
}

function notchPositioning(node: GraphNode, isLite = false): NotchPositioning {
  // The rows are measured once, when this is called, while the node's position is read at each
  // request. The result therefore follows a node that moves, but has to be made anew when its rows
  // change.
  const rows = {
    left: getNodeInputYPositions(node, isLite),
    right: getNodeOutputYPositions(node, nodeHeight(node, isLite), isLite),
  };
  // Relative to the top of the node, whereas position below answers in coordinates of the diagram.
  // A row that does not exist is treated as lying at 0.
  const getNotch = (side: 'left' | 'right', index: number) => getNotchTopAndBottomY(rows[side][index] ?? 0, node);
  const position = (side: 'left' | 'right', index: number): Pos2d => {
    const { top, bottom } = getNotch(side, index);
    const edge = node.layout.x + (side === 'right' ? getNodeWidth(node) : 0);
    // Vertically this is the middle of the notch: for one from 26 to 43 in a node at y 200, it is
    // 234.5.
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
    // Outputs are offered even when connected, since one output may feed several nodes. Inputs are
    // offered while they are open and take a signal.
    return [...outputs.map((_output, index) => output(index)), ...unassignedSources(node).map(input)];
  }
  // An output has one input, so once connected it has nothing left to offer.
  if (isOutputNode(node)) return node.inputs.length > 0 ? [] : [input(0)];
  return [output(0)];
}

function nodeContentPadding(node: GraphNode) {
  const { left, right, top, bottom } = defaultDiagramTraits().nodeContentPadding(node);
  // Halves the padding of a connected node before adding room for the drag gripper: a padding of
  // 10 becomes 5 plus the gripper, against 10 plus the gripper for an open node.
  const besideConnections = (padding: number, isConnected: boolean) =>
    (isConnected ? padding / 2 : padding) + kNodeDragGripperPadding;
  if (isSourceNode(node)) {
    // The gripper's room is on the left of a source and on the right of an output, in each case
    // the side away from the connection.
    return { left: besideConnections(left, node.outputs.length > 0), right: right / 2, top, bottom };
  }
  if (isOutputNode(node)) return { left, right: besideConnections(right, node.inputs.length > 0), top, bottom };
  return { left, right: isParameterNode(node) ? right / 2 : right, top, bottom };
}

/** Nodes have the colours of their signals. */
export function calculationGraphTraitsBase(): CalculationTraits {
  // The colour of an assigned signal goes before the theme. Functions get an empty text, which
  // nodeBorderStyle turns into no style at all.
  function nodeBorderColor(node: GraphNode): string {
    const signal = isSourceNode(node) || isOutputNode(node) ? node.state.signal : undefined;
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
    // Wrapped so that one argument is passed on. Handed directly to something like map, nodeHeight
    // would take the index for its second parameter, the flag for compact diagrams. The row
    // functions below are wrapped for the same reason.
    nodeHeight: node => nodeHeight(node),
    extent: nodes => extentOfNodes(nodes, getNodeWidth, node => nodeHeight(node)),
    layoutColumnWidth,
    performCustomPostLayoutFixups(nodes) {
      // Refers to this very object, even after another set of traits has spread it. A set that
      // overrides sizes is not seen here and needs its own fixup, as the compact one has.
      fixupNodePositionsForNoOverlap(nodes, traits as IDiagramTraits);
      // Runs after the overlaps are resolved and shifts all nodes alike, which keeps their
      // distances while leaving a margin at the top left.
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

    notchPositioning: node => notchPositioning(node),
    inputYPositions: node => getNodeInputYPositions(node),
    outputYPositions: node => getNodeOutputYPositions(node, nodeHeight(node)),
    clickHandlersForNode,
    // Two ends fit if they share at least one type bit. An input that takes both signals and
    // numbers thus accepts either.
    connectionTypesMatch: (a, b) => (getConnectionEndType(a) & getConnectionEndType(b) & kCalcParamTypesMask) !== 0,

    // A number cannot go through a function.
    canDropEntityOntoConnection: (entity, { origin }) => isDraggedFunction(entity) && !isParameterNode(origin),
    canDropEntityOntoNode: (entity, node) => isFunctionNode(node) && isDraggedFunction(entity),
    // Sources, parameters and outputs answer undefined, so they offer nothing to drag.
    nodeAsDragSource: node => (isFunctionNode(node) ? node.state.func : undefined),
  };
  return traits;
}

/** Always more than the value. */
export const chunkedSize = (value: number, step = 1000): number => (Math.floor(value / step) + 1) * step;

/** For the editor. Its measures seldom change while the calculation grows. */
export const calculationGraphTraits = (): CalculationTraits => ({
  ...calculationGraphTraitsBase(),
  width(nodes) {
    // Reads extent through this, so an overriding extent is respected, but the method must be
    // called on its object. An extent of 999 gives 1000, and one of exactly 1000 gives 2000.
    return chunkedSize(this.extent(nodes).w);
  },
  height(nodes) {
    return chunkedSize(this.extent(nodes).h);
  },
});

/** For one node outside a calculation: that of a function, or one that is being dragged in. */
export const calculationGraphActiveFunctionTraits = (): CalculationTraits => ({
  ...calculationGraphTraitsBase(),
  selectableEntities: false,
  scrollableView: false,
});

/** For a row of nodes, out of which one can be dragged. */
export const calculationGraphPaletteTraits = (): CalculationTraits => ({
  ...calculationGraphActiveFunctionTraits(),
  nodeWidth: node => 0.8 * getNodeWidth(node),
});

const kLiteGapBetweenNodes = 0.8 * kDiagramDefaultNodesGap;

/**
 * For a calculation of one function, between the signals that it takes and those that it makes: a compact diagram that the
 * user cannot rearrange. Arrows stand for the connections.
 */
export function liteCalculationGraphTraits(): CalculationTraits {
  // Height, extent, rows and notches below must all use the compact measure. If one kept the base
  // version, connections and nodes would no longer line up.
  const heightOf = (node: GraphNode): number => nodeHeight(node, true);
  // Worked out once without a real node and shared by all nodes of the diagram; those that are not
  // functions get half of it at the sides.
  const padding = defaultDiagramTraits().nodeContentPadding({} as DiagramNode);
  const traits: CalculationTraits = {
    ...calculationGraphTraitsBase(),
    interactive: false,
    selectableEntities: false,
    scrollableView: false,
    defaultXGapBetweenNodes: kLiteGapBetweenNodes,
    nodeConnectionStyle: 'flow indicator',
    // Without a function, the arrow of the output is enough.
    nodeShowDataFlowIndicators: node =>
      isOutputNode(node) || (isInputNode(node) && node.outputs.some(to => isFunctionNode(to.node))),
    nodeHeight: heightOf,
    extent: nodes => extentOfNodes(nodes, getNodeWidth, heightOf),
    notchPositioning: node => notchPositioning(node, true),
    inputYPositions: node => getNodeInputYPositions(node, true),
    outputYPositions: node => getNodeOutputYPositions(node, heightOf(node), true),
    nodeContentPadding: node =>
      isFunctionNode(node) ? padding : { ...padding, left: padding.left / 2, right: padding.right / 2 },
    // Replaces the base fixup, which would space the nodes apart and add a margin. It is given the
    // compact traits, so that their sizes and gap are used.
    performCustomPostLayoutFixups: nodes => placeBesideFunction(nodes, traits),
  };
  return traits;
}

/** Columns stand close together, and each signal level with its row of the function. */
function placeBesideFunction(nodes: readonly GraphNode[], traits: CalculationTraits): void {
  // Columns are placed from the left, each after the widest node of the one before: with widths of
  // 100 and 60 and a gap of 40, they begin at 0, 140 and 240. The heights from the layout are kept
  // for now.
  let x = 0;
  for (const column of DiagramColumns.columns(nodes, traits as IDiagramTraits)) {
    const inColumn = nodes.filter(node => traits.nodeColumnIndex(node) === column);
    for (const { layout } of inColumn) layout.setPosition(x, layout.y);
    x += Math.max(...inColumn.map(traits.nodeWidth)) + traits.defaultXGapBetweenNodes;
  }
  const functions = nodes.filter(isFunctionNode);
  const [func] = functions;
  // Of several functions, none has all signals beside it.
  if (!func || functions.length > 1) return;
  // Must come before the signals are placed: put uses notch positions relative to the function as
  // if they were absolute, which holds while its y is 0.
  func.layout.setPosition(func.layout.x, 0);
  const put = (node: GraphNode, side: 'left' | 'right', row: number): void => {
    // Centres the node on the row. For a notch from 26 to 43 and a node 34 high, y is (69 − 34) /
    // 2 = 17.5, so both have their middle at 34.5.
    const { top, bottom } = notchPositioning(func, true).getNotchTopAndBottomY(side, row);
    node.layout.setPosition(node.layout.x, (top + bottom - traits.nodeHeight(node)) / 2);
  };
  for (const input of nodes.filter(isInputNode)) {
    // The first recorded connection to the function decides, so a signal that feeds two inputs
    // stands beside one of them. The record belongs to the signal, hence index is the function's
    // row. A node that is not connected to the function keeps its height from the layout.
    const to = input.outputs.find(({ node }) => node === func);
    if (to) put(input, 'left', to.index);
  }
  for (const output of nodes.filter(isOutputNode)) {
    // Here index is the function's output slot, which is its row on the right.
    const from = output.inputs.find(({ node }) => node === func);
    if (from) put(output, 'right', from.index);
  }
}
