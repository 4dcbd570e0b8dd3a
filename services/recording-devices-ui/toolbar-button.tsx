/*
 * Renders the toolbar button that opens the recording devices in a popup, and raises a
 * notification when a device of the recording has an error. The button reads its model while
 * rendering as an observer, so its colour, text and title can follow the devices, whereas the
 * notification depends on events for which an effect registers a listener. Both judge the devices
 * with `anyDeviceHasError`, and neither reports an error during sampling. Whether the popup is
 * open is not kept here but read from the popups object that the callbacks receive.
 */
import { isNameOfSimulated } from 'engine/devices/device-model';
import { TMessageSeverity } from 'engine/protocol/enums';
import { withControlledOpen } from 'libs/components/hoc/with-controlled-open';
import { StandardButton } from 'libs/components/standard-buttons';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceManagerEvent } from 'libs/device-manager/device-manager-interfaces';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import { ShowPropertiesViewInPopupButton } from 'libs/varn-properties/components/show-in-popup-button';
import type { Recording } from 'libs/varn-recordings/recording';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useEffect } from 'react';
import { anyDeviceHasError } from './devices-panel-model';
import {
  kBadDeviceNotificationId,
  kDeviceWarningText,
  kRecordingDevicesPanelId,
  kRecordingDevicesTitle,
  kSimulatedLabel,
} from './texts';

/**
 * Opening sets this type and `show` searches for it, so both have to use the same value.
 */
const kPopupType = 'recording devices';

export interface RecordingDevicesToolModel {
  readonly recording: Recording | undefined;
  readonly devices: DevicesImpl;
}

const kHelp = (
  <HelpContent
    title={kRecordingDevicesTitle}
    content={[{ icon: 'click', content: 'Click to see, add or change the devices that this recording samples with.' }]}
  />
);

/**
 * The id is fixed by the component below, and `model` is added again there with the type that this
 * toolbar has.
 */
type ButtonProps = Omit<ComponentProps<typeof ShowPropertiesViewInPopupButton>, 'model' | 'propertiesViewModelId'>;

/** Opens the devices of the recording, also when the menu or a message asks for them. */
const DevicesPopupButton = withControlledOpen<RecordingDevicesToolModel>({
  // Without a popups object the optional chain gives undefined, the comparison is false and the
  // popup counts as closed.
  show: (_model, popups) => popups?.find(value => value?.type === kPopupType) !== undefined,
  onUserOpen: (_model, popups) => popups?.setActivePopup({ type: kPopupType, dismissibleByOverlay: true }),
  onUserClose: (_model, popups) => popups?.setActivePopup(),
})((props: ButtonProps & { model: RecordingDevicesToolModel }) => (
  <ShowPropertiesViewInPopupButton {...props} propertiesViewModelId={kRecordingDevicesPanelId} openOnButtonUp />
));

export const ShowRecordingDevicesProperties = observer(function ShowRecordingDevicesProperties({
  vm,
}: {
  vm: RecordingDevicesToolModel;
}) {
  const theme = useTheme();
  const { recording, devices } = vm;
  const deviceManager = recording?.deviceManager;
  // The effect hands its unregister function to React, which runs it on unmount and before the
  // effect runs for another recording, manager or devices object. It stands above the early return
  // because hooks must be called in the same order on each render.
  useEffect(
    () => (recording && deviceManager ? warnOfBadDevices(recording, deviceManager, devices) : undefined),
    [recording, deviceManager, devices],
  );
  // Without a recording there is no manager either, and the button is left out rather than
  // disabled.
  if (!deviceManager) return null;
  const hasError = !deviceManager.isSampling && anyDeviceHasError(deviceManager, devices);
  // One simulated device is enough for the label. Without devices `some` gives false and the
  // button shows its icon alone.
  const isSimulated = deviceManager.deviceProxies.some(({ lastUsedPhysicalDeviceInfo: { displayName } }) =>
    isNameOfSimulated(displayName),
  );
  return (
    <Place {...hoverHelp(kHelp)}>
      <DevicesPopupButton model={vm} hoverText={kRecordingDevicesTitle}>
        <StandardButton
          icon="vki-recording-devices"
          text={isSimulated ? kSimulatedLabel : undefined}
          iconColor={hasError ? theme.otherColor('warning') : undefined}
          title={hasError ? kDeviceWarningText : kRecordingDevicesTitle}
          aria-label={kRecordingDevicesTitle}
        />
      </DevicesPopupButton>
    </Place>
  );
});

/** Beside other views the recording's name needs the room of the text. */
const Place = styled.span`
  @container (max-width: 440px) {
    & button > span:first-child:not(:only-child) {
      margin: 0 !important; /* the button's own is for a text beside it */
    }
    & button > span:last-child:not(:only-child) {
      display: none;
    }
  }
`;

/** One message at a time: it goes when a search finds all devices well. */
function warnOfBadDevices(
  recording: { readonly id: string },
  deviceManager: DeviceManager,
  devices: DevicesImpl,
): () => void {
  const store = getNotificationsStore();
  const clear = () => store.dismissNotifications(kBadDeviceNotificationId);
  const update = () => {
    // Comes before the test, so that the early return also leaves the former message removed, and
    // a repeated failure replaces the message instead of adding to it.
    clear();
    // A run may have outlived the page that began it.
    if (deviceManager.isSampling || !anyDeviceHasError(deviceManager, devices)) return;
    store.showNotification(kBadDeviceNotificationId, {
      location: 'sampling',
      title: kRecordingDevicesTitle,
      details: kDeviceWarningText,
      severity: TMessageSeverity.kMessageError,
      metadata: recording.id,
      actions: [{ type: 'blur', performAction: () => {} }],
    });
  };
  const onEvent = ({ type }: DeviceManagerEvent) => {
    // Other events of the device manager are ignored and leave a message as it is.
    if (type === 'reconnect to device failed' || type === 'hardware scan completed') update();
  };
  // Nothing is judged on registration itself: a message needs one of the two events above.
  deviceManager.register(onEvent);
  return () => deviceManager.unregister(onEvent);
}
