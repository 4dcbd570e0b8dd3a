/** Diagrams of one node: of a function in the library, or of what is being dragged onto the canvas. */
import { DiagramViewModel } from 'libs/diagram/components/diagram-view-model';
import type { DiagramNode } from 'libs/diagram/diagram-node';
import type { IDiagramTraits } from 'libs/diagram/diagram-traits';
import {
  calculationGraphActiveFunctionTraits,
  type DraggingEntity,
  isDraggedFunction,
} from 'libs/signal-calculation-graph/calculation-graph-traits';
import type { GraphNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import {
  makeEmptyOutputNode,
  makeEmptyParameterNode,
  makeEmptySourceNode,
  makeFunctionNode,
} from 'libs/signal-calculation-graph/node-types/calculation-node-factory';

/**
 * A node paired with a view model whose diagram holds just that node, so it can be drawn without
 * the graph of a calculation.
 */
export interface NodeAndDiagram {
  node: DiagramNode;
  diagramView: DiagramViewModel;
}

/**
 * Factories rather than nodes: one runs when its entity is asked for, not when this module loads.
 */
const kEmptyNodes = { source: makeEmptySourceNode, parameter: makeEmptyParameterNode, output: makeEmptyOutputNode };

const makeNodeForEntity = (entity: DraggingEntity): GraphNode =>
  isDraggedFunction(entity) ? makeFunctionNode(entity) : kEmptyNodes[entity]();

/**
 * Without traits from the caller, the default ones are made on each call.
 */
export function makeNodeDiagramForEntity(
  entity: DraggingEntity,
  ofCalculation = calculationGraphActiveFunctionTraits(),
): NodeAndDiagram {
  const node = makeNodeForEntity(entity) as object as DiagramNode;
  const traits = ofCalculation as IDiagramTraits;
  // The callback hands out this same object, so the node returned is the very one that the diagram
  // shows.
  return { node, diagramView: new DiagramViewModel(() => ({ nodes: [node] }), traits) };
}
