import { action, observable } from 'mobx';
import type { IDiagramNodeConnection, IDiagramNodeState } from './diagram-interfaces';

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

export class DiagramNode<State extends IDiagramNodeState = IDiagramNodeState> {
  readonly entityType = 'node';
  readonly layout = makeDiagramNodeLayout();
  /** In the order in which the connections were made. An input has at most one. */
  inputs: IDiagramNodeConnection<DiagramNode<State>>[] = [];
  outputs: IDiagramNodeConnection<DiagramNode<State>>[] = [];

  constructor(
    public type: string,
    public state: State,
  ) {}

  /** By name, so that a node held by a selection stands for the one that has taken its place. */
  equals(other: { state?: IDiagramNodeState } | undefined): boolean {
    return this.state && other?.state ? this.state.displayName === other.state.displayName : false;
  }
}
