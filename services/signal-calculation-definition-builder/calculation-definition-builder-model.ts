/*
 * Holds the state of the calculation builder and turns user actions into edits of one definition.
 * Functions come in by name or by a drop, and the definition reports each change to a listener
 * here, which moves the view and puts a step into the undo history. Undo and redo write stored
 * content back through restore, which makes the same listener run without recording. Dispose has
 * to be called at the end, since the listener and the wait for a view size outlive the
 * constructor.
 */
import { DiagramConnection } from 'libs/diagram/diagram-connection';
import { DiagramNode } from 'libs/diagram/diagram-node';
import { Pos2d } from 'libs/geometry';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import type { DefinitionChange } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { CalculationDefinitionViewModel } from 'libs/signal-calculation-definition/calculation-definition-view-model';
import type { DefinitionContent } from 'libs/signal-calculation-definition/definition-text';
import type { CalculationFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import type { GraphNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import type { UndoHistory } from 'libs/undohistory/undo-history';
import { runInAction, when } from 'mobx';
import { getSavedCustomCalcsProjectModel } from 'services/saved-custom-calcs/saved-custom-calcs-interfaces';
import { CalculationLibraryModel } from './calculation-library-model';
import { EditCalculationStep } from './edit-calculation-step';
import { NodeDragSource } from './node-drag-source';
import { ExportCalcPopupModel, SaveCalcPopupModel } from './save-export-popup-models';

/** Between nodes that are added one after the other, and from nodes to the edge of the view. */
const kStep = 24;

/** The canvas on which a calculation is put together, the library of functions beside it, and the edits made so far. */
export class CalculationDefinitionBuilderModel {
  readonly nodeDragSource = new NodeDragSource();
  readonly library: CalculationLibraryModel;
  readonly saveCalcPopup: SaveCalcPopupModel;
  readonly exportCalcPopup: ExportCalcPopupModel;
  private readonly stopCentring: () => void;
  /**
   * The content after the latest recorded or restored change, which is the "before" of the next
   * step.
   */
  private lastState: DefinitionContent;
  /**
   * Set while stored content is written back; without it an undo would itself be recorded as a new
   * edit.
   */
  private isRestoring = false;

  constructor(
    readonly definitionView: CalculationDefinitionViewModel,
    private readonly functions: CalculationFunctions,
    project: object,
    calculation: SignalCalculation,
    private readonly history: UndoHistory,
  ) {
    const startDragging = (func: CalculationFunction, offset: { x: number; y: number }) =>
      this.nodeDragSource.setCurrentlyDraggingEntity(func, offset);
    this.library = new CalculationLibraryModel(functions, startDragging);
    this.saveCalcPopup = new SaveCalcPopupModel(getSavedCustomCalcsProjectModel(project), calculation);
    this.exportCalcPopup = new ExportCalcPopupModel(calculation);

    const { diagramView } = definitionView;
    runInAction(() => {
      if (diagramView.dragDrop) diagramView.dragDrop.externalNodeDragSources = [this.nodeDragSource];
    });
    definitionView.onShow();
    // Read after onShow and before the listener is registered, so what showing the view does to
    // the definition belongs to the starting point and cannot be undone as an edit.
    this.lastState = this.definition.content;
    this.definition.register(this.onDefinitionChanged);
    // The view can only be centred once it has a width. This runs once, and dispose cancels it if
    // the view never got a size.
    this.stopCentring = when(
      () => diagramView.viewport.size.w > 0,
      () => this.centre(),
    );
  }

  get definition(): CalculationDefinition {
    return this.definitionView.definition;
  }

  dispose(): void {
    this.stopCentring();
    this.saveCalcPopup.close();
    this.exportCalcPopup.close();
    this.definition.unregister(this.onDefinitionChanged);
    this.definitionView.dispose();
  }

  /** At the end of the calculation, when that has one, else by itself where the user sees it. */
  addFunction(name: string): void {
    const { definition } = this;
    const { outputNodes } = definition.graph;
    const func = this.functions.byName(name);
    const end = outputNodes.length === 1 ? outputNodes[0] : undefined;
    // Only a single output with a connected first input counts as an end. With LowPass feeding
    // Output, adding Scale gives LowPass, Scale, Output.
    const feed = end?.inputs[0];
    if (feed) definition.insertFunction(func, feed.node, feed.index, end, 0);
    else definition.addFunction(func, definition.autoLayout ? undefined : this.findFreePlace());
  }
  /**
   * Starts a third of the way into the view and moves diagonally while a node's corner is closer
   * than 24. If a node sits at 300, 200, the next try is 324, 224, about 34 away and therefore
   * free of that node.
   */
  private findFreePlace(): Pos2d {
    const { viewport, diagram } = this.definitionView.diagramView;
    let place = viewport.toWorldPos(Pos2d.from(viewport.size.w / 3, viewport.size.h / 3));
    const isTaken = () =>
      diagram.nodes.some(({ layout }) => Math.hypot(layout.x - place.x, layout.y - place.y) < kStep);
    while (isTaken()) place = Pos2d.from(place.x + kStep, place.y + kStep);
    return place;
  }

  /** Where the pointer is: into a line, in place of another function, or by itself. */
  dropDraggedEntity(): void {
    const { nodeDragSource, definition } = this;
    const { activeDropzone, mouseState, viewport, traits } = this.definitionView.diagramView;
    // Entity, offset and target are read before the two calls below clear them. Clearing comes
    // ahead of the check, so a drag that ends outside the graph is over as well.
    const { currentlyDraggingEntity: entity, offset } = nodeDragSource;
    const target = activeDropzone?.dropzoneEntity;
    const { mouseIsOverGraph, mousePos } = mouseState;
    nodeDragSource.setCurrentlyDraggingEntity(undefined);
    activeDropzone?.setDropzoneEntity(undefined);
    if (!entity || !mouseIsOverGraph) return;

    // The offset is where the pointer held the node, so taking it off gives the node's corner:
    // 310, 220 less 10, 20 is 300, 200, which is then converted to diagram coordinates.
    const at = viewport.toWorldPos(mousePos.subtract(offset));
    if (entity === 'source') definition.addSource(undefined, undefined, at);
    else if (entity === 'parameter') definition.addParameter(undefined, at);
    else if (entity === 'output') definition.addOutput(undefined, undefined, at);
    else if (target instanceof DiagramConnection) {
      const { origin, originOutputIndex, destination, destinationInputIndex } = target;
      const [from, to] = [origin, destination] as object[] as GraphNode[];
      definition.insertFunction(entity, from, originOutputIndex, to, destinationInputIndex);
    } else if (target instanceof DiagramNode && traits.canDropEntityOntoNode(entity, target)) {
      // A node that cannot take the function does not swallow the drop: the function is then added
      // by itself at the pointer.
      definition.replaceFunction(target as object as GraphNode, entity);
    } else definition.addFunction(entity, at);
  }

  private centre(): void {
    const { viewport, traits, diagram } = this.definitionView.diagramView;
    const { nodes } = diagram;
    viewport.centerWithinViewport(traits.extent(nodes));
    // Zero or less, also without nodes. With the leftmost node at -30 and a centred offset of -50,
    // the offset becomes 0 + 30, which at scale 1 puts that node at the left edge.
    const left = Math.min(0, ...nodes.map(({ layout }) => layout.x));
    // A diagram that does not fit begins at the corner.
    viewport.setOffset(Pos2d.from(Math.max(0, viewport.offset.x) - left, Math.max(0, viewport.offset.y)));
  }

  /** Nodes that make room for others may leave the view, which then follows them as far as all have room. */
  private showAll(): void {
    const { viewport, traits, diagram } = this.definitionView.diagramView;
    const { scale, offset, size } = viewport;
    // How far to move along one axis so that 24 stays free at the edges. In a room of 400, nodes
    // from -30 to 200 move by 54, and nodes from 300 to 390 by -14. Nodes that cannot fit with
    // both margins are left where they are, so at most one of the two terms counts. Without nodes
    // the infinite bounds also give 0.
    const distance = (first: number, last: number, room: number): number => {
      if (last - first > room - 2 * kStep) return 0;
      return Math.max(0, kStep - first) - Math.max(0, last + kStep - room);
    };
    // Edges as they appear in the view, scaled and shifted, to be comparable with its size.
    const boxes = diagram.nodes.map(node => {
      const [left, top] = [node.layout.x * scale + offset.x, node.layout.y * scale + offset.y];
      return [left, top, left + traits.nodeWidth(node) * scale, top + traits.nodeHeight(node) * scale] as const;
    });
    const dx = distance(Math.min(...boxes.map(box => box[0])), Math.max(...boxes.map(box => box[2])), size.w);
    const dy = distance(Math.min(...boxes.map(box => box[1])), Math.max(...boxes.map(box => box[3])), size.h);
    viewport.addOffset(Pos2d.from(dx, dy));
  }

  /**
   * The view follows restored changes too, but those and refused edits stop before the history.
   * The old lastState is taken out first, because the step needs it after the field has moved on.
   */
  private readonly onDefinitionChanged = ({ type }: DefinitionChange): void => {
    const { definition, lastState } = this;
    // Until the user has placed anything, all of it stays in view.
    if (definition.autoLayout) this.centre();
    else if (type === 'graph changed') this.showAll();
    if (this.isRestoring || type === 'edit refused') return;
    this.lastState = definition.content;
    void this.history.execute(new EditCalculationStep(definition, lastState, this.lastState, this.restore));
  };

  private readonly restore = (state: DefinitionContent): void => {
    const { definition } = this;
    // The listener must find this set when the change is emitted below. The finally clears it even
    // after an error; otherwise later edits would no longer be recorded.
    this.isRestoring = true;
    try {
      runInAction(() => {
        definition.restoreContent(state);
        void definition.emit({ type: 'graph changed' });
      });
      // The next edit must start from the restored content, not from the state that was undone.
      this.lastState = state;
    } finally {
      this.isRestoring = false;
    }
  };
}
