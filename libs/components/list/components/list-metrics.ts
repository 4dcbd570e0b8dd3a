/** The sizes of lists: heights, indents and the layout of cells. */

/** A number is a height in pixels. */
export type RowHeight = 'single-line' | 'short' | 'normal' | 'tall' | number;

const kRowHeights = { 'single-line': 24, short: 26, normal: 38, tall: 64 };
const kIconSizes = { 'single-line': 14, short: 16, normal: 16, tall: 40 };

/** Also the estimate that windowing lists work with. */
export const getListRowHeight = (rowHeight: RowHeight = 'normal'): number =>
  typeof rowHeight === 'number' ? rowHeight : kRowHeights[rowHeight];

export const fontCellIconSizeForRowHeight = (rowHeight: RowHeight = 'normal'): number =>
  typeof rowHeight === 'number' ? kIconSizes.normal : kIconSizes[rowHeight];

export const kListHeaderRowDefaultHeight = 24;
const kHeaderExtraHeights = { 'single-line': 0, short: 5, normal: 10, tall: 15 };

export const getListHeaderRowHeight = (rowHeight: RowHeight = 'single-line'): number =>
  typeof rowHeight === 'number' ? rowHeight : kListHeaderRowDefaultHeight + kHeaderExtraHeights[rowHeight];

/** Where a row stands: in a flat list, in a group, or among the children below an expanded row. */
export type IndentType = 'none' | 'flat-list' | 'grouped-list' | 'expanded-children';

export const kFlatListIndent = 8;
export const kGroupedListIndent = 20;
export const kExpandedChildrenIndent = 36;

export function indentInPixelsForIndentType(indentType?: IndentType): number {
  switch (indentType) {
    case 'flat-list':
      return kFlatListIndent;
    case 'grouped-list':
      return kGroupedListIndent;
    case 'expanded-children':
      return kExpandedChildrenIndent;
    default:
      return 0;
  }
}

export const kListRowCellPadding = 4;

type Align = 'flex-start' | 'center' | 'flex-end';

export interface ListCellStyle {
  flexDirection: 'row' | 'column';
  /** The cell's share of the row. */
  flex: string;
  hAlign: Align;
  vAlign: Align;
  padding: string;
  backgroundColor: string;
  /** Nothing by default, so that long texts are cut short rather than widen the row. */
  minWidth: number | string;
}

const kGenericCellStyle: ListCellStyle = {
  flexDirection: 'row',
  flex: '1',
  hAlign: 'flex-start',
  vAlign: 'center',
  padding: `${kListRowCellPadding}px`,
  backgroundColor: 'transparent',
  minWidth: 0,
};

export function getListGenericCellStyle(overrides: { [K in keyof ListCellStyle]?: ListCellStyle[K] | null } = {}) {
  const given = Object.entries(overrides).filter(([, value]) => value !== undefined && value !== null);
  return { ...kGenericCellStyle, ...Object.fromEntries(given) } as ListCellStyle;
}

const kFixedCell = { flex: 'none', hAlign: 'center' } as const;

export const kListButtonCellStyle = getListGenericCellStyle({ ...kFixedCell, padding: '0 2px' });
export const kListExpansionCellStyle = getListGenericCellStyle({ flex: '0 0 20px', hAlign: 'center', padding: '0' });
export const kListTitleSubtitleCellStyle = getListGenericCellStyle({
  flexDirection: 'column',
  hAlign: 'flex-start',
  vAlign: 'center',
});

const kSpaceAroundIcon = 6;

export const getListIconCellStyle = (iconSize: number): ListCellStyle =>
  getListGenericCellStyle({ hAlign: 'center', padding: '0', flex: `0 0 ${iconSize + kSpaceAroundIcon}px` });
