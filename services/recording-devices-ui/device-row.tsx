/*
 * Draws one device of a recording as a list row: a state bar, an icon, names, a signal summary,
 * buttons, and the hardware messages beneath. The components keep no device data of their own but
 * read it from the item during render, and as MobX observers they draw again when observable
 * values they have read change. Clicks go the other way, to the item, to the proxy's commands or
 * to its alerts. The only local state is whether the popup with replacement devices is open.
 */
import { getButtonTitleWithDisabledReason } from 'libs/components/base-button';
import { Glyph } from 'libs/components/glyph';
import { withPopup } from 'libs/components/hoc/with-popup';
import { InlineICONButton } from 'libs/components/inline-icon-button';
import { ListRow } from 'libs/components/list/components/list-row';
import { StyledPopupContent } from 'libs/components/popup-content';
import { DropdownButton, StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { Text } from 'libs/components/text/text';
import { getAlertMessagesForDevice, kReenableCommandId } from 'libs/device-manager/device-output-alerts';
import { kReEnableStoppedOutputs } from 'libs/localisation/common-text-constants';
import { DeviceIcon } from 'libs/varn-devices-ui/components/device-icon';
import { HardwareMessage } from 'libs/varn-devices-ui/components/hardware-message';
import { ShowSubPropertiesButton } from 'libs/varn-properties/components/show-sub-properties-button';
import { allPropertiesPanelPlugins } from 'libs/varn-properties/models/properties-plugins';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import type { DeviceProxyListItemViewModel } from './device-list-item';

/** Of another service. */
const kDeviceSettingsPanelId = 'Device Settings UI';

/**
 * The row, its buttons and the picker all get the same item, so an action in one of them shows in
 * the others through that item.
 */
interface RowProps {
  item: DeviceProxyListItemViewModel;
}

export const DeviceRow = observer(function DeviceRow({ item }: RowProps) {
  const { proxy, deviceIsUsable, hardwareStatusMessages } = item;
  // The last used info still gives a name and a serial number when no unit is connected, while
  // proxy.physicalDevice can be undefined then.
  const { modelName, displayName, serial } = proxy.lastUsedPhysicalDeviceInfo;
  // One alert of level 'error' is enough to offer the button. Without a list of alerts the result
  // is undefined, which renders nothing.
  const hasStoppedOutputs = getAlertMessagesForDevice(proxy)?.some(({ level }) => level === 'error');
  // A search takes precedence in the status bar: a device that is not usable shows as 'disabled'
  // while the search runs, and as 'error' only if it is still not usable afterwards.
  return (
    <Row useFlexibleHeight rowHeight="normal" aria-label={`${modelName} ${serial}`} hoverBackgroundColor="unset">
      <StatusBar $state={item.isSearching ? 'disabled' : deviceIsUsable ? 'usable' : 'error'} />
      <Content>
        <Line>
          <LargeIcon modelName={modelName} serial={serial} />
          <Names>
            <Text forceSingleLine weight="medium" title={serial}>
              {displayName}
              {serial && <Quiet> (Serial number {serial})</Quiet>}
            </Text>
            <Text forceSingleLine relativeSize={-2} intent="muted" title={item.signalsDetail}>
              {item.signalsSummary}
            </Text>
          </Names>
          {item.canSwapDevice && <CompatibleHardwarePicker item={item} />}
          {hasStoppedOutputs && (
            <StandardButton
              text={kReEnableStoppedOutputs}
              title={kReEnableStoppedOutputs}
              isToggledOn
              onClick={() => {
                // The alerts are fetched again at the click rather than kept from the render, so
                // the commands that run belong to the alerts of that moment. If there is no list
                // by then, nothing runs.
                for (const alert of getAlertMessagesForDevice(proxy) ?? []) alert.executeCommand();
              }}
            />
          )}
          <DeviceButtons item={item} />
        </Line>
        {hardwareStatusMessages.map(info => (
          <HardwareMessage key={info.message} message={info} />
        ))}
      </Content>
    </Row>
  );
});

/**
 * Being an observer of its own, it can follow values such as refreshingConnection without the
 * whole row being drawn again. The proxy's own commands come last, without the one that re-enables
 * outputs, because the row has a larger button for that.
 */
const DeviceButtons = observer(function DeviceButtons({ item }: RowProps) {
  const { proxy, deviceManager, container } = item;
  const accent = useTheme().otherColor('accent');
  // The primary device stays fixed while samples are recorded. The button remains visible then,
  // but disabled, with the reason in its title.
  const isLocked = deviceManager.isSampling;
  // The settings panel belongs to another service, so it is looked up among the registered
  // plug-ins. If none has this id the button is left out, even for a device that has a
  // configuration UI.
  const hasPanel = allPropertiesPanelPlugins().some(({ id }) => id === kDeviceSettingsPanelId);
  return (
    <>
      {hasPanel && container !== undefined && item.hasDeviceConfigUI && (
        <ShowSubPropertiesButton
          container={container}
          hoverText="Configure this device"
          viewModelId={kDeviceSettingsPanelId}
          metadata={{ deviceId: proxy.id, deviceManager, deviceProxy: proxy, dispose() {} }}
        />
      )}
      {item.hasRefreshConnection && (
        <InlineICONButton
          icon="vki-refresh"
          title="Refresh this device's connection"
          disabled={item.refreshingConnection}
          showSpinner={item.refreshingConnection}
          onClick={() => void item.refreshConnection()}
        />
      )}
      {proxy.isAPrimaryDevice ? (
        <Primary role="img" aria-label="Primary device" title="Primary device: the others follow its clock">
          <Glyph iconId="vki-tick-circle" style={{ color: accent }} />
        </Primary>
      ) : (
        <InlineICONButton
          icon="vki-circle-outline"
          title={getButtonTitleWithDisabledReason({
            title: 'Make this the primary device',
            disabled: isLocked,
            disabledReason: 'the recording samples',
          })}
          disabled={isLocked}
          onClick={() => item.setPrimaryDevice()}
        />
      )}
      {proxy
        .getCommands()
        .filter(({ id }) => id !== kReenableCommandId)
        .map(({ id, icon, title, disabled, execute }) => (
          <InlineICONButton key={id} icon={icon} title={title} disabled={disabled} onClick={execute} />
        ))}
    </>
  );
});

/** Moves the device with its settings and signals to another unit of its kind. */
const CompatibleHardwarePicker = observer(function CompatibleHardwarePicker({ item }: RowProps) {
  // Owned here and not by the popup, because the button needs it for aria-expanded, and both
  // closing the popup and choosing a device have to reset it.
  const [isOpen, setIsOpen] = useState(false);
  // Also handed to the popup: a search or sampling can begin while it is open, and its choices
  // must then stop working too.
  const disabled = item.isSearching || item.deviceManager.isSampling;
  return (
    <DropdownButton
      text="Swap"
      title="Use another device in its place"
      disabled={disabled}
      disabledReason={item.isSearching ? 'devices are searched for' : 'the recording samples'}
      style={{ minWidth: 0 }}
      aria-haspopup="dialog"
      aria-expanded={isOpen}
      onClick={() => {
        // The list is brought up to date before the popup opens, so that a unit unplugged since
        // the last time is not offered.
        item.refreshCompatibleDevices();
        setIsOpen(true);
      }}
      extraContent={
        <PickerPopup
          show={isOpen}
          appearFrom="top left"
          popupStyle="dropdown"
          expectedWidth={300}
          expectedHeight={200}
          close={{ onClose: () => setIsOpen(false) }}
          item={item}
          disabled={disabled}
          onChosen={() => setIsOpen(false)}
        />
      }
    />
  );
});

/**
 * The body uses only the item, the disabled flag and onChosen; the props for position, size and
 * visibility are left to the popup wrapper.
 */
const PickerPopup = withPopup()(
  observer(({ item, disabled, onChosen }: RowProps & { disabled: boolean; onChosen(): void }) => (
    <Picker>
      <StyledText styleName="PopoverTitle">Choose a compatible device:</StyledText>
      {item.compatibleDevices.map(({ id, device, selected }) => (
        <Choice
          key={id}
          type="button"
          aria-label={`Select device ${device.displayName} ${device.info.serial}`}
          aria-pressed={selected}
          disabled={disabled}
          onClick={() => {
            // The swap is started before the popup is told to close, and closing does not wait for
            // the swap to take effect.
            item.swapCurrentDeviceWithCompatibleDevice(device.info);
            onChosen();
          }}
        >
          <Mark>{selected && <Glyph iconId="vki-tick" />}</Mark>
          {device.displayName} <Quiet>{device.info.serial}</Quiet>
          {selected && <Quiet>(current)</Quiet>}
        </Choice>
      ))}
    </Picker>
  )),
);

/**
 * The separator is a bottom border, removed from the last row so that no line is left under the
 * list.
 */
const Row = styled(ListRow)`
  border-bottom: 1px solid ${({ theme }) => theme.subtleDialogSeparatorColor};

  &:last-child {
    border-bottom: 0;
  }
`;

/**
 * The $ prefix keeps the state a styling prop that is not passed on to the DOM element. A state
 * other than 'usable' or 'error' falls through to the neutral colour.
 */
export const StatusBar = styled.span<{ $state: 'usable' | 'disabled' | 'error' }>`
  flex: none;
  width: 4px;
  background: ${({ theme, $state }) =>
    $state === 'usable'
      ? theme.otherColor('success')
      : $state === 'error'
        ? theme.otherColor('warning')
        : theme.uiColor(1)};
`;

/**
 * Without min-width: 0 a flex item does not become narrower than its content, and a long device
 * name would widen the row instead of being cut.
 */
const Content = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 6px;
  min-width: 0;
  padding: 6px 8px;
`;

const Line = styled.div`
  display: flex;
  align-items: center;
  gap: 6px;
`;

export const LargeIcon = styled(DeviceIcon)`
  margin-right: 4px;
  font-size: 26px;
`;

/**
 * Takes the width that the icon and the buttons leave. It needs min-width: 0 as well, since each
 * nested flex item has its own minimum.
 */
const Names = styled.div`
  flex: 1;
  min-width: 0;
`;

export const Quiet = styled.span`
  color: ${({ theme }) => theme.textColor(1)};
  font-weight: 400;
`;

/**
 * A fixed square that only marks the primary device. It stands where other devices have a button,
 * but there is nothing to click.
 */
const Primary = styled.span`
  display: inline-flex;
  align-items: center;
  justify-content: center;
  width: 26px;
  height: 26px;
  font-size: 16px;
`;

const Picker = styled(StyledPopupContent)`
  display: flex;
  flex-direction: column;
  gap: 2px;
  min-width: 280px;
  padding: 10px;
`;

/**
 * The width is reserved with or without a tick, so the names in the picker line up.
 */
const Mark = styled.span`
  display: inline-flex;
  width: 16px;
  color: ${({ theme }) => theme.starkAccentColor};
`;

/**
 * A native button, so keyboard use and the disabled state come with it. The hover colour is
 * limited to enabled choices, and font: inherit is needed because browsers give buttons a font of
 * their own.
 */
const Choice = styled.button`
  display: flex;
  align-items: center;
  gap: 6px;
  height: 26px;
  padding: 0 6px;
  border: 0;
  border-radius: 4px;
  background: transparent;
  color: ${({ theme }) => theme.textColor(3)};
  font: inherit;
  text-align: left;
  cursor: pointer;

  &:hover:enabled {
    background: ${({ theme }) => theme.itemHighlightColor};
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
  }
`;
