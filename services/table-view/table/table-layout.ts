/** Sizes in pixels. The grid, its headers and the subjects column line up because all take them from here. */

export const kTableRowHeightPixels = 24;
/** Also for a variance with its unit, as "0.001 (mV/s)²". */
export const kTableCellWidthPix = 104;
/** After each signal. */
export const kTableColumnPad = 8;
/** Between the calculations of a signal. */
export const kTableChannelPad = 8;
/** Above the first summary row of a group. */
export const kGroupSummaryHeight = 0;
export const kSubjectBlockPadTop = 0;
export const kSubjectBlockPadBottom = 0;
/** Of the list of signals in the column headers. */
export const kChannelsListHeight = 60;

export const kSubjectTitleFontSize = 12;
/** Room for "Standard Deviation" beside the name of a group. */
export const kMaxSubjectNamesWidth = 200;
export const kSubjectNamesPadW = 36;
/** In characters: the name of the group stands there. */
export const kGroupSummaryCalcLeftPadding = 14;

/** A table with more cells is not worked out. */
export const kMaxNumCalculations = 500_000;

export const getChannelWidth = (numberOfCalculations: number): number =>
  numberOfCalculations * kTableCellWidthPix + Math.max(0, numberOfCalculations - 1) * kTableChannelPad;

export const getSubjectBlockHeight = (numberOfRows: number): number =>
  numberOfRows === 0 ? 0 : numberOfRows * kTableRowHeightPixels + kSubjectBlockPadTop + kSubjectBlockPadBottom;

/** The name of the group has a row also where no summary stands beside it. */
export const getGroupBlockHeight = (numberOfSummaryRows: number, subjectsHeight: number): number =>
  Math.max(1, numberOfSummaryRows) * kTableRowHeightPixels + kGroupSummaryHeight + subjectsHeight;
