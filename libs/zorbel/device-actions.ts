/** What can be asked of one input of a device, such as to zero itself. */
import { setZorbelDeviceTestingFlags } from 'engine/objects/zorbel';
import { TDeviceTestingFlags } from 'engine/protocol/enums';
import type { DeviceManagerSys, DeviceProxyId } from 'engine/protocol/types';
import { settle } from './settle';

export interface DeviceStreamDescription {
  deviceManager: Pick<DeviceManagerSys, 'performStreamAction' | 'getStreamStatus'>;
  deviceId: DeviceProxyId;
  streamIndex: number;
}

/**
 * Completes with the status that the input has after the action, or with "success" when none was asked for or there is
 * none. Actions asked for while another runs are carried out after it, each with its own answer.
 */
export async function performDeviceAction(
  { deviceManager, deviceId, streamIndex }: DeviceStreamDescription,
  actionType: string,
  actionValue?: string,
  postActionStatusType?: string,
  postActionCallback?: () => void,
): Promise<string> {
  let answer = 'success';
  // Called while sampling is suspended, when the hardware can still be asked.
  const readStatus = () => {
    if (postActionStatusType) {
      answer = deviceManager.getStreamStatus(deviceId, streamIndex, postActionStatusType) || answer;
    }
  };
  await settle<void>(done =>
    deviceManager.performStreamAction(
      deviceId,
      streamIndex,
      actionType,
      actionValue ?? '',
      done,
      postActionCallback ?? readStatus,
    ),
  );
  return answer;
}

export const getDeviceInputStatus = (
  { deviceManager, deviceId, streamIndex }: DeviceStreamDescription,
  statusType: string,
): string | undefined => deviceManager.getStreamStatus(deviceId, streamIndex, statusType);

const kMockSerialPorts = [
  TDeviceTestingFlags.kDeviceTestingMockSerialPort0,
  TDeviceTestingFlags.kDeviceTestingMockSerialPort1,
  TDeviceTestingFlags.kDeviceTestingMockSerialPort2,
  TDeviceTestingFlags.kDeviceTestingMockSerialPort3,
  TDeviceTestingFlags.kDeviceTestingMockSerialPort4,
];

/** One entry for each test device; there are no ports for entries past the last. */
export function setMockSerialPortsEnabled(enabled: readonly boolean[]): void {
  let toSet: number = TDeviceTestingFlags.kDeviceTestingFlagsNil;
  let toReset: number = TDeviceTestingFlags.kDeviceTestingFlagsNil;
  for (const [port, flag] of kMockSerialPorts.slice(0, enabled.length).entries()) {
    if (enabled[port]) toSet |= flag;
    else toReset |= flag;
  }
  setZorbelDeviceTestingFlags(toSet, toReset);
}
