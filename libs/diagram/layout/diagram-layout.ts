/*
 * Gives each node its column and its position, inside one MobX action so that reactions run only
 * after the last step. Columns are first numbered into `layout.depth`, then placed from left to
 * right, because a node takes its level from the nodes that feed it and these must have their
 * places already. The traits supply sizes and column indices and may adjust the result at the end.
 */
import { runInAction } from 'mobx';
import { kDiagramDefaultNodesGap } from '../components/diagram-constants';
import type { DiagramNode } from '../diagram-node';
import type { IDiagramTraits } from '../diagram-traits';
import { DiagramColumns } from './diagram-columns';

export { adjustPosForNewOutput, ensureNoOverlapWithExistingNodes, makeSpaceForNewOutput } from './place-node';

/**
 * Places all nodes: data flows from the left to the right, and each node stands about level with those that feed it. Nodes
 * that nothing feeds stand right before the first node that they feed.
 */
export function layoutDiagram(nodes: readonly DiagramNode[], traits: IDiagramTraits): void {
  runInAction(() => {
    numberColumns(nodes);
    const widths = DiagramColumns.columnWidths(nodes, traits);
    let x = 0;
    DiagramColumns.columns(nodes, traits).forEach((column, i) => {
      placeColumn(DiagramColumns.nodesInColumn(nodes, traits, column), x, traits);
      x += widths[i] ?? 0;
    });
    // `top` is 0 or less, so the diagram never moves up: with the highest node at -30 all move
    // down by 30, with it at 20 nothing moves.
    const top = Math.min(0, ...nodes.map(({ layout }) => layout.y));
    for (const { layout } of nodes) layout.setPosition(layout.x, layout.y - top);
    traits.performCustomPostLayoutFixups(nodes);
  });
}

function numberColumns(nodes: readonly DiagramNode[]): void {
  const columns = new Map<DiagramNode, number>();
  const columnOf = (node: DiagramNode): number => {
    const known = columns.get(node);
    if (known !== undefined) return known;
    // Without inputs this is -1 + 1 = 0; feeding nodes in columns 0 and 2 give 3. The links must
    // form no cycle.
    const column = Math.max(-1, ...node.inputs.map(input => columnOf(input.node))) + 1;
    columns.set(node, column);
    return column;
  };
  for (const node of nodes) node.layout.depth = columnOf(node);
  for (const { inputs, outputs, layout } of nodes) {
    if (inputs.length > 0 || outputs.length === 0) continue;
    // Reads the map, which this loop leaves unchanged, so the order of the nodes does not matter:
    // feeding columns 3 and 5 gives 2.
    layout.depth = Math.max(0, Math.min(...outputs.map(({ node }) => columnOf(node))) - 1);
  }
}

function placeColumn(nodes: readonly DiagramNode[], x: number, traits: IDiagramTraits): void {
  const middle = (node: DiagramNode): number => node.layout.y + traits.nodeHeight(node) / 2;
  let free = Number.NEGATIVE_INFINITY;
  for (const node of nodes) {
    const height = traits.nodeHeight(node);
    const feeding = node.inputs.map(input => middle(input.node));
    // Feeding nodes with their middles at 10 and 50 put a node of height 20 at 30 - 10 = 20.
    const level = feeding.length > 0 ? feeding.reduce((sum, y) => sum + y, 0) / feeding.length - height / 2 : 0;
    const y = Math.max(level, free);
    node.layout.setPosition(x, y);
    free = y + height + kDiagramDefaultNodesGap;
  }
}
