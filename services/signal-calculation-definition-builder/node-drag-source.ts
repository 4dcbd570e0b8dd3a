/*
 * Holds what is being dragged and where the pointer grabbed it, and derives from the entity a node
 * with its own diagram to draw. One action sets entity and offset together, so observers never see
 * one without the other.
 */
import type { DragSource } from 'libs/diagram/components/diagram-drag-drop';
import { Pos2d } from 'libs/geometry';
import type { DraggingEntity } from 'libs/signal-calculation-graph/calculation-graph-traits';
import { action, computed, observableRef } from 'mobx';
import { makeNodeDiagramForEntity, type NodeAndDiagram } from './node-diagrams';

/** What the user is dragging from the library or the palette. */
export class NodeDragSource implements DragSource {
  @observableRef accessor currentlyDraggingEntity: DraggingEntity | undefined;
  /** From the node's corner to the pointer. */
  @observableRef accessor offset = Pos2d.zero;

  /**
   * Depends on the entity alone: a new offset does not rebuild the diagram.
   */
  @computed get currentlyDraggingGraphNodeAndDiagram(): NodeAndDiagram | undefined {
    return this.currentlyDraggingEntity && makeNodeDiagramForEntity(this.currentlyDraggingEntity);
  }

  @action setCurrentlyDraggingEntity(
    entity: DraggingEntity | undefined,
    offset: { x: number; y: number } = Pos2d.zero,
  ) {
    this.currentlyDraggingEntity = entity;
    this.offset = Pos2d.create(offset);
  }
}
