import { TOutputType } from 'engine/protocol/enums';
import type { OutputCapabilities } from 'engine/protocol/types';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { getDeviceState } from 'libs/device-manager/device-utilities';
import {
  type DeviceProxyId,
  type OutputProxyInfo,
  type PhysicalOutputDescriptor,
  proxyIdsAreEqual,
} from 'libs/zorbel-sys/zorbel-types';
import { OutputCompatibilityErrorMessages } from './output-compatibility-messages';
import { readInfo, type StoredOutputProxy, writeInfo } from './output-proxy-record';
import type { StimulatorProtocolOutputs } from './protocol-outputs';
import type { OutputInUse, StimulatorDevices } from './stimulator-devices';
import { OutputCompatibilityError } from './stimulator-enums';

type ErrorStatus = { status: 'Error reconnecting'; errorMessage: string };
export type CompatibilityStatus =
  { status: 'Compatible'; warningMessages: string[]; hardwareOutputCapabilities: OutputCapabilities } | ErrorStatus;
export type ReconnectionStatus =
  | { status: 'Waiting to reconnect' }
  | ErrorStatus
  | { status: 'User confirmation required'; warningMessages: string[] }
  | { status: 'Connected' };

type PlainError = Exclude<OutputCompatibilityError, OutputCompatibilityError.UnitsDoNotMatch>;
const failed = (error: PlainError): ErrorStatus => ({
  status: 'Error reconnecting',
  errorMessage: OutputCompatibilityErrorMessages[error],
});

/**
 * The tie of a protocol to one output of a device of the recording. It remembers what the output could do when it was last
 * used, so a protocol can be edited without its hardware, and found hardware can be told from other hardware.
 */
export class OutputProxy implements OutputProxyInfo {
  readonly deviceProxyId: DeviceProxyId;
  readonly lastUsedPhysicalOutputDescriptor: PhysicalOutputDescriptor;
  readonly outputIndex: number;
  readonly internalIsoStim: boolean;
  /** It has what its protocol wants; before that, it may have what another protocol wanted. */
  isPrepared = false;

  constructor(
    info: OutputProxyInfo,
    private readonly outputManager: StimulatorDevices,
    private readonly outputComparer: Pick<StimulatorProtocolOutputs, 'outputIsIncompatibleWithOtherOutputs'>,
    private readonly onDetach: (output: OutputProxy) => void,
    private readonly isEnabled: () => boolean,
  ) {
    this.deviceProxyId = info.deviceProxyId;
    this.lastUsedPhysicalOutputDescriptor = info.lastUsedPhysicalOutputDescriptor;
    this.outputIndex = info.outputIndex;
    this.internalIsoStim = info.internalIsoStim;
  }

  static create(...args: ConstructorParameters<typeof OutputProxy>): OutputProxy {
    return new OutputProxy(...args);
  }
  static read(
    record: unknown,
    ...owner: ConstructorParameters<typeof OutputProxy> extends [unknown, ...infer Owner] ? Owner : never
  ): OutputProxy {
    return new OutputProxy(readInfo(record), ...owner);
  }
  static readInfo = readInfo;
  static writeInfo = writeInfo;
  write(): StoredOutputProxy {
    return writeInfo(this);
  }

  // The device

  /** Other hardware may stand behind it than before. */
  get potentialDeviceProxyToReconnectTo(): DeviceProxy | undefined {
    return this.outputManager.deviceProxies.find(({ maybeId }) =>
      maybeId.map(id => proxyIdsAreEqual(id, this.deviceProxyId)).unwrapOr(false),
    );
  }
  get connectedDeviceProxy(): DeviceProxy | undefined {
    return this.reconnectionStatus.status === 'Connected' ? this.potentialDeviceProxyToReconnectTo : undefined;
  }
  get isConnected(): boolean {
    return this.connectedDeviceProxy !== undefined;
  }
  /** Stimulation acts on it. */
  get isActive(): boolean {
    return this.isEnabled() && this.isConnected && !this.isSwitchedOff;
  }
  /** A recording does without a device whose inputs are all off, and so without its outputs. */
  get isInNextRecording(): boolean {
    const { signals } = this.outputManager.recording.dataset;
    const inputs = this.potentialDeviceProxyToReconnectTo?.recordedSignalIndices ?? [];
    return this.isActive && inputs.some(index => signals.ofInput(index)?.streamSettings?.samplingEnabled);
  }
  /** By the user. A device that is still being looked for, or has an error, is not. */
  get isSwitchedOff(): boolean {
    const device = this.potentialDeviceProxyToReconnectTo;
    return device !== undefined && !(device.isAPrimaryDevice && device.enabled);
  }
  /** The other enabled protocol that uses this output. */
  get inConflict(): OutputInUse | false {
    const inUse = this.outputManager.getEnabledProtocolOutputInfo(this);
    return inUse && inUse.output !== this ? inUse : false;
  }

  get compatibilityStatus(): CompatibilityStatus {
    const device = this.potentialDeviceProxyToReconnectTo;
    if (!device) return failed(OutputCompatibilityError.DeviceNotConnected);
    const { outputIndex, lastUsedPhysicalOutputDescriptor: before } = this;
    if (outputIndex >= device.lastUsedPhysicalDeviceInfo.numAnalogOutputs) {
      return failed(OutputCompatibilityError.NumberOfOutputsError);
    }
    let now: OutputCapabilities;
    try {
      const isInternal = this.internalIsoStim && device.hasInternalIsoStim(outputIndex);
      now = device.getStimulatorOutputCapabilities(outputIndex, isInternal);
    } catch {
      return failed(OutputCompatibilityError.DeviceErrorDetected);
    }
    if (before.type !== now.type) return failed(OutputCompatibilityError.OutputTypeError);

    const losses: [PlainError, number | undefined, number | undefined][] = [
      [OutputCompatibilityError.MaxAmplitudeRangeError, before.outputRanges[0]?.max, now.outputRanges[0]?.max],
      [OutputCompatibilityError.MaxFrequencyError, before.maximumFrequency.value, now.maximumFrequency.value],
      [OutputCompatibilityError.OutputSampleRateError, before.outputSamplesPerSecond, now.outputSamplesPerSecond],
    ];
    return {
      status: 'Compatible',
      warningMessages: losses
        .filter(([, most = 0, most2 = 0]) => most > most2)
        .map(([error]) => OutputCompatibilityErrorMessages[error]),
      hardwareOutputCapabilities: now,
    };
  }

  get reconnectionStatus(): ReconnectionStatus {
    if (this.outputManager.deviceProxiesLoading) return { status: 'Waiting to reconnect' };
    const device = this.potentialDeviceProxyToReconnectTo;
    const state = device && getDeviceState(device);
    if (!device || state === 'DeviceNotConnected') return failed(OutputCompatibilityError.DeviceNotConnected);
    if (state === 'DeviceError') return failed(OutputCompatibilityError.DeviceErrorDetected);
    const compatibility = this.compatibilityStatus;
    if (compatibility.status !== 'Compatible') return compatibility;
    const clash = this.outputComparer.outputIsIncompatibleWithOtherOutputs(this.lastUsedPhysicalOutputDescriptor);
    if (clash) return { status: 'Error reconnecting', errorMessage: clash };
    const warningMessages = outputProxyMatchesHardware(this, device)
      ? compatibility.warningMessages
      : [
          OutputCompatibilityErrorMessages[OutputCompatibilityError.HardwareDoesNotMatch],
          ...compatibility.warningMessages,
        ];
    return warningMessages.length > 0
      ? { status: 'User confirmation required', warningMessages }
      : { status: 'Connected' };
  }

  /** Also of one that is not active any more: it plays on until it is stopped. */
  get isStimulating(): boolean {
    return this.isEnabled() && this.outputManager.isOutputStimulating(this);
  }
  /** It has shut down, and its stimulus begins anew when it is enabled again. */
  get isWaiting(): boolean {
    return this.outputManager.getOutputState(this).shutDown?.waits === true;
  }
  /** Milliseconds since 1970. */
  get playingSince(): number | undefined {
    return this.isStimulating ? this.outputManager.getOutputState(this).startedAt : undefined;
  }

  // What is done to it

  updateRangeInHardware(rangeIndex: number): void {
    const device = this.connectedDeviceProxy;
    if (!device) return;
    device.setStimOutputRangeIndex(this.outputIndex, rangeIndex);
    if (this.lastUsedPhysicalOutputDescriptor.type === TOutputType.RSSv1) {
      this.outputManager.updateReadbackRangesForOutput(device, this.outputIndex, rangeIndex);
    }
  }

  /** The protocol loses it. */
  detach(): void {
    this.onDetach(this);
  }
}

/** Why the second output cannot join the first in one protocol. */
export function outputsAreIncompatible(a: PhysicalOutputDescriptor, b: PhysicalOutputDescriptor): string | undefined {
  const messages = OutputCompatibilityErrorMessages;
  if (!a.outputRanges.some(one => b.outputRanges.some(({ units }) => units === one.units))) {
    return messages[OutputCompatibilityError.UnitsDoNotMatch](
      a.outputRanges[0]?.units ?? '',
      b.outputRanges[0]?.units ?? '',
    );
  }
  if (!a.outputRanges.some(one => b.outputRanges.some(({ min, max }) => min === one.min && max === one.max))) {
    return messages[OutputCompatibilityError.AmplitudeRangesDoNotIntersect];
  }
  return a.numberOfDacSteps === b.numberOfDacSteps ? undefined : messages[OutputCompatibilityError.DACStepsDoNotMatch];
}

const kIdentity = [
  'modelName',
  'serial',
  'id',
  'numAnalogInputs',
  'numDigitalInputs',
  'numAnalogOutputs',
  'numDigitalOutputs',
] as const;

/** Whether the device is still the one that the output was used with. */
export const outputProxyMatchesHardware = (
  { lastUsedPhysicalOutputDescriptor: before }: OutputProxyInfo,
  { lastUsedPhysicalDeviceInfo: now }: Pick<DeviceProxy, 'lastUsedPhysicalDeviceInfo'>,
): boolean => kIdentity.every(key => before[key] === now[key]);
