/*
 * Renders a dropdown of the ranges that a signal's stream settings offer and writes the chosen one
 * back to those settings. Range values travel as strings, because they serve as option ids, and
 * become numbers again on change. While disabled, the hover text gives the reason passed in by the
 * caller.
 */
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { SelectDropdown } from 'libs/components/select-dropdown';
import type { DeviceStreamSettings } from 'libs/varn-devices-ui/device-stream-settings';
import { observer } from 'mobx-react-lite';

const rangeDropdownForLabel = 'Range of';
const setRangeTitle = 'Set the input range';

interface GainsDropdownProps {
  signalId: SignalId;
  signalName: string;
  deviceStreamSettings: DeviceStreamSettings;
  isDisabled: boolean;
  signalDisabledReason: string;
}

/** The input range of a signal. */
export const GainsDropdown = observer(function GainsDropdown(props: GainsDropdownProps) {
  const { signalName, deviceStreamSettings: settings, isDisabled, signalDisabledReason } = props;
  return (
    <SelectDropdown
      options={settings.rangeOptions.map(({ value, display }) => ({ id: String(value), value: display }))}
      value={settings.rangeDisplay}
      selectedId={String(settings.range)}
      disabled={isDisabled}
      title={isDisabled ? signalDisabledReason : setRangeTitle}
      ariaLabel={`${rangeDropdownForLabel} ${signalName}`}
      onChange={({ target }) => {
        // Nothing may be selected, in which case the range is left alone.
        const chosen = target.selectedOptions[0];
        if (chosen) settings.uaUpdateRange(Number(chosen.id));
      }}
    />
  );
});
