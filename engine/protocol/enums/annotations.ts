/** What an annotation record carries as numbers. Stored documents hold these numbers: never change one. */

export enum QelCommentFlags {
  kCommentFlagChartDataPersist = -2147483648,
  kCommentFlagVisibleInCommentView = 0x40000000,
  kCommentFlagVisibleToFindComment = 0x20000000,
  kCommentFlagVisibleInTextOutput = 0x10000000,
  kCommentFlagVisibleInPrintText = 0x04000000,
  kCommentFlagCommentsDifferInShape = 0x02000000,
  kCommentFlagNotAnEvent = 0x01000000,
  kCommentFlagShowText = 0x00800000,
  kCommentFlagDraggable = 0x00400000,
  kCommentFlagDragHandle = 0x00200000,
  kCommentFlagTwoStageDrag = 0x00100000,
  kCommentFlagSuppressPopup = 0x00080000,
  kCommentFlagHasContextMenu = 0x00040000,
  kCommentFlagNotManuallyAdded = 0x00020000,
  kCommentFlagDefaultForEventComment = 0,
  kCommentFlagDefaultForStdComment = -135004160,
}

export const kUndefinedCommentNum = -2147483648;

export enum MetaDataColors {
  kRed = 0,
  kOrange = 1,
  kYellow = 2,
  kGreen = 3,
  kBlue = 4,
  kPurple = 5,
  kTeal = 6,
  kPink = 7,
  kBrown = 8,
  kGray = 9,
}

export const kDefaultStimAnnotationColor = 6;
