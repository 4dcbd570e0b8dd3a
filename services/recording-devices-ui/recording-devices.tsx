/*
 * Lays out the panel with the devices of a recording: the rows or a text that there are none, a
 * message about mains filtering, and the buttons to refresh, remove and add. What it shows comes
 * from the state in its model, read anew at each render. The buttons change nothing here but call
 * the state or the device manager, and the outcome returns through the observed values.
 */
import { ListContainer } from 'libs/components/list/components/list-row';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { WarningPopupButton } from 'libs/components/warning-popup-button';
import { HardwareMessage } from 'libs/varn-devices-ui/components/hardware-message';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { DeviceRow } from './device-row';
import type { RecordingDevicesViewModel } from './devices-panel-model';
import {
  kAddDevicesLabel,
  kNoDevicesText,
  kRecordingDevicesTitle,
  kRefreshDevicesLabel,
  kRemoveDevicesText,
  kSamplingReason,
  kSearchingReason,
} from './texts';

interface PanelProps {
  model: RecordingDevicesViewModel;
}

/** What the recording samples with, why it cannot, and what can be done about it. */
export const RecordingDevices = observer(function RecordingDevices({ model: { state, container } }: PanelProps) {
  const { deviceManager, canEditDevices, isSearching, mainsFilterRSeriesMessage: mainsMessage } = state;
  // The container is passed on because the rows need it to open the settings of a device. Items
  // are reused between renders for as long as it stays the same.
  const items = state.listItems(container);
  // Only shown while editing is blocked, which means a search or sampling. So if no search runs,
  // sampling must be the reason; if both apply, the search is named.
  const disabledReason = isSearching ? kSearchingReason : kSamplingReason;
  return (
    <Column>
      {items.length === 0 ? (
        <StyledText styleName="Paragraph">{kNoDevicesText}</StyledText>
      ) : (
        <List aria-label={kRecordingDevicesTitle}>
          {items.map(item => (
            <DeviceRow key={item.proxy.pathToDeviceSettings} item={item} />
          ))}
        </List>
      )}
      <HardwareMessage message={mainsMessage ? { level: 'warn', message: mainsMessage } : undefined} />
      <Buttons>
        {state.devices && (
          <StandardButton
            text={kRefreshDevicesLabel}
            icon="vki-refresh"
            title="Look again at the devices"
            showSpinner={isSearching}
            disabled={!canEditDevices}
            disabledReason={disabledReason}
            onClick={() => void state.refreshDevices()}
          />
        )}
        <Space />
        <WarningPopupButton
          buttonText="Remove all"
          title="Remove all devices"
          icon="vki-trash"
          disabled={items.length === 0 || !canEditDevices}
          disabledReason={items.length === 0 ? 'there are none' : disabledReason}
          appearFrom="top left"
          showArrow={false}
          messages={[{ message: { title: 'Remove all devices', details: kRemoveDevicesText } }]}
          confirmOptions={[{ text: 'Remove', onConfirm: () => void deviceManager.uaClearAllDevices() }]}
          dismissText="Cancel"
        />
        <StandardButton
          text={kAddDevicesLabel}
          icon="vki-add"
          title="Add a device"
          disabled={!canEditDevices}
          disabledReason={disabledReason}
          onClick={() => state.openAddDevices()}
        />
      </Buttons>
    </Column>
  );
});

const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 10px;
  padding: 8px;
`;

/**
 * Limits how far a long list can push the message and the buttons down.
 */
const List = styled(ListContainer)`
  max-height: 400px;
`;

const Buttons = styled.div`
  display: flex;
  gap: 8px;
`;

/**
 * Takes up the free width, which keeps the buttons to remove and add at the right edge even when
 * there is no refresh button on the left.
 */
const Space = styled.span`
  flex: 1;
`;
