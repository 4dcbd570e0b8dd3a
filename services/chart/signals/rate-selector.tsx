import { kButtonTitle } from 'libs/components/rates-dropdown';
import { floatEqual, samplesPerSecDisplayValue } from 'libs/components/sampling-rate';
import { DropdownButton } from 'libs/components/standard-buttons';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceStreamSettings } from 'libs/varn-devices-ui/device-stream-settings';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { getRateLists, kSelectRatesButtonId, ListHeading, RateRow, RatesDropdownList } from './rate-lists';

const kIndividualRateDropdownTitle = 'Sampling rate of this signal';

export const isSameRate = (rate: number, other: number | undefined): boolean =>
  other !== undefined && floatEqual(rate, other);

interface RateSelectorProps {
  options: readonly number[];
  currentRate?: number | undefined;
  disabled?: boolean;
  ariaLabel?: string;
  title?: string;
  onItemSelected(rate: number): void;
}

/** Chooses the rate of one signal. */
export const RateSelector = observer(function RateSelector(props: RateSelectorProps) {
  const { options, currentRate, disabled, ariaLabel, title = kButtonTitle, onItemSelected } = props;
  const [open, setOpen] = useState(false);
  const current = options.find(rate => isSameRate(rate, currentRate));
  return (
    <DropdownButton
      id={kSelectRatesButtonId}
      size="small"
      style={{ width: '100%' }}
      text={current === undefined ? '' : samplesPerSecDisplayValue(current)}
      title={title}
      hideDisabledText
      disabled={disabled}
      aria-label={ariaLabel}
      aria-expanded={open}
      onClick={() => setOpen(true)}
      extraContent={
        <RatesDropdownList show={open} onClose={() => setOpen(false)}>
          <ListHeading>{kIndividualRateDropdownTitle}</ListHeading>
          {getRateLists(options, rate => (
            <RateRow
              key={rate}
              value={rate}
              isSelected={isSameRate(rate, currentRate)}
              onItemSelected={chosen => {
                onItemSelected(chosen);
                setOpen(false);
              }}
            />
          ))}
        </RatesDropdownList>
      }
    />
  );
});

interface RatesDropdownProps {
  signalName: string;
  deviceStreamSettings: DeviceStreamSettings;
  isDisabled: boolean;
  deviceManager: DeviceManager;
  signalDisabledReason: string;
}

/** The rate in the row of a signal. */
export const RatesDropdown = observer(function RatesDropdown(props: RatesDropdownProps) {
  const { signalName, deviceStreamSettings: settings, isDisabled, signalDisabledReason } = props;
  return (
    <RateSelector
      options={settings.rateNumberOptions}
      currentRate={settings.samplingRate}
      disabled={isDisabled}
      ariaLabel={`${kButtonTitle}: ${signalName}`}
      title={isDisabled ? signalDisabledReason : undefined}
      onItemSelected={rate => settings.uaUpdateSamplingRate(rate)}
    />
  );
});
