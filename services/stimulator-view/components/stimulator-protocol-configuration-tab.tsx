/** The page on which one protocol is edited. */
import { StimulatorAttributes } from 'engine/protocol/enums';
import { Option, Select } from 'libs/components/select';
import { UILabel } from 'libs/components/text/label';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { AddAnnotationsType } from '../stimulator-enums';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { kAddAnnotationsText } from '../util/stimulator-types-and-utilities';
import { ProtocolContextWrapper } from './contexts';
import type { ConfigurationTabModel } from './open-configuration-tab';
import { CurrentLimitControls, OutputModeDropdown, OutputRangeDropdown } from './output-dropdowns';
import { DeleteProtocolButton, DuplicateProtocolButton } from './protocol-buttons';
import { ProtocolNameInput } from './protocol-name-input';
import { CreateProtocolVariableButton, ProtocolVariableList } from './protocol-variables';
import { StimulatorAlerts } from './stimulator-alerts';
import { DeviceSelectionPopupButton, getDeviceConfigurationProps } from './stimulator-device-configuration';
import { DevicesOverview } from './stimulator-device-indicators';
import { EnableProtocolSwitch } from './stimulator-enable-protocol-switch';
import { StimulusControls } from './stimulator-protocol-stimulation-controls';
import { WaveformEditor } from './waveform-editor';

const kKey = 'stimulator.configuration-tab';
const kNameLabel = localise(`${kKey}.name`, 'Protocol name');
const kAnnotationModes = [
  AddAnnotationsType.Off,
  AddAnnotationsType.WithEachStimulus,
  AddAnnotationsType.OnlyFirstStimulus,
];

export const ProtocolConfigurationTab = observer(function ProtocolConfigurationTab({
  model: tab,
}: {
  model?: ConfigurationTabModel;
}) {
  const edited = tab?.protocol;
  useEffect(() => {
    edited?.setBeingEdited(true);
    return () => edited?.setBeingEdited(false);
  }, [edited]);
  if (!tab) return null;
  const { protocol, model } = tab;
  const { devices } = model;
  const { disabled, disabledReason } = getDeviceConfigurationProps(model, protocol);
  return (
    <ProtocolContextWrapper key={protocol.id}>
      <Page>
        <Grid aria-label={localise(`${kKey}.label`, 'Configuration of the protocol')}>
          <UILabel htmlFor="enable-protocol-switch" relativeSize={2}>
            {localise(`${kKey}.enable`, 'Enabled')}
          </UILabel>
          <Line>
            <EnableProtocolSwitch protocol={protocol} elementId="enable-protocol-switch" />
            <StimulusControls protocol={protocol} devices={devices} />
          </Line>

          <UILabel htmlFor="stimulator-protocol-name">{kNameLabel}</UILabel>
          <Narrow>
            <ProtocolNameInput
              id="stimulator-protocol-name"
              aria-label={kNameLabel}
              protocol={protocol}
              model={model}
            />
          </Narrow>

          <UILabel htmlFor="set-device-outputs-button">{localise(`${kKey}.outputs`, 'Device outputs')}</UILabel>
          <Column>
            <Line $isWhole>
              <DeviceSelectionPopupButton id="set-device-outputs-button" protocol={protocol} />
              <DevicesOverview
                protocol={protocol}
                devices={devices}
                showNoDevicePlaceholder
                disabled={disabled}
                disabledReason={disabledReason}
              />
              <StimulatorAlerts protocol={protocol} />
            </Line>
            {hasDifferentialOutput(protocol) && (
              <Text intent="muted" relativeSize={-1} spaceBefore={4} spaceAfter={4}>
                {localise(
                  `${kKey}.differential-output`,
                  'An output of this protocol is differential: its negative connector follows the waveform as well.',
                )}
              </Text>
            )}
            <Line>
              <OutputModeDropdown protocol={protocol} devices={devices} />
              <OutputRangeDropdown protocol={protocol} devices={devices} />
            </Line>
            <Line>
              <CurrentLimitControls protocol={protocol} devices={devices} />
            </Line>
          </Column>

          <UILabel htmlFor="stimulator-annotations">{localise(`${kKey}.annotations`, 'Automatic annotations')}</UILabel>
          <Line>
            <Select
              id="stimulator-annotations"
              value={protocol.addAnnotations}
              onChange={({ target }) => protocol.uaAddAnnotations(Number(target.value))}
            >
              {kAnnotationModes.map(mode => (
                <Option key={mode} value={mode}>
                  {kAddAnnotationsText[mode]}
                </Option>
              ))}
            </Select>
          </Line>

          <UILabel verticalAlignment="top" spaceBefore={6}>
            {localise(`${kKey}.variables`, 'Protocol variables')}
          </UILabel>
          <Column>
            <ProtocolVariableList protocol={protocol} />
            <Line>
              <CreateProtocolVariableButton protocol={protocol} />
            </Line>
          </Column>

          <Wide>
            <UILabel spaceAfter={6}>{localise(`${kKey}.waveform`, 'Waveform configuration')}</UILabel>
            <WaveformEditor key={protocol.id} protocol={protocol} devices={devices} />
          </Wide>

          <Wide>
            <Line>
              <DuplicateProtocolButton
                protocol={protocol}
                openConfigurationTab={(copy, tabArea) => tabArea.openConfigurationTab(copy)}
              />
              <DeleteProtocolButton protocol={protocol} />
            </Line>
          </Wide>
        </Grid>
      </Page>
    </ProtocolContextWrapper>
  );
});

/** A recording unit's own output that cannot be used against ground alone. */
const hasDifferentialOutput = ({ connectedOutputProxies }: Pick<StimulatorProtocol, 'connectedOutputProxies'>) =>
  connectedOutputProxies.some(
    ({ connectedDeviceProxy, lastUsedPhysicalOutputDescriptor: { type, attributes } }) =>
      connectedDeviceProxy?.isAPrimaryDevice &&
      type === 0 &&
      (attributes & StimulatorAttributes.kSSSTCanSingleEnded) === 0,
  );

const Page = styled.div`
  container-type: inline-size;
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
`;

const Grid = styled.section`
  display: grid;
  flex: 1;
  grid-template-columns: auto minmax(0, 1fr);
  align-content: start;
  align-items: center;
  gap: 12px;
  min-height: 0;
  padding: 12px 16px;
  overflow: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}

  /* Labels stand above what they name. */
  @container (max-width: 340px) {
    grid-template-columns: minmax(0, 1fr);
    grid-auto-rows: max-content;
    row-gap: 6px;
    padding-inline: 8px;
  }
`;

const Line = styled.div<{ $isWhole?: boolean }>`
  display: flex;
  flex-wrap: ${({ $isWhole }) => ($isWhole ? 'nowrap' : 'wrap')};
  align-items: center;
  gap: 8px;
  min-width: 0;

  &:empty {
    display: none;
  }
`;

const Column = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
  min-width: 0;
`;

const Wide = styled.div`
  grid-column: 1 / -1;
  min-width: 0;
`;

const Narrow = styled.div`
  max-width: 320px;
`;
