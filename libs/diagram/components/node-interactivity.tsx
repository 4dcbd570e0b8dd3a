/** What can be done at the notches of a node. */
import { Pos2d } from 'libs/geometry';
import { observer } from 'mobx-react-lite';
import type { DiagramNode } from '../diagram-node';
import { LineAnchor } from './connection';
import type { DiagramViewModel } from './diagram-view-model';
import { notchAt } from './node-notches';
import { CircleClickHandler, ErrorBorder, SelectedBorderNoFill } from './svg-components';
import { arc } from './svg-path-utilities';

const at = Pos2d.from;

interface NodeProps {
  node: DiagramNode;
  diagram: DiagramViewModel;
}

/** Where connections begin, and the notch on which one would end. */
export const GraphNodeInteractivity = observer(function GraphNodeInteractivity({ node, diagram }: NodeProps) {
  const { traits, dragDrop, eventsDispatcher } = diagram;
  const positioning = traits.notchPositioning(node);
  if (!positioning) return null;
  // Notch positions are in the diagram's coordinates, but the circles are drawn inside the node's
  // translated group, so the corner is taken off. A notch at x 300 on a node at x 200 gets cx 100.
  const corner = at(node.layout.x, node.layout.y);
  // There is no drag and drop without edit callbacks. The empty object then leaves the notch
  // undefined, and neither the dropzone nor the circles are drawn.
  const { dropzoneNotch: notch } = dragDrop ?? {};
  return (
    <>
      {notch?.node === node && dragDrop?.candidateConnection && (
        <DropzoneNotch node={node} diagram={diagram} isValid={dragDrop.candidateIsValid} />
      )}
      {dragDrop &&
        traits
          .clickHandlersForNode(node, positioning)
          .map(({ pos, index, type }) => (
            <CircleClickHandler
              key={`${type} ${index}`}
              cx={pos.x - corner.x}
              cy={pos.y - corner.y}
              data-notch={`${node.state.displayName} ${type} ${index}`}
              onPointerDown={() => eventsDispatcher.onMouseDown({ type: 'notch', notch: { node, index, type } })}
            />
          ))}
    </>
  );
});

/**
 * Outlines the notch again over the node's own border: as an error if the connection doesn't fit,
 * otherwise as selected and with an anchor, as if the line were already there.
 */
function DropzoneNotch({ node, diagram, isValid }: NodeProps & { isValid: boolean }) {
  const { traits, dragDrop } = diagram;
  const positioning = traits.notchPositioning(node);
  const notch = dragDrop?.dropzoneNotch;
  if (!positioning || !notch) return null;
  const isInput = notch.entityType === 'input';
  // Inputs sit on the left edge, outputs on the right. The top and bottom are already relative to
  // the node, so they go into the path without taking off the corner.
  const { top, bottom } = notchAt(diagram, node, isInput ? 'left' : 'right', notch.index);
  const x = isInput ? 0 : traits.nodeWidth(node);
  const d = `M ${x} ${top} ${arc(at(x, top), at(x, bottom), 'right', traits.notchWidth)}`;
  // Not in the colour of the node's border: whether it fits must show on every kind of node.
  if (!isValid) return <ErrorBorder d={d} />;
  // Unlike the top and bottom above, this point is in the diagram's coordinates. The corner has to
  // be subtracted below, or the anchor would be shifted by the node's position a second time.
  const pos = isInput ? positioning.getInputPosition(notch.index) : positioning.getOutputPosition(notch.index);
  return (
    <>
      <SelectedBorderNoFill d={d} />
      <LineAnchor centerPos={pos.subtract(at(node.layout.x, node.layout.y))} />
    </>
  );
}
