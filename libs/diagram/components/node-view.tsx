/** The shape of a node, with a notch for each input and a tab for each output. */
import { Pos2d } from 'libs/geometry';
import { observer } from 'mobx-react-lite';
import type { DiagramNode } from '../diagram-node';
import { kNodeBorderWidth, kNodeDropShadowOffset } from './diagram-constants';
import type { DiagramViewModel } from './diagram-view-model';
import { GraphNodeInteractivity } from './node-interactivity';
import { calculateNotchesInfo } from './node-notches';
import {
  BorderlessPath,
  DropzoneRect,
  FilledPath,
  GraphNodeContainer,
  kDropShadowFilterId,
  SelectedBorder,
} from './svg-components';
import { cornerArc } from './svg-path-utilities';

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
  // All three must hold: dropzones are being shown, the pointer's dropzone is this very node
  // object, and the traits accept the dragged source for it. The comparison with true also covers
  // a diagram without drag and drop.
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
  // The group is moved to the node's corner, so everything drawn inside counts from 0 0 there.
  // Points in the diagram's coordinates must have the corner taken off first.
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

/**
 * An observer of its own, so that a change of the selection or of a dragged end redraws the body
 * without the container around it. What calculateNotchesInfo reads is tracked too, because it runs
 * during this render.
 */
const NodeBody = observer(function NodeBody({ node, diagram }: NodeProps) {
  const { traits } = diagram;
  const [w, h] = [traits.nodeWidth(node), traits.nodeHeight(node)];
  const isSelected = diagram.nodeIsSelected(node);
  const Outline = isSelected ? SelectedBorder : FilledPath;
  const { inputNotches, outputNotches, inputAnchors, outputAnchors } = calculateNotchesInfo(diagram, node);
  // Outputs are handed over before inputs, since the outline passes the right edge first. Both are
  // plain lists of strings, so the compiler wouldn't notice if they were swapped.
  const d = outlineOf({ node, diagram }, outputNotches, inputNotches);
  // Shared by the border and its shadow, which therefore keep the same shape, notches included.
  const outline = { d, style: traits.nodeBorderStyle(node, isSelected) };
  // Shrinks the header's path so that it stays inside the border. With a width of 100 and a border
  // of 2, the scale is 0.96 and the header covers 2 to 98. Width and height must not be zero, as
  // both are divisors.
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
      {outputAnchors}
      {inputAnchors}
      {traits.interactive && <GraphNodeInteractivity node={node} diagram={diagram} />}
    </>
  );
});

/** A little larger than the node, all around. */
export function getDropShadowTransform(w: number, h: number): string {
  // With a width of 100, a shadow offset of 4 and a border of 2, the shift is -3 and the scale
  // 1.08, so the shadow covers -3 to 105. The scale grows from the corner, which is why the shift
  // has to go the other way.
  const offset = -kNodeDropShadowOffset + kNodeBorderWidth / 2;
  const grown = 2 * kNodeDropShadowOffset;
  return `translate(${offset} ${offset}) scale(${(w + grown) / w} ${(h + grown) / h})`;
}

const at = Pos2d.from;

/**
 * Here "h" is the height of the header, not of the node. Only the two upper corners are rounded;
 * the lower edge is straight, as the node goes on below it.
 */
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
function outlineOf({ node, diagram }: NodeProps, outputNotches: string[], inputNotches: string[]): string {
  const { traits } = diagram;
  const [w, h, r] = [traits.nodeWidth(node), traits.nodeHeight(node), traits.nodeBorderRadius(node)];
  // Each piece begins where the one before it ends, so their order can't be changed. With a width
  // of 100, a height of 60 and a radius of 8, the path starts at 8 0, goes down the right edge
  // from 8 to 52 by way of the outputs, and comes up the left edge from 52 to 8 by way of the
  // inputs. Without notches those edges are plain lines.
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
