/** One node outside a calculation, as it will look inside. */
import { SVG } from 'libs/diagram/components/diagram-view';
import { DiagramNodeView } from 'libs/diagram/components/node-view';
import { DiagramNodeViewContent } from 'libs/diagram/components/node-view-content';
import { componentForCalculationNodeContentType } from 'libs/signal-calculation-graph/components/calculation-node-component-types';
import styled from 'libs/varn-styled-components';
import type { CSSProperties, PointerEvent } from 'react';
import type { NodeAndDiagram } from './node-diagrams';

interface NodePreviewProps {
  model: NodeAndDiagram;
  /** Given where the pointer is within the node. */
  onStartDrag?: (offset: { x: number; y: number }) => void;
  title?: string;
  style?: CSSProperties;
}

const kPrimaryButton = 0;

export const NodePreview = ({ model: { node, diagramView }, onStartDrag, title, style }: NodePreviewProps) => (
  <Box
    title={title}
    style={{ ...style, width: diagramView.traits.nodeWidth(node), height: diagramView.traits.nodeHeight(node) }}
    $isDraggable={onStartDrag !== undefined}
    onPointerDown={(event: PointerEvent) => {
      if (event.button !== kPrimaryButton) return;
      const { left, top } = event.currentTarget.getBoundingClientRect();
      onStartDrag?.({ x: event.clientX - left, y: event.clientY - top });
    }}
  >
    <Shape diagram={diagramView}>
      <DiagramNodeView node={node} diagram={diagramView} canBeDropzone={false} />
    </Shape>
    <div inert>
      <DiagramNodeViewContent
        node={node}
        diagram={diagramView}
        componentForNodeContentType={componentForCalculationNodeContentType}
        canBeDropzone={false}
        disableInput
      />
    </div>
  </Box>
);

const Box = styled.div<{ $isDraggable: boolean }>`
  position: relative;
  flex: none;
  cursor: ${({ $isDraggable }) => ($isDraggable ? 'grab' : 'default')};
  user-select: none;
`;

/** Notches and outlines reach over the node's edges. */
const Shape = styled(SVG)`
  overflow: visible;
`;
