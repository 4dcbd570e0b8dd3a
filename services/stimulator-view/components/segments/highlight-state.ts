import type { DiagramDragDrop } from 'libs/diagram/components/diagram-drag-drop';
import { connectionIsValid } from 'libs/diagram/diagram-connection';
import type { DiagramNode } from 'libs/diagram/diagram-node';
import type { IDiagramTraits } from 'libs/diagram/diagram-traits';

type DragDrop = Pick<DiagramDragDrop, 'dropzoneNotch' | 'candidateConnection'>;

/** Whether the label of an input or output is the one to which the user is dragging a line, and whether that may end there. */
export function getHighlightState(
  dragDrop: DragDrop | undefined,
  node: DiagramNode,
  index: number,
  entityType: 'input' | 'output',
  { connectionTypesMatch }: Pick<IDiagramTraits, 'connectionTypesMatch'>,
): 'highlight' | 'error' | undefined {
  const { dropzoneNotch: notch, candidateConnection: candidate } = dragDrop ?? {};
  if (!candidate || notch?.entityType !== entityType || notch.node !== node || notch.index !== index) return undefined;
  return connectionIsValid(candidate, connectionTypesMatch) ? 'highlight' : 'error';
}
