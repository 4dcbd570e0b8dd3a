/** The protocols of a recording, each in a line with what is needed while it is used. */
import { kActsAtPress } from 'libs/components/acts-at-press';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { UISwitch } from 'libs/components/ui-switch';
import { useResizeObserver } from 'libs/components/use-resize-observer';
import { localise } from 'libs/localisation/localise';
import { getPluginPreference } from 'libs/varn-plugins/plugins-preferences';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useContext } from 'react';
import type { StimulatorModel } from '../stimulator-model';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { clickHelp } from './click-help';
import { ProtocolContextWrapper, TabAreaContext } from './contexts';
import { kDisabledReasonProtocolInactive } from './disabled-states';
import { EmptyStimulatorPlaceholder } from './empty-stimulator-placeholder';
import { sortProtocols } from './sort-protocols';
import { StimulatorAlerts } from './stimulator-alerts';
import { DeviceSelectionPopupButton, getDeviceConfigurationProps } from './stimulator-device-configuration';
import { DevicesOverview } from './stimulator-device-indicators';
import { EnableProtocolSwitch } from './stimulator-enable-protocol-switch';
import { StimulusControls } from './stimulator-protocol-stimulation-controls';

export { getFontSize, getFontWidth } from 'app/readout/font-fitting';

/** In pixels: below it the tiles take two lines. */
const kWidthOfOneLine = 440;
const kWidthOfMuteSwitch = 90;

export interface ProtocolOverviewTabModel {
  readonly model: StimulatorModel;
}

export const ProtocolOverviewTab = observer(function ProtocolOverviewTab({
  model: { model },
}: {
  model: ProtocolOverviewTabModel;
}) {
  const [{ width = Number.POSITIVE_INFINITY }, setElement] = useResizeObserver();
  const protocols = sortProtocols(model.protocols);
  const needed = kWidthOfOneLine + (protocols.some(hasMuteSwitch) ? kWidthOfMuteSwitch : 0);
  if (protocols.length === 0) {
    const message = localise('protocol-overview-tab.empty', 'Click "New protocol" to put a stimulus together');
    return <EmptyStimulatorPlaceholder message={message} />;
  }
  return (
    <Tiles ref={setElement} aria-label={localise('protocol-overview-tab.label', 'Stimulus protocols')}>
      {protocols.map(protocol => (
        <StimulatorProtocolTile key={protocol.id} protocol={protocol} model={model} widthConstrained={width < needed} />
      ))}
    </Tiles>
  );
});

interface TileProps {
  protocol: StimulatorProtocol;
  model: StimulatorModel;
  widthConstrained: boolean;
}

export const StimulatorProtocolTile = observer(function StimulatorProtocolTile({
  protocol,
  model,
  widthConstrained,
}: TileProps) {
  const { devices } = model;
  const { disabled, disabledReason } = getDeviceConfigurationProps(model, protocol);
  const nameId = `stimulator-protocol-name-${protocol.id}`;
  return (
    <ProtocolContextWrapper>
      <Tile aria-labelledby={nameId} $isNarrow={widthConstrained}>
        <EnableProtocolSwitch protocol={protocol} />
        <Name id={nameId} title={protocol.name} forceSingleLine intent={protocol.isEnabled ? 'bright' : 'muted'}>
          {protocol.name}
        </Name>
        <Outputs>
          <DeviceSelectionPopupButton protocol={protocol} />
          <DevicesOverview
            protocol={protocol}
            devices={devices}
            compactMode
            showNoDevicePlaceholder
            disabled={disabled}
            disabledReason={disabledReason}
          />
        </Outputs>
        <Group>
          <StimulusControls protocol={protocol} devices={devices} useCompactButtons />
          {hasMuteSwitch(protocol) && <MuteSwitch protocol={protocol} />}
        </Group>
        <Group>
          <EditButton protocol={protocol} />
          <StimulatorAlerts protocol={protocol} />
        </Group>
      </Tile>
    </ProtocolContextWrapper>
  );
});

const kMuteHelp = clickHelp(
  localise('stimulator-protocol.MuteSwitch.helpTitle', 'Mute protocol'),
  localise(
    'stimulator-protocol.MuteSwitch.helpContent',
    'A muted protocol goes on, but nothing comes out of its outputs.',
  ),
);

/** A muted one can always be heard again, also where the project was opened since. */
const hasMuteSwitch = ({ isMuted }: StimulatorProtocol): boolean =>
  isMuted || getPluginPreference('showStimulatorMute');

const MuteSwitch = observer(function MuteSwitch({ protocol }: { protocol: StimulatorProtocol }) {
  const { isActive, isMuted, isStimulating } = protocol;
  const caption = localise('stimulator-protocol.MuteSwitch.caption', 'Mute');
  return (
    <UISwitch
      {...kMuteHelp}
      {...(isStimulating && !isMuted && kActsAtPress)}
      isOn={isMuted}
      ariaIdentifier="mute-protocol-toggle"
      onLabelText={caption}
      disabled={!isActive}
      title={isActive ? caption : `${caption} (${kDisabledReasonProtocolInactive})`}
      onClick={() => protocol.muteStimulus(!isMuted)}
    />
  );
});

const kEditHelp = clickHelp(
  localise('stimulator-protocol.EditButton.helpTitle', 'Edit protocol'),
  localise('stimulator-protocol.EditButton.helpContent', 'Access and edit settings for this stimulus protocol.'),
);

export const EditButton = observer(function EditButton({ protocol }: { protocol: StimulatorProtocol }) {
  const tabArea = useContext(TabAreaContext);
  if (!tabArea) return null;
  const title = localise('stimulator-protocol.EditButton.title', 'Edit ${0}', protocol.name);
  return (
    <StandardButton
      {...kEditHelp}
      icon="vki-edit"
      text={localise('stimulator-protocol.EditButton.caption', 'Edit...')}
      title={title}
      aria-label={title}
      onClick={() => tabArea.openConfigurationTab(protocol)}
    />
  );
});

const Tiles = styled.div.attrs({ role: 'list' })`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
  overflow: hidden auto;
  background: ${({ theme }) => theme.listItemBackgroundColor};
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

const Tile = styled.div.attrs({ role: 'listitem' })<{ $isNarrow: boolean }>`
  display: flex;
  flex: none;
  flex-wrap: ${({ $isNarrow }) => ($isNarrow ? 'wrap' : 'nowrap')};
  align-items: center;
  gap: 8px;
  padding: 8px 10px;
  border-bottom: 1px solid ${({ theme }) => theme.panelBorder};
`;

const Name = styled(Text)`
  flex: 1 1 70px;
`;

const Group = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  gap: 8px;
`;

const Outputs = styled(Group)`
  flex: 0 1 auto;
  min-width: 0;
`;
