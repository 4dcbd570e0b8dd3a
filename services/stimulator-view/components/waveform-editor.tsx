/** The waveform that a protocol plays in its active stage: choosing it, its numbers, and a look at the result. */
import { Option, Select } from 'libs/components/select';
import { UILabel } from 'libs/components/text/label';
import { Text } from 'libs/components/text/text';
import {
  WarningDescription,
  WarningList,
  WarningListItem,
  WarningTooltip,
  WarningTooltipDescriptionWithTextWrap,
  WarningTooltipTriggerIcon,
} from 'libs/components/warning-tooltip';
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getUserPluginsPath } from 'libs/varn-plugins/plugin-storage';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { describeMissingWaveform } from '../protocol-descriptions';
import type { StimulatorDevices } from '../stimulator-devices';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { displayNameOf, getAllScriptWaveforms } from '../util/stimulator-script-accessors';
import { describeMissingPause } from '../waveform-timing';
import { ProtocolContextWrapper } from './contexts';
import { EditorHeader } from './stage-controls';
import { StimulatorPreview } from './stimulator-preview';
import { StimulatorWaveformParameters } from './stimulator-waveform-parameters';
import { WaveformSegmentsPrototype } from './waveform-segments-prototype';

const kWaveformSelectorTitle = localise('stimulator.configuration-tab.waveform-dropdown.title', 'Waveform');

interface WaveformEditorProps {
  protocol: StimulatorProtocol;
  devices: StimulatorDevices;
}

/**
 * Puts the header and warnings above the settings and the preview, with the segments below. The
 * keys of settings and preview contain the id of the active stage, so choosing another stage
 * mounts both anew and no local state of one stage is carried into the next.
 */
export const WaveformEditor = observer(function WaveformEditor({ protocol, devices }: WaveformEditorProps) {
  const { activeStage, outputActiveWaveformCompatibilityWarning } = protocol;
  // The description is worked out only when the inputs have changed; otherwise the falsy value
  // stands here and is filtered out below.
  const change = activeStage.changeOfInputs && describeMissingWaveform(activeStage, protocol.name);
  // Absent warnings are dropped, so nothing is rendered for them. The order here is the order on
  // screen, and each text is also the React key of its line.
  const warnings = [outputActiveWaveformCompatibilityWarning, change, describeMissingPause(activeStage)].filter(
    Boolean,
  );
  // Where there is no array, the value is passed on as it is; otherwise the parameters below get a
  // fresh copy on each render.
  const parameters = activeStage.activeWaveformSettingsArrayForDisplay;
  return (
    <ProtocolContextWrapper>
      <Box>
        <EditorHeader protocol={protocol} recordingIsSampling={devices.recordingIsSampling} />
        {warnings.map(warning => (
          <Text key={warning} intent="warning" relativeSize={-1} lineHeightInEm={1.4}>
            {warning}
          </Text>
        ))}
        <Beside>
          <Settings key={`waveform parameters${activeStage.id}`}>
            <WaveformSelection protocol={protocol} />
            <StimulatorWaveformParameters
              waveformParameters={parameters && [...parameters]}
              waveformName={protocol.waveformCalculationFunction.waveformName}
              protocolVariables={protocol.variables}
            />
          </Settings>
          <StimulatorPreview
            key={`preview${activeStage.id}`}
            protocol={protocol}
            title={localise('stimulator.configuration-tab.waveform-editor.preview-title', 'Preview')}
          />
        </Beside>
        <WaveformSegmentsPrototype
          waveformCalculationFunction={protocol.waveformCalculationFunction}
          applyProtocolWaveformResult={() => {
            // Nodes and lines that came or went are in no result yet.
            protocol.waveformCalculationFunction.evalAndApply();
            // Comes after the evaluation, so that the protocol applies the new result and not the
            // former one. The callback does not wait for it.
            void protocol.applyWaveform();
          }}
        />
      </Box>
    </ProtocolContextWrapper>
  );
});

/**
 * The label, the dropdown and the warning on one line. The label's htmlFor has to equal the id
 * given to the dropdown, or a click on the label no longer reaches the field.
 */
const WaveformSelection = observer(function WaveformSelection({ protocol }: { protocol: StimulatorProtocol }) {
  // The tooltip gets both values and decides by itself whether there is anything to warn of.
  const { unloadedWaveformNames, selectedWaveformId } = protocol.activeStage;
  return (
    <Line>
      <UILabel htmlFor="stimulator-waveform" intent="dim" relativeSize={-1} rightIndent={1} width="100px">
        {kWaveformSelectorTitle}
      </UILabel>
      <WaveformDropdown protocol={protocol} id="stimulator-waveform" />
      <UnloadedWaveformWarningTooltip
        unloadedWaveformNames={unloadedWaveformNames}
        selectedWaveformId={selectedWaveformId}
      />
    </Line>
  );
});

/** What the outputs cannot play, and what is not installed, is shown but cannot be chosen. */
export const WaveformDropdown = observer(function WaveformDropdown({
  protocol,
  id,
}: {
  protocol: StimulatorProtocol;
  /**
   * Given by the caller, so that a label outside can point to the field.
   */
  id: string;
}) {
  // Option values are waveform names, and selectedWaveformId is matched against them. The second
  // list of options keeps a selected waveform that was not loaded visible: without it, the value
  // would have no option to match. A choice goes straight to the active stage, and the handler
  // does not wait for it to be applied.
  const { activeStage } = protocol;
  return (
    <WaveformSelect
      id={id}
      title={kWaveformSelectorTitle}
      value={activeStage.selectedWaveformId}
      onChange={({ target }) => void activeStage.uaSetWaveformCalculation(target.value)}
    >
      {getAllScriptWaveforms().map(waveform => (
        <Option
          key={waveform.name}
          value={waveform.name}
          disabled={!protocol.waveformIsCompatibleWithOutputs(waveform).supported}
        >
          {displayNameOf(waveform)}
        </Option>
      ))}
      {activeStage.unloadedWaveformNames.map(name => (
        <Option
          key={name}
          value={name}
          disabled
          title={localise(
            'stimulator.configuration-tab.waveform-dropdown.custom-waveform.disabled-title',
            'Custom waveform could not be loaded.',
          )}
        >
          {name}
        </Option>
      ))}
    </WaveformSelect>
  );
});

/**
 * Names and id are compared as plain texts, so both have to come from the same stage.
 */
interface UnloadedWaveformProps {
  unloadedWaveformNames: readonly string[];
  selectedWaveformId: string;
}

/**
 * Warns when the selected waveform is among those that were not loaded, and then lists them all
 * along with the folder for plug-ins.
 */
export function UnloadedWaveformWarningTooltip({
  unloadedWaveformNames: names,
  selectedWaveformId,
}: UnloadedWaveformProps) {
  // With 'A' and 'B' not loaded, selecting 'Sine' shows nothing, while selecting 'B' shows a
  // warning that names both.
  if (!names.includes(selectedWaveformId)) return null;
  // The common start of the localisation keys below; changing it changes the key of each text in
  // this tooltip.
  const key = 'stimulator.protocol-configuration.unloaded-waveform-error';
  // Singular or plural follows the length of the whole list, not the selected waveform, because
  // the whole list is shown beneath.
  const header =
    names.length === 1
      ? localise(`${key}.header.one`, 'This waveform could not be loaded:')
      : localise(`${key}.header.several`, 'These waveforms could not be loaded:');
  return (
    <WarningTooltip
      placement="top"
      keepContentOpenOnMouseOver
      trigger={<WarningTooltipTriggerIcon size="medium" />}
      titleText={localise(`${key}.title`, 'Error')}
      messageContent={
        <>
          <WarningDescription>{header}</WarningDescription>
          <WarningList>
            {names.map(name => (
              <WarningListItem key={name}>{name}</WarningListItem>
            ))}
          </WarningList>
          <WarningDescription>
            {localise(`${key}.footer`, 'Choose another waveform, or put the plug-in that brings it into this folder:')}
          </WarningDescription>
          <WarningTooltipDescriptionWithTextWrap style={{ overflowWrap: 'anywhere' }}>
            {getPath().join(getUserPluginsPath(), 'Stimulator Waveforms')}
          </WarningTooltipDescriptionWithTextWrap>
          <WarningDescription>
            {localise(`${key}.contact`, 'If that does not help, please contact your support representative.')}
          </WarningDescription>
        </>
      }
    />
  );
}

const Box = styled.div`
  display: flex;
  flex-direction: column;
  gap: 10px;
  padding: 10px;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
`;

/**
 * When the row is too narrow for both, the preview wraps to below the settings.
 */
const Beside = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 16px;
`;

/**
 * Keeps its width whatever the preview needs: 300px in a row of 500px, and the full 250px in a row
 * of 250px.
 */
const Settings = styled.div`
  display: flex;
  flex: none;
  flex-direction: column;
  gap: 10px;
  width: min(300px, 100%);
`;

const Line = styled.div`
  display: flex;
  align-items: center;
  gap: 4px;
`;

/**
 * Without the zero minimum, a long waveform name could keep the field from shrinking and push the
 * warning icon out of the line.
 */
const WaveformSelect = styled(Select)`
  flex: 1;
  min-width: 0;
`;
