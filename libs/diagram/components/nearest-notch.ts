/** Where a connection lands that is dropped at a point of the diagram. */
import type { Pos2d } from 'libs/geometry';
import { InputNotch, OutputNotch } from '../diagram-connection';
import type { DiagramNode } from '../diagram-node';
import type { IDiagramTraits } from '../diagram-traits';
import { kLineAnchorClickHandlerRadius as kRadius } from './diagram-constants';

/** Around a node, in pixels: notches stand out of it. */
const kExtraHotzoneForNode = 12;

type Sizes = Pick<IDiagramTraits, 'nodeWidth' | 'nodeHeight'>;

export function isNearNode({ x, y }: Pos2d, node: DiagramNode, traits: Sizes): boolean {
  // The node's layout gives its top left corner, so both distances count from there, to the right
  // and downwards.
  const [dx, dy] = [x - node.layout.x, y - node.layout.y];
  // The ends themselves don't count. For a length of 100, distances from just above -12 to just
  // below 112 are near, while -12 and 112 are not.
  const isBetween = (distance: number, length: number) =>
    -kExtraHotzoneForNode < distance && distance < length + kExtraHotzoneForNode;
  return isBetween(dx, traits.nodeWidth(node)) && isBetween(dy, traits.nodeHeight(node));
}

/** Of nodes that are near, or of all when none is, the one whose centre is nearest. */
export function getNearestNode(pos: Pos2d, nodes: readonly DiagramNode[], traits: Sizes): DiagramNode | undefined {
  const near = nodes.filter(node => isNearNode(pos, node, traits));
  const distance = (node: DiagramNode) =>
    Math.hypot(node.layout.x + traits.nodeWidth(node) / 2 - pos.x, node.layout.y + traits.nodeHeight(node) / 2 - pos.y);
  // On a tie the later node wins, because of the "<=". DiagramView draws nodes in this same order,
  // so the later one is also painted over the earlier. With no nodes at all the result is
  // undefined.
  return (near.length > 0 ? near : nodes).reduce<DiagramNode | undefined>(
    (best, node) => (!best || distance(node) <= distance(best) ? node : best),
    undefined,
  );
}

/** Reaches from the notch over its label inside the node. */
function isInNotch(notch: Pos2d, { x, y }: Pos2d, type: 'input' | 'output', nodeWidth: number): boolean {
  // An output reaches half the node's width to the left, an input as far to the right. On a node
  // 100 wide, an input notch at x 0 takes in everything up to 50 plus the radius.
  const left = notch.x - kRadius - (type === 'output' ? nodeWidth / 2 : 0);
  const right = notch.x + kRadius + (type === 'input' ? nodeWidth / 2 : 0);
  return left < x && x < right && Math.abs(y - notch.y) < kRadius;
}

function findClosestNotch(
  pos: Pos2d,
  type: 'input' | 'output',
  positions: readonly Pos2d[],
  nodeWidth: number,
): number | undefined {
  const distance = (notch: Pos2d) => Math.hypot(notch.x - pos.x, notch.y - pos.y);
  let found: number | undefined;
  // The first hit needs only the wide area over the label. After that, another notch takes over
  // only if it is strictly nearer than the one found and also within the radius, so on a tie the
  // earlier index stays.
  positions.forEach((notch, index) => {
    const best = found === undefined ? undefined : positions[found];
    const isBetter = best
      ? distance(notch) < Math.min(distance(best), kRadius)
      : isInNotch(notch, pos, type, nodeWidth);
    if (isBetter) found = index;
  });
  return found;
}

/** Inputs come before outputs. */
export function getNearestNotch(
  pos: Pos2d,
  node: DiagramNode,
  traits: IDiagramTraits,
): InputNotch | OutputNotch | undefined {
  const positioning = traits.notchPositioning(node);
  if (!positioning) return undefined;
  const width = traits.nodeWidth(node);
  // Only the number of Y positions matters here. The points come from the positioning, which must
  // know the same indexes.
  const inputs = traits.inputYPositions(node).map((_y, index) => positioning.getInputPosition(index));
  const input = findClosestNotch(pos, 'input', inputs, width);
  // An input that is hit ends the search, even if an output is nearer to the point.
  if (input !== undefined) return new InputNotch(node, input);
  const outputs = traits.outputYPositions(node).map((_y, index) => positioning.getOutputPosition(index));
  const output = findClosestNotch(pos, 'output', outputs, width);
  return output === undefined ? undefined : new OutputNotch(node, output);
}
