/**
 * What a diagram asks its domain: sizes, colours, where lines attach, what fits together. A variant is a copy of a record with
 * some entries replaced.
 */
import { Pos2d, Size2d } from 'libs/geometry';
import {
  kBorderRadiusPix,
  kDiagramDefaultNodesGap,
  kNodeContentLeftPadding,
  kNodeContentRightPadding,
  kNodeInnerVerticalPadding,
  kNotchHeight,
  kNotchWidth,
} from './components/diagram-constants';
import type { ConnectionEnd, DiagramConnection } from './diagram-connection';
import type { IDiagramModelTraits } from './diagram-interfaces';
import type { DiagramNode } from './diagram-node';

/** Lines attach at these points of the diagram. */
export interface NotchPositioning {
  getInputPosition(index: number): Pos2d;
  getOutputPosition(index: number): Pos2d;
  /** From the node's top. Inputs are at the left. */
  getNotchTopAndBottomY(side: 'left' | 'right', index: number): { top: number; bottom: number };
}

export interface ContentPadding {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** A place at which the user can begin a connection. */
export interface ClickHandlerDescriptor {
  pos: Pos2d;
  index: number;
  type: 'input' | 'output';
}

/** Lengths are in pixels. An entity is what the user drags into the diagram. */
export interface IDiagramTraits<Node = DiagramNode, Entity = unknown> extends IDiagramModelTraits<Node> {
  /** The user can connect and move nodes. */
  readonly interactive: boolean;
  readonly selectableEntities: boolean;
  readonly scrollableView: boolean;

  nodeWidth(node: Node): number;
  nodeHeight(node: Node): number;
  nodeColumnIndex(node: Node): number;
  readonly notchWidth: number;
  readonly notchHeight: number;
  /** Within a column. */
  readonly maxYGapBetweenNodes: number;
  readonly minYGapBetweenNodes: number;
  readonly spaceBetweenColumns: number;
  /** In which an arrow stands for a connection. */
  readonly defaultXGapBetweenNodes: number;
  /** From a node to one that is put behind it. */
  layoutColumnWidth(node: Node): number;
  /** Runs when the automatic layout has placed the nodes. */
  performCustomPostLayoutFixups(nodes: readonly Node[]): void;
  extent(nodes: readonly Node[]): Size2d;
  /** At least those of `extent`. */
  width(nodes: readonly Node[]): number;
  height(nodes: readonly Node[]): number;

  /** With a node's type, chooses its content. */
  readonly nodeVariant: string;
  nodeContentPadding(node: Node): ContentPadding;
  nodeHasHeader(node: Node): boolean;
  nodeHeaderHeight(node: Node): number;
  nodeHeaderColor(node: Node): string;
  nodeBorderRadius(node: Node): number;
  nodeBorderStyle(node: Node, selected: boolean): { stroke?: string };
  nodeBorderColor(node: Node): string;

  /** Lines between notches, or one arrow beside each row and no notches. */
  readonly nodeConnectionStyle: 'bezier' | 'flow indicator';
  /** Of two nodes that are connected, one has the arrow. */
  nodeShowDataFlowIndicators(node: Node): boolean;
  /** A node without it has no notches. */
  notchPositioning(node: Node): NotchPositioning | undefined;
  /** One for each input. */
  inputYPositions(node: Node): readonly number[];
  outputYPositions(node: Node): readonly number[];
  clickHandlersForNode(node: Node, positioning: NotchPositioning): readonly ClickHandlerDescriptor[];
  connectionTypesMatch(origin: ConnectionEnd, destination: ConnectionEnd): boolean;

  canDropEntityOntoConnection(entity: Entity, connection: DiagramConnection): boolean;
  canDropEntityOntoNode(entity: Entity, node: Node): boolean;
  /** What a node of the diagram would be if it came from outside. */
  nodeAsDragSource(node: Node): Entity | undefined;
}

const kDefaultNodeSize = 100;

export const defaultDiagramTraits = (): IDiagramTraits => ({
  interactive: true,
  selectableEntities: true,
  scrollableView: true,
  defaultNameForNewNode: () => 'Node',
  containsErrors: () => false,
  connectedOutputNodes: () => 0,
  disconnectedOutputNodes: () => 0,

  nodeWidth: () => kDefaultNodeSize,
  nodeHeight: () => kDefaultNodeSize,
  nodeColumnIndex: node => node.layout.depth ?? 0,
  notchWidth: kNotchWidth,
  notchHeight: kNotchHeight,
  maxYGapBetweenNodes: 150,
  minYGapBetweenNodes: 50,
  spaceBetweenColumns: 50,
  defaultXGapBetweenNodes: kDiagramDefaultNodesGap,
  layoutColumnWidth: () => kDefaultNodeSize,
  performCustomPostLayoutFixups: () => {},
  extent: nodes =>
    extentOfNodes(
      nodes,
      () => kDefaultNodeSize,
      () => kDefaultNodeSize,
    ),
  width(nodes) {
    return this.extent(nodes).w;
  },
  height(nodes) {
    return this.extent(nodes).h;
  },

  nodeVariant: 'calculation',
  nodeContentPadding: () => ({
    left: kNodeContentLeftPadding,
    right: kNodeContentRightPadding,
    top: kNodeInnerVerticalPadding,
    bottom: kNodeInnerVerticalPadding,
  }),
  nodeHasHeader: () => false,
  nodeHeaderHeight: () => 0,
  nodeHeaderColor: () => '',
  nodeBorderRadius: () => kBorderRadiusPix,
  nodeBorderStyle: () => ({}),
  nodeBorderColor: () => '',

  nodeConnectionStyle: 'bezier',
  nodeShowDataFlowIndicators: () => true,
  notchPositioning: () => undefined,
  inputYPositions() {
    throw new Error('Implement me');
  },
  outputYPositions() {
    throw new Error('Implement me');
  },
  clickHandlersForNode: () => [],
  connectionTypesMatch: () => true,

  canDropEntityOntoConnection: () => false,
  canDropEntityOntoNode: () => false,
  nodeAsDragSource: () => undefined,
});

/** Room for the shadow of a chosen node. */
const kGraphDimensionsPadPixels = 30;

type Sized<Node> = (node: Node) => number;

/** From the left edge of the leftmost node to the right edge of the one that begins furthest right. */
function widthOfNodes<Node extends DiagramNode>(nodes: readonly Node[], nodeWidth: Sized<Node>): number {
  const rightmost = last(nodes, (a, b) => a.layout.x >= b.layout.x);
  const leftmost = last(nodes, (a, b) => a.layout.x <= b.layout.x);
  return rightmost && leftmost ? rightmost.layout.x - leftmost.layout.x + nodeWidth(rightmost) + kNotchWidth : 0;
}

/** From the diagram's top, or from the topmost node when that lies above it. */
function heightOfNodes<Node extends DiagramNode>(nodes: readonly Node[], nodeHeight: Sized<Node>): number {
  if (nodes.length === 0) return 0;
  const bottom = Math.max(...nodes.map(node => node.layout.y + nodeHeight(node)));
  const top = Math.min(0, ...nodes.map(node => node.layout.y));
  return bottom - top + kGraphDimensionsPadPixels;
}

export const extentOfNodes = <Node extends DiagramNode>(
  nodes: readonly Node[],
  nodeWidth: Sized<Node>,
  nodeHeight: Sized<Node>,
): Size2d => Size2d.create(widthOfNodes(nodes, nodeWidth), heightOfNodes(nodes, nodeHeight)).unwrapOr(Size2d.zero);

/** Of equal ones the later. */
const last = <Node>(nodes: readonly Node[], isBetter: (candidate: Node, best: Node) => boolean): Node | undefined =>
  nodes.reduce<Node | undefined>((best, node) => (!best || isBetter(node, best) ? node : best), undefined);

export const offsetThatWillCenterDiagramInViewport = (viewport: Size2d, diagram: Size2d): Pos2d =>
  Pos2d.from(viewport.w / 2 - diagram.w / 2, viewport.h / 2 - diagram.h / 2);
