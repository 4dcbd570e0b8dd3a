import { action, observable } from 'mobx';
import type { IDiagramNodeConnection, IDiagramNodeState } from './diagram-interfaces';

/** The first that has the name. */
export function getNode<Node extends { state: IDiagramNodeState }>(nodes: readonly Node[], name: string): Node {
  const node = nodes.find(({ state }) => state.displayName === name);
  if (!node) throw new Error(`getNode failed. Graph does not contain a node with name: ${name}`);
  return node;
}

/** Where a node stands: its top-left corner in pixels of the diagram, and its column. */
export class DiagramNodeLayout {
  @observable accessor x = 0;
  @observable accessor y = 0;
  /** Written by the automatic layout. */
  depth: number | undefined;

  @action setPosition(x: number, y: number): void {
    this.x = x;
    this.y = y;
  }
  @action setPositionFromDelta(dx: number, dy: number): void {
    this.setPosition(this.x + dx, this.y + dy);
  }
}

export const makeDiagramNodeLayout = (): DiagramNodeLayout => new DiagramNodeLayout();

export const isEditableDiagramNodeLayout = (object: unknown): object is DiagramNodeLayout =>
  typeof (object as Partial<DiagramNodeLayout> | null | undefined)?.setPosition === 'function';

let lastKey = 0;

export class DiagramNode<State extends IDiagramNodeState = IDiagramNodeState> {
  readonly entityType = 'node';
  /** Whoever reads a diagram anew gives it to the node that stands for this one. Names change, and others take them. */
  key = ++lastKey;
  readonly layout = makeDiagramNodeLayout();
  /** In the order in which the connections were made. An input has at most one. */
  inputs: IDiagramNodeConnection<DiagramNode<State>>[] = [];
  outputs: IDiagramNodeConnection<DiagramNode<State>>[] = [];

  constructor(
    public type: string,
    public state: State,
  ) {}

  /** Whether both are the same node, one of them perhaps of the diagram as it was before. */
  equals(other: { readonly key?: number } | undefined): boolean {
    return other?.key === this.key;
  }
}
