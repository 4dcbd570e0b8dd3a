/*
 * Keeps the nodes of a diagram and edits the connections between them. Each connection exists as
 * two mirrored records, one in the origin's outputs and one in the destination's inputs, so
 * changes go through `record` and `removeConnection`, which treat both sides. Adding first frees
 * the input, and rerouting is a removal followed by an addition. Circles and types are not checked
 * here; `connectionIsValid` answers that beforehand.
 */
import { action } from 'mobx';
import type { IDiagramModelTraits, IDiagramNodeConnection, IDiagramNodeState } from './diagram-interfaces';
import { DiagramNode, getNode } from './diagram-node';

export interface NewNodeLayout<Node> {
  /**
   * With 'none' the node stays at (0, 0).
   */
  policy: 'horizontal' | 'none';
  gap: number;
  getWidthOfPreviousNode(node: Node): number;
}

/** Nodes and the connections between them. Every connection is recorded on both of its nodes. */
export class DiagramModel<State extends IDiagramNodeState = IDiagramNodeState> {
  /**
   * In the order of adding; the last one is what a new node is placed beside. Removal replaces the
   * array, so a reference taken earlier goes stale.
   */
  nodes: DiagramNode<State>[] = [];

  constructor(readonly traits: IDiagramModelTraits<DiagramNode<State>>) {}

  get isValid(): boolean {
    return true;
  }
  get containsErrors(): boolean {
    return this.traits.containsErrors(this.nodes);
  }
  get numConnectedOutputNodes(): number {
    return this.traits.connectedOutputNodes(this.nodes);
  }
  get numDisconnectedOutputNodes(): number {
    return this.traits.disconnectedOutputNodes(this.nodes);
  }

  getNode(name: string): DiagramNode<State> {
    return getNode(this.nodes, name);
  }

  @action addNode(type: string, state: State, layout?: NewNodeLayout<DiagramNode<State>>): DiagramNode<State> {
    // Writes into the caller's object, and an empty name counts as missing.
    state.displayName ||= this.traits.defaultNameForNewNode(type, this.nodes);
    const previous = this.nodes.at(-1);
    const node = new DiagramNode(type, state);
    if (previous && layout?.policy === 'horizontal') {
      // After a node at x = 200 that is 100 wide, a gap of 50 gives 350.
      node.layout.setPosition(previous.layout.x + layout.getWidthOfPreviousNode(previous) + layout.gap, 0);
    }
    this.nodes.push(node);
    return node;
  }

  /** What fed the node then feeds what the node fed, connection by connection, unless that is not wanted. */
  @action removeNode(node: DiagramNode<State>, maintainConnections = true): void {
    this.nodes = this.nodes.filter(other => other !== node);
    for (const other of this.nodes) {
      other.inputs = other.inputs.filter(input => input.node !== node);
      other.outputs = other.outputs.filter(output => output.node !== node);
    }
    if (!maintainConnections) return;
    // Pairs by place in the two lists, not by notch index: with two inputs and one output, only
    // the input connected first is carried on. The removed node still has its own lists, and the
    // loop above has already freed the inputs that are filled here.
    node.inputs.forEach((from, position) => {
      const to = node.outputs[position];
      if (to) record(from.node, from.index, to.node, to.index);
    });
  }

  /** Takes the place of what feeds that input now. */
  addConnection(origin: DiagramNode<State>, output: number, destination: DiagramNode<State>, input: number): void {
    // Has to come first, or the input would hold two records. Adding a connection that exists
    // already leaves one, now last in both lists.
    this.freeInput(destination, input);
    record(origin, output, destination, input);
  }

  readonly removeConnection = (
    origin: DiagramNode<State>,
    output: number,
    destination: DiagramNode<State>,
    input: number,
  ): void => {
    // Seen from the origin the far end is the destination's input; the next line swaps the roles.
    // A connection that does not exist is passed over silently.
    origin.outputs = origin.outputs.filter(one => !matches(one, destination, input, output));
    destination.inputs = destination.inputs.filter(one => !matches(one, origin, output, input));
  };

  /** Moves the end at `previous` to `target`. The end that stays is the origin when an input is reconnected. */
  rerouteConnection(
    invariant: DiagramNode<State>,
    invariantIndex: number,
    previous: DiagramNode<State>,
    previousIndex: number,
    target: DiagramNode<State>,
    targetIndex: number,
    reconnectingInput: boolean,
  ): void {
    if (reconnectingInput) {
      this.removeConnection(invariant, invariantIndex, previous, previousIndex);
      this.addConnection(invariant, invariantIndex, target, targetIndex);
    } else {
      this.removeConnection(previous, previousIndex, invariant, invariantIndex);
      this.addConnection(target, targetIndex, invariant, invariantIndex);
    }
  }

  protected freeInput(destination: DiagramNode<State>, input: number): void {
    const before = destination.inputs.find(({ ownIndex }) => ownIndex === input);
    if (before) this.removeConnection(before.node, before.index, destination, input);
  }
}

/** The views that show a diagram refuse one that cannot be edited. */
export const isEditableDiagram = (object: unknown): object is DiagramModel =>
  typeof (object as Partial<DiagramModel> | null | undefined)?.addConnection === 'function';

function record<State extends IDiagramNodeState>(
  origin: DiagramNode<State>,
  output: number,
  destination: DiagramNode<State>,
  input: number,
): void {
  // Output 0 of a to input 1 of b becomes { b, 1, 0 } on a and { a, 0, 1 } on b. The input must be
  // free already.
  origin.outputs.push({ node: destination, index: input, ownIndex: output });
  destination.inputs.push({ node: origin, index: output, ownIndex: input });
}

/**
 * Compares nodes by identity, so one from an earlier reading does not match, even with the same
 * key.
 */
const matches = <Node>(one: IDiagramNodeConnection<Node>, node: Node, index: number, ownIndex: number): boolean =>
  one.node === node && one.index === index && one.ownIndex === ownIndex;
