/** How a layout node asks for its place in the stack that holds it. */

/** Pixels, a weighted share of what the fixed siblings leave, or what the node itself makes of it (splitters). */
export type SizeRule = number | 'stretch' | 'custom';

export interface LayoutRules {
  w: SizeRule;
  h: SizeRule;
  insetW: number;
  insetH: number;
  /** Siblings stand in ascending order. */
  order: number;
  /** Among its siblings. */
  id: string;
  /** Among stretched siblings. */
  flexRatio: number;
}

/** A node without rules fills the stack that holds it. */
export const kDefaultPanelLayout: Readonly<LayoutRules> = {
  w: 'stretch',
  h: 'stretch',
  insetW: 0,
  insetH: 0,
  order: 0,
  id: '',
  flexRatio: 1,
};

/** The axis of the stack that sizes a node. */
export type FlowDirection = 'horizontally' | 'vertically';

/** Pixels, which may be fractions. */
export interface Dimensions {
  w: number;
  h: number;
}
