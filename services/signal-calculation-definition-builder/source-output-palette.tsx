/*
 * Renders a row of draggable previews, one for each entry of a fixed list of entity names. Every
 * preview shows a diagram model built for its entity, and a drag that starts on it passes the
 * entity and the pointer offset to the drag source handed in by the parent.
 */
import { calculationGraphPaletteTraits } from 'libs/signal-calculation-graph/calculation-graph-traits';
import styled from 'libs/varn-styled-components';
import { useState } from 'react';
import { Title } from './calculation-library';
import { makeNodeDiagramForEntity } from './node-diagrams';
import type { NodeDragSource } from './node-drag-source';
import { NodePreview } from './node-preview';

const kEntities = ['source', 'parameter', 'output'] as const;

/** The nodes that are no functions, to be dragged onto the canvas. */
export function SourceOutputPalette({ dragSource }: { dragSource: NodeDragSource }) {
  // The initialiser's result is kept from the first render, so NodePreview gets the same model
  // objects on later ones.
  const [nodes] = useState(() =>
    kEntities.map(entity => ({ entity, model: makeNodeDiagramForEntity(entity, calculationGraphPaletteTraits()) })),
  );
  return (
    <>
      <Title>Inputs, Parameters and Outputs</Title>
      <Nodes>
        {nodes.map(({ entity, model }) => (
          <NodePreview
            key={entity}
            model={model}
            title={`Drag onto the canvas to add: ${entity}`}
            onStartDrag={offset => dragSource.setCurrentlyDraggingEntity(entity, offset)}
          />
        ))}
      </Nodes>
    </>
  );
}

const Nodes = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  justify-content: space-between;
  padding: 2px 12px 2px 4px;
  font-size: 12px;
`;
