/** Sizes of the nodes of calculations, in pixels. */
export const kSourceNodeHeight = 34;
export const kOutputNodeHeight = 34;
export const kParameterNodeHeight = 50;
export const kArithmeticNodeHeaderHeight = 2;
/** Of a field in a function node, and the space below it. */
export const kInlineParameterValue = 20;
export const kInlineParameterBottomPadding = 4;
/** In compact diagrams a node stands beside every row that has no field, and is higher than it. */
export const kExtraGapForLiteInputsAndOutputs = 24;
/** Of that, what a row with a field needs not keep from the row above. */
export const kNudgeFirstValueControlSpacingPixForDataFlowIndicators = 18;
export const kParamValueWidth = 56;
export const kTextParamValueWidth = 94;
export const kBorderArithRadiusPix = 10;
