import { InlineTip } from 'libs/components/inline-tip';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { type DeviceOutputAlertMessage, getAlertMessagesForOutputs } from 'libs/device-manager/device-output-alerts';
import { kReEnableStoppedOutputs } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import type { StimulatorProtocol } from '../stimulator-protocol';

/** What the protocol's outputs complain of. */
export const getAlerts = ({ activeDeviceProxies }: StimulatorProtocol): DeviceOutputAlertMessage[] =>
  activeDeviceProxies.flatMap(({ device, outputIndices }) => getAlertMessagesForOutputs(device, outputIndices) ?? []);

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

export const AlertsContent = ({ alerts }: { alerts: readonly DeviceOutputAlertMessage[] }) => (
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
          for (const { executeCommand } of alerts) executeCommand();
        }}
      />
    )}
  </>
);
