/** What stands inside a node: fields, names and buttons, as a layer over its shape. */
import { Glyph } from 'libs/components/glyph';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ComponentType, CSSProperties } from 'react';
import type { DiagramNode } from '../diagram-node';
import type { IDiagramTraits } from '../diagram-traits';
import type { DiagramDragDrop } from './diagram-drag-drop';
import type { DiagramViewModel } from './diagram-view-model';
import { isActiveDropzone } from './node-view';
import { isPressOnDiagram } from './press-on-diagram';

export interface NodeContentProps {
  node: DiagramNode;
  isSelected: boolean;
  isHovered: boolean;
  /** False in previews and lists: there the node has no buttons. */
  selectable: boolean;
  /**
   * Undefined unless the diagram has edit callbacks and its traits allow both scrolling and
   * selecting.
   */
  dragDrop: DiagramDragDrop | undefined;
  traits: IDiagramTraits;
  disableInput?: boolean | undefined;
  /** Chooses the node. */
  onFocus: () => void;
}

/**
 * Asked on each render of a node's content. It has to return the same component for the same
 * arguments: with a new one React would mount the content afresh, and fields would lose their
 * focus and state.
 */
export type ComponentForNodeContentType = (nodeType: string, nodeVariant: string) => ComponentType<NodeContentProps>;

interface DiagramNodeViewContentProps {
  node: DiagramNode;
  diagram: DiagramViewModel;
  componentForNodeContentType: ComponentForNodeContentType;
  style?: CSSProperties;
  canBeDropzone?: boolean;
  /** The node follows the pointer, and hears of it. */
  moveable?: boolean;
  disableInput?: boolean;
}

export const DiagramNodeViewContent = observer(function DiagramNodeViewContent({
  node,
  diagram,
  componentForNodeContentType,
  style,
  canBeDropzone = true,
  moveable = false,
  disableInput,
}: DiagramNodeViewContentProps) {
  const { traits, viewport, selection, hover, dragDrop, eventsDispatcher } = diagram;
  // This layer is HTML outside the SVG's group, so it has to repeat the viewport's shift and scale
  // itself. The transform works from right to left: with no padding, a node at x 50, scale 2 and
  // offset 10 has its left edge at 110. It must agree with the transform in SVG, or content and
  // shape drift apart.
  const { offset, scale } = viewport;
  // As a dropzone the node shows the replacement text instead of its content, and gives up the
  // padding so that the text is centred on the whole node.
  const isDropzone = canBeDropzone && isActiveDropzone({ node, diagram });
  const padding = isDropzone ? { left: 0, right: 0 } : traits.nodeContentPadding(node);
  const Content = componentForNodeContentType(node.type, traits.nodeVariant);
  // Without "as const" the type would widen to string and no longer tell the dispatcher's kinds of
  // entity apart.
  const entity = { type: 'node', node } as const;
  return (
    <Overlay
      style={{
        ...style,
        width: traits.nodeWidth(node) - padding.left - padding.right,
        height: traits.nodeHeight(node),
        transform: `translate(${offset.x}px, ${offset.y}px) scale(${scale}) translate(${node.layout.x + padding.left}px, ${node.layout.y}px)`,
        zIndex: diagram.nodeIsSelected(node) ? 1 : undefined,
        cursor: moveable && dragDrop ? 'move' : 'default',
        pointerEvents: moveable ? 'auto' : 'none',
      }}
      {...(moveable && {
        // These handlers exist only on a moveable node. Others also let the pointer through by
        // their style, so what lies beneath them gets the press.
        onPointerDown: event => {
          if (isPressOnDiagram(event)) eventsDispatcher.onMouseDown(entity);
        },
        // Over and out bubble, unlike enter and leave. Moving between two elements inside the node
        // therefore reports out and then over again for the same node.
        onPointerOver: () => eventsDispatcher.onMouseOver(entity),
        onPointerOut: () => eventsDispatcher.onMouseOut(entity),
      })}
    >
      {moveable && <DataFlowIndicators node={node} traits={traits} />}
      {isDropzone ? (
        <Replaced>{`Replace ${node.state.displayName} function`}</Replaced>
      ) : (
        <Content
          node={node}
          isSelected={diagram.nodeIsSelected(node)}
          isHovered={hover?.hoveredEntity === node}
          selectable={traits.selectableEntities}
          dragDrop={dragDrop}
          traits={traits}
          disableInput={disableInput}
          onFocus={() => selection?.setSelectedEntity(node)}
        />
      )}
    </Overlay>
  );
});

/**
 * Used for the place of the arrows as well as for their style, so that both change together.
 */
const kArrowWidth = 20;

/** Arrows in the gaps beside the node, where no lines are drawn. */
function DataFlowIndicators({ node, traits }: Pick<NodeContentProps, 'node' | 'traits'>) {
  if (traits.nodeConnectionStyle !== 'flow indicator' || !traits.nodeShowDataFlowIndicators(node)) return null;
  // Negative, so that the arrow stands outside the layer. With a gap of 40, a left padding of 8
  // and the arrow's 20 it is -34. As the layer itself begins at 8, an arrow on the left covers -26
  // to -6, measured from the node's edge.
  const distance = -(traits.defaultXGapBetweenNodes + traits.nodeContentPadding(node).left + kArrowWidth) / 2;
  return (
    <>
      {traits.inputYPositions(node).map(y => (
        <Arrow key={`input ${y}`} style={{ left: distance }} />
      ))}
      {traits.outputYPositions(node).map(y => (
        <Arrow key={`output ${y}`} style={{ right: distance }} />
      ))}
    </>
  );
}

/**
 * The shift by half its own height puts the middle of the arrow, not its top, at half the height
 * of the node. The Y positions decide only how many arrows there are.
 */
const Arrow = styled(Glyph).attrs({ iconId: 'vki-arrow-right' })`
  position: absolute;
  top: 50%;
  width: ${kArrowWidth}px;
  color: ${({ theme }) => theme.nodeFlowIndicator};
  font-size: ${kArrowWidth}px;
  translate: 0 -50%;
`;

/**
 * The origin at the top left corner is what lets the inline transform place the layer. With the
 * default, the centre, scaling would also move it by an amount that depends on the node's size.
 */
const Overlay = styled.div`
  position: absolute;
  top: 0;
  left: 0;
  transform-origin: 0 0;
  color: ${({ theme }) => theme.textColor(3)};
  font-size: 12px;
  line-height: 16px;
`;

const Replaced = styled.div`
  display: flex;
  align-items: center;
  justify-content: center;
  width: 100%;
  height: 100%;
  color: ${({ theme }) => theme.otherColor('accent')};
  font-size: 13px;
  text-align: center;
`;
