/** What a diagram knows of its domain. */

export interface IDiagramNodeState {
  /** The domain keeps it unique among the nodes of one kind. */
  displayName: string;
}

/** One end's record of a connection. `node` and `index` name the far end, `ownIndex` is the near one. */
export interface IDiagramNodeConnection<Node = unknown> {
  node: Node;
  index: number;
  ownIndex: number;
}

export function isDiagramNodeConnection(object: unknown): object is IDiagramNodeConnection {
  const { node, index, ownIndex } = (object ?? {}) as Partial<IDiagramNodeConnection>;
  return Boolean(node) && index !== undefined && ownIndex !== undefined;
}

/** The questions that the model itself asks; views ask more. */
export interface IDiagramModelTraits<Node = unknown> {
  defaultNameForNewNode(type: string, nodes: readonly Node[]): string;
  containsErrors(nodes: readonly Node[]): boolean;
  connectedOutputNodes(nodes: readonly Node[]): number;
  disconnectedOutputNodes(nodes: readonly Node[]): number;
}
