/** One enabled protocol in the sampling control window. */
import { PrimaryActionButton } from 'libs/components/action-buttons';
import { ClickableArea } from 'libs/components/clickable-area';
import { Separator } from 'libs/components/forms/separator';
import { Icon } from 'libs/components/icon';
import { Option, Select } from 'libs/components/select';
import { StandardButton } from 'libs/components/standard-buttons';
import { UILabel } from 'libs/components/text/label';
import { Text } from 'libs/components/text/text';
import { useResizeObserver } from 'libs/components/use-resize-observer';
import { kStimulatorViewTitle } from 'libs/localisation/common-text-constants';
import { makeListText } from 'libs/localisation/list-text';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import type { ProtocolStage } from '../../protocol-stage';
import type { ProtocolVariable } from '../../protocol-variables';
import type { StimulatorDevices } from '../../stimulator-devices';
import type { StimulatorProtocol } from '../../stimulator-protocol';
import type { WaveformParameter } from '../../waveform-parameter';
import { clickHelp } from '../click-help';
import { asEditedNumber } from '../edited-number';
import { Card, Line } from '../layout';
import { StimulusControls } from '../stimulator-protocol-stimulation-controls';
import { InputCell, kRepeatParam } from '../stimulator-waveform-parameters';
import { StimulatorWaveformInput } from '../waveform-input';
import { DisclosureControl, ExpansionTriangle } from './disclosure-control';
import { ProtocolTileConfiguration } from './protocol-tile-configuration';

/** In pixels: below it buttons have no texts. */
const kStandardWidth = 380;

interface ProtocolTileProps {
  protocol: StimulatorProtocol;
  devices: StimulatorDevices;
}

/**
 * The tile has three states: collapsed, expanded with the stage's inputs, and expanded with the
 * switches that choose what is shown. The stimulus controls sit in the header line outside these
 * conditions, so they stay within reach in all three.
 */
export const ProtocolTile = observer(function ProtocolTile({ protocol, devices }: ProtocolTileProps) {
  // Without a measured width the default equals the threshold, and 380 < 380 is false, so the tile
  // starts with full buttons. A measured 379 makes it narrow.
  const [{ width = kStandardWidth }, setElement] = useResizeObserver();
  const { name, panelTileIsExpanded: isExpanded, isTileBeingConfigured: isEditing } = protocol;
  // The flag lives on the protocol, not in this component, so it can outlast the tile. The gears
  // button only passes true; the way back is the button below the switches, which passes false.
  const setEditing = (isOn: boolean) => protocol.setTileBeingConfigured(isOn);
  // Its recording may have been left while parameters were chosen.
  useEffect(() => {
    // Runs after mounting and again when another protocol is passed in, so a tile opens with its
    // inputs and not with the switches.
    protocol.setTileBeingConfigured(false);
  }, [protocol]);
  const isNarrow = width < kStandardWidth;
  const toggle = isExpanded
    ? localise('protocol-tile.collapse', 'Collapse ${0}', name)
    : localise('protocol-tile.expand', 'Expand ${0}', name);
  const configure = localise('protocol-tile.configure', 'Choose which parameters are shown');
  return (
    <Card ref={setElement} id={name}>
      <Line>
        <ExpandButton
          showFocus
          title={toggle}
          aria-expanded={isExpanded}
          onClick={() => protocol.setPanelTileExpanded(!isExpanded)}
        >
          <ExpansionTriangle isExpanded={isExpanded} />
          <Text forceSingleLine weight="semibold">
            {name}
          </Text>
        </ExpandButton>
        <StimulusControls protocol={protocol} devices={devices} useCompactButtons={isNarrow} />
        <StandardButton
          icon="vki-gears"
          title={configure}
          aria-label={configure}
          isToggledOn={isEditing}
          disabled={!isExpanded}
          disabledReason={localise(
            'stimulator-protocol-stimulation-controls.ProtocolParamsVisibleEditButton.disabledReason',
            'Protocol tile must be expanded to configure parameters',
          )}
          onClick={() => setEditing(true)}
        />
      </Line>
      {isExpanded && !isEditing && <StageTile protocol={protocol} />}
      {isExpanded && isEditing && (
        <>
          <ProtocolTileConfiguration protocol={protocol} />
          <DoneEditingButton setParamsVisibilityEditable={setEditing} />
        </>
      )}
    </Card>
  );
});

const kDone = 'stimulator-protocol-stimulation-controls.DoneEditingButton';

/**
 * Holds no state: it reports false through the callback, and the owner of the flag then takes this
 * button away.
 */
export function DoneEditingButton({
  setParamsVisibilityEditable,
  className,
}: {
  setParamsVisibilityEditable(isEditable: boolean): void;
  className?: string;
}) {
  const title = localise(`${kDone}.helpTitle.done`, 'Finish configuring visible parameters for this protocol');
  return (
    <PrimaryActionButton
      {...clickHelp(title, title)}
      className={className}
      icon="vki-tick-small"
      text={localise(`${kDone}.done`, 'Done Editing')}
      title={title}
      aria-label={title}
      onClick={() => setParamsVisibilityEditable(false)}
    />
  );
}

/**
 * Shows, from top to bottom, the stage selector, the protocol's variables and the active stage's
 * parameters. The selector appears only when there is a choice, that is, from two stages on.
 */
export const StageTile = observer(function StageTile({ protocol }: { protocol: StimulatorProtocol }) {
  // The selector works with positions in stages: the option values, the current value and the
  // index handed to uaSelectActiveStage all count in this order. Sorting or filtering the options
  // alone would select the wrong stage.
  const { activeStage, stages, variables, name } = protocol;
  const id = `${name}-stage-selector`;
  // When the selected waveform is among those not loaded, a message takes the place of the
  // parameters. The stage selector and the variables stay, so the user can still change to another
  // stage.
  const isUnloaded = activeStage.unloadedWaveformNames.includes(activeStage.selectedWaveformId);
  return (
    <>
      {stages.length > 1 && (
        <>
          <Line>
            <UILabel htmlFor={id}>{localise('global-controls.stage', 'Stage')}</UILabel>
            <Select
              id={id}
              value={stages.findIndex(stage => stage.name === activeStage.name)}
              onChange={({ target }) => void protocol.uaSelectActiveStage(target.selectedIndex)}
            >
              {stages.map((stage, index) => (
                <Option key={stage.id} value={index}>
                  {stage.name}
                </Option>
              ))}
            </Select>
          </Line>
          <Separator />
        </>
      )}
      {variables.all.map(variable => (
        <ProtocolVariableTile key={variable.id} variable={variable} protocol={protocol} />
      ))}
      {isUnloaded ? (
        <UnloadedWaveformErrorMessage />
      ) : (
        <StageParameterTiles stage={activeStage} waveformId={protocol.waveformCalculationFunction.waveformName} />
      )}
    </>
  );
});

/** Those that the user has hidden take one line. */
const StageParameterTiles = observer(function StageParameterTiles({
  stage,
  waveformId,
}: {
  stage: ProtocolStage;
  /**
   * Used only in the keys of the tiles.
   */
  waveformId: string;
}) {
  // A stage without a settings array gives undefined, and the defaults turn that into two empty
  // lists, so nothing is drawn.
  const { visibleParameters = [], hiddenParameters = [] } = getHiddenAndVisibleParameters(stage) ?? {};
  // The key holds stage and waveform besides the name. Two waveforms can both have a parameter of
  // one name, and with the name alone React would keep the old input, with its local state, for
  // the new parameter.
  const tiles = (parameters: readonly WaveformParameter[]) =>
    parameters.map(parameter => (
      <ParameterControlTile key={`${stage.id} ${waveformId} ${parameter.name}`} waveformParameter={parameter} />
    ));
  return (
    <>
      {tiles(visibleParameters)}
      {hiddenParameters.length > 0 && (
        <DisclosureControl
          key={stage.id}
          disclosureName={localise('protocol-tile.hidden-parameters', 'Hidden')}
          summary={makeListText(hiddenParameters.map(({ name, description = name }) => description))}
          disclosableContent={tiles(hiddenParameters)}
          isInitiallyExpanded={false}
        />
      )}
    </>
  );
});

/** Those that the user can set. Nothing when the waveform is not installed. */
export function getHiddenAndVisibleParameters({ activeWaveformSettingsArrayForDisplay: all }: ProtocolStage) {
  // Undefined is kept apart from two empty lists, which mean that the waveform is there but has
  // nothing the user can set.
  if (!all) return undefined;
  // Filtering comes before the split, so each remaining parameter lands in exactly one of the
  // lists, in its original order. With a, b, c where b is controlled by code and c is hidden, a is
  // visible, c is hidden and b is in neither.
  const parameters = [...all].filter(({ controlledByCode }) => !controlledByCode);
  return {
    visibleParameters: parameters.filter(({ hiddenOnStimControlPanel }) => !hiddenOnStimControlPanel),
    hiddenParameters: parameters.filter(({ hiddenOnStimControlPanel }) => hiddenOnStimControlPanel),
  };
}

/**
 * One parameter with its label and input. The field is disabled while the parameter is linked to a
 * variable, and the infinity button is offered only for the parameter named kRepeatParam.
 */
export const ParameterControlTile = observer(function ParameterControlTile({
  waveformParameter: parameter,
}: {
  waveformParameter: WaveformParameter;
}) {
  // The name stands in only for an undefined description; an empty one would stay empty. The unit
  // is added in brackets when there is one, so 'Delay' with the unit 'ms' reads 'Delay (ms)'.
  const { name, description = name, displayPrefixedUnit: unit, context, linkedVariableName } = parameter;
  // Joins label and input. Protocol and stage are part of it because the same parameter can be on
  // the page for several protocols.
  const id = `ParameterControlTile-${context.protocolId}-${context.stageId}-${context.parameterId}`;
  return (
    <ValueLine>
      <Label htmlFor={id} title={description}>
        {unit ? `${description} (${unit})` : description}
      </Label>
      <Field>
        <StimulatorWaveformInput
          id={id}
          waveformParameter={parameter}
          showIncrement
          infinityButton={name === kRepeatParam}
          disabled={linkedVariableName !== undefined}
        />
      </Field>
    </ValueLine>
  );
});

/**
 * One variable with its input and, below the name, the places where it acts. The 'Unlinked' note
 * depends on the consumers themselves and not on the lines listed, so a variable whose consumers
 * all belong to waveforms not in use shows neither.
 */
export const ProtocolVariableTile = observer(function ProtocolVariableTile({
  variable,
  protocol,
}: {
  variable: ProtocolVariable;
  protocol: StimulatorProtocol;
}) {
  // A hidden variable is left out altogether, whereas hidden parameters remain reachable under the
  // 'Hidden' disclosure.
  if (variable.hiddenOnStimControlPanel) return null;
  const { name, unitString } = variable;
  const id = `ProtocolVariableTile-input-${protocol.name}-${name}`;
  // Each consumer gives one line or none, as flatMap drops the empty array. A line needs a stage
  // of that name whose current waveform is the one the consumer belongs to. If stage A was linked
  // through waveform 1 and now uses waveform 2, that link is not listed.
  const links = [...variable.consumers].flatMap(({ context, description = context.parameterName }) => {
    const stage = protocol.stages.find(other => other.name === context.stageName);
    return stage?.getWaveformInfo().id === context.waveformId ? `${stage.name} / ${description}` : [];
  });
  return (
    <ValueLine>
      <Names>
        <UILabel htmlFor={id} weight="bold">
          {name}
          {unitString && ` (${unitString})`}
        </UILabel>
        {variable.consumers.length === 0 && (
          <Text
            italic
            relativeSize={-1}
            intent="muted"
            title={localise(
              'stimulator.sampling-control.variable-tile.unlinked.title',
              'This variable has not been linked to any waveform parameters',
            )}
          >
            {localise('stimulator.sampling-control.variable-tile.unlinked.text', 'Unlinked')}
          </Text>
        )}
        {links.map(link => (
          <Text key={link} forceSingleLine relativeSize={-1} intent="muted" title={link}>
            {link}
          </Text>
        ))}
      </Names>
      <Field>
        <StimulatorWaveformInput id={id} waveformParameter={asEditedNumber(variable)} showIncrement />
      </Field>
    </ValueLine>
  );
});

/**
 * Calls the useTheme hook while rendering, so it has to be used as an element and not called as a
 * plain function inside a condition.
 */
export const UnloadedWaveformErrorMessage = () => (
  <Line>
    <Icon iconId="vki-warning" size="medium" color={useTheme().otherColor('warning')} />
    <Text intent="warning" lineHeightInEm={1.4}>
      {localise(
        'stimulator.sampling-control.unloaded-waveform-error.message',
        'The selected waveform for this stage could not be loaded. Open the protocol in the ${0} for details on how to resolve this issue.',
        kStimulatorViewTitle,
      )}
    </Text>
  </Line>
);

/**
 * Takes the room that the buttons leave. Without the zero minimum width a flex item does not
 * shrink below its content, and a long protocol name would push the buttons out of the line.
 */
const ExpandButton = styled(ClickableArea)`
  display: flex;
  flex: 1;
  align-items: center;
  gap: 4px;
  min-width: 0;
  height: 26px;
`;

/** In a narrow window the field stands below its name. */
const ValueLine = styled(Line)`
  flex-wrap: wrap;
  row-gap: 3px;
`;

/**
 * The width from which names grow, in pixels. Together with the field's 150 it sets where a line
 * wraps: below 260, before any gap, the two no longer fit side by side.
 */
const kLeastNameWidth = 110;

/**
 * A grid, so that the name, the note and the links stack. The zero minimum width lets long
 * single-line links shrink instead of widening the column.
 */
const Names = styled.div`
  display: grid;
  flex: 1 1 ${kLeastNameWidth}px;
  gap: 3px;
  min-width: 0;
`;

const Label = styled(UILabel)`
  flex: 1 1 ${kLeastNameWidth}px;
`;

/**
 * Neither grows nor shrinks, so the inputs of all tiles have one width and the names take up the
 * difference.
 */
const Field = styled(InputCell)`
  flex: none;
  width: 150px;
`;
