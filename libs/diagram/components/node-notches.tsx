/** Where connections meet a node: a notch for each input, a tab for each output, and an anchor for each connection. */
import { Pos2d } from 'libs/geometry';
import type { ReactNode } from 'react';
import { ConnectionEnd, DiagramConnection } from '../diagram-connection';
import type { DiagramNode } from '../diagram-node';
import { LineAnchor } from './connection';
import type { DiagramViewModel } from './diagram-view-model';
import { arc } from './svg-path-utilities';

const at = Pos2d.from;

interface NotchesInfo {
  /** The pieces of the node's outline, in the order in which it passes them clockwise. */
  inputNotches: string[];
  outputNotches: string[];
  /**
   * Both lists of anchors are left out where there are no lines, and React then draws nothing for
   * them. An entry is null while the user drags that very end.
   */
  inputAnchors?: ReactNode[];
  outputAnchors?: ReactNode[];
}

/** Nothing where connections have no lines. */
export function calculateNotchesInfo(diagram: DiagramViewModel, node: DiagramNode): NotchesInfo {
  const { traits, eventsDispatcher, dragDrop, selection } = diagram;
  const positioning = traits.notchPositioning(node);
  if (traits.nodeConnectionStyle !== 'bezier' || !positioning) return { inputNotches: [], outputNotches: [] };

  const w = traits.nodeWidth(node);
  // The outline runs down the right edge, so outputs keep their order and each arc goes from top
  // to bottom.
  const outputNotches = traits.outputYPositions(node).map((_y, index) => {
    const { top, bottom } = notchAt(diagram, node, 'right', index);
    return `L ${w} ${top} ${arc(at(w, top), at(w, bottom), 'right', traits.notchWidth)}`;
  });
  // The outline comes up the left edge, so each arc goes from bottom to top and the list is
  // reversed: inputs 0, 1, 2 are passed as 2, 1, 0. In any other order the path would cross
  // itself.
  const inputNotches = traits
    .inputYPositions(node)
    .map((_y, index) => {
      const { top, bottom } = notchAt(diagram, node, 'left', index);
      return `L 0 ${bottom} ${arc(at(0, bottom), at(0, top), 'left', traits.notchWidth)}`;
    })
    .reverse();

  const corner = at(node.layout.x, node.layout.y);
  const dragged = dragDrop?.userDraggedGraphEntity;
  // The key names the destination too, because one output may feed several inputs: its anchors lie
  // on the same point and differ only there. Without drag and drop an anchor gets no handler and
  // can't be pulled off.
  const anchor = (end: ConnectionEnd, pos: Pos2d) =>
    end.equals(dragged) ? null : (
      <LineAnchor
        key={`${end.connectionEndType} ${end.index} ${end.connection.destination.state.displayName} ${end.connection.destinationInputIndex}`}
        centerPos={pos.subtract(corner)}
        selected={end.connection.equals(selection?.selectedEntity)}
        onSelected={dragDrop && (() => eventsDispatcher.onMouseDown({ type: 'connection-end', 'connection-end': end }))}
      />
    );
  // In these entries "node" and "index" are the far end of the connection, and "ownIndex" is the
  // notch on this node.
  const outputAnchors = node.outputs.map(({ node: to, index, ownIndex }) =>
    anchor(
      new ConnectionEnd(new DiagramConnection(node, ownIndex, to, index), 'origin'),
      positioning.getOutputPosition(ownIndex),
    ),
  );
  // Here the far end is the origin, so the arguments change places: a DiagramConnection takes the
  // origin with its output first, then the destination with its input.
  const inputAnchors = node.inputs.map(({ node: from, index, ownIndex }) =>
    anchor(
      new ConnectionEnd(new DiagramConnection(from, index, node, ownIndex), 'destination'),
      positioning.getInputPosition(ownIndex),
    ),
  );
  return { inputNotches, outputNotches, inputAnchors, outputAnchors };
}

/** In the middle of the room that its row has. */
export function notchAt({ traits }: DiagramViewModel, node: DiagramNode, side: 'left' | 'right', index: number) {
  // The zeros stand in when the node has no positioning, and would give a notch centred on the
  // node's top edge. The callers here return before that.
  const { top, bottom } = traits.notchPositioning(node)?.getNotchTopAndBottomY(side, index) ?? { top: 0, bottom: 0 };
  // A row from 40 to 70 with a notch 12 high gives an offset of 9, so the notch goes from 49 to
  // 61. If the row is lower than the notch, the offset is negative and the notch stands out
  // equally on both sides.
  const offset = (bottom - top - traits.notchHeight) / 2;
  return { top: top + offset, bottom: bottom - offset };
}
