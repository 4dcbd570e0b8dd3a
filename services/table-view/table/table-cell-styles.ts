/*
 * Builds the named styles of table cells from the active theme's colours and the layout constants.
 * Each style pairs its CSS with the pixels that it adds to a row's height or a column's width, so
 * sizes can be summed without measuring the page.
 */
import { getActiveTheme } from 'app/theme/active-theme';
import type { CSSProperties } from 'react';
import {
  kGroupSummaryHeight,
  kSubjectBlockPadBottom,
  kSubjectBlockPadTop,
  kTableCellWidthPix,
  kTableChannelPad,
  kTableColumnPad,
} from './table-layout';

export interface CellStyle {
  readonly style: CSSProperties;
  /** In pixels. */
  readonly addedRowHeight: number;
  readonly addedColumnWidth: number;
}

export type StyleName =
  | 'kStrongBorderTop'
  | 'kStrongBorderBottom'
  | 'kWeakBorderBottom'
  | 'kPaddingRight'
  | 'kCalcPaddingRight'
  | 'kMarginRight'
  | 'kGroupHeaderMargin'
  | 'kSubjectTopMargin'
  | 'kSubjectBottomMargin';

export type StyleTable = Readonly<Record<StyleName, CellStyle>>;

/**
 * Both sizes default to 0, as for the borders, whose 1px is not counted.
 */
const make = (style: CSSProperties, addedRowHeight = 0, addedColumnWidth = 0): CellStyle => ({
  style,
  addedRowHeight,
  addedColumnWidth,
});

/** Those of the active theme: ask anew for each grid. */
export function getAllStyles(): StyleTable {
  const { dialogSeparatorColor, subtleDialogSeparatorColor } = getActiveTheme();
  const strong = `1px solid ${dialogSeparatorColor}`;
  // Each padding or margin is given as CSS and again as added pixels, and the two must agree or
  // the summed sizes drift from the cells. `kMarginRight` also sets a width but adds only its
  // margin, because the grid's sum already starts from `kTableCellWidthPix`.
  return {
    kStrongBorderTop: make({ borderTop: strong }),
    kStrongBorderBottom: make({ borderBottom: strong }),
    kWeakBorderBottom: make({ borderBottom: `1px solid ${subtleDialogSeparatorColor}` }),
    kPaddingRight: make({ paddingRight: kTableColumnPad }, 0, kTableColumnPad),
    kCalcPaddingRight: make({ paddingRight: kTableChannelPad }, 0, kTableChannelPad),
    kMarginRight: make({ marginRight: kTableColumnPad, width: kTableCellWidthPix }, 0, kTableColumnPad),
    kGroupHeaderMargin: make({ paddingTop: kGroupSummaryHeight }, kGroupSummaryHeight),
    kSubjectTopMargin: make({ paddingTop: kSubjectBlockPadTop }, kSubjectBlockPadTop),
    kSubjectBottomMargin: make({ paddingBottom: kSubjectBlockPadBottom }, kSubjectBlockPadBottom),
  };
}
