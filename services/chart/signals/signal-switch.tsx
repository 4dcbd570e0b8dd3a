/*
 * Draws the small switch that turns a signal on or off, and a second form of it that stays
 * disabled. Neither keeps state: what they show comes from the props, and a click passes the shown
 * state on to `toggleSignal`.
 */
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { UISwitch } from 'libs/components/ui-switch';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { observer } from 'mobx-react-lite';
import { toggleSignal } from './recorded-signals';

const kSignalToggleTitle = 'Signal';
/**
 * Follows the reason in the title, so a reason has to read on into these words.
 */
const kToToggleSignalTitle = 'and to switch it on or off';
const kOnlyOnQuellan = 'Signals of this device are always on';

interface SwitchState {
  streamEnabled: boolean;
  toggleDisabledReason: string;
  deviceIsQuellan: boolean;
}

interface SignalSwitchProps extends SwitchState {
  deviceManager: DeviceManager;
  signalId: SignalId;
  /**
   * True blocks the switch and brings the reason into its title.
   */
  canToggleDisabled: boolean;
  signalName: string;
}

/**
 * The device is checked first: for one that is not a Quellan the reason is left out even if
 * `canToggleDisabled` is true. The last case names what a click does, so an enabled stream gives
 * "Switch the signal off".
 */
const getSwitchTitle = (
  { streamEnabled, toggleDisabledReason, deviceIsQuellan }: SwitchState,
  canToggleDisabled: boolean,
): string => {
  if (!deviceIsQuellan) return kOnlyOnQuellan;
  if (canToggleDisabled) return `${toggleDisabledReason} ${kToToggleSignalTitle}`;
  return streamEnabled ? 'Switch the signal off' : 'Switch the signal on';
};

export const SignalSwitch = observer(function SignalSwitch(props: SignalSwitchProps) {
  const { deviceManager, streamEnabled, signalId, canToggleDisabled, signalName, deviceIsQuellan } = props;
  return (
    <UISwitch
      size="small"
      isOn={streamEnabled}
      disabled={canToggleDisabled || !deviceIsQuellan}
      elementId={`${signalName} signal toggle`}
      ariaIdentifier={kSignalToggleTitle}
      title={getSwitchTitle(props, canToggleDisabled)}
      onClick={() => toggleSignal(deviceManager, signalId, streamEnabled)}
    />
  );
});

/** The switch of a signal that cannot be set up. */
export const SignalSwitchIcon = observer(function SignalSwitchIcon(props: SwitchState) {
  return (
    <UISwitch
      size="small"
      isOn={props.streamEnabled}
      disabled
      elementId="Disabled signal toggle"
      ariaIdentifier={kSignalToggleTitle}
      title={props.deviceIsQuellan ? `${props.toggleDisabledReason} ${kToToggleSignalTitle}` : kOnlyOnQuellan}
    />
  );
});
