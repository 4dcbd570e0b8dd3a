/**
 * How large the nodes of calculations are and where their rows and notches lie: a function has a header, a row for each of
 * its inputs, then one for each output. Rows begin below the header; the others have one notch at half their height.
 */
import { getActiveTheme } from 'app/theme/active-theme';
import {
  kDiagramFontSize,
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
  kExtraGapForLiteInputsAndOutputs,
  kInlineParameterBottomPadding,
  kInlineParameterValue,
  kNudgeFirstValueControlSpacingPixForDataFlowIndicators,
  kOutputNodeHeight,
  kParameterNodeHeight,
  kParamValueWidth,
  kSourceNodeHeight,
  kTextParamValueWidth,
} from './calculation-graph-constants';
import {
  type FunctionNode,
  type GraphNode,
  GraphNodeTypes,
  isFunctionNode,
  isOutputNode,
  isParameterNode,
  isSourceNode,
} from './calculation-graph-types';
import { isInputParamANumber, isInputParamAString } from './input-param-types';
import type { FunctionNodeState } from './node-types/function-node-state';

export { stringToCalcInputParamType } from './input-param-types';

/**
 * Functions of this variant get a wider minimum, a taller header and their description as title.
 */
const kStimulatorVariant = 'stimulator';
const kMaxTitleWidth = 100;
const kMaxLabelWidth = 120;

/** The others have a name and a notch only. */
export const hasValueControl = ({ attributes }: FunctionInput): boolean =>
  isInputParamANumber(attributes) || isInputParamAString(attributes);

/**
 * A kind of node that is not handled here gets a width of 0.
 */
export function getNodeWidth(node: GraphNode): number {
  if (isFunctionNode(node)) return functionNodeWidth(node.state);
  if (isParameterNode(node)) return kNodeWidth + kNodeDragGripperPadding + 4;
  return isSourceNode(node) || isOutputNode(node) ? kNodeWidth + kNodeDragGripperPadding : 0;
}

/**
 * Estimates the width from character counts times one character width, without measuring the texts
 * themselves. Long texts stop widening the node at their caps: at 7 pixels per character a longest
 * name of 10 characters gives a label width of 74, while one of 20 would give 144 and is held at
 * 120.
 */
export function functionNodeWidth({ func, nodeVariant }: FunctionNodeState): number {
  const isStimulator = nodeVariant === kStimulatorVariant;
  const charWidth = lookupOrMeasureCharWithPixels(`${kDiagramFontSize}px`);
  // The name steps in only when the description is null or undefined, not when it is an empty
  // text.
  const title = isStimulator ? (func.description ?? func.name) : func.name;
  // Only attributes of exactly 4 exclude an input here; it still counts for the longest name
  // below.
  const valueWidths = func.inputs
    .filter(input => input.attributes !== 4)
    .map(({ type }) => (type === 'string' ? kTextParamValueWidth : kParamValueWidth));
  // The leading 0 matters for functions without inputs, as Math.max of nothing is minus infinity.
  // The value widths below have it for the same reason.
  const longestName = Math.max(0, ...func.inputs.map(({ name }) => name.length));
  const labelWidth = Math.min(kMaxLabelWidth, 4 + charWidth * longestName);
  const content = Math.max(
    Math.min(kMaxTitleWidth, charWidth * title.length),
    Math.max(0, ...valueWidths) + labelWidth,
  );
  // The minimum applies to the whole width, paddings included.
  return Math.max(isStimulator ? 180 : 110, kNodeContentLeftPadding + kNodeContentRightPadding + content);
}

/**
 * Arithmetic nodes have a fixed header and are sorted out first. For the others the padding is
 * taken once more than there are lines, so a usual function gets two paddings and one text height,
 * and a node that is no function gets a single padding.
 */
export function getNodeHeaderHeight(node: GraphNode): number {
  if (isFunctionNode(node) && node.state.isArithmetic) return kArithmeticNodeHeaderHeight;
  const lines = !isFunctionNode(node) ? 0 : node.state.nodeVariant === kStimulatorVariant ? 1.5 : 1;
  return kNodeHeaderInnerVerticalPadding * (lines + 1) + kTextHeight * lines;
}

/** Of all but functions, whose rows count. */
export function getNodeHeight(node: GraphNode): number {
  if (isSourceNode(node)) return kSourceNodeHeight;
  if (isParameterNode(node)) return kParameterNodeHeight;
  return isOutputNode(node) ? kOutputNodeHeight : 0;
}

/** From the lower edge of a function's header to the end of its last row. */
export function functionRowsHeight(node: FunctionNode, isLite: boolean): number {
  const { func, isArithmetic } = node.state;
  const outputs = isArithmetic ? 0 : (func.outputs?.length ?? 0);
  // In the lite form each output row ends with a gap, and the one after the last row is taken off
  // again: two outputs come to two text heights and one gap. Without outputs nothing is
  // subtracted.
  const unusedGap = isLite && outputs > 0 ? kExtraGapForLiteInputsAndOutputs : 0;
  return layInputs(node, isLite).end + outputs * rowHeight(node, false, isLite) - unusedGap;
}

/**
 * Outputs pass false for hasValue. In arithmetic nodes all rows have the height of a value
 * control, and the lite gap is added to plain text rows only.
 */
const rowHeight = (node: GraphNode, hasValue: boolean, isLite: boolean): number =>
  hasValue || (isFunctionNode(node) && node.state.isArithmetic)
    ? kInlineParameterValue + kInlineParameterBottomPadding
    : kTextHeight + (isLite ? kExtraGapForLiteInputsAndOutputs : 0);

/**
 * The tops of inputs, the tops of outputs and the height of all rows are derived from this one
 * pass, which keeps notches and rows aligned. Change spacing here and not in its callers.
 */
function layInputs(node: FunctionNode, isLite: boolean): { tops: number[]; end: number } {
  const tops: number[] = [];
  let end = kNodeInnerVerticalPadding;
  let isBelowText = false;
  for (const input of node.state.func.inputs) {
    const hasValue = hasValueControl(input);
    // Only a value control directly below a plain row is moved up, so in a run of controls just
    // the first is. It happens before the top is recorded, and the rows that follow move along
    // with it.
    if (isLite && hasValue && isBelowText) end -= kNudgeFirstValueControlSpacingPixForDataFlowIndicators;
    tops.push(end);
    end += rowHeight(node, hasValue, isLite);
    isBelowText = !hasValue;
  }
  return { tops, end };
}

/** The top of each input's row, from the lower edge of the header. */
export function getNodeInputYPositions(node: GraphNode, isLite = false): number[] {
  if (isSourceNode(node) || isParameterNode(node)) return [];
  return isFunctionNode(node) ? layInputs(node, isLite).tops : [kNodeInnerVerticalPadding];
}

export function getNodeOutputYPositions(node: GraphNode, nodeHeight: number, isLite = false): number[] {
  if (isSourceNode(node) || isParameterNode(node)) return [kNodeInnerVerticalPadding];
  if (!isFunctionNode(node)) return [];
  const { func, isArithmetic } = node.state;
  // Puts the single notch at half the node's height. Positions count from the header's lower edge
  // to the top of a text row, hence both subtractions: with a height of 60, a header of 20 and a
  // text height of 16 the result is 2, and 20 + 2 + 8 is the middle, 30.
  if (isArithmetic) return [nodeHeight / 2 - getNodeHeaderHeight(node) - kTextHeight / 2];
  const { end } = layInputs(node, isLite);
  // Outputs start where the inputs end, so whatever changes an input row also shifts them.
  return (func.outputs ?? []).map((_output, i) => end + i * rowHeight(node, false, isLite));
}

/** Of the band in which a row's notch lies, from the node's top. */
export function getNotchTopAndBottomY(rowTop: number, node: GraphNode): { top: number; bottom: number } {
  // The row's top is ignored here, since these nodes have their one notch in the middle.
  if (!isFunctionNode(node)) {
    const middle = getNodeHeight(node) / 2;
    return { top: middle - kNotchHeight / 2, bottom: middle + kNotchHeight / 2 };
  }
  const top = getNodeHeaderHeight(node) + rowTop + 1;
  return { top, bottom: top + kTextHeight + 1 };
}

/** Of the band above a function, and of what stands for a kind of node in texts. */
export function getHeaderColorForNodeType(type: string): string {
  // The theme is read at each call, so a result that is kept does not follow a change of theme.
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
