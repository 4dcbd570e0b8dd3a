/*
 * Gathers what is wrong with a protocol's outputs and shows it as a tip. Messages of the devices
 * come first, with their own level and command; for an enabled protocol, warnings follow about why
 * nothing, or something else, comes out. The tip's title and the button that enables outputs again
 * both depend on whether an error is among them, and with no alerts nothing is rendered.
 */
import { InlineTip } from 'libs/components/inline-tip';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { type DeviceOutputAlertMessage, getAlertMessagesForOutputs } from 'libs/device-manager/device-output-alerts';
import { kReEnableStoppedOutputs, kStimulatorViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import type { StimulatorProtocol } from '../stimulator-protocol';

type OutputAlert = Pick<DeviceOutputAlertMessage, 'level' | 'message' | 'executeCommand'>;

/** What the protocol's outputs complain of, and why an enabled one gives nothing, or something else than it shows. */
export const getAlerts = (protocol: StimulatorProtocol): OutputAlert[] => [
  ...protocol.activeDeviceProxies.flatMap(
    ({ device, outputIndices }) => getAlertMessagesForOutputs(device, outputIndices) ?? [],
  ),
  ...(protocol.isEnabled ? describeDifferences(protocol) : []).map(message => ({
    level: 'warn' as const,
    message,
    // These warnings have nothing to carry out, but the button below runs the commands of all
    // alerts, so there must be a function to call.
    executeCommand: () => {},
  })),
];

function describeDifferences(protocol: StimulatorProtocol): string[] {
  // Read on each call, so an observer that calls getAlerts while rendering is updated when one of
  // them changes.
  const { name, isMuted, silentOutputs, silence, replacedValues } = protocol;
  const messages = silentOutputs.map(({ why }) => why);
  if (isMuted) {
    const text = '"${0}" is muted: nothing comes out of its outputs. It can be heard again in the ${1}.';
    messages.push(localise('stimulator-alerts.muted', text, name, kStimulatorViewTitle));
  }
  // Not only at the start of an experiment that cannot be repeated.
  const ofWaveform = silence ?? replacedValues;
  // Silence goes before replaced values: when there is a text for it, the other is not mentioned.
  return ofWaveform ? [...messages, ofWaveform] : messages;
}

export const StimulatorAlerts = observer(function StimulatorAlerts({ protocol }: { protocol: StimulatorProtocol }) {
  const alerts = getAlerts(protocol);
  if (alerts.length === 0) return null;
  const hasErrors = alerts.some(({ level }) => level === 'error');
  const title = hasErrors
    ? localise('stimulator-alerts.errors', 'Output errors')
    : localise('stimulator-alerts.warnings', 'Output warnings');
  return (
    <InlineTip intent="warning" title={title} tooltip={title}>
      <AlertsContent alerts={alerts} />
    </InlineTip>
  );
});

export const AlertsContent = ({ alerts }: { alerts: readonly OutputAlert[] }) => (
  <>
    {alerts.map(({ message }) => (
      <Text key={message} lineHeightInEm={1.4}>
        {message}
      </Text>
    ))}
    {alerts.some(({ level }) => level === 'error') && (
      <StandardButton
        text={kReEnableStoppedOutputs}
        title={kReEnableStoppedOutputs}
        onClick={() => {
          // Runs the commands of warnings too, not just those of the errors that made the button
          // appear.
          for (const { executeCommand } of alerts) executeCommand();
        }}
      />
    )}
  </>
);
