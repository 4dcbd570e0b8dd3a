/**
 * What can be pressed, chosen and dragged in a diagram besides its nodes. The values are made when they are needed and are
 * compared by what they stand for.
 */
import type { Pos2d } from 'libs/geometry';
import type { DiagramNode } from './diagram-node';
import type { IDiagramTraits } from './diagram-traits';

interface HasEntityType {
  readonly entityType: string;
}

abstract class Notch {
  abstract readonly entityType: 'input' | 'output';

  constructor(
    readonly node: DiagramNode,
    readonly index: number,
  ) {}

  equals(other: HasEntityType | undefined): boolean {
    if (other?.entityType !== this.entityType) return false;
    const { node, index } = other as Notch;
    return index === this.index && this.node.equals(node);
  }
}
export class InputNotch extends Notch {
  readonly entityType = 'input';
}
export class OutputNotch extends Notch {
  readonly entityType = 'output';
}

/** From the output of one node to the input of another. */
export class DiagramConnection {
  readonly entityType = 'connection';

  constructor(
    readonly origin: DiagramNode,
    readonly originOutputIndex: number,
    readonly destination: DiagramNode,
    readonly destinationInputIndex: number,
  ) {}

  equals(other: HasEntityType | undefined): boolean {
    return (
      other instanceof DiagramConnection &&
      other.originOutputIndex === this.originOutputIndex &&
      other.destinationInputIndex === this.destinationInputIndex &&
      this.origin.equals(other.origin) &&
      this.destination.equals(other.destination)
    );
  }

  /** Where its line begins and ends; nothing for nodes without notches. */
  line(traits: Pick<IDiagramTraits, 'notchPositioning'>): { origin: Pos2d; destination: Pos2d } | undefined {
    const origin = traits.notchPositioning(this.origin)?.getOutputPosition(this.originOutputIndex);
    const destination = traits.notchPositioning(this.destination)?.getInputPosition(this.destinationInputIndex);
    return origin && destination && { origin, destination };
  }
}

export class ConnectionEnd {
  readonly entityType = 'connection-end';

  constructor(
    readonly connection: DiagramConnection,
    readonly connectionEndType: 'origin' | 'destination',
  ) {}

  get node(): DiagramNode {
    return this.connection[this.connectionEndType];
  }
  get index(): number {
    const { originOutputIndex, destinationInputIndex } = this.connection;
    return this.connectionEndType === 'origin' ? originOutputIndex : destinationInputIndex;
  }
  equals(other: HasEntityType | undefined): boolean {
    return (
      other instanceof ConnectionEnd &&
      other.connectionEndType === this.connectionEndType &&
      this.connection.equals(other.connection)
    );
  }
}

/** Whether the user may make this connection: both ends fit, and nothing would feed itself. */
export function connectionIsValid(
  connection: DiagramConnection,
  connectionTypesMatch?: (origin: ConnectionEnd, destination: ConnectionEnd) => boolean,
): boolean {
  const { origin, destination } = connection;
  const endsMatch =
    !connectionTypesMatch ||
    connectionTypesMatch(new ConnectionEnd(connection, 'origin'), new ConnectionEnd(connection, 'destination'));
  return endsMatch && origin !== destination && !isReached(origin, destination);
}

function isReached(searched: DiagramNode, from: DiagramNode, visited = new Set<DiagramNode>()): boolean {
  if (visited.has(from)) return false;
  visited.add(from);
  return from.outputs.some(({ node }) => node === searched || isReached(searched, node, visited));
}
