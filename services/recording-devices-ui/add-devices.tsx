import { Checkbox } from 'libs/components/forms/checkbox';
import { ConfirmCancel } from 'libs/components/forms/confirm-cancel';
import { Glyph } from 'libs/components/glyph';
import Hyperlink from 'libs/components/hyperlink';
import { ListContainer, ListRow } from 'libs/components/list/components/list-row';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { Text } from 'libs/components/text/text';
import type { PhysicalDevice } from 'libs/device-manager/physical-device';
import { PhysicalDeviceInfoModel } from 'libs/varn-devices/physical-device-info';
import { HardwareMessage } from 'libs/varn-devices-ui/components/hardware-message';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { AddDeviceViewModel, AddDeviceVMState } from './add-device-model';
import { LargeIcon, Quiet, StatusBar } from './device-row';
import type { DeviceTreeItem } from './device-tree';
import {
  kAddDevicesLabel,
  kAddDevicesTitle,
  kDeviceInUseText,
  kFindDevicesLabel,
  kFindDevicesTitle,
  kNoDevicesToAddText,
  kSamplingReason,
  kSearchingReason,
} from './texts';

const kTreeStep = 22;

/** The free devices, of which those that the user ticks become part of the recording. */
export const AddDevices = observer(function AddDevices({ model }: { model: AddDeviceViewModel }) {
  const { state } = model;
  const { message, hyperlink } = state.getHeaderMessage();
  return (
    <Column>
      <Text>
        {message}
        <Hyperlink href={hyperlink.url}>{hyperlink.text}</Hyperlink>
      </Text>
      <HardwareItems state={state} />
      <Buttons>
        <StandardButton
          text={kFindDevicesLabel}
          icon="vki-refresh"
          title={kFindDevicesTitle}
          showSpinner={state.isSearching}
          disabled={state.isSearching || !state.canEditDevices}
          disabledReason={state.isSearching ? kSearchingReason : kSamplingReason}
          onClick={() => state.findDevices()}
        />
        <Space />
        <ConfirmCancel
          confirm={() => model.apply()}
          cancel={() => model.cancel()}
          confirmLabel={kAddDevicesLabel}
          disableConfirm={!state.canAddDevices || !state.canEditDevices}
        />
      </Buttons>
    </Column>
  );
});

const HardwareItems = observer(function HardwareItems({ state }: { state: AddDeviceVMState }) {
  const items = state.getDeviceTree();
  if (items.length === 0) return <StyledText styleName="Paragraph">{kNoDevicesToAddText}</StyledText>;
  return (
    <List aria-label={kAddDevicesTitle}>
      <Level items={items} state={state} depth={0} />
    </List>
  );
});

interface LevelProps {
  items: readonly DeviceTreeItem[];
  state: AddDeviceVMState;
  depth: number;
}

const Level = ({ items, state, depth }: LevelProps) =>
  items.map((item, index) => {
    const isLast = index === items.length - 1;
    const lines = depth > 0 && <TreeLines $isLast={isLast} style={{ left: (depth - 1) * kTreeStep + 12 }} />;
    const style = { paddingLeft: depth * kTreeStep };
    if (item.kind === 'device') {
      return (
        <Indented key={item.device.info.id} style={style}>
          {lines}
          <HardwareItem device={item.device} state={state} />
        </Indented>
      );
    }
    return (
      <div key={item.containerDeviceSerial}>
        <Indented style={style}>
          {lines}
          <QuellanRDevice serial={item.containerDeviceSerial} />
        </Indented>
        <Level items={item.children} state={state} depth={depth + 1} />
      </div>
    );
  });

/** A hub. */
const QuellanRDevice = ({ serial }: { serial: string }) => (
  <Hub>
    <Glyph iconId="vki-r-series" style={{ color: useTheme().otherColor('accent'), fontSize: 26 }} />
    <Text>Quellan R ({serial})</Text>
  </Hub>
);

const HardwareItem = observer(function HardwareItem({
  device,
  state,
}: {
  device: PhysicalDevice;
  state: AddDeviceVMState;
}) {
  const { info } = device;
  const { modelName, displayName, serial } = info;
  const isReady = new PhysicalDeviceInfoModel(info).readyForSampling();
  const canBeSelected = state.canBeSelected(device);
  const isSelected = state.isSelected(device);
  const toggle = () => state.setHardwareSelected(device, !isSelected);
  const title = `use ${modelName} in the recording`;
  return (
    <Row
      useFlexibleHeight
      rowHeight="normal"
      isSelected={isSelected}
      aria-label={`${modelName} ${serial}`}
      onClick={canBeSelected ? toggle : undefined}
    >
      <StatusBar $state={isReady ? 'usable' : 'error'} />
      <Details>
        <Line>
          <LargeIcon modelName={modelName} serial={serial} />
          <Names>
            <Text forceSingleLine weight="medium">
              {displayName}
              <Quiet> (Serial# {serial})</Quiet>
            </Text>
            <Text relativeSize={-2} intent="muted">
              {state.getDeviceInputsMessage(info)}
            </Text>
          </Names>
          {canBeSelected && <Checkbox checked={isSelected} title={title} aria-label={title} />}
        </Line>
        <HardwareMessage message={state.getDeviceFeedbackMessage(info)} leftMargin={1} />
        {info.isSampling && <Text relativeSize={-1}>{kDeviceInUseText}</Text>}
      </Details>
    </Row>
  );
});

const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 10px;
  padding: 8px;
`;

const List = styled(ListContainer)`
  max-height: 400px;
`;

const Indented = styled.div`
  position: relative;
`;

const TreeLines = styled.span<{ $isLast: boolean }>`
  position: absolute;
  top: 0;
  width: ${kTreeStep - 14}px;
  height: ${({ $isLast }) => ($isLast ? '50%' : '100%')};
  border-left: 1px solid ${({ theme }) => theme.uiColor(4)};

  &::after {
    position: absolute;
    top: ${({ $isLast }) => ($isLast ? '100%' : '50%')};
    width: 100%;
    border-top: 1px solid ${({ theme }) => theme.uiColor(4)};
    content: '';
  }
`;

const Row = styled(ListRow)`
  flex: 1;
`;

const Hub = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
  height: 38px;
  padding-left: 4px;
`;

const Details = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 4px;
  min-width: 0;
  padding: 6px 8px;
`;

const Line = styled.div`
  display: flex;
  align-items: center;
  gap: 6px;
`;

const Names = styled.div`
  flex: 1;
  min-width: 0;
`;

const Buttons = styled.div`
  display: flex;
`;

const Space = styled.span`
  flex: 1;
`;
