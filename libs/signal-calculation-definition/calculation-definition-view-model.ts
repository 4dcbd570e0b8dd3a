/*
 * Keeps a diagram in step with one calculation definition at a time. Gestures in the diagram run
 * as edits inside the definition's attempt(); the definition announces what changed, and the
 * listener here clears the selection or lays the nodes out again. Exchanging the definition
 * therefore means unregistering from the old one, building a new diagram and registering with the
 * new one. After dispose() changes are no longer heard.
 */
import type { DiagramEditCallbacks } from 'libs/diagram/components/diagram-pointer-state';
import { DiagramViewModel } from 'libs/diagram/components/diagram-view-model';
import type { IDiagramTraits } from 'libs/diagram/diagram-traits';
import { layoutDiagram } from 'libs/diagram/layout/diagram-layout';
import type { GraphNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import { observableRef, runInAction } from 'mobx';
import type { CalculationDefinition } from './calculation-definition';
import type { DefinitionChange } from './calculation-definition-interfaces';

const kNewPlaces: readonly DefinitionChange['type'][] = ['graph changed', 'layout changed', 'edit refused'];

/** The diagram of a calculation. What the user does in it becomes edits of the definition, whose diagram is then shown anew. */
export class CalculationDefinitionViewModel {
  @observableRef accessor diagramView: DiagramViewModel;

  constructor(
    public definition: CalculationDefinition,
    readonly traits: IDiagramTraits<GraphNode>,
  ) {
    this.diagramView = this.buildFromDefinition();
  }

  /** Shows another definition in the same place. */
  update(definition: CalculationDefinition): void {
    // Must come before the assignment: dispose() unregisters from this.definition, which is still
    // the old one here.
    this.dispose();
    this.definition = definition;
    // Taken from the old diagram before it is replaced, so the view stays where it was.
    const { viewport } = this.diagramView;
    runInAction(() => {
      this.diagramView = this.buildFromDefinition();
      this.diagramView.viewport = viewport;
    });
    this.onDefinitionChanged({ type: 'graph changed' });
  }

  onShow(): void {
    this.definition.onShow();
    this.layoutDiagram();
  }
  dispose(): void {
    this.definition.unregister(this.onDefinitionChanged);
  }

  /** Nodes stay where the user has put them. */
  layoutDiagram(): void {
    // Switched-off auto layout holds back only an interactive diagram; one that is not interactive
    // is laid out each time.
    if (this.traits.interactive && !this.definition.autoLayout) return;
    layoutDiagram(this.definition.graph.nodes, this.traits as IDiagramTraits);
  }

  private buildFromDefinition(): DiagramViewModel {
    const { definition } = this;
    definition.register(this.onDefinitionChanged);
    const edit =
      <Args extends unknown[]>(work: (...args: Args) => unknown) =>
      (...args: Args): void =>
        definition.attempt(() => {
          // Goes first, so that changes announced by the work no longer make an interactive
          // diagram rearrange its nodes.
          definition.disableAutoLayout();
          work(...args);
        });
    const callbacks = {
      onNodeWasDragMoved: edit(() => definition.saveLayout()),
      onAddConnection: edit(definition.connect),
      onRemoveConnection: edit(definition.disconnect),
      onRemoveNode: edit((node: GraphNode) => definition.remove(node)),
      onRerouteConnection: edit(definition.rerouteConnection),
      onInsertNode: edit((node: GraphNode, { origin, originOutputIndex, destination, destinationInputIndex }) => {
        const [from, to] = [origin, destination] as object[] as GraphNode[];
        definition.putBetween(node, from, originOutputIndex, to, destinationInputIndex);
      }),
    };
    return new DiagramViewModel(
      () => definition.graph,
      this.traits as IDiagramTraits,
      callbacks as object as DiagramEditCallbacks,
    );
  }

  /**
   * An arrow function in a field, so register() and unregister() get the same function, already
   * bound to this.
   */
  private readonly onDefinitionChanged = (change?: DefinitionChange): void => {
    if (!change) return;
    // An absent clearSelected clears the selection too; only an explicit false keeps it.
    if (change.type === 'graph changed' && change.clearSelected !== false) {
      this.diagramView.selection?.setSelectedEntity(undefined);
    }
    if (kNewPlaces.includes(change.type)) this.layoutDiagram();
  };
}
