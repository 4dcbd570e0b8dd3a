/** Records that travel between engine and models: positions, device events, stimulator outputs. */
import { DeviceEvent, TMessageFlags, TMessageSeverity } from 'engine/protocol/enums';
import type { SignalsData, SysDeviceEvent } from 'engine/protocol/event-data';
import type { DeviceProxyId, OutputCapabilities, PhysicalDeviceInfo } from 'engine/protocol/types';
import { z } from 'zod';

export type { SignalsData, SysDeviceEvent } from 'engine/protocol/event-data';
export type { DeviceProxyId, OutputCapabilities, PhysicalDeviceInfo, TickPosition } from 'engine/protocol/types';

/** A stored position. */
export const TickPositionSchema = z.object({ blockIndex: z.number(), offsetInBlock: z.number() });

export const isSignalsData = (data: object | undefined): data is SignalsData =>
  (data as Partial<SignalsData> | undefined)?.type === 'signals data';

export const isSysEventDeviceEvent = (data: object | undefined): data is SysDeviceEvent =>
  (data as Partial<SysDeviceEvent> | undefined)?.type === 'device event';

/** False for what a device tells of itself, with which nothing is wrong. */
export function concernsSampling({ flags = 0, severity, deviceEvent }: SysDeviceEvent): boolean {
  const isTrouble =
    (flags & (TMessageFlags.kMessageTypeMask | TMessageFlags.kMessageDeviceError)) !== 0 ||
    severity === TMessageSeverity.kMessageError;
  return isTrouble || deviceEvent !== DeviceEvent.kDeviceEvent;
}

/** An output of a stimulator warns, or has stopped. */
export type OutputAlertEvent = SysDeviceEvent & { alertFlags: number; streamInDevice: { outputIndex: number } };

export function isSysEventOutputAlertEvent(data: object): data is OutputAlertEvent {
  const { flags, alertFlags, streamInDevice } = data as Partial<SysDeviceEvent>;
  return (
    ((flags ?? 0) & TMessageFlags.kMessageOutputWarning) !== 0 &&
    typeof streamInDevice?.outputIndex === 'number' &&
    typeof alertFlags === 'number'
  );
}

export const proxyIdsAreEqual = (a: DeviceProxyId, b: DeviceProxyId): boolean =>
  a.classGuid === b.classGuid && a.className === b.className && a.indexInClass === b.indexInClass;

export interface OutputId {
  deviceProxyId: DeviceProxyId;
  outputIndex: number;
}

/** What an output could do and which hardware it stood for when it was last used. The hardware's fields win. */
export type PhysicalOutputDescriptor = Omit<OutputCapabilities, keyof PhysicalDeviceInfo> & PhysicalDeviceInfo;

export interface OutputProxyInfo extends OutputId {
  lastUsedPhysicalOutputDescriptor: PhysicalOutputDescriptor;
  /** Stands for the internal isolated stimulator behind the output, not for the output itself. */
  internalIsoStim: boolean;
}

/** What a device proxy offers about its outputs. */
export interface OutputsOfDevice {
  readonly id: DeviceProxyId;
  readonly lastUsedPhysicalDeviceInfo: PhysicalDeviceInfo;
  /** Throws while a device error keeps the device from answering. */
  getStimulatorOutputCapabilities(outputIndex: number, internalIsoStim: boolean): OutputCapabilities;
  hasInternalIsoStim(outputIndex: number): boolean;
}

/** An output and its internal isolated stimulator are equal here. */
export const outputIdsAreEqual = (a: OutputId, b: OutputId): boolean =>
  proxyIdsAreEqual(a.deviceProxyId, b.deviceProxyId) && a.outputIndex === b.outputIndex;

export const getPhysicalDeviceOutputInfoFromProxy = (
  device: OutputsOfDevice,
  outputIndex: number,
  internalIsoStim = false,
): PhysicalOutputDescriptor => ({
  ...device.getStimulatorOutputCapabilities(outputIndex, internalIsoStim),
  ...device.lastUsedPhysicalDeviceInfo,
});

export const makeOutputProxyInfo = (
  device: OutputsOfDevice,
  { outputIndex }: OutputId,
  internalIsoStim = false,
): OutputProxyInfo => ({
  deviceProxyId: device.id,
  lastUsedPhysicalOutputDescriptor: getPhysicalDeviceOutputInfoFromProxy(device, outputIndex, internalIsoStim),
  outputIndex,
  internalIsoStim,
});

export const getDeviceOutputIds = ({ id, lastUsedPhysicalDeviceInfo }: OutputsOfDevice): OutputId[] =>
  Array.from({ length: lastUsedPhysicalDeviceInfo.numAnalogOutputs }, (_, outputIndex) => ({
    deviceProxyId: id,
    outputIndex,
  }));

/** Each output, followed by its internal isolated stimulator where it has one. */
export const makeOutputProxyInfos = (device: OutputsOfDevice): OutputProxyInfo[] =>
  getDeviceOutputIds(device).flatMap(id =>
    device.hasInternalIsoStim(id.outputIndex)
      ? [makeOutputProxyInfo(device, id), makeOutputProxyInfo(device, id, true)]
      : [makeOutputProxyInfo(device, id)],
  );
