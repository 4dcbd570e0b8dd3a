/**
 * Views say what lies under the pointer; this finds out what the user does with it, and tells the parts of the diagram that
 * care. What was pressed first owns everything until the release.
 */
import type { Pos2d } from 'libs/geometry';
import type { ConnectionEnd, DiagramConnection } from '../diagram-connection';
import type { DiagramNode } from '../diagram-node';
import type { DiagramViewport } from '../diagram-viewport';
import type { DiagramDragDrop } from './diagram-drag-drop';
import type {
  DiagramActiveDropzone,
  DiagramHover,
  DiagramMouseState,
  DiagramSelection,
  DiagramViewScrollZoomer,
} from './diagram-pointer-state';

export type SurfaceEntity =
  | { type: 'node'; node: DiagramNode }
  | { type: 'viewport'; viewport: DiagramViewport }
  | { type: 'connection'; connection: DiagramConnection }
  | { type: 'connection-end'; 'connection-end': ConnectionEnd }
  | { type: 'notch'; notch: { node: DiagramNode; index: number; type: 'input' | 'output' } };

/** Positions are in pixels from the corner of the diagram's view. */
export interface ISurfaceInteractionHandler {
  dragMoveStarted?(entity: SurfaceEntity, pos: Pos2d): void;
  dragMoved?(entity: SurfaceEntity, pos: Pos2d, lastPos: Pos2d): void;
  dragMoveFinished?(entity: SurfaceEntity): void;
  clicked?(entity: SurfaceEntity): void;
}

type Handlers = readonly (ISurfaceInteractionHandler | undefined)[];

interface Interaction {
  entity: SurfaceEntity;
  /** Nothing until the pointer moves. */
  lastPos?: Pos2d;
}

export interface DispatcherParts {
  mouseState: DiagramMouseState;
  selection?: DiagramSelection | undefined;
  hover?: DiagramHover | undefined;
  scrollZoomer?: DiagramViewScrollZoomer | undefined;
  dragDrop?: DiagramDragDrop | undefined;
  activeDropzone?: DiagramActiveDropzone | undefined;
}

export class DiagramEventsDispatcher {
  private interaction: Interaction | undefined;
  private readonly handlers: Readonly<Record<SurfaceEntity['type'], Handlers>>;

  constructor(private readonly parts: DispatcherParts) {
    const { selection, activeDropzone, scrollZoomer, dragDrop } = parts;
    // In this order: the selection has let go of a connection's end when that is dropped.
    this.handlers = {
      node: [selection, activeDropzone, dragDrop],
      viewport: [selection, scrollZoomer, activeDropzone],
      connection: [selection, activeDropzone],
      'connection-end': [selection, dragDrop],
      notch: [activeDropzone, dragDrop],
    };
  }

  get isDragMoving(): boolean {
    return this.interaction?.lastPos !== undefined;
  }

  onMouseDown(entity: SurfaceEntity): void {
    this.interaction ??= { entity };
  }

  onMouseMove(pos: Pos2d): void {
    this.parts.mouseState.updateMousePos(pos);
    const { interaction } = this;
    if (!interaction) return;
    const { entity, lastPos } = interaction;
    if (lastPos?.equals(pos)) return;
    interaction.lastPos = pos;
    for (const handler of this.handlers[entity.type]) {
      if (lastPos) handler?.dragMoved?.(entity, pos, lastPos);
      else handler?.dragMoveStarted?.(entity, pos);
    }
  }

  onMouseUp(): void {
    const { interaction } = this;
    this.interaction = undefined;
    if (interaction) {
      const { entity, lastPos } = interaction;
      for (const handler of this.handlers[entity.type]) {
        if (lastPos) handler?.dragMoveFinished?.(entity);
        else handler?.clicked?.(entity);
      }
    }
    this.parts.activeDropzone?.setDropzoneEntity(undefined);
  }

  /** Nothing is pointed out while something is dragged. */
  onMouseOver(entity: SurfaceEntity): void {
    this.parts.activeDropzone?.mousedOver(entity);
    if (!this.isDragMoving) this.parts.hover?.mousedOver(entity);
  }
  onMouseOut(entity: SurfaceEntity): void {
    this.parts.activeDropzone?.setDropzoneEntity(undefined);
    this.parts.hover?.mousedOut(entity);
  }

  onMouseWheel(delta: number): void {
    this.parts.scrollZoomer?.mouseWheeled(delta, this.parts.mouseState.mousePos);
  }
  onDeleteKeyPressed(): void {
    this.parts.selection?.onDeleteKeyPressed();
  }
}
