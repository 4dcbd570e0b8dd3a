/** A calculation of one function: which one, with which values, and what comes of it. */
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import { InlineWarning } from 'libs/components/inline-warning';
import { DropdownButton, StandardButton } from 'libs/components/standard-buttons';
import { DiagramView } from 'libs/diagram/components/diagram-view';
import { localise } from 'libs/localisation/localise';
import { componentForCalculationNodeContentType } from 'libs/signal-calculation-graph/components/calculation-node-component-types';
import { CalculationLibraryFunctionInputs } from 'libs/signal-calculation-library/components/calculation-library-descriptions';
import { DelayLoadDataPreview } from 'libs/varn-data-preview/data-preview';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { calculationMenu } from './calculation-menu';
import { ParameterRows } from './parameter-rows';
import type { SimpleCalculationViewModel } from './simple-calculation-view-model';

export const kNoCalculationSummary = localise(
  'simple-calculation.no-calculation',
  'The signal is passed on as it is. Choose a calculation to change it.',
);
/** Pixels. */
const kPreviewHeight = 264;
const kPreviewDelayMs = 200;

export interface SimpleCalculationViewOptions {
  includeSelectCalcType?: boolean;
  /** Beside the choice of the function. */
  includeCustomizeButton?: boolean;
  includeFunctionDescription?: boolean;
  /** Shown unless it is false. */
  includeInputs?: boolean;
  includeParameterDocumentation?: boolean;
  /** The diagram in place of the parameters and what is said about them. */
  graphDisplay?: boolean;
  includePreview?: boolean;
}

interface ViewProps {
  model: SimpleCalculationViewModel;
  options: SimpleCalculationViewOptions;
}

export const SimpleCalculationView = observer(function SimpleCalculationView({ model, options }: ViewProps) {
  return (
    <Panes>
      <Settings $isWide={options.graphDisplay ?? false}>
        {options.includeSelectCalcType && (
          <Line>
            <span>{localise('simple-calculation.calculation', 'Calculation:')}</span>
            <SelectCalculationType model={model} />
            {options.includeCustomizeButton && (
              <StandardButton
                text={localise('simple-calculation.customize', 'Customize...')}
                title={localise('simple-calculation.customize.title', 'Customize calculation')}
                onClick={() => model.customize()}
              />
            )}
          </Line>
        )}
        {(options.includeFunctionDescription || !model.func) && (
          <Description>{model.func?.description ?? kNoCalculationSummary}</Description>
        )}
        {options.graphDisplay ? (
          <GraphViewContents model={model} />
        ) : (
          <StandardViewContents model={model} options={options} />
        )}
      </Settings>
      {options.includePreview && <PreviewContents model={model} />}
    </Panes>
  );
});

export const StandardViewContents = observer(function StandardViewContents({ model, options }: ViewProps) {
  const { func } = model;
  return (
    <>
      {options.includeInputs !== false && <ParameterRows model={model} />}
      <ErrorOfCalculation model={model} />
      {options.includeParameterDocumentation && func && (
        <Documentation>
          <CalculationLibraryFunctionInputs model={func} />
        </Documentation>
      )}
    </>
  );
});

/** Signals can be chosen there, and values typed. */
const GraphViewContents = observer(function GraphViewContents({ model }: Pick<ViewProps, 'model'>) {
  const { traits, diagram } = model.definitionView.diagramView;
  return (
    <>
      <Graph
        style={{ minHeight: traits.extent(diagram.nodes).h }}
        ariaLabel={localise('simple-calculation.diagram', 'Diagram of the calculation')}
        diagram={model.definitionView.diagramView}
        componentForNodeContentType={componentForCalculationNodeContentType}
      />
      <ErrorOfCalculation model={model} />
    </>
  );
});

const ErrorOfCalculation = observer(function ErrorOfCalculation({ model: { error } }: Pick<ViewProps, 'model'>) {
  return error ? <InlineWarning showWarning title="" messages={[error]} iconSize={16} /> : null;
});

const kChooseType = localise('simple-calculation.choose', 'Choose calculation type');

export const SelectCalculationType = observer(function SelectCalculationType({ model }: Pick<ViewProps, 'model'>) {
  return (
    <Choice
      buttonMode
      items={() => calculationMenu((_label, name) => model.selectCalculationType(name), model.savedCalcsList)}
    >
      <DropdownButton
        text={model.shownName}
        title={kChooseType}
        aria-label={`${kChooseType}: ${model.shownName}`}
        aria-haspopup="menu"
        style={{ width: '100%' }}
      />
    </Choice>
  );
});

export const PreviewContents = ({ model }: Pick<ViewProps, 'model'>) => (
  <Preview aria-label={localise('simple-calculation.preview', 'Preview of the calculation')}>
    <DelayLoadDataPreview model={model.preview} delayMs={kPreviewDelayMs} height={kPreviewHeight} border />
  </Preview>
);

/** Names of saved calculations may be long. */
const Choice = styled(ContextMenu)`
  flex: 1;
  min-width: 0;
`;

const Panes = styled.div`
  display: flex;
  flex: 1;
  flex-wrap: wrap;
  gap: 16px;
  min-height: ${kPreviewHeight}px;
`;

const Graph = styled(DiagramView)`
  flex: 1;
`;

const Settings = styled.div<{ $isWide: boolean }>`
  display: flex;
  flex: none;
  flex-direction: column;
  gap: 8px;
  width: ${({ $isWide }) => ($isWide ? 580 : 320)}px;
  max-height: ${({ $isWide }) => ($isWide ? 'none' : `${kPreviewHeight}px`)};
`;

const Line = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  gap: 8px;
  color: ${({ theme }) => theme.textColor(2)};
`;

const Description = styled.div`
  flex: none;
  color: ${({ theme }) => theme.textColor(2)};
  line-height: 1.4;
`;

const Documentation = styled.div`
  flex: 1;
  min-height: 48px;
  margin-top: 4px;
  padding-top: 8px;
  overflow-y: auto;
  border-top: 1px solid ${({ theme }) => theme.subtleDialogSeparatorColor};
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

const Preview = styled.section`
  display: flex;
  flex: 1;
  min-width: 200px;
  height: ${kPreviewHeight}px;
`;
