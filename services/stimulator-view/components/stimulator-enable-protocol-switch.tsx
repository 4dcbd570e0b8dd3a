/*
 * Renders the switch that enables or disables a protocol and decides at each click what that click
 * means. Disabling goes straight to the protocol, and enabling does so only if the hardware allows
 * it. Otherwise the protocol is recorded in ProtocolContext and the outputs popup is opened, which
 * reads that record to explain the conflict.
 */
import { kActsAtPress } from 'libs/components/acts-at-press';
import { UISwitch } from 'libs/components/ui-switch';
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useContext } from 'react';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { clickHelp } from './click-help';
import { ProtocolContext, TabAreaContext } from './contexts';

const kHelp = clickHelp(
  localise('stimulator-protocol.ProtocolDetails.helpTitle', 'Enable/disable protocol'),
  localise(
    'stimulator-protocol.ProtocolDetails.helpContent',
    'Use the toggle switch to enable/disable this protocol. A protocol must be enabled in order for stimulation to start.',
  ),
);

interface EnableProtocolSwitchProps extends Partial<ComponentProps<typeof UISwitch>> {
  protocol: StimulatorProtocol;
}

/** When the protocol cannot be enabled, the choice of its outputs opens and tells why. */
export const EnableProtocolSwitch = observer(function EnableProtocolSwitch({
  protocol,
  ...rest
}: EnableProtocolSwitchProps) {
  const { setShowDeviceSelectionPopup, setProtocolToEnable } = useContext(ProtocolContext);
  if (!useContext(TabAreaContext)) return null;
  // The hardware is asked at the click and not during rendering, so the answer is current.
  const toggle = async () => {
    if (protocol.isEnabled) await protocol.uaDisable();
    else if (protocol.hardwareInCorrectStateToEnable().possible) await protocol.uaEnable();
    else {
      // Without this the popup would open as a plain choice of outputs, with no word on the
      // conflict.
      setProtocolToEnable(protocol);
      setShowDeviceSelectionPopup(true);
    }
  };
  return (
    <UISwitch
      {...kHelp}
      {...(protocol.isStimulating && kActsAtPress)}
      customOnColor="success"
      isOn={protocol.isEnabled}
      title={localise('stimulator-enable-protocol-switch.enable-switch.title', 'Enable/Disable this protocol')}
      ariaIdentifier={localise(
        'stimulator-enable-protocol-switch.EnableProtocolSwitch.aria-identifier',
        'Toggle protocol enabled state',
      )}
      onClick={() => void toggle()}
      {...rest}
    />
  );
});
