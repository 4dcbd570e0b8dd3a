/** Finds room for a node that is put into a diagram whose other nodes stay about where they are. */
import { kOverlappingNodesOffset } from '../components/diagram-constants';
import type { DiagramNode } from '../diagram-node';
import type { IDiagramTraits } from '../diagram-traits';

type Traits = Pick<IDiagramTraits, 'layoutColumnWidth' | 'nodeWidth' | 'nodeHeight'>;

/** Behind `input`, or midway from there to `output`, which makes room. */
export function adjustPosForNewOutput(
  nodes: readonly DiagramNode[],
  input: DiagramNode,
  added: DiagramNode,
  output: DiagramNode | undefined,
  traits: Traits,
): void {
  let x = input.layout.x + traits.layoutColumnWidth(input);
  let { y } = input.layout;
  if (output) {
    const middle = (input.layout.x + traits.nodeWidth(input) + output.layout.x) / 2;
    x = Math.max(x, middle - traits.nodeWidth(added) / 2);
    y = (input.layout.y + traits.nodeHeight(input) + output.layout.y) / 2 - traits.nodeHeight(added) / 2;
  }
  added.layout.setPosition(x, y);
  if (output) moveBehind(output, added, traits);
  ensureNoOverlapWithExistingNodes(nodes, added, traits);
}

/** Whatever the node feeds, directly or not, stands behind what feeds it. Nothing moves to the left. */
export function makeSpaceForNewOutput(node: DiagramNode, traits: Traits): void {
  for (const { node: fed } of node.outputs) {
    moveBehind(fed, node, traits);
    makeSpaceForNewOutput(fed, traits);
  }
}

/** One pass over the others: a node may come to lie near one that was looked at before. */
export function ensureNoOverlapWithExistingNodes(
  nodes: readonly DiagramNode[],
  node: DiagramNode,
  traits: Pick<Traits, 'nodeHeight'>,
): void {
  const { layout } = node;
  for (const other of nodes) {
    if (other === node) continue;
    const [dx, dy] = [other.layout.x - layout.x, other.layout.y - layout.y];
    const isNear = Math.hypot(dx, dy) < kOverlappingNodesOffset;
    const isWithin = Math.abs(dx) < kOverlappingNodesOffset && dy < 0 && -dy < traits.nodeHeight(other);
    if (isNear || isWithin) layout.setPositionFromDelta(kOverlappingNodesOffset, kOverlappingNodesOffset);
  }
}

function moveBehind({ layout }: DiagramNode, before: DiagramNode, traits: Traits): void {
  layout.setPosition(Math.max(layout.x, before.layout.x + traits.layoutColumnWidth(before)), layout.y);
}
