import type { Dataset } from 'libs/chart-dataset/dataset';
import type { OutputSubject } from 'libs/chart-dataset/output-subject';
import { SubjectDescriptor as Subject, type SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { ClickableArea } from 'libs/components/clickable-area';
import { Glyph } from 'libs/components/glyph';
import { Text } from 'libs/components/text/text';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { getDeviceDescription } from 'libs/device-manager/device-utilities';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { type DeviceProxyId, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { observer } from 'mobx-react-lite';

/** In the order in which the devices are met first. */
export function groupOutputsByDevice(
  outputs: readonly OutputSubject[],
): { deviceId: DeviceProxyId; outputs: OutputSubject[] }[] {
  const devices: { deviceId: DeviceProxyId; outputs: OutputSubject[] }[] = [];
  for (const output of outputs) {
    const known = devices.find(({ deviceId }) => proxyIdsAreEqual(deviceId, output.deviceProxyId));
    if (known) known.outputs.push(output);
    else devices.push({ deviceId: output.deviceProxyId, outputs: [output] });
  }
  return devices;
}

/** The outputs that stimulate a subject, among all that the recording's devices have. */
export const OutputsBox = observer(function OutputsBox({
  dataset,
  subject,
}: {
  dataset: Dataset;
  subject: SubjectDescriptor;
}) {
  const deviceManager = dataset.deviceManagerRef as DeviceManager | undefined;
  return groupOutputsByDevice(dataset.subjects.getAllOutputSubjects()).map(({ deviceId, outputs }) => {
    const proxy = deviceManager?.findProxyFromId(deviceId);
    if (!proxy) return null;
    const { deviceName, deviceDetails } = getDeviceDescription(proxy);
    return (
      <Device key={`${deviceId.className} ${deviceId.indexInClass}`}>
        <Glyph iconId="vki-deviceclass-quellan" />
        <Text forceSingleLine title={`${deviceName} ${deviceDetails}`}>
          {deviceName} {deviceDetails}
        </Text>
        {outputs.map(output => (
          <OutputButton key={output.outputIndex} output={output} subject={subject} />
        ))}
      </Device>
    );
  });
});

const OutputButton = observer(function OutputButton({
  output,
  subject,
}: {
  output: OutputSubject;
  subject: SubjectDescriptor;
}) {
  const isAssigned = output.subject.equals(subject);
  const title = isAssigned
    ? localise('outputs-box.remove-output.title', 'Remove output from subject ${0}', subject.displayName)
    : localise('outputs-box.add-output.title', 'Add output to subject ${0}', subject.displayName);
  return (
    <Output
      title={title}
      aria-label={localise('outputs-box.add-output.aria-label', 'Add output to subject')}
      aria-pressed={isAssigned}
      showFocus
      onClick={() => output.datasetSubjects.uaSetOutputSubject(output, isAssigned ? new Subject('') : subject)}
    >
      <Glyph iconId={isAssigned ? 'vki-checkbox-inverse-on' : 'vki-checkbox-inverse-off'} />
      {output.outputIndex + 1}
    </Output>
  );
});

const Device = styled.div`
  display: flex;
  align-items: center;
  gap: 4px;
  min-width: 0;
`;

const Output = styled(ClickableArea)`
  display: flex;
  flex: none;
  align-items: center;
  gap: 3px;
  height: 20px;
  padding: 0 5px 0 3px;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
  color: ${({ theme }) => theme.textColor(3)};
`;
