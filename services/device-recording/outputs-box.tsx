import type { Dataset } from 'libs/chart-dataset/dataset';
import type { OutputSubject } from 'libs/chart-dataset/output-subject';
import { SubjectDescriptor as Subject, type SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { ClickableArea } from 'libs/components/clickable-area';
import { Text } from 'libs/components/text/text';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { getDeviceDescription } from 'libs/device-manager/device-utilities';
import { localise } from 'libs/localisation/localise';
import { DeviceIcon } from 'libs/varn-devices-ui/components/device-icon';
import styled from 'libs/varn-styled-components';
import { type DeviceProxyId, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { observer } from 'mobx-react-lite';
import {
  kRecordingUnitOutput,
  OutputIndicator,
  OutputIndicatorCheckbox,
} from 'services/stimulator-view/components/stimulator-output-indicator';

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
    const { modelName, serial } = proxy.lastUsedPhysicalDeviceInfo;
    return (
      <Device key={`${deviceId.className} ${deviceId.indexInClass}`}>
        <DeviceIcon modelName={modelName} serial={serial} />
        <Text>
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
      <OutputIndicator
        output={{ outputIndex: output.outputIndex, lastUsedPhysicalOutputDescriptor: { type: getType(output) } }}
        assignmentStatus={isAssigned ? 'thisProtocol' : 'unassigned'}
        showIndexIfPossible
      />
      <OutputIndicatorCheckbox isSelected={isAssigned} />
    </Output>
  );
});

/** While a device is being searched for it does not answer; most outputs are those of recording units. */
function getType(output: OutputSubject): number {
  try {
    return output.outputProxyInfo.lastUsedPhysicalOutputDescriptor.type;
  } catch {
    return kRecordingUnitOutput;
  }
}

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
  padding: 1px 5px 1px 3px;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
  color: ${({ theme }) => theme.textColor(3)};
`;
