import type { DiagramNode } from '../diagram-node';
import type { IDiagramTraits } from '../diagram-traits';

type Nodes = readonly DiagramNode[];

/** Nodes by the columns in which they stand, from left to right. */
export const DiagramColumns = {
  columns: (nodes: Nodes, traits: IDiagramTraits): number[] =>
    [...new Set(nodes.map(node => traits.nodeColumnIndex(node)))].sort((a, b) => a - b),

  nodesInColumn: (nodes: Nodes, traits: IDiagramTraits, column: number): DiagramNode[] =>
    nodes.filter(node => traits.nodeColumnIndex(node) === column),

  /** With the space to the next column. */
  columnWidths: (nodes: Nodes, traits: IDiagramTraits): number[] =>
    DiagramColumns.columns(nodes, traits).map(
      column =>
        Math.max(0, ...DiagramColumns.nodesInColumn(nodes, traits, column).map(node => traits.nodeWidth(node))) +
        traits.spaceBetweenColumns,
    ),

  /** The left edge of a column, counted from 0. */
  columnPosition: (nodes: Nodes, traits: IDiagramTraits, column: number): number =>
    DiagramColumns.columnWidths(nodes, traits)
      .slice(0, column)
      .reduce((sum, width) => sum + width, 0),
};

/** Nodes of one column stand below each other in the order of the list, neither too near nor too far apart. */
export function fixupNodePositionsForNoOverlap(nodes: Nodes, traits: IDiagramTraits): void {
  const { maxYGapBetweenNodes, minYGapBetweenNodes } = traits;
  for (const column of DiagramColumns.columns(nodes, traits)) {
    let bottom: number | undefined;
    for (const node of DiagramColumns.nodesInColumn(nodes, traits, column)) {
      const { layout } = node;
      if (bottom !== undefined) {
        const y = Math.min(bottom + maxYGapBetweenNodes, Math.max(layout.y, bottom + minYGapBetweenNodes));
        layout.setPosition(layout.x, y);
      }
      bottom = layout.y + traits.nodeHeight(node);
    }
  }
}
