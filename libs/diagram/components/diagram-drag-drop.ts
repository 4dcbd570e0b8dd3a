/*
 * Keeps the state of one drag inside the diagram and turns its end into at most one edit callback.
 * The dispatcher calls dragMoveStarted, then dragMoved for each further move, then
 * dragMoveFinished. Moving a node shifts its layout at once and looks for a line to enter;
 * dragging from a notch or a connection's end looks for a notch under the pointer and builds a
 * candidate from it. The finish clears all of this before it tells the owner.
 */
import type { Pos2d } from 'libs/geometry';
import { action, computed, observableRef } from 'mobx';
import { ConnectionEnd, connectionIsValid, DiagramConnection, InputNotch, OutputNotch } from '../diagram-connection';
import { DiagramNode } from '../diagram-node';
import type { ISurfaceInteractionHandler, SurfaceEntity } from './diagram-interactions';
import type { DiagramEditCallbacks } from './diagram-pointer-state';
import type { DiagramViewModel } from './diagram-view-model';
import { isNearLine } from './line-geometry';
import { getNearestNode, getNearestNotch } from './nearest-notch';

/** Has an entity while the user drags one in from outside the diagram. */
export interface DragSource {
  readonly currentlyDraggingEntity: unknown;
}

/**
 * Moves nodes, and draws connections: new ones, and those of which the user has taken one end. A connection is made only
 * where the drop gives a valid one.
 */
export class DiagramDragDrop implements ISurfaceInteractionHandler {
  /**
   * Empty while a new connection is drawn; newConnectionStartPoint is set then. A drag sets only
   * one of the two.
   */
  @observableRef accessor userDraggedGraphEntity: DiagramNode | ConnectionEnd | undefined;
  @observableRef accessor newConnectionStartPoint: InputNotch | OutputNotch | undefined;
  /** Under the free end. */
  @observableRef accessor dropzoneNotch: InputNotch | OutputNotch | undefined;
  /** What a drop would make; it may be invalid. */
  @observableRef accessor candidateConnection: DiagramConnection | undefined;
  /**
   * The line found by the latest move, used by the finish. It is not observable; views learn of it
   * through activeDropzone.
   */
  private lineToEnter: DiagramConnection | undefined;
  @observableRef accessor externalNodeDragSources: readonly DragSource[] = [];

  constructor(
    private readonly callbacks: DiagramEditCallbacks,
    private readonly view: DiagramViewModel,
  ) {}

  get externalNodeDragSourceEntity(): unknown {
    return this.externalNodeDragSources.find(source => source.currentlyDraggingEntity !== undefined)
      ?.currentlyDraggingEntity;
  }
  /** While something from outside may be dropped on nodes and lines. */
  get showDropzones(): boolean {
    return this.externalNodeDragSourceEntity !== undefined;
  }
  /** What could go into a line: something from outside, or a node of the diagram that stands alone. */
  private get nodeDragSourceEntity(): unknown {
    // A dragged node takes precedence over a source outside. One that has connections gives
    // undefined, so no line accepts it.
    const { userDraggedGraphEntity: dragged } = this;
    if (!(dragged instanceof DiagramNode)) return this.externalNodeDragSourceEntity;
    const standsAlone = dragged.inputs.length + dragged.outputs.length === 0;
    return standsAlone ? this.view.traits.nodeAsDragSource(dragged) : undefined;
  }
  canDropOntoConnection(connection: DiagramConnection): boolean {
    const { nodeDragSourceEntity: entity } = this;
    return entity !== undefined && this.view.traits.canDropEntityOntoConnection(entity, connection);
  }

  /** From the end that stays to the pointer. */
  @computed get draggingLine(): { origin: Pos2d; destination: Pos2d } | undefined {
    // Undefined when no connection is being drawn, or when the traits know no position for the
    // fixed node. The other end is in world coordinates, as the notch positions have to be.
    const fixed = this.fixedEnd;
    const positioning = fixed && this.view.traits.notchPositioning(fixed.node);
    if (!positioning) return undefined;
    const { index } = fixed;
    const origin =
      fixed.entityType === 'input' ? positioning.getInputPosition(index) : positioning.getOutputPosition(index);
    return { origin, destination: this.view.mouseState.worldMousePos };
  }

  get candidateIsValid(): boolean {
    const { candidateConnection: candidate } = this;
    return candidate !== undefined && connectionIsValid(candidate, this.view.traits.connectionTypesMatch);
  }

  @action dragMoveStarted(entity: SurfaceEntity): void {
    if (entity.type === 'node') this.userDraggedGraphEntity = entity.node;
    if (entity.type === 'connection-end') this.userDraggedGraphEntity = entity['connection-end'];
    if (entity.type === 'notch') {
      const { node, index, type } = entity.notch;
      this.newConnectionStartPoint = type === 'input' ? new InputNotch(node, index) : new OutputNotch(node, index);
    }
  }

  /**
   * The dispatcher updates the mouse position before it calls this, so the searches below see the
   * pointer where it is now.
   */
  @action dragMoved(entity: SurfaceEntity, pos: Pos2d, lastPos: Pos2d): void {
    if (entity.type === 'node') {
      // Positions come in view pixels while the layout is in world units: at a scale of 2, a move
      // by 10 pixels shifts the node by 5.
      const { scale } = this.view.viewport;
      this.view
        .present(entity.node)
        ?.layout.setPositionFromDelta((pos.x - lastPos.x) / scale, (pos.y - lastPos.y) / scale);
      this.lineToEnter = this.findLineToEnter();
      // Set on every move, with undefined as well, so that a line the pointer has left is no
      // longer marked.
      this.view.activeDropzone?.setDropzoneEntity(this.lineToEnter);
      return;
    }
    this.dropzoneNotch = this.findDropzoneNotch();
    this.candidateConnection = this.findCandidateConnection();
  }

  @action dragMoveFinished(): void {
    // Everything is read before the reset, because candidateIsValid is worked out from
    // candidateConnection and would be false afterwards. The callbacks then run with no drag in
    // progress.
    const { userDraggedGraphEntity: dragged, candidateConnection: candidate, candidateIsValid, lineToEnter } = this;
    this.userDraggedGraphEntity = undefined;
    this.newConnectionStartPoint = undefined;
    this.dropzoneNotch = undefined;
    this.candidateConnection = undefined;
    this.lineToEnter = undefined;
    const ends =
      dragged instanceof DiagramNode ? [dragged] : candidate ? [candidate.origin, candidate.destination] : [];
    // A node can leave the diagram during the drag, and then nobody is told. Without a node or a
    // candidate the list is empty, the check passes, and no branch below applies.
    if (!ends.every(node => this.view.present(node))) return;
    // Entering a line replaces the plain report of a move; the owner gets one of the two. An
    // invalid candidate is dropped in silence.
    if (dragged instanceof DiagramNode && lineToEnter) this.callbacks.onInsertNode?.(dragged, lineToEnter);
    else if (dragged instanceof DiagramNode) this.callbacks.onNodeWasDragMoved?.();
    else if (candidate && candidateIsValid) this.connect(candidate, dragged);
  }

  private connect(candidate: DiagramConnection, moved: ConnectionEnd | undefined): void {
    const { origin, originOutputIndex, destination, destinationInputIndex } = candidate;
    if (!moved) {
      this.callbacks.onAddConnection?.(origin, originOutputIndex, destination, destinationInputIndex);
    } else if (!candidate.equals(moved.connection)) {
      // With the destination end moved, the fixed place is the origin with its output and the
      // target is the new input. Say output 0 of a first node led to input 1 of a second, and the
      // end is dropped on input 2 of a third: the callback gets the first with 0, moved.node with
      // moved.index, the third with 2, and true. An end put back where it was gives an equal
      // connection and no call.
      const inputWasMoved = moved.connectionEndType === 'destination';
      const ends = [
        [origin, originOutputIndex],
        [destination, destinationInputIndex],
      ] as const;
      const [fixed, target] = inputWasMoved ? ends : [ends[1], ends[0]];
      this.callbacks.onRerouteConnection?.(...fixed, moved.node, moved.index, ...target, inputWasMoved);
    }
  }

  /**
   * The end that stays is opposite to the one taken: with the origin in hand, the input at the
   * destination remains. For a new connection it is the notch where the drag began.
   */
  private get fixedEnd(): InputNotch | OutputNotch | undefined {
    const { userDraggedGraphEntity: dragged } = this;
    if (!(dragged instanceof ConnectionEnd)) return this.newConnectionStartPoint;
    const { origin, originOutputIndex, destination, destinationInputIndex } = dragged.connection;
    return dragged.connectionEndType === 'origin'
      ? new InputNotch(destination, destinationInputIndex)
      : new OutputNotch(origin, originOutputIndex);
  }

  /** The pointer is held by the node that it drags, so that lines do not hear of it. */
  private findLineToEnter(): DiagramConnection | undefined {
    const { connections, mouseState, traits } = this.view;
    // The first match in the list wins where lines cross. Whether a drop is allowed is asked
    // first, so geometry is worked out only for lines that could take the node.
    return connections.find(connection => {
      const line = this.canDropOntoConnection(connection) && connection.line(traits);
      return line && isNearLine(mouseState.worldMousePos, line);
    });
  }

  /**
   * Goes in two steps, to the nearest node and then to a notch of that node alone, so a notch of
   * another node is not considered.
   */
  private findDropzoneNotch(): InputNotch | OutputNotch | undefined {
    const { traits, diagram, mouseState } = this.view;
    const node = getNearestNode(mouseState.worldMousePos, diagram.nodes, traits);
    return node && getNearestNotch(mouseState.worldMousePos, node, traits);
  }

  private findCandidateConnection(): DiagramConnection | undefined {
    const { fixedEnd: fixed, dropzoneNotch: dropped } = this;
    // Two inputs or two outputs cannot be joined, so they give no candidate at all. Other rules
    // are left to candidateIsValid.
    if (!fixed || !dropped || fixed.entityType === dropped.entityType) return undefined;
    // Puts the output first whichever end is fixed, since a connection runs from output to input
    // even when the user draws it backwards.
    const [output, input] = fixed.entityType === 'output' ? [fixed, dropped] : [dropped, fixed];
    return new DiagramConnection(output.node, output.index, input.node, input.index);
  }
}
