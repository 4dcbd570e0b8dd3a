/** One device in the choice of outputs, with a button for each of its outputs. */
import { ClickableArea } from 'libs/components/clickable-area';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { getDeviceDescription } from 'libs/device-manager/device-utilities';
import { localise } from 'libs/localisation/localise';
import { DeviceIcon } from 'libs/varn-devices-ui/components/device-icon';
import styled from 'libs/varn-styled-components';
import {
  makeOutputProxyInfos,
  type OutputProxyInfo,
  outputIdsAreEqual,
  proxyIdsAreEqual,
} from 'libs/zorbel-sys/zorbel-types';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { type OutputProxy, outputProxyMatchesHardware } from '../output-proxy';
import type { EnableProtocolIssue } from '../stimulator-enums';
import type { StimulatorProtocol } from '../stimulator-protocol';
import {
  findClash,
  getDeviceErrorMessages,
  getOutputButtonProps,
  getOutputDescription,
  getOutputIndicatorTitle,
  getOutputsToReconnect,
  hasConnected,
  hasDisconnected,
  isSameOutput,
  kKey,
  kProblemQueryingOutputsError,
} from './device-configuration-texts';
import { Card, Line } from './layout';
import { Buttons, OutputSelectionResolutionOptions } from './resolution-options';
import { type AssignmentStatus, OutputIndicator, OutputIndicatorCheckbox } from './stimulator-output-indicator';

/**
 * Why a protocol could not be enabled, and which outputs are to blame; only these are marked in
 * the row.
 */
export interface EnableConflict {
  issue: EnableProtocolIssue;
  outputsInConflict: readonly OutputProxyInfo[];
}

/**
 * Decides what a row allows. In 'Output selection' outputs can be added and removed, in 'Enable
 * conflict' they are only shown, with the ones in conflict marked, and in 'Non-primary' those
 * already connected can just be removed.
 */
type DeviceUIState =
  { state: 'Output selection' } | ({ state: 'Enable conflict' } & EnableConflict) | { state: 'Non-primary' };

/**
 * A choice that waits for the user: the output that was clicked, and the enabled protocol that
 * holds it.
 */
interface SelectionWarning {
  newOutput: OutputProxyInfo;
  conflictingProtocol: StimulatorProtocol;
}

/** The protocol's own ones when the hardware does not answer. */
function findOutputs(deviceProxy: DeviceProxy, protocol: StimulatorProtocol) {
  // A device that cannot be queried must not break the whole popup, so the exception becomes a
  // flag and the row is still drawn.
  try {
    return { outputs: makeOutputProxyInfos(deviceProxy), hasFailed: false };
  } catch {
    const isOfDevice = ({ deviceProxyId }: OutputProxyInfo) => proxyIdsAreEqual(deviceProxyId, deviceProxy.id);
    // Falls back on what the protocol knows of this device, so that its outputs stay visible
    // beside the error.
    return { outputs: protocol.allOutputProxies.filter(isOfDevice), hasFailed: true };
  }
}

interface DeviceRowProps {
  deviceProxy: DeviceProxy;
  protocol: StimulatorProtocol;
  uiState: DeviceUIState;
}

/**
 * Gathers the outputs, errors and pending reconnections of one device on each render and hands
 * every output to an OutputButton. Messages, reconnection and the question about a conflict appear
 * only while outputs are being selected.
 */
export const DeviceRow = observer(function DeviceRow({ deviceProxy, protocol, uiState }: DeviceRowProps) {
  // Belongs to this row alone, so a question on one device does not block the buttons of another.
  const [warning, setWarning] = useState<SelectionWarning>();
  const { outputs, hasFailed } = findOutputs(deviceProxy, protocol);
  const errors = getDeviceErrorMessages(deviceProxy);
  // The failed query is mentioned only if nothing else explains it: an unavailable device already
  // has its message, and a second one would add nothing.
  if (hasFailed && errors.length === 0) errors.push(kProblemQueryingOutputsError);
  const toReconnect = getOutputsToReconnect(deviceProxy, protocol);
  const isSelectable = uiState.state === 'Output selection';
  // What was chosen before another device became the primary one must not stay for ever.
  const isRemovable = (output: OutputProxyInfo) => uiState.state === 'Non-primary' && hasConnected(protocol, output);
  // Errors and undecided reconnections block the outputs of the device as a whole. This also
  // covers the removal in a non-primary row.
  const areOutputsDisabled = errors.length > 0 || toReconnect.outputs.length > 0;
  const { deviceName, deviceDetails } = getDeviceDescription(deviceProxy);
  const { modelName, serial, numAnalogOutputs } = deviceProxy.lastUsedPhysicalDeviceInfo;
  // Gives an issue only to the outputs in conflict; for the others it is undefined, and they keep
  // their usual title and no warning.
  const issueOf = (output: OutputProxyInfo) =>
    uiState.state === 'Enable conflict' && uiState.outputsInConflict.some(other => isSameOutput(other, output))
      ? uiState.issue
      : undefined;
  return (
    <Card>
      <Line title={`${deviceName} ${deviceDetails}`}>
        <DeviceIcon modelName={modelName} serial={serial} showWarning={isSelectable && errors.length > 0} />
        <Names name={deviceName} details={deviceDetails} isDimmed={!isSelectable} />
        {outputs.map((output, index) => (
          <OutputButton
            key={`${output.outputIndex} ${output.internalIsoStim}`}
            output={output}
            protocol={protocol}
            deviceProxy={deviceProxy}
            hasNumber={numAnalogOutputs > 1}
            isBesidePrevious={index > 0 && outputIdsAreEqual(output, outputs[index - 1] as OutputProxyInfo)}
            issueEnabling={issueOf(output)}
            selection={
              isSelectable || isRemovable(output)
                ? {
                    disabled: areOutputsDisabled || warning !== undefined,
                    isInQuestion: warning !== undefined && isSameOutput(warning.newOutput, output),
                    // Keeping the clicked output puts the row into its question: its buttons are
                    // disabled until markAsResolved clears the warning, so that a second choice
                    // cannot cut in.
                    warn: conflictingProtocol => setWarning({ newOutput: output, conflictingProtocol }),
                  }
                : undefined
            }
          />
        ))}
      </Line>
      {isSelectable && <Message messages={errors} />}
      {isSelectable && toReconnect.outputs.length > 0 && (
        <>
          <Message messages={toReconnect.warningMessages} />
          <Buttons>
            <StandardButton
              intent="destructive"
              text={localise(`${kKey}.DeviceOverview.forget-output-button`, 'Forget these outputs')}
              onClick={() => void protocol.uaUntieOutputs(toReconnect.outputs)}
            />
            <StandardButton
              text={localise(`${kKey}.DeviceOverview.reconnect`, 'Reconnect to output')}
              onClick={() => void protocol.uaReconnectOutputs(toReconnect.outputs)}
            />
          </Buttons>
        </>
      )}
      {isSelectable && warning && (
        <OutputSelectionResolutionOptions
          {...warning}
          protocol={protocol}
          markAsResolved={() => setWarning(undefined)}
        />
      )}
    </Card>
  );
});

interface OutputButtonProps {
  output: OutputProxyInfo;
  protocol: StimulatorProtocol;
  deviceProxy: DeviceProxy;
  /**
   * False for a device with a single output, where a number would tell nothing.
   */
  hasNumber: boolean;
  /** Both are ways to use one output. */
  isBesidePrevious: boolean;
  /**
   * Set only if enabling the protocol failed because of this output; it then gets a warning sign.
   */
  issueEnabling?: EnableProtocolIssue | undefined;
  /** Without it the output is only shown. */
  selection?:
    | {
        disabled: boolean;
        /** The user is being asked about it. */
        isInQuestion: boolean;
        /**
         * Called instead of tying the output when another enabled protocol holds it.
         */
        warn(conflictingProtocol: StimulatorProtocol): void;
      }
    | undefined;
}

/**
 * Draws one output as a toggle button. The protocol is asked anew on each render whether the
 * output is connected, clashes or is free, so the title, the status and the effect of a click
 * agree with each other.
 */
const OutputButton = observer(function OutputButton(props: OutputButtonProps) {
  const { output, protocol, deviceProxy, hasNumber, isBesidePrevious, issueEnabling, selection } = props;
  const isConnected = hasConnected(protocol, output);
  const clash = findClash(output, protocol);
  // Either possible, or it names the active protocol that stands in the way, which is what the
  // warning needs.
  const tie = protocol.canTieOutput(output);
  let status: AssignmentStatus = tie.possible ? 'unassigned' : 'otherProtocol';
  // Being connected overrides what canTieOutput says. A connected output that clashes with the
  // others counts as incompatible, and its checkbox is therefore not ticked, though a click still
  // removes it.
  if (isConnected) status = clash ? 'incompatible' : 'thisProtocol';
  // Without a selection the button is always disabled, and its title describes the state instead
  // of what a click would do.
  const { disabled, title } = selection
    ? getOutputButtonProps(output, protocol, !tie.possible, clash)
    : { disabled: true, title: getOutputIndicatorTitle(output, protocol, issueEnabling) };
  const onClick = () => {
    // Comes first, so that a connected output can be removed whatever canTieOutput answers for it.
    if (isConnected) void protocol.uaUntieOutput(output);
    else if (tie.possible) void protocol.uaTieOutput(output);
    else selection?.warn(tie.activeProtocol);
  };
  return (
    <Output
      showFocus
      title={title}
      aria-label={title}
      aria-pressed={isConnected}
      disabled={disabled || selection?.disabled}
      style={{ ...(selection?.isInQuestion && { opacity: 1 }), ...(isBesidePrevious && { marginLeft: -8 }) }}
      onClick={onClick}
    >
      <OutputIndicator
        output={output}
        deviceProxy={deviceProxy}
        assignmentStatus={status}
        showBorder
        showWarning={issueEnabling !== undefined || hasDisconnected(protocol, output)}
        showIndexIfPossible={hasNumber}
        title={title}
      />
      {selection && <OutputIndicatorCheckbox isSelected={status === 'thisProtocol'} />}
    </Output>
  );
});

/** An output whose device is gone, or is another one now. */
export const PreviouslyConnectedOutput = observer(function PreviouslyConnectedOutput({
  outputProxy,
  forgetOutput,
}: {
  outputProxy: OutputProxy;
  forgetOutput(): void;
}) {
  // The device is the one that reconnecting was tried with, and may be absent.
  const { reconnectionStatus: state, potentialDeviceProxyToReconnectTo: device } = outputProxy;
  // Outputs in other states are left to the row of their device, which offers to reconnect them.
  if (state.status !== 'Error reconnecting') return null;
  const { deviceName, deviceDetails } = getDeviceDescription(outputProxy);
  const { modelName, serial } = outputProxy.lastUsedPhysicalOutputDescriptor;
  // Used twice: with the details for the tooltip, and with the bare name for the visible line,
  // where the details stand below. Index 0 of a device "Stim" gives "Stim, Output 1".
  const label = (name: string) =>
    localise(
      `${kKey}.PreviouslyConnectedOutputProxyOverview.output-description`,
      '${0}, Output ${1}',
      name,
      getOutputDescription(outputProxy),
    );
  const errors = [state.errorMessage];
  // Names the device that was tried only if its hardware differs from the remembered one, since
  // otherwise the heading names it already. It goes in front, so that the error reads as the
  // outcome of the attempt.
  if (device && !outputProxyMatchesHardware(outputProxy, device)) {
    const now = getDeviceDescription(device);
    errors.unshift(
      localise(
        `${kKey}.PreviouslyConnectedOutputProxyOverview.new-device-description`,
        'Tried to reconnect to ${0}.',
        `${now.deviceName} ${now.deviceDetails}`,
      ),
    );
  }
  return (
    <Card>
      <Line title={label(`${deviceName} ${deviceDetails}`)}>
        <DeviceIcon modelName={modelName} serial={serial} />
        <Names name={label(deviceName)} details={deviceDetails} isDimmed />
      </Line>
      <Message messages={errors} />
      <Buttons>
        <StandardButton
          intent="destructive"
          text={localise(`${kKey}.PreviouslyConnectedOutputProxyOverview.forget-output-button`, 'Forget this output')}
          onClick={forgetOutput}
        />
      </Buttons>
    </Card>
  );
});

/**
 * The name over its details; dimmed where the device is only shown and nothing can be chosen.
 */
const Names = ({ name, details, isDimmed }: { name: string; details: string; isDimmed: boolean }) => (
  <Texts>
    <Text forceSingleLine weight="semibold" intent={isDimmed ? 'muted' : 'standard'}>
      {name}
    </Text>
    <Text relativeSize={-1} intent="muted">
      {details}
    </Text>
  </Texts>
);

/**
 * The text itself is the React key, so the messages of one list have to differ. An empty list
 * renders nothing.
 */
export const Message = ({ messages }: { messages: readonly string[] }) =>
  messages.map(message => (
    <Text key={message} intent="warning" relativeSize={-1} lineHeightInEm={1.4}>
      {message}
    </Text>
  ));

/**
 * Takes the room that the icon and the output buttons leave. Without the minimum width of 0, a
 * long name would not let the column shrink and would push the buttons out.
 */
const Texts = styled.div`
  display: grid;
  flex: 1;
  gap: 2px;
  min-width: 0;
`;

/**
 * Puts the checkbox below the indicator. It neither grows nor shrinks, so a long device name takes
 * no width from the outputs.
 */
const Output = styled(ClickableArea)`
  display: flex;
  flex: none;
  flex-direction: column;
  align-items: center;
  gap: 3px;
  padding: 2px;
  border-radius: 4px;
`;
