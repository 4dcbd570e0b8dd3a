/** The shape of a node, with a notch for each input and a tab for each output. */
import { Pos2d } from 'libs/geometry';
import { observer } from 'mobx-react-lite';
import { ConnectionEnd, DiagramConnection } from '../diagram-connection';
import type { DiagramNode } from '../diagram-node';
import { LineAnchor } from './connection';
import { kNodeBorderWidth, kNodeDropShadowOffset } from './diagram-constants';
import type { DiagramViewModel } from './diagram-view-model';
import {
  BorderlessPath,
  CircleClickHandler,
  DropzoneRect,
  ErrorBorder,
  FilledPath,
  GraphNodeContainer,
  kDropShadowFilterId,
  SelectedBorder,
  SelectedBorderNoFill,
} from './svg-components';
import { arc, cornerArc } from './svg-path-utilities';

interface NodeProps {
  node: DiagramNode;
  diagram: DiagramViewModel;
}

interface DiagramNodeViewProps extends NodeProps {
  canBeDropzone?: boolean;
  opacity?: number;
}

/** The function that is dragged over the node would take its place. */
export function isActiveDropzone({ node, diagram }: NodeProps): boolean {
  const { dragDrop, activeDropzone, traits } = diagram;
  return (
    dragDrop?.showDropzones === true &&
    activeDropzone?.dropzoneEntity === node &&
    traits.canDropEntityOntoNode(dragDrop.externalNodeDragSourceEntity, node)
  );
}

export const DiagramNodeView = observer(function DiagramNodeView({
  node,
  diagram,
  canBeDropzone = true,
  opacity = 1,
}: DiagramNodeViewProps) {
  const { traits, eventsDispatcher, selection } = diagram;
  const { x, y } = node.layout;
  return (
    <GraphNodeContainer
      transform={`translate(${x} ${y})`}
      opacity={opacity}
      $isInteractive={canBeDropzone && traits.interactive && traits.nodeVariant === 'calculation'}
      onPointerDown={() => {
        // Also for a press on a notch, which the dispatcher has heard of by now: that alone is dragged.
        selection?.setSelectedEntity(node);
        eventsDispatcher.onMouseDown({ type: 'node', node });
      }}
    >
      {canBeDropzone && isActiveDropzone({ node, diagram }) ? (
        <DropzoneRect
          width={traits.nodeWidth(node)}
          height={traits.nodeHeight(node)}
          rx={traits.nodeBorderRadius(node)}
          ry={traits.nodeBorderRadius(node)}
        />
      ) : (
        <NodeBody node={node} diagram={diagram} />
      )}
    </GraphNodeContainer>
  );
});

const NodeBody = observer(function NodeBody({ node, diagram }: NodeProps) {
  const { traits } = diagram;
  const [w, h] = [traits.nodeWidth(node), traits.nodeHeight(node)];
  const isSelected = diagram.nodeIsSelected(node);
  const Outline = isSelected ? SelectedBorder : FilledPath;
  const outline = { d: outlineOf({ node, diagram }), style: traits.nodeBorderStyle(node, isSelected) };
  const inside = `translate(${kNodeBorderWidth} ${kNodeBorderWidth}) scale(${1 - (2 * kNodeBorderWidth) / w} ${1 - (2 * kNodeBorderWidth) / h})`;
  return (
    <>
      {isSelected && traits.nodeVariant === 'calculation' && (
        <Outline {...outline} filter={`url(#${kDropShadowFilterId})`} transform={getDropShadowTransform(w, h)} />
      )}
      <Outline {...outline} />
      {traits.nodeHasHeader(node) && (
        <g transform={inside}>
          <BorderlessPath
            d={headerOf(w, traits.nodeHeaderHeight(node), traits.nodeBorderRadius(node))}
            fill={traits.nodeHeaderColor(node)}
          />
        </g>
      )}
      <Anchors node={node} diagram={diagram} />
      {traits.interactive && <GraphNodeInteractivity node={node} diagram={diagram} />}
    </>
  );
});

/** A little larger than the node, all around. */
export function getDropShadowTransform(w: number, h: number): string {
  const offset = -kNodeDropShadowOffset + kNodeBorderWidth / 2;
  const grown = 2 * kNodeDropShadowOffset;
  return `translate(${offset} ${offset}) scale(${(w + grown) / w} ${(h + grown) / h})`;
}

const at = Pos2d.from;

function headerOf(w: number, h: number, r: number): string {
  const kLessRound = -1.5;
  return [
    `M ${r} 0 L ${w - r} 0`,
    cornerArc(at(w - r, 0), at(w, r), kLessRound),
    `L ${w} ${h} L 0 ${h} L 0 ${r}`,
    cornerArc(at(0, r), at(r, 0), kLessRound),
  ].join(' ');
}

/** Clockwise from the top left corner. */
function outlineOf({ node, diagram }: NodeProps): string {
  const { traits } = diagram;
  const [w, h, r] = [traits.nodeWidth(node), traits.nodeHeight(node), traits.nodeBorderRadius(node)];
  const { inputNotches, outputNotches } = calculateNotches({ node, diagram });
  return [
    `M ${r} 0 L ${w - r} 0`,
    cornerArc(at(w - r, 0), at(w, r)),
    ...outputNotches,
    `L ${w} ${h - r}`,
    cornerArc(at(w, h - r), at(w - r, h)),
    `L ${r} ${h}`,
    cornerArc(at(r, h), at(0, h - r)),
    ...inputNotches,
    `L 0 ${r}`,
    cornerArc(at(0, r), at(r, 0)),
    'Z',
  ].join(' ');
}

/** The pieces of the outline, in the order in which it passes them. */
function calculateNotches({ node, diagram }: NodeProps): { inputNotches: string[]; outputNotches: string[] } {
  const { traits } = diagram;
  if (traits.nodeConnectionStyle !== 'bezier' || !traits.notchPositioning(node)) {
    return { inputNotches: [], outputNotches: [] };
  }
  const w = traits.nodeWidth(node);
  const outputNotches = traits.outputYPositions(node).map((_y, index) => {
    const { top, bottom } = notchAt({ node, diagram }, 'right', index);
    return `L ${w} ${top} ${arc(at(w, top), at(w, bottom), 'right', traits.notchWidth)}`;
  });
  const inputNotches = traits
    .inputYPositions(node)
    .map((_y, index) => {
      const { top, bottom } = notchAt({ node, diagram }, 'left', index);
      return `L 0 ${bottom} ${arc(at(0, bottom), at(0, top), 'left', traits.notchWidth)}`;
    })
    .reverse();
  return { inputNotches, outputNotches };
}

/** In the middle of the room that its row has. */
function notchAt({ node, diagram: { traits } }: NodeProps, side: 'left' | 'right', index: number) {
  const { top, bottom } = traits.notchPositioning(node)?.getNotchTopAndBottomY(side, index) ?? { top: 0, bottom: 0 };
  const offset = (bottom - top - traits.notchHeight) / 2;
  return { top: top + offset, bottom: bottom - offset };
}

const Anchors = observer(function Anchors({ node, diagram }: NodeProps) {
  const { traits, eventsDispatcher, dragDrop, selection } = diagram;
  const positioning = traits.notchPositioning(node);
  if (!positioning || traits.nodeConnectionStyle !== 'bezier') return null;
  const corner = at(node.layout.x, node.layout.y);
  const dragged = dragDrop?.userDraggedGraphEntity;
  const anchor = (end: ConnectionEnd, pos: Pos2d) =>
    end.equals(dragged) ? null : (
      <LineAnchor
        key={`${end.connectionEndType} ${end.index} ${end.connection.destination.state.displayName} ${end.connection.destinationInputIndex}`}
        centerPos={pos.subtract(corner)}
        selected={end.connection.equals(selection?.selectedEntity)}
        onSelected={dragDrop && (() => eventsDispatcher.onMouseDown({ type: 'connection-end', 'connection-end': end }))}
      />
    );
  return (
    <>
      {node.outputs.map(({ node: to, index, ownIndex }) =>
        anchor(
          new ConnectionEnd(new DiagramConnection(node, ownIndex, to, index), 'origin'),
          positioning.getOutputPosition(ownIndex),
        ),
      )}
      {node.inputs.map(({ node: from, index, ownIndex }) =>
        anchor(
          new ConnectionEnd(new DiagramConnection(from, index, node, ownIndex), 'destination'),
          positioning.getInputPosition(ownIndex),
        ),
      )}
    </>
  );
});

/** Where connections begin, and the notch on which one would end. */
const GraphNodeInteractivity = observer(function GraphNodeInteractivity({ node, diagram }: NodeProps) {
  const { traits, dragDrop, eventsDispatcher } = diagram;
  const positioning = traits.notchPositioning(node);
  if (!positioning) return null;
  const corner = at(node.layout.x, node.layout.y);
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

function DropzoneNotch({ node, diagram, isValid }: NodeProps & { isValid: boolean }) {
  const { traits, dragDrop } = diagram;
  const positioning = traits.notchPositioning(node);
  const notch = dragDrop?.dropzoneNotch;
  if (!positioning || !notch) return null;
  const isInput = notch.entityType === 'input';
  const { top, bottom } = notchAt({ node, diagram }, isInput ? 'left' : 'right', notch.index);
  const x = isInput ? 0 : traits.nodeWidth(node);
  const d = `M ${x} ${top} ${arc(at(x, top), at(x, bottom), 'right', traits.notchWidth)}`;
  // Not in the colour of the node's border: whether it fits must show on every kind of node.
  if (!isValid) return <ErrorBorder d={d} />;
  const pos = isInput ? positioning.getInputPosition(notch.index) : positioning.getOutputPosition(notch.index);
  return (
    <>
      <SelectedBorderNoFill d={d} />
      <LineAnchor centerPos={pos.subtract(at(node.layout.x, node.layout.y))} />
    </>
  );
}
