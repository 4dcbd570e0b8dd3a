/** The dialog in which users put their own calculations together. */
import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { ModalTitleBar, ModalWrapper } from 'libs/components/modal-layout';
import { kZIndexOfLayers, Portal } from 'libs/components/portal';
import { DiagramView } from 'libs/diagram/components/diagram-view';
import { componentForCalculationNodeContentType } from 'libs/signal-calculation-graph/components/calculation-node-component-types';
import { kLibraryContainerWidthPixels } from 'libs/signal-calculation-library/components/calculation-library-descriptions';
import { DelayLoadDataPreview } from 'libs/varn-data-preview/data-preview';
import styled from 'libs/varn-styled-components';
import { useViewModel } from 'libs/varn-view-templates/use-view-model';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { kBuilderExtension, kDataViewExtension } from './builder-interfaces';
import type { CalculationDefinitionBuilderModel } from './calculation-definition-builder-model';
import { CalculationLibrary } from './calculation-library';
import { CustomCalculationBuilderFooter } from './custom-calculation-builder-footer';
import type { CustomCalculationBuilderViewModel } from './custom-calculation-builder-view-model';
import { GridLines } from './grid-lines';
import { NodePreview } from './node-preview';
import { SourceOutputPalette } from './source-output-palette';

const kPreviewHeight = 200;
const kPreviewDelayMs = 200;
const kMargin = 36;
/** By this class the layers of dialogs and popups know that Escape must not close the builder. */
const kKeepsEscape = 'custom-calculation-builder__GraphContainer';

interface BuilderProps {
  model: CustomCalculationBuilderViewModel;
}

const CustomCalculationBuilder = observer(function CustomCalculationBuilder({ model }: BuilderProps) {
  useViewModel(model);
  const builder = model.accessExtension(kBuilderExtension);
  const dataView = model.accessExtension(kDataViewExtension);
  const { diagramView } = builder.definitionView;
  return (
    <ModalWrapper>
      <ModalTitleBar title="Custom calculation" iconId="vki-r-series" onCloseButtonClick={() => model.cancel()} />
      <Panes>
        <Library>
          <SourceOutputPalette dragSource={builder.nodeDragSource} />
          <CalculationLibrary model={builder.library} onAdd={name => builder.addFunction(name)} />
        </Library>
        <Results>
          <Canvas
            className={kKeepsEscape}
            ariaLabel="Calculation canvas"
            diagram={diagramView}
            componentForNodeContentType={componentForCalculationNodeContentType}
          >
            <GridLines viewport={diagramView.viewport} />
          </Canvas>
          <Preview aria-label="Preview of the calculation">
            <DelayLoadDataPreview model={dataView.preview} delayMs={kPreviewDelayMs} height={kPreviewHeight} border />
          </Preview>
        </Results>
      </Panes>
      <CustomCalculationBuilderFooter model={model} />
      <DraggedNode builder={builder} />
    </ModalWrapper>
  );
});

/** Follows the pointer from the library to the canvas. */
const DraggedNode = observer(function DraggedNode({ builder }: { builder: CalculationDefinitionBuilderModel }) {
  const { currentlyDraggingGraphNodeAndDiagram: dragged, offset } = builder.nodeDragSource;
  const [pointer, setPointer] = useState<{ x: number; y: number }>();
  const isDragging = dragged !== undefined;
  useEffect(() => {
    if (!isDragging) return;
    const move = ({ clientX: x, clientY: y }: PointerEvent) => setPointer({ x, y });
    const drop = () => builder.dropDraggedEntity();
    // Before the canvas keeps the event to itself.
    window.addEventListener('pointermove', move, true);
    window.addEventListener('pointerup', drop);
    window.addEventListener('pointercancel', drop);
    return () => {
      setPointer(undefined);
      window.removeEventListener('pointermove', move, true);
      window.removeEventListener('pointerup', drop);
      window.removeEventListener('pointercancel', drop);
    };
  }, [isDragging, builder]);
  if (!dragged || !pointer) return null;
  return (
    <Portal>
      <Ghost style={{ left: pointer.x - offset.x, top: pointer.y - offset.y }}>
        <NodePreview model={dragged} />
      </Ghost>
    </Portal>
  );
});

export const CalculationDefinitionBuilderModal = withModal(kMargin, {
  type: ModalType.FullScreen,
  modalBuffer: kMargin,
})(CustomCalculationBuilder);

const Panes = styled.div`
  display: flex;
  flex: 1;
  min-height: 0;
`;

const Library = styled.div`
  display: flex;
  flex: none;
  flex-direction: column;
  gap: 8px;
  box-sizing: border-box;
  width: ${kLibraryContainerWidthPixels + 25}px;
  padding: 12px;
  border-right: 1px solid ${({ theme }) => theme.dialogSeparatorColor};
`;

const Results = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-width: 0;
`;

const Canvas = styled(DiagramView)`
  flex: 1;
  min-height: 0;
`;

const Preview = styled.section`
  display: flex;
  flex: none;
`;

const Ghost = styled.div`
  position: fixed;
  z-index: ${kZIndexOfLayers};
  opacity: 0.8;
  pointer-events: none;
`;
