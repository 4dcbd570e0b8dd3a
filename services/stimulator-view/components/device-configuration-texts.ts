/** What the choice of a protocol's outputs says. */

import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { getDeviceDescription, getDeviceOverview } from 'libs/device-manager/device-utilities';
import { localise } from 'libs/localisation/localise';
import { getDevices } from 'libs/varn-devices/devices';
import { type OutputProxyInfo, outputIdsAreEqual, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import type { OutputProxy } from '../output-proxy';
import { getHardwareType } from '../output-ranges';
import { EnableProtocolIssue } from '../stimulator-enums';
import type { StimulatorModel } from '../stimulator-model';
import type { StimulatorProtocol } from '../stimulator-protocol';
import type { DisabledState } from './disabled-states';

/**
 * Prefix of the localisation keys of this popup, also used by the device rows for their own texts.
 */
export const kKey = 'stimulator-device-selection-popup';

const kNoOutputsError = localise(`${kKey}.no-outputs`, 'This device has no stimulator outputs.');
const kDeviceManagementMessage = localise(
  `${kKey}.device-management`,
  'Devices can be changed in the Recording Devices popup.',
);
export const kProblemQueryingOutputsError = localise(
  `${kKey}.query-failed`,
  'The device does not tell what its outputs can do.',
);
const kButtonDisabledWhileSampling = localise(
  `${kKey}.disabled.sampling`,
  'outputs cannot be chosen while the recording is sampling',
);
const kButtonDisabledWhileScanning = localise(
  `${kKey}.disabled.scanning`,
  'outputs cannot be chosen while devices are being searched for',
);

/** Whether outputs can be chosen now. */
export function getDeviceConfigurationProps(
  { devices }: StimulatorModel,
  protocol: StimulatorProtocol,
): DisabledState & { showSpinner: boolean } {
  // A running search disables the choice for any protocol, but the spinner is only for one that is
  // itself waiting for devices.
  const isSearching = getDevices().searchStatus.type === 'started';
  const showSpinner = isSearching && protocol.awaitingDevices;
  // Sampling is tested before searching, so its reason is the one given when both apply. The
  // spinner is still reported.
  if (devices.recordingIsSampling) {
    return { showSpinner, disabled: true, disabledReason: kButtonDisabledWhileSampling };
  }
  if (isSearching) return { showSpinner, disabled: true, disabledReason: kButtonDisabledWhileScanning };
  return { showSpinner, disabled: false };
}

/** Also tells an output from the isolated stimulator behind it. */
export const isSameOutput = (a: OutputProxyInfo, b: OutputProxyInfo): boolean =>
  outputIdsAreEqual(a, b) && a.internalIsoStim === b.internalIsoStim;

/**
 * Outputs are compared by what they denote, not by reference: those listed from the hardware are
 * other objects than the proxies held by the protocol.
 */
export const hasConnected = ({ connectedOutputProxies }: StimulatorProtocol, output: OutputProxyInfo): boolean =>
  connectedOutputProxies.some(own => isSameOutput(own, output));
/**
 * Separate from hasConnected, as a protocol keeps the outputs it has lost in a list of their own
 * until they are reconnected or forgotten.
 */
export const hasDisconnected = ({ disconnectedOutputProxies }: StimulatorProtocol, output: OutputProxyInfo): boolean =>
  disconnectedOutputProxies.some(own => isSameOutput(own, output));

/**
 * The index counts from 0 and the user from 1: index 0 gives "1", or "1 (internal isolated
 * stimulator)" for the isolated stimulator behind that output.
 */
export const getOutputDescription = ({ outputIndex, internalIsoStim }: OutputProxyInfo): string =>
  localise(
    `${kKey}.getOutputDescription.description`,
    '${0}${1}',
    outputIndex + 1,
    internalIsoStim
      ? localise(`${kKey}.getOutputDescription.internal-iso-description`, ' (internal isolated stimulator)')
      : '',
  );

/**
 * An empty result means that nothing is wrong with the device. The array is made anew for each
 * call, so the caller may add to it, as DeviceRow does.
 */
export function getDeviceErrorMessages(deviceProxy: DeviceProxy): string[] {
  const { deviceStatus } = getDeviceOverview(deviceProxy);
  const errors = deviceStatus.state === 'DeviceAvailable' ? [] : [deviceStatus.description];
  // Only a reported count of exactly 0 is an error. It can come on top of the status message when
  // the device is also unavailable.
  if (deviceProxy.lastUsedPhysicalDeviceInfo.numAnalogOutputs === 0) errors.push(kNoOutputsError);
  // The hint about where to change devices makes sense only after an error, so it is never
  // returned alone.
  return errors.length > 0 ? [...errors, kDeviceManagementMessage] : [];
}

/** Each message once. */
export function getOutputsToReconnect(
  { id }: DeviceProxy,
  protocol: StimulatorProtocol,
): { outputs: OutputProxy[]; warningMessages: string[] } {
  const outputs: OutputProxy[] = [];
  // A set, since outputs of one device tend to share their messages: two that were both connected
  // to the same former device give that line once. It keeps the order in which the messages came.
  const messages = new Set<string>();
  for (const output of protocol.disconnectedOutputProxies) {
    const { reconnectionStatus: state } = output;
    // Takes only outputs that wait for the user's decision and would go to this very device. Those
    // whose reconnection failed are shown by PreviouslyConnectedOutput instead.
    if (state.status !== 'User confirmation required' || !proxyIdsAreEqual(output.deviceProxyId, id)) continue;
    outputs.push(output);
    for (const message of state.warningMessages) messages.add(message);
    const { deviceName, deviceDetails } = getDeviceDescription(output);
    messages.add(
      localise(
        `${kKey}.OutputsToReconnect.device-details`,
        'Previously connected to ${0} ${1}.',
        deviceName,
        deviceDetails,
      ),
    );
  }
  // Both lists are empty when there is nothing to decide, and DeviceRow then shows neither the
  // messages nor the two buttons.
  return { outputs, warningMessages: [...messages] };
}

/** Why the output cannot be played together with the protocol's others. */
export function findClash(
  { lastUsedPhysicalOutputDescriptor: descriptor }: OutputProxyInfo,
  protocol: StimulatorProtocol,
): string | undefined {
  // The protocol's own objection is the more specific one, so it goes before the general text
  // about kinds.
  const clash = protocol.outputIsIncompatibleWithOtherOutputs(descriptor);
  if (clash) return clash;
  // No waveform suits outputs of different kinds.
  const [first] = protocol.allOutputProxies;
  // A protocol without outputs accepts any kind. Comparing with the first output is enough as long
  // as the protocol's outputs are of one kind, which this test upholds for each one added.
  if (!first || getHardwareType([first.lastUsedPhysicalOutputDescriptor]) === getHardwareType([descriptor])) return;
  return localise(`${kKey}.other-kind`, 'The protocol uses outputs of another kind. Remove them first.');
}

/**
 * The order of the cases decides which text wins when several apply: a lost connection, then an
 * incompatible output, then one held by another protocol, then the plain choice. Only the first
 * two disable the button.
 */
export function getOutputButtonProps(
  output: OutputProxyInfo,
  protocol: StimulatorProtocol,
  isHeldElsewhere: boolean,
  incompatibleMessage: string | undefined,
): { disabled: boolean; title: string } {
  const name = getOutputDescription(output);
  // The words get the output's description as ${0}, so "Select output ${0}" becomes "Select output
  // 2" for index 1.
  const text = (key: string, words: string) => localise(`${kKey}.OutputButton.${key}`, words, name);
  // A disconnected output cannot be chosen again here; the user first has to reconnect or forget
  // it.
  if (hasDisconnected(protocol, output)) {
    return {
      disabled: true,
      title: text('reconnection-warning', 'Could not automatically reconnect output ${0}'),
    };
  }
  // One that is connected can always be taken away, or the protocol would be stuck with it.
  if (incompatibleMessage && !hasConnected(protocol, output)) {
    const title = localise(
      `${kKey}.OutputButton.incompatible`,
      'Output ${0} cannot be added: ${1}',
      name,
      incompatibleMessage,
    );
    return { disabled: true, title };
  }
  // Stays enabled on purpose: the click does not take the output but brings up the options for
  // resolving the conflict.
  if (isHeldElsewhere) {
    const words = 'Output ${0} is being used by another enabled protocol. Click to see options';
    return { disabled: false, title: text('conflict-warning', words) };
  }
  return {
    disabled: false,
    title: hasConnected(protocol, output) ? text('remove', 'Remove output ${0}') : text('select', 'Select output ${0}'),
  };
}

/**
 * The counterpart of getOutputButtonProps for outputs that are only shown. A problem with enabling
 * is told before the state of the connection, because it is what the user has to resolve.
 */
export function getOutputIndicatorTitle(
  output: OutputProxyInfo,
  protocol: StimulatorProtocol,
  issueEnabling?: EnableProtocolIssue,
): string {
  const name = getOutputDescription(output);
  const text = (key: string, words: string) => localise(`${kKey}.OutputIndicator.${key}`, words, name);
  if (issueEnabling === EnableProtocolIssue.InUse) {
    return text('conflict-warning', 'Output ${0} is already being used by another enabled protocol');
  }
  // An unknown issue says nothing about this output, so it falls through to the texts about the
  // connection.
  if (issueEnabling && issueEnabling !== EnableProtocolIssue.Unknown) {
    return text('mode-warning', 'The device is not configured to use output ${0}');
  }
  if (hasDisconnected(protocol, output)) {
    return text('reconnection-warning', 'Could not automatically reconnect output ${0}');
  }
  return hasConnected(protocol, output)
    ? text('attached', 'Output ${0}: attached')
    : text('not-attached', 'Output ${0}: not attached');
}

/**
 * Typed as a record over the enum, so that a new issue does not compile without a text. Each entry
 * holds the last part of the localisation key and the words; ${0} stands in ordinary quotes and is
 * filled in by localise, not by JavaScript.
 */
const kDescriptions: Readonly<Record<EnableProtocolIssue, [key: string, text: string]>> = {
  [EnableProtocolIssue.ModeIncompatible]: [
    'output-mode',
    'Could not enable protocol "${0}" as it requires reconfiguring a device to produce a different type of stimulus. It is not possible to change the type of stimulus produced by a device while sampling.',
  ],
  [EnableProtocolIssue.RangeIncompatible]: [
    'output-range',
    'Could not enable protocol "${0}" as it requires reconfiguring the range of a device output. It is not possible to change the gain of an output while sampling.',
  ],
  [EnableProtocolIssue.InUse]: [
    'output-conflict',
    'Could not enable protocol "${0}" as there are some outputs assigned to another enabled protocol.',
  ],
  [EnableProtocolIssue.Unknown]: [
    'unknown',
    'Could not enable protocol "${0}": unknown error occurred. If this issue persists, please contact your support representative.',
  ],
};

/**
 * The protocol's name is the value for ${0}. An issue of InUse, for example, uses the key that
 * ends in 'description.output-conflict'.
 */
export function getDescription(issue: EnableProtocolIssue, { name }: StimulatorProtocol): string {
  const [key, text] = kDescriptions[issue];
  return localise(`${kKey}.ErrorResolutionOptions.description.${key}`, text, name);
}
