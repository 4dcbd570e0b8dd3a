/** What the properties of a signal say and offer about calculations. */
import {
  combineEventDisplayMode,
  eventDisplayModeLabel,
  isEventDisplayModeOn,
  SignalEventDisplayModeFlags,
} from 'libs/chart-dataset/signal-events-display';
import { Row, RowLabel } from 'libs/components/forms/form-rows';
import { StandardButton } from 'libs/components/standard-buttons';
import { ToggleSwitch } from 'libs/components/toggle-switch';
import { localise } from 'libs/localisation/localise';
import { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import { isCalculationGraphDefinition } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { ChannelSignal } from 'libs/varn-channels/channel-signals';
import { ShowSubPropertiesButton } from 'libs/varn-properties/components/show-sub-properties-button';
import { isPropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { kNoCalculationSummary } from './simple-calculation-view';
import {
  kAddCalculationPropertiesId,
  kChannelSimpleCalculationSettingsId,
} from './simple-signal-calculations-interfaces';

interface SectionProps {
  model: ChannelSignal;
  container?: unknown;
}

export const CalculationSummaryView = observer(function CalculationSummaryView({ model }: SectionProps) {
  const { calculation } = model.signal;
  if (!(calculation instanceof SignalCalculation) || !isCalculationGraphDefinition(calculation.definition)) return null;
  const { graph, displayName } = calculation.definition;
  const func = graph.functionNodes[0]?.state.func;
  const error = graph.functionNodes.find(({ state }) => state.error)?.state.error;
  // What the user has put together has no description.
  const summary = func ? func.description || displayName : kNoCalculationSummary;
  return (
    <Summary>
      {summary}
      {error && <WhyThereAreNoValues>{error}</WhyThereAreNoValues>}
    </Summary>
  );
});

export const SimpleCalculationViewPropertiesSection = ({ model, container }: SectionProps) => (
  <Row>
    <RowLabel as="span">{localise('simple-calculation.section', 'Calculation:')}</RowLabel>
    <CalculationSummaryView model={model} />
    <ShowSubPropertiesButton
      container={container}
      metadata={model}
      viewModelId={kChannelSimpleCalculationSettingsId}
      hoverText={localise('simple-calculation.edit', 'Edit calculation')}
      ariaLabel={localise('simple-calculation.edit', 'Edit calculation')}
    />
  </Row>
);

const kFlags = [SignalEventDisplayModeFlags.Trace, SignalEventDisplayModeFlags.EventMarkers];

export const CalculationEventDisplaySelectionView = observer(function CalculationEventDisplaySelectionView({
  model: { signal },
}: SectionProps) {
  const mode = signal.eventDisplayMode;
  return (
    <Row>
      <RowLabel as="span">{localise('simple-calculation.events.show', 'Show:')}</RowLabel>
      {kFlags.map(flag => (
        <ToggleSwitch
          key={flag}
          isOn={isEventDisplayModeOn(flag, mode)}
          labelText={eventDisplayModeLabel(flag)}
          ariaLabel={eventDisplayModeLabel(flag)}
          labelTogglesSwitch
          trackHeight={12}
          toggleCallback={isOn => signal.uaSetEventDisplayMode(combineEventDisplayMode(mode, flag, isOn))}
        />
      ))}
    </Row>
  );
});

export const SimpleCalculationEventsViewPropertiesSection = CalculationEventDisplaySelectionView;

export const AddCalculatedSignalPropertiesAction = ({ model, container }: SectionProps) => (
  <StandardButton
    text={localise('simple-calculation.add-to-signal', 'Add calculation...')}
    title={localise('simple-calculation.add-to-signal.title', 'Make a new signal from this one')}
    icon="vki-add"
    onClick={() => isPropertiesPanelsContainer(container) && container.navigateTo(model, kAddCalculationPropertiesId)}
  />
);

const WhyThereAreNoValues = styled.div`
  color: ${({ theme }) => theme.otherColor('warning')};
`;

const Summary = styled.span`
  flex: 1;
  min-width: 0;
  color: ${({ theme }) => theme.textColor(3)};
`;
