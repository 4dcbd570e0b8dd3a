/** What exists only while a diagram is shown: where the pointer is, what is chosen, pointed at and about to be dropped on. */
import { Pos2d } from 'libs/geometry';
import { action, observable, observableRef } from 'mobx';
import { type ConnectionEnd, DiagramConnection } from '../diagram-connection';
import { DiagramNode } from '../diagram-node';
import type { DiagramViewport } from '../diagram-viewport';
import type { ISurfaceInteractionHandler, SurfaceEntity } from './diagram-interactions';

type Connect = (origin: DiagramNode, output: number, destination: DiagramNode, input: number) => void;

/** What the owner does with the user's edits. A diagram without them can only be looked at. */
export interface DiagramEditCallbacks {
  onRemoveNode?(node: DiagramNode): void;
  onRemoveConnection?: Connect;
  onAddConnection?: Connect;
  /** The flag tells that the end at an input was moved; the fixed end is the origin then. */
  onRerouteConnection?(
    fixed: DiagramNode,
    fixedIndex: number,
    former: DiagramNode,
    formerIndex: number,
    target: DiagramNode,
    targetIndex: number,
    inputWasMoved: boolean,
  ): void;
  onNodeWasDragMoved?(): void;
  /** A node that stood alone was dropped there. */
  onInsertNode?(node: DiagramNode, connection: DiagramConnection): void;
}

export type SelectableEntity = DiagramNode | DiagramConnection | ConnectionEnd;

export class DiagramSelection implements ISurfaceInteractionHandler {
  @observableRef accessor selectedEntity: SelectableEntity | undefined;

  constructor(private readonly callbacks: DiagramEditCallbacks = {}) {}

  @action setSelectedEntity(entity: SelectableEntity | undefined): void {
    this.selectedEntity = entity;
  }

  clicked(entity: SurfaceEntity): void {
    if (entity.type === 'node') this.setSelectedEntity(entity.node);
    else this.setSelectedEntity(entity.type === 'connection' ? entity.connection : undefined);
  }
  dragMoveStarted(entity: SurfaceEntity): void {
    if (entity.type === 'node') this.setSelectedEntity(entity.node);
    if (entity.type === 'connection-end') this.setSelectedEntity(entity['connection-end']);
  }
  dragMoveFinished(entity: SurfaceEntity): void {
    if (entity.type === 'connection-end') this.setSelectedEntity(undefined);
  }

  onDeleteKeyPressed(): void {
    const entity = this.selectedEntity;
    if (entity instanceof DiagramNode) this.callbacks.onRemoveNode?.(entity);
    if (entity instanceof DiagramConnection) {
      const { origin, originOutputIndex, destination, destinationInputIndex } = entity;
      this.callbacks.onRemoveConnection?.(origin, originOutputIndex, destination, destinationInputIndex);
    }
  }
}

const kHoverEndsAfterMs = 100;

/** The node under the pointer, and for a moment after that has left it: its buttons stand outside. */
export class DiagramHover {
  @observableRef accessor hoveredEntity: DiagramNode | undefined;
  private ending: ReturnType<typeof setTimeout> | undefined;

  @action setHoveredEntity(node: DiagramNode | undefined): void {
    clearTimeout(this.ending);
    this.ending = undefined;
    this.hoveredEntity = node;
  }
  clearHoveredEntity(): void {
    if (this.hoveredEntity) this.ending ??= setTimeout(() => this.setHoveredEntity(undefined), kHoverEndsAfterMs);
  }

  mousedOver(entity: SurfaceEntity): void {
    if (entity.type === 'node') this.setHoveredEntity(entity.node);
    else this.clearHoveredEntity();
  }
  mousedOut({ type }: SurfaceEntity): void {
    if (type === 'node') this.clearHoveredEntity();
  }
}

/** What an entity from outside would be dropped on. */
export class DiagramActiveDropzone implements ISurfaceInteractionHandler {
  @observableRef accessor dropzoneEntity: DiagramNode | DiagramConnection | undefined;

  @action setDropzoneEntity(entity: DiagramNode | DiagramConnection | undefined): void {
    this.dropzoneEntity = entity;
  }
  mousedOver(entity: SurfaceEntity): void {
    if (entity.type === 'connection') this.setDropzoneEntity(entity.connection);
    if (entity.type === 'node') this.setDropzoneEntity(entity.node);
    if (entity.type === 'viewport') this.setDropzoneEntity(undefined);
  }
  dragMoveFinished(): void {
    this.setDropzoneEntity(undefined);
  }
}

export class DiagramMouseState {
  /** In pixels from the corner of the view. */
  @observableRef accessor mousePos = Pos2d.from(-1, -1);
  @observable accessor mouseIsOverGraph = false;

  constructor(private readonly viewport: () => DiagramViewport) {}

  get worldMousePos(): Pos2d {
    return this.viewport().toWorldPos(this.mousePos);
  }
  @action updateMousePos(pos: Pos2d): void {
    this.mousePos = pos;
  }
  @action setMouseIsOverGraph(isOver: boolean): void {
    this.mouseIsOverGraph = isOver;
  }
}

/** Moves and zooms the view when its ground is dragged or the wheel is turned. */
export class DiagramViewScrollZoomer implements ISurfaceInteractionHandler {
  @observable accessor userIsPanning = false;

  constructor(private readonly viewport: () => DiagramViewport) {}

  @action dragMoveStarted(): void {
    this.userIsPanning = true;
  }
  dragMoved(_entity: SurfaceEntity, pos: Pos2d, lastPos: Pos2d): void {
    this.viewport().addOffset(pos.subtract(lastPos));
  }
  @action dragMoveFinished(): void {
    this.userIsPanning = false;
  }
  mouseWheeled(delta: number, mousePos: Pos2d): void {
    this.viewport().setScaleFromMouseWheelDelta(delta, mousePos);
  }
}
