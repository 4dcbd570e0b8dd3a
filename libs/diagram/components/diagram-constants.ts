/** Sizes in pixels that all diagrams share. Those that follow from others say so by their formula. */
export const kNotchHeight = 12;
export const kNotchWidth = kNotchHeight / 2;
export const kBorderRadiusPix = 8;

export const kNodeContentLeftPadding = 10;
export const kNodeContentRightPadding = 10;
export const kNodeHeaderInnerVerticalPadding = 2;
export const kNodeInnerVerticalPadding = 5;
export const kNodeBottomVerticalPadding = 2 * kNodeInnerVerticalPadding;
export const kNodeWidth = 125;
export const kNodeBorderWidth = 2;
export const kNodeDropShadowOffset = 3;

export const kDiagramDefaultNodesGap = 50;
/** Nodes nearer to each other than this would hide one another: one of them moves by as much. */
export const kOverlappingNodesOffset = 8;

export const kDiagramFontSize = 12;
/** Of a line at that font size: the two change together. */
export const kTextHeight = 16;

/** Smaller than a notch, so that a gap shows around it. */
export const kLineAnchorRadius = kNotchWidth - 3;
export const kLineAnchorSelectedRadius = 2 * kLineAnchorRadius;
export const kLineAnchorClickHandlerRadius = 2 * kLineAnchorSelectedRadius;

/** Around a line, for what is dragged into it. */
export const kLineDropzoneWidth = 42;

/** The handle at the outer side of nodes that have notches only at the other. */
export const kNodeDragGripperPadding = 6;
export const kNodeDragGripperWidth = 10;
