/** For developers: the functions of which a waveform is made, as a diagram in which they can be changed. Not translated. */

import { StandardButton } from 'libs/components/standard-buttons';
import { DiagramView } from 'libs/diagram/components/diagram-view';
import type { ComponentForNodeContentType, NodeContentProps } from 'libs/diagram/components/node-view-content';
import { CalculationDefinitionViewModel } from 'libs/signal-calculation-definition/calculation-definition-view-model';
import { calculationGraphTraits } from 'libs/signal-calculation-graph/calculation-graph-traits';
import { isFunctionNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import { componentForCalculationNodeContentType } from 'libs/signal-calculation-graph/components/calculation-node-component-types';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import type { StimulatorCalculationFunctionModel } from '../../stimulator-calculation';
import { StimulatorFunctionNodeContent } from './function-node-content';

/**
 * Both the empty box of the first render and the finished diagram take this height through Place,
 * so the content below does not jump when the diagram appears.
 */
const kHeight = 360;

interface WaveformSegmentsProps {
  waveformCalculationFunction: StimulatorCalculationFunctionModel;
  applyProtocolWaveformResult(): void;
}

/**
 * Editing a node works on the calculation's definition; the result is taken over when the button
 * calls applyProtocolWaveformResult. Nothing else in this component calls it, so without a click
 * the caller hears of no change.
 */
export const WaveformSegments = ({
  waveformCalculationFunction,
  applyProtocolWaveformResult,
}: WaveformSegmentsProps) => (
  <Column>
    <StimulatorWaveformCalculationNodes waveformCalculation={waveformCalculationFunction} />
    <ApplyRow>
      <StandardButton
        text="Apply changes"
        title="Apply waveform changes"
        aria-label="Apply waveform"
        data-testid="apply-stim-waveform-button"
        onClick={() => applyProtocolWaveformResult()}
      />
    </ApplyRow>
  </Column>
);

/**
 * The choice rests on the type alone, which is why a bare object with a type is enough for
 * isFunctionNode. It stands outside the component so that the diagram gets the same function at
 * every render.
 */
const componentForNode: ComponentForNodeContentType = type =>
  isFunctionNode({ type }) ? StimulatorFunctionNodeContent : EndOfWaveform;

/** An input or the output. They have no options here, and cannot be deleted. */
function EndOfWaveform(props: NodeContentProps) {
  // The two flags must follow the spread: placed before it, the values from the props would win,
  // and the end nodes would show selection and hovering after all.
  const Content = componentForCalculationNodeContentType(props.node.type);
  return <Content {...props} isSelected={false} isHovered={false} />;
}

const StimulatorWaveformCalculationNodes = observer(function StimulatorWaveformCalculationNodes({
  waveformCalculation: { calcDefinition: definition },
}: {
  waveformCalculation: StimulatorCalculationFunctionModel;
}) {
  // Stays undefined until the first effect has run, so the first render has no diagram to show.
  const [view, setView] = useState<CalculationDefinitionViewModel>();
  const canvas = useRef<HTMLDivElement>(null);
  // The definition is refreshed before the view model is built on it, so the diagram starts from
  // the complete inputs. A view model belongs to one definition: when another arrives, or the
  // component goes, the cleanup disposes of it.
  useEffect(() => {
    // Read from its own text, each function has all of its inputs: those that the script left out could not be set.
    definition.refreshFromJs();
    const shown = new CalculationDefinitionViewModel(definition, calculationGraphTraits());
    shown.onShow();
    setView(shown);
    return () => shown.dispose();
  }, [definition]);
  // The wheel zooms the diagram; the page around it stays.
  useEffect(() => {
    // On the first run the canvas is not there yet, as just the empty box was rendered; that is
    // why the effect depends on the view and runs again once it is set. The listener is added by
    // hand with passive false because a browser ignores preventDefault in a passive one.
    const element = canvas.current;
    const keep = (event: WheelEvent) => event.preventDefault();
    element?.addEventListener('wheel', keep, { passive: false });
    return () => element?.removeEventListener('wheel', keep);
  }, [view]);
  if (!view) return <Place />;
  return (
    <Place>
      <Canvas
        ref={canvas}
        ariaLabel="Waveform segments"
        diagram={view.diagramView}
        componentForNodeContentType={componentForNode}
      />
    </Place>
  );
});

const Column = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
`;

const ApplyRow = styled.div`
  display: flex;
  justify-content: flex-end;
`;

const Place = styled.div`
  display: flex;
  height: ${kHeight}px;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  background: ${({ theme }) => theme.background};
`;

const Canvas = styled(DiagramView)`
  flex: 1;
`;
