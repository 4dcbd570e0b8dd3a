import { DiagramConnection } from '../diagram-connection';
import { type DiagramNode, getNode } from '../diagram-node';
import type { IDiagramTraits } from '../diagram-traits';
import { DiagramViewport } from '../diagram-viewport';
import { DiagramDragDrop } from './diagram-drag-drop';
import { DiagramEventsDispatcher } from './diagram-interactions';
import {
  DiagramActiveDropzone,
  type DiagramEditCallbacks,
  DiagramHover,
  DiagramMouseState,
  DiagramSelection,
  DiagramViewScrollZoomer,
} from './diagram-pointer-state';

export interface ShownDiagram {
  readonly nodes: readonly DiagramNode[];
}

/**
 * One diagram on the screen. It changes no more of the diagram than where nodes stand: all other edits go to the callbacks.
 * The owner may replace the diagram at any time, and the viewport, to keep what is shown across a new view.
 */
export class DiagramViewModel {
  viewport = new DiagramViewport();
  readonly mouseState = new DiagramMouseState(() => this.viewport);
  readonly scrollZoomer: DiagramViewScrollZoomer | undefined;
  readonly selection: DiagramSelection | undefined;
  readonly hover: DiagramHover | undefined;
  readonly dragDrop: DiagramDragDrop | undefined;
  readonly activeDropzone: DiagramActiveDropzone | undefined;
  readonly eventsDispatcher: DiagramEventsDispatcher;

  constructor(
    private readonly accessDiagram: () => ShownDiagram,
    readonly traits: IDiagramTraits,
    callbacks?: DiagramEditCallbacks,
  ) {
    if (traits.scrollableView) this.scrollZoomer = new DiagramViewScrollZoomer(() => this.viewport);
    if (traits.selectableEntities) {
      this.selection = new DiagramSelection(callbacks);
      this.hover = new DiagramHover();
    }
    if (callbacks && this.scrollZoomer && this.selection) {
      this.dragDrop = new DiagramDragDrop(callbacks, this);
      this.activeDropzone = new DiagramActiveDropzone();
    }
    this.eventsDispatcher = new DiagramEventsDispatcher(this);
  }

  get diagram(): ShownDiagram {
    return this.accessDiagram();
  }

  /** Without the one of which the user drags an end. */
  get connections(): DiagramConnection[] {
    const dragged = this.dragDrop?.userDraggedGraphEntity;
    const left = dragged?.entityType === 'connection-end' ? dragged.connection : undefined;
    return this.diagram.nodes
      .flatMap(node => node.inputs.map(one => new DiagramConnection(one.node, one.index, node, one.ownIndex)))
      .filter(connection => !left?.equals(connection));
  }

  find(name: string, type?: string): DiagramNode | undefined {
    return this.diagram.nodes.find(
      node => node.state.displayName === name && (type === undefined || node.type === type),
    );
  }
  getNode(name: string): DiagramNode {
    return getNode(this.diagram.nodes, name);
  }
  /** As it is now: the diagram may have changed since the node was pressed. */
  present(node: DiagramNode): DiagramNode | undefined {
    return this.diagram.nodes.find(other => other.equals(node));
  }
  nodeIsSelected(node: DiagramNode): boolean {
    const selected = this.selection?.selectedEntity;
    return selected?.entityType === 'node' && selected.equals(node);
  }
}
