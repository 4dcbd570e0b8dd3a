/** When stimulation can be started and stopped, and what a button says that cannot be pressed. */
import { localise } from 'libs/localisation/localise';
import type { StimulatorDevices } from '../stimulator-devices';
import type { StimulatorProtocol } from '../stimulator-protocol';

/**
 * The states built below carry a reason exactly when they are disabled, so a button can show the
 * reason without a fallback text.
 */
export interface DisabledState {
  disabled: boolean;
  disabledReason?: string;
}

export const kDisabledReasonProtocolInactive = localise(
  'stimulator-controls.disabled.protocol-inactive',
  'the protocol is not enabled, has no output that is connected, or waits for you to reconnect its output',
);
/**
 * The text stands in plain quotes, so ${0} is no template expression: it reaches localise as it
 * is, together with the name of the recording that belongs there.
 */
const isSamplingElsewhere = (recording: string) =>
  localise(
    'stimulator-controls.disabled.sampling-elsewhere',
    '"${0}" is sampling. Choose it in the list of recordings to start and stop its stimuli',
    recording,
  );
const isSamplingToo = (recording: string) =>
  localise(
    'stimulator-controls.disabled.sampling-too',
    '"${0}" is sampling too. Stimuli can be started by hand only while no other recording samples',
    recording,
  );
export const kDisabledReasonNotSampling = localise(
  'stimulator-controls.disabled.not-sampling',
  'the recording is not sampling',
);
export const kDisabledReasonLeftOut = localise(
  'stimulator-controls.disabled.left-out',
  'its device does not sample: it was missing when the recording began, or all its inputs are off. Stop, and start again to stimulate with it',
);
export const kDisabledReasonNoProtocols = localise(
  'stimulator-controls.disabled.no-protocols',
  'no enabled protocol has an output that is connected',
);
export const kDisabledReasonNotStimulating = localise(
  'stimulator-controls.disabled.not-stimulating',
  'nothing is being stimulated',
);

const disabledBecause = (disabledReason: string): DisabledState => ({ disabled: true, disabledReason });

/**
 * Expects at least one protocol, because every() is true of an empty list and would give the
 * left-out reason; both callers see to that. The order of the checks decides which reason is shown
 * when several hold: another recording first, then the lack of sampling, then devices that are
 * left out.
 */
function whileNoneCanStart(protocols: readonly StimulatorProtocol[], devices: StimulatorDevices): DisabledState {
  const { otherSamplingRecording: other, recordingIsSampling } = devices;
  // Another recording blocks the start even while this one samples; only the wording differs. If
  // both sample, the text says that the other samples too; if only the other does, it sends the
  // user there.
  if (other) return disabledBecause((recordingIsSampling ? isSamplingToo : isSamplingElsewhere)(other.name));
  if (!recordingIsSampling) return disabledBecause(kDisabledReasonNotSampling);
  // One protocol that is not left out is enough: with two protocols, one of them left out, the
  // start stays possible.
  return protocols.every(({ isLeftOut }) => isLeftOut) ? disabledBecause(kDisabledReasonLeftOut) : { disabled: false };
}

export const getStartStopButtonDisabledState = (
  protocol: StimulatorProtocol,
  devices: StimulatorDevices,
): DisabledState =>
  protocol.isActive ? whileNoneCanStart([protocol], devices) : disabledBecause(kDisabledReasonProtocolInactive);

/** Another recording may be stimulating all the same. */
function whileSilent({ otherSamplingRecording: other, recordingIsSampling }: StimulatorDevices): DisabledState {
  // When both recordings sample, the user is already in the right place, so the plain reason is
  // given instead of the other recording's name.
  const isElsewhere = other && !recordingIsSampling;
  return disabledBecause(isElsewhere ? isSamplingElsewhere(other.name) : kDisabledReasonNotStimulating);
}

/** What plays can always be stopped, and what would begin anew when its output is enabled again. */
export function getStopButtonDisabledState(protocol: StimulatorProtocol, devices: StimulatorDevices): DisabledState {
  // Asked before isActive, so that a protocol that is no longer active but can still be stopped
  // keeps a working button.
  if (protocol.canBeStopped) return { disabled: false };
  return protocol.isActive ? whileSilent(devices) : disabledBecause(kDisabledReasonProtocolInactive);
}

/** For what starts all enabled protocols. */
export const getSamplingDisabledState = (devices: StimulatorDevices): DisabledState =>
  devices.activeProtocols.length > 0
    ? whileNoneCanStart(devices.activeProtocols, devices)
    : disabledBecause(kDisabledReasonNoProtocols);

/** For what stops all enabled protocols. */
export function getStimulatingDisabledState(devices: StimulatorDevices): DisabledState {
  if (devices.activeProtocols.length === 0) return disabledBecause(kDisabledReasonNoProtocols);
  // A single protocol that can be stopped makes the button usable, whatever the others do.
  return devices.enabledProtocols.some(({ canBeStopped }) => canBeStopped) ? { disabled: false } : whileSilent(devices);
}
