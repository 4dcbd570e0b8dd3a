/**
 * How large the nodes of calculations are and where their rows and notches lie: a function has a header, a row for each of
 * its inputs, then one for each output. Rows begin below the header; the others have one notch at half their height.
 */
import { getActiveTheme } from 'app/theme/active-theme';
import {
  kDiagramFontSize,
  kNodeBottomVerticalPadding,
  kNodeContentLeftPadding,
  kNodeContentRightPadding,
  kNodeDragGripperPadding,
  kNodeHeaderInnerVerticalPadding,
  kNodeInnerVerticalPadding,
  kNodeWidth,
  kNotchHeight,
  kTextHeight,
} from 'libs/diagram/components/diagram-constants';
import type { FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import { lookupOrMeasureCharWithPixels } from 'libs/varn-dom/index';
import {
  kArithmeticNodeHeaderHeight,
  kInlineParameterBottomPadding,
  kInlineParameterValue,
  kOutputNodeHeight,
  kParameterNodeHeight,
  kParamValueWidth,
  kSourceNodeHeight,
  kTextParamValueWidth,
} from './calculation-graph-constants';
import {
  type GraphNode,
  GraphNodeTypes,
  isFunctionNode,
  isOutputNode,
  isParameterNode,
  isSourceNode,
} from './calculation-graph-types';
import { isInputParamANumber, isInputParamASource, isInputParamAString } from './input-param-types';
import type { FunctionNodeState } from './node-types/function-node-state';

const kStimulatorVariant = 'stimulator';
const kMaxTitleWidth = 100;
const kMaxLabelWidth = 120;

/** The others have a name and a notch only. */
export const hasValueControl = ({ attributes }: FunctionInput): boolean =>
  isInputParamANumber(attributes) || isInputParamAString(attributes);
const isSourceOnly = ({ attributes }: FunctionInput): boolean =>
  isInputParamASource(attributes) && !isInputParamANumber(attributes);

export function getNodeWidth(node: GraphNode): number {
  if (isFunctionNode(node)) return functionNodeWidth(node.state);
  if (isParameterNode(node)) return kNodeWidth + kNodeDragGripperPadding + 4;
  return isSourceNode(node) || isOutputNode(node) ? kNodeWidth + kNodeDragGripperPadding : 0;
}

export function functionNodeWidth({ func, nodeVariant }: FunctionNodeState): number {
  const isStimulator = nodeVariant === kStimulatorVariant;
  const charWidth = lookupOrMeasureCharWithPixels(`${kDiagramFontSize}px`);
  const title = isStimulator ? (func.description ?? func.name) : func.name;
  const valueWidths = func.inputs
    .filter(input => input.attributes !== 4)
    .map(({ type }) => (type === 'string' ? kTextParamValueWidth : kParamValueWidth));
  const longestName = Math.max(0, ...func.inputs.map(({ name }) => name.length));
  const labelWidth = Math.min(kMaxLabelWidth, 4 + charWidth * longestName);
  const content = Math.max(
    Math.min(kMaxTitleWidth, charWidth * title.length),
    Math.max(0, ...valueWidths) + labelWidth,
  );
  return Math.max(isStimulator ? 180 : 110, kNodeContentLeftPadding + kNodeContentRightPadding + content);
}

export function getNodeHeaderHeight(node: GraphNode): number {
  if (isFunctionNode(node) && node.state.isArithmetic) return kArithmeticNodeHeaderHeight;
  const lines = !isFunctionNode(node) ? 0 : node.state.nodeVariant === kStimulatorVariant ? 1.5 : 1;
  return kNodeHeaderInnerVerticalPadding * (lines + 1) + kTextHeight * lines;
}

export function nodeHeight(node: GraphNode): number {
  if (isSourceNode(node)) return kSourceNodeHeight;
  if (isParameterNode(node)) return kParameterNodeHeight;
  if (isOutputNode(node)) return kOutputNodeHeight;
  return isFunctionNode(node) ? functionNodeHeight(node) : 0;
}

function functionNodeHeight(node: GraphNode & { state: FunctionNodeState }): number {
  const { func, isArithmetic } = node.state;
  const outputs = isArithmetic ? 0 : (func.outputs?.length ?? 0);
  const textRows = func.inputs.filter(isSourceOnly).length + outputs;
  const valueRows = func.inputs.filter(hasValueControl).length;
  return (
    getNodeHeaderHeight(node) +
    kNodeBottomVerticalPadding +
    kNodeInnerVerticalPadding +
    textRows * rowHeight(node, false) +
    valueRows * rowHeight(node, true)
  );
}

const rowHeight = (node: GraphNode, hasValue: boolean): number =>
  hasValue || (isFunctionNode(node) && node.state.isArithmetic)
    ? kInlineParameterValue + kInlineParameterBottomPadding
    : kTextHeight;

/** The top of each input's row, from the lower edge of the header. */
export function getNodeInputYPositions(node: GraphNode): number[] {
  if (isSourceNode(node) || isParameterNode(node)) return [];
  if (!isFunctionNode(node)) return [kNodeInnerVerticalPadding];
  let y = kNodeInnerVerticalPadding;
  return node.state.func.inputs.map(input => {
    const top = y;
    y += rowHeight(node, hasValueControl(input));
    return top;
  });
}

export function getNodeOutputYPositions(node: GraphNode): number[] {
  if (isSourceNode(node) || isParameterNode(node)) return [kNodeInnerVerticalPadding];
  if (!isFunctionNode(node)) return [];
  const { func, isArithmetic } = node.state;
  if (isArithmetic) return [nodeHeight(node) / 2 - getNodeHeaderHeight(node) - kTextHeight / 2];
  const inputsEnd = func.inputs.reduce(
    (y, input) => y + rowHeight(node, hasValueControl(input)),
    kNodeInnerVerticalPadding,
  );
  return (func.outputs ?? []).map((_output, i) => inputsEnd + i * kTextHeight);
}

/** Of the band in which a row's notch lies, from the node's top. */
export function getNotchTopAndBottomY(rowTop: number, node: GraphNode): { top: number; bottom: number } {
  if (!isFunctionNode(node)) {
    const middle = nodeHeight(node) / 2;
    return { top: middle - kNotchHeight / 2, bottom: middle + kNotchHeight / 2 };
  }
  const top = getNodeHeaderHeight(node) + rowTop + 1;
  return { top, bottom: top + kTextHeight + 1 };
}

/** Of the band above a function, and of what stands for a kind of node in texts. */
export function getHeaderColorForNodeType(type: string): string {
  const theme = getActiveTheme();
  switch (type) {
    case GraphNodeTypes.String:
    case GraphNodeTypes.Number:
      return theme.parameterColor;
    case GraphNodeTypes.Function:
      return theme.functionHeaderBgColor;
    case GraphNodeTypes.Output:
      return theme.outputColor;
    case GraphNodeTypes.Source:
      return theme.sourceColor;
    default:
      throw new Error('unexpected node type');
  }
}
