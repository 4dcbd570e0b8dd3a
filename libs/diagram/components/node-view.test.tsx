// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react';
import { Pos2d } from 'libs/geometry';
import { expect, test, vi } from 'vitest';
import { DiagramModel } from '../diagram';
import { defaultDiagramTraits, type IDiagramTraits } from '../diagram-traits';
import { DiagramViewModel } from './diagram-view-model';
import { DiagramNodeView } from './node-view';

// The press bubbles from the notch's circle to the node's container, so the dispatcher hears of
// the notch first and of the node second. The second must not turn the drawing of a line into a
// drag of the node.
test('a press on a notch selects the node, and draws a connection from there', () => {
  const traits: IDiagramTraits = {
    ...defaultDiagramTraits(),
    interactive: true,
    // One entry for each notch: the node gets one input and one output.
    inputYPositions: () => [50],
    outputYPositions: () => [50],
    notchPositioning: () => ({
      getInputPosition: () => Pos2d.from(0, 50),
      getOutputPosition: () => Pos2d.from(100, 50),
      getNotchTopAndBottomY: () => ({ top: 44, bottom: 56 }),
    }),
    // Together with the node's name this makes the "a output 0" by which the circle is found
    // below.
    clickHandlersForNode: () => [{ pos: Pos2d.from(100, 50), index: 0, type: 'output' }],
  };
  const model = new DiagramModel(traits);
  const node = model.addNode('any', { displayName: 'a' });
  // Without callbacks there would be no drag and drop, and so no circle to press.
  const diagram = new DiagramViewModel(() => model, traits, { onAddConnection: vi.fn() });
  const { container } = render(
    <svg>
      <title>diagram</title>
      <DiagramNodeView node={node} diagram={diagram} />
    </svg>,
  );
  fireEvent.pointerDown(container.querySelector('[data-notch="a output 0"]')!);
  expect(diagram.selection?.selectedEntity).toBe(node);
  // Goes straight to the dispatcher, since there is no DiagramView here that would pass on moves
  // of the pointer.
  diagram.eventsDispatcher.onMouseMove(Pos2d.from(120, 50));
  expect([diagram.dragDrop?.draggingLine !== undefined, diagram.dragDrop?.userDraggedGraphEntity]).toEqual([
    true,
    undefined,
  ]);
});
