/*
 * Shows the label and selector for the sampling rate of all signals, together with a separate
 * warning for devices that cannot follow that rate. The header checks that there is a device
 * manager and at least one recorded signal before it renders the dropdown. The dropdown then
 * derives the offered, compatible and disabled rates from the lists of the inputs, and hands them
 * to the bulk selector with a callback that applies the choice.
 */
import { Icon } from 'libs/components/icon';
import { Text } from 'libs/components/text/text';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { kCommonTxtRate } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { BulkRateSelector, selectRate } from './bulk-rate-selector';
import { getAllRateOptions, getCompatibleRateOptions, getDisabledRateOptions } from './rates';
import { getDeviceStreamSettings, getRecordedSignals, validUserSignal } from './recorded-signals';

const kPreferredRateTxt = 'Preferred rate';
const kSetBulkRateTitle = 'Set the sampling rate of all signals';
const kStopSamplingToSetRateTitle = 'Stop sampling to set the sampling rate';
const kEnableDeviceToSetRateTitle = 'Enable a device to set the sampling rate';

interface RateHeaderDropdownProps {
  deviceManager: DeviceManager;
  /** One list for each input. */
  signalRates: readonly (readonly number[])[];
  conflictedRatesDetected: boolean;
}

/**
 * Lets the device manager be undefined, which the dropdown does not accept; the header narrows it
 * before passing it on.
 */
interface RateHeaderProps extends Omit<RateHeaderDropdownProps, 'deviceManager'> {
  deviceManager: DeviceManager | undefined;
  /**
   * Changes the label only, to say that the rate is a preference that some devices may not meet.
   */
  conflictRateWarning: boolean;
}

export const RateHeader = observer(function RateHeader(props: RateHeaderProps) {
  const { deviceManager, conflictRateWarning, ...rest } = props;
  if (!deviceManager || getRecordedSignals(deviceManager).length === 0) return null;
  return (
    <Row>
      <Text>{conflictRateWarning ? kPreferredRateTxt : kCommonTxtRate}:</Text>
      <RateHeaderDropdown {...rest} deviceManager={deviceManager} />
    </Row>
  );
});

/** The first recorded signal stands for the primary device. */
export const RateHeaderDropdown = observer(function RateHeaderDropdown(props: RateHeaderDropdownProps) {
  const { deviceManager, signalRates, conflictedRatesDetected } = props;
  const { isSampling, deviceProxies } = deviceManager;
  // With no devices at all, every() is true, so the selector is disabled then as well.
  const disabled = isSampling || deviceProxies.every(({ enabled }) => !enabled);
  const [first] = getRecordedSignals(deviceManager);
  // The first signal must pass the check before its settings are read. Without settings there are
  // no primary rates to compare against, and nothing is rendered.
  const primary = validUserSignal(first) ? getDeviceStreamSettings(first) : undefined;
  if (!primary) return null;

  // Shown only while disabled. Sampling comes first, so with sampling on and all devices disabled
  // the text asks to stop sampling.
  const reason = isSampling ? kStopSamplingToSetRateTitle : kEnableDeviceToSetRateTitle;
  // Used twice below, to mark the rows and to refuse the rate in selectRate, so both work from the
  // same list.
  const disabledRates = getDisabledRateOptions(primary.rateNumberOptions, signalRates);
  return (
    <BulkRateSelector
      currentRate={deviceManager.allSignalSamplingRate.unwrapOrUndefined()}
      options={getAllRateOptions(signalRates)}
      compatibleRates={getCompatibleRateOptions(signalRates)}
      disabledRates={disabledRates}
      onItemSelected={rate => selectRate(rate, deviceManager, disabledRates)}
      disabled={disabled}
      title={disabled ? reason : kSetBulkRateTitle}
      ariaLabel={localise('recorded-signal-settings-view.rate.dropdown.arialabel', 'Sampling rate dropdown')}
      deviceManager={deviceManager}
      conflictedRatesDetected={conflictedRatesDetected}
    />
  );
});

/** For the top of the settings. */
export const conflictWarning = (show: boolean) => show && <ConflictWarning />;

/**
 * The status role lets screen readers announce the message when it appears, without interrupting
 * the user.
 */
function ConflictWarning() {
  const theme = useTheme();
  return (
    <Warning role="status">
      <Icon iconId="vki-warning" size={16} color={theme.otherColor('warning')} />
      <Text intent="warning" relativeSize={-1} lineHeightInEm={1.4}>
        Some devices cannot sample at the preferred rate. Their signals use the nearest rate that they have.
      </Text>
    </Warning>
  );
}

const Row = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
`;

const Warning = styled.div`
  display: flex;
  align-items: flex-start;
  gap: 6px;
`;
