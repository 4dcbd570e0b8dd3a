/** Sizes of the nodes of calculations, in pixels. */
export const kSourceNodeHeight = 34;
export const kOutputNodeHeight = 34;
export const kParameterNodeHeight = 50;
export const kArithmeticNodeHeaderHeight = 2;
/** Of a field in a function node, and the space below it. */
export const kInlineParameterValue = 20;
export const kInlineParameterBottomPadding = 4;
export const kParamValueWidth = 56;
export const kTextParamValueWidth = 84;
export const kBorderArithRadiusPix = 10;
