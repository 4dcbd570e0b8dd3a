/** Which controls of a signal's settings can be used, and why the others cannot: the widest cause comes first. */
import { InputHWType } from 'engine/protocol/enums';
import type { SignalDeviceSettings } from 'libs/chart-dataset/signal-device-settings';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { localise } from 'libs/localisation/localise';

interface DisabledState {
  disabled: boolean;
  /** Empty when there is none. */
  disabledReason: string;
}

export interface DisabledStates {
  /** Of the switch. */
  toggleInfo: DisabledState;
  /** Of colour, rate and further settings. */
  signalInfo: DisabledState;
  /**
   * Of the input range, which can be disabled while the rest of the signal's settings are usable.
   */
  rangeInfo: DisabledState;
}

const stopSamplingTitle = 'Stop sampling';
const enableDeviceTitle = 'Enable the device';
const checkDeviceTitle = 'Check that the device is connected and ready';
/**
 * Second half of a sentence begun by one of the three titles above, as in "Stop sampling to change
 * the settings of this signal".
 */
const kSetSamplingSettingsTitle = 'to change the settings of this signal';
const kSignalIsOff = 'Switch the signal on to change its settings';

/**
 * The first parameter is true when the switch cannot be used. The empty string returned otherwise
 * lets the callers further down fall back to their own reasons.
 */
export function getToggleDisabledReason(
  canToggleDisabled: boolean,
  isSampling: boolean,
  isDeviceEnabled: boolean,
): string {
  if (!canToggleDisabled) return '';
  // Sampling outranks a disabled device, so a disabled device during sampling still yields "Stop
  // sampling". The check text covers what is left: the device is enabled, yet the stream cannot
  // sample.
  const start = isSampling ? stopSamplingTitle : isDeviceEnabled ? checkDeviceTitle : enableDeviceTitle;
  return localise('settings-logic.toggle.disabled.reason-combined', '${0} ${1}', start, kSetSamplingSettingsTitle);
}

/**
 * An empty toggle reason on a disabled signal means that the switch itself works, so the signal
 * must simply be off.
 */
export const getSignalDisabledReason = (isDisabled: boolean, toggleReason: string): string =>
  isDisabled ? toggleReason || kSignalIsOff : '';

/**
 * Passes on the signal's reason if there is one; the readback text is left for a range that is
 * disabled on its own account.
 */
export function getRangeDisabledReason(isRangeDisabled: boolean, signalReason: string): string {
  if (!isRangeDisabled) return '';
  return (
    signalReason ||
    localise(
      'settings-logic.range.disabled.default',
      'Readback signal ranges are controlled by your stimulator settings and will match the range of the stimulator outputs',
    )
  );
}

export function getDisabledStates(
  zorbelId: string,
  { device }: Pick<SignalDeviceSettings, 'device'>,
  streamSettings: { readonly inputHWType: number } | undefined,
  deviceManager: Pick<DeviceManager, 'isSampling' | 'isStreamEnabled' | 'willStreamSampleIfEnabled'>,
): DisabledStates {
  // A missing device counts as disabled and unable to sample, which blocks the switch with "Enable
  // the device" unless sampling is under way.
  const { canSample = false, enabled: isDeviceEnabled = false } = (device ?? {}) as Partial<DeviceProxy>;
  const { isSampling } = deviceManager;
  const canToggleDisabled =
    isSampling || !isDeviceEnabled || !canSample || !deviceManager.willStreamSampleIfEnabled(zorbelId);
  // Each state includes the one before it: a blocked switch disables the signal, and a disabled
  // signal disables its range.
  const isDisabled = canToggleDisabled || !deviceManager.isStreamEnabled(zorbelId);
  // Missing stream settings do not count as readback, so they disable nothing by themselves.
  const isRangeDisabled = isDisabled || streamSettings?.inputHWType === InputHWType.kReadback;

  // The reasons are worked out in this order because each feeds the next. For a readback signal
  // that is on, with a usable switch, the first two are empty and only the range gets a text.
  const toggleReason = getToggleDisabledReason(canToggleDisabled, isSampling, isDeviceEnabled);
  const signalReason = getSignalDisabledReason(isDisabled, toggleReason);
  return {
    toggleInfo: { disabled: canToggleDisabled, disabledReason: toggleReason },
    signalInfo: { disabled: isDisabled, disabledReason: signalReason },
    rangeInfo: { disabled: isRangeDisabled, disabledReason: getRangeDisabledReason(isRangeDisabled, signalReason) },
  };
}
