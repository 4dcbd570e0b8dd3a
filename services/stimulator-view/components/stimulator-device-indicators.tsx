/** The devices that a protocol uses, each as one small control that opens the choice of outputs. */
import { ClickableArea } from 'libs/components/clickable-area';
import { Glyph } from 'libs/components/glyph';
import { Text } from 'libs/components/text/text';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { getDeviceDescription, getDeviceOverview } from 'libs/device-manager/device-utilities';
import { localise } from 'libs/localisation/localise';
import { getDevices } from 'libs/varn-devices/devices';
import styled, { useTheme } from 'libs/varn-styled-components';
import { proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { observer } from 'mobx-react-lite';
import { useContext } from 'react';
import type { OutputProxy } from '../output-proxy';
import type { StimulatorDevices } from '../stimulator-devices';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { clickHelp } from './click-help';
import { ProtocolContext } from './contexts';
import type { DisabledState } from './disabled-states';
import { OutputIndicator } from './stimulator-output-indicator';

/**
 * The placeholder's glyph is drawn 4 smaller than this, at 18.
 */
const kIconSize = 22;
const kSetOutputsTitle = localise('stimulator-device-indicators.set-outputs', 'Click to choose the outputs');
const kDeviceStatusSuggestion = localise(
  'stimulator-device-indicators.device-status-suggestion',
  'Check the device, or click to choose other outputs.',
);
const kDeviceReconnectionIssue = localise(
  'stimulator-device-indicators.reconnection-issue',
  'Some outputs could not be reconnected. Click to see what can be done.',
);
const kDeviceIndicatorHelp = clickHelp(
  localise('stimulator-device-indicators.help.title', 'Device outputs'),
  localise('stimulator-device-indicators.help.content', 'Choose the outputs through which this protocol stimulates.'),
);

/**
 * Holds only the outputs that one protocol has on the device, not all the outputs the device
 * offers.
 */
export interface DeviceSummary {
  deviceProxy: DeviceProxy;
  connectedOutputs: OutputProxy[];
  disconnectedOutputs: OutputProxy[];
}

/** By the names of the devices. */
export function getOutputsForEachDevice(protocol: StimulatorProtocol, devices: StimulatorDevices): DeviceSummary[] {
  const { connectedOutputProxies, disconnectedOutputProxies } = protocol;
  // The sort compares these names with < and >, so capitals come before small letters. For "A" and
  // "B" it yields -1, for "B" and "A" Number(true) = 1, and for equal names 0, which leaves the
  // two devices in the order of deviceProxies because the sort is stable.
  const nameOf = ({ deviceProxy }: DeviceSummary) => getDeviceDescription(deviceProxy).deviceName;
  // Non-primary devices are dropped first, so a protocol whose outputs all lie on such devices
  // gets an empty list, just like one without outputs. Devices on which the protocol has neither
  // connected nor disconnected outputs are dropped after the matching.
  return devices.deviceProxies
    .filter(({ isAPrimaryDevice }) => isAPrimaryDevice)
    .map(deviceProxy => {
      // Ids are compared by proxyIdsAreEqual and not with ===, since an output and its device may
      // hold separate id objects for the same device.
      const isOfDevice = ({ deviceProxyId }: OutputProxy) => proxyIdsAreEqual(deviceProxyId, deviceProxy.id);
      return {
        deviceProxy,
        connectedOutputs: connectedOutputProxies.filter(isOfDevice),
        disconnectedOutputs: disconnectedOutputProxies.filter(isOfDevice),
      };
    })
    .filter(({ connectedOutputs, disconnectedOutputs }) => connectedOutputs.length + disconnectedOutputs.length > 0)
    .toSorted((a, b) => (nameOf(a) < nameOf(b) ? -1 : Number(nameOf(a) > nameOf(b))));
}

interface DevicesOverviewProps extends DisabledState {
  protocol: StimulatorProtocol;
  devices: StimulatorDevices;
  /**
   * Asks for the "No outputs" placeholder even while the protocol is disabled. An enabled protocol
   * gets it in either case.
   */
  showNoDevicePlaceholder?: boolean;
  /** Without names. */
  compactMode?: boolean;
}

/**
 * Chooses between nothing, a placeholder and one indicator per device. The cases are tested in
 * order: first no outputs at all, then a running search with outputs still missing, and only then
 * the indicators.
 */
export const DevicesOverview = observer(function DevicesOverview({
  protocol,
  devices,
  showNoDevicePlaceholder,
  compactMode,
  ...state
}: DevicesOverviewProps) {
  const { setShowDeviceSelectionPopup } = useContext(ProtocolContext);
  // Sets the flag that DeviceSelectionPopupButton reads, so the popup appears beside that button
  // and not beside the indicator that was clicked.
  const open = () => setShowDeviceSelectionPopup(true);
  const summaries = getOutputsForEachDevice(protocol, devices);
  if (summaries.length === 0) {
    // Having no outputs is normal for a disabled protocol but a problem for an enabled one, which
    // is why isEnabled both forces the placeholder and turns on its warning look.
    if (!protocol.isEnabled && !showNoDevicePlaceholder) return null;
    const text = localise('stimulator-device-indicators.no-outputs', 'No outputs');
    return <Placeholder {...state} text={text} warning={protocol.isEnabled} title={kSetOutputsTitle} onClick={open} />;
  }
  // While the search runs, a missing output may still turn up, so it is too early to warn. One
  // missing output is enough to replace the indicators of all the devices with a single disabled
  // placeholder. When the search is over, outputs still missing are reported by DeviceIndicator.
  const isSearching = getDevices().searchStatus.type === 'started';
  if (isSearching && summaries.some(({ disconnectedOutputs }) => disconnectedOutputs.length > 0)) {
    const text = localise('stimulator-device-indicators.reconnecting', 'Reconnecting…');
    return <Placeholder text={text} title={text} disabled />;
  }
  return (
    <Line>
      {summaries.map(summary => {
        const { className, indexInClass } = summary.deviceProxy.id;
        return (
          <DeviceIndicator
            key={`${className} ${indexInClass}`}
            {...state}
            summary={summary}
            compactMode={compactMode}
            onClick={open}
          />
        );
      })}
    </Line>
  );
});

interface DeviceIndicatorProps extends DisabledState {
  summary: DeviceSummary;
  compactMode?: boolean | undefined;
  onClick(): void;
}

/**
 * Shows a device with its outputs, or with a warning sign in their place when the device is
 * unavailable or some of its outputs are disconnected.
 */
const DeviceIndicator = observer(function DeviceIndicator({
  summary: { deviceProxy, connectedOutputs, disconnectedOutputs },
  compactMode,
  disabled,
  disabledReason,
  onClick,
}: DeviceIndicatorProps) {
  const theme = useTheme();
  const { deviceName, deviceDetails, deviceStatus } = getDeviceOverview(deviceProxy);
  // The default title gives way to more urgent ones: an unavailable device comes first, then
  // outputs that were not reconnected. With both problems only the device's status is told, as the
  // outputs can hardly return before the device does.
  let title = `${deviceName} ${deviceDetails}\n${disabledReason ?? kSetOutputsTitle}`;
  if (deviceStatus.state !== 'DeviceAvailable') title = `${deviceStatus.description} ${kDeviceStatusSuggestion}`;
  else if (disconnectedOutputs.length > 0) title = kDeviceReconnectionIssue;
  // A warning also brings the names back in compact mode, so that the user can see which device is
  // meant.
  const hasWarning = deviceStatus.state !== 'DeviceAvailable' || disconnectedOutputs.length > 0;
  return (
    <Cell {...kDeviceIndicatorHelp} showFocus title={title} aria-label={title} disabled={disabled} onClick={onClick}>
      <Glyph iconId="vki-deviceclass-quellan" style={{ fontSize: kIconSize, color: theme.textColor(2) }} />
      {(!compactMode || hasWarning) && (
        <Names>
          <Text forceSingleLine relativeSize={-1}>
            {deviceName}
          </Text>
          <Text forceSingleLine relativeSize={-2} intent="muted">
            {deviceDetails}
          </Text>
        </Names>
      )}
      {hasWarning ? (
        <Glyph iconId="vki-warning" style={{ fontSize: kIconSize, color: theme.otherColor('warning') }} />
      ) : (
        connectedOutputs.map(output => (
          <OutputIndicator
            key={`${output.outputIndex} ${output.internalIsoStim}`}
            output={output}
            deviceProxy={deviceProxy}
            assignmentStatus="thisProtocol"
            showIndexIfPossible={deviceProxy.lastUsedPhysicalDeviceInfo.numAnalogOutputs > 1}
          />
        ))
      )}
    </Cell>
  );
});

interface PlaceholderProps extends DisabledState {
  text: string;
  title: string;
  warning?: boolean;
  /**
   * Left out by the reconnecting placeholder, which is disabled and has nothing to open.
   */
  onClick?(): void;
}

/**
 * A reason for being disabled goes on a second line of the tooltip, below the title, and does not
 * replace it.
 */
function Placeholder({ text, title, warning, disabled, disabledReason, onClick }: PlaceholderProps) {
  const theme = useTheme();
  return (
    <Cell
      {...kDeviceIndicatorHelp}
      showFocus
      title={disabledReason ? `${title}\n${disabledReason}` : title}
      disabled={disabled}
      onClick={onClick}
    >
      <Glyph
        iconId={warning ? 'vki-warning' : 'vki-no-device'}
        style={{ fontSize: kIconSize - 4, color: warning ? theme.otherColor('warning') : theme.textColor(2) }}
      />
      <Text forceSingleLine relativeSize={-1} intent={warning ? 'warning' : 'standard'}>
        {text}
      </Text>
    </Cell>
  );
}

/**
 * Indicators that do not fit beside each other go on to the next line, and min-width: 0 lets the
 * whole shrink inside a flex parent.
 */
const Line = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 4px;
  min-width: 0;
`;

const Cell = styled(ClickableArea)`
  display: flex;
  align-items: center;
  gap: 6px;
  min-width: 0;
  min-height: 42px; /* of an output, which comes and goes with its device */
  padding: 0 6px;
  border-radius: 4px;
`;

/**
 * The grid puts the device's name above its details. Without min-width: 0 a long single line would
 * keep this flex item from becoming narrower than its text.
 */
const Names = styled.span`
  display: grid;
  gap: 1px;
  min-width: 0;
`;
