/*
 * Offers a page step with a hint on how to connect hardware and a button that opens the Recording
 * Devices popup.
 */
import { PrimaryActionButton } from 'libs/components/action-buttons';
import { EmptyPageStep } from 'libs/components/empty-page';
import { localise } from 'libs/localisation/localise';
import { getUIStore } from 'libs/varn-state/ui-store-access';

/**
 * Exported apart from the step, so that other code can open the same popup. When there is no UI
 * store, nothing is opened and the result is undefined.
 */
export const showRecordingDevices = () =>
  getUIStore()?.pushActivePopup({ type: 'recording devices', dismissibleByOverlay: true });

/** For a recording without any. */
export const ConnectDevicesStep = () => (
  <EmptyPageStep
    icon="vki-recording-devices"
    title={localise('recording-devices.connect', 'Connect a recording unit')}
    text={localise(
      'recording-devices.connect.text',
      'Plug it in, then press Refresh in Recording Devices. To try things out, add the simulated unit.',
    )}
  >
    <PrimaryActionButton
      text={localise('recording-devices.connect.button', 'Recording Devices...')}
      onClick={showRecordingDevices}
    />
  </EmptyPageStep>
);
