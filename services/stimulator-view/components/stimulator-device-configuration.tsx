/** The popup in which the user chooses the outputs of a protocol. */
import { Glyph } from 'libs/components/glyph';
import { withPopup } from 'libs/components/hoc/with-popup';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { Text } from 'libs/components/text/text';
import { kChartViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { OutputProxyInfo } from 'libs/zorbel-sys/zorbel-types';
import { observer } from 'mobx-react-lite';
import { useContext, useEffect } from 'react';
import type { StimulatorDevices } from '../stimulator-devices';
import { EnableProtocolIssue } from '../stimulator-enums';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { ProtocolContext, TabAreaContext } from './contexts';
import { getDeviceConfigurationProps, kKey } from './device-configuration-texts';
import { DeviceRow, type EnableConflict, Message, PreviouslyConnectedOutput } from './device-row';
import { EnableProtocolResolutionOptions } from './resolution-options';

export { getDeviceConfigurationProps } from './device-configuration-texts';

/**
 * It is also the stem of the heading's id and of the ids of the list labels, which aria-labelledby
 * looks up by exact text. The popup and DevicesList must therefore build their ids from this same
 * constant.
 */
const kPopupId = 'stimulator-device-selection-popup';

/**
 * The wrapped component returns its children as they are. Size, arrow, focus and closing are all
 * settled by the props given to the wrapper.
 */
const OutputsPopup = withPopup()(({ children }: { children?: React.ReactNode }) => children);

/** Opens the popup, and is what it stands beside. */
export const DeviceSelectionPopupButton = observer(function DeviceSelectionPopupButton({
  protocol,
  id,
}: {
  protocol: StimulatorProtocol;
  id?: string;
}) {
  const tabArea = useContext(TabAreaContext);
  // Whether the popup is open is kept in ProtocolContext and not in local state, because
  // EnableProtocolSwitch and the device indicators open the same popup through the same setter.
  const { showDeviceSelectionPopup, setShowDeviceSelectionPopup, protocolToEnable } = useContext(ProtocolContext);
  // Outputs must not change meanwhile. What keeps a protocol from being enabled is told also then.
  const isSampling = tabArea?.model.devices.recordingIsSampling ?? false;
  // React needs the same hooks in the same order at each render, so this effect stands above the
  // return for a missing tab area, and isSampling falls back to false there. It closes the popup
  // when sampling begins, unless protocolToEnable is set, for then the popup is explaining a
  // conflict.
  useEffect(() => {
    if (isSampling && !protocolToEnable) setShowDeviceSelectionPopup(false);
  }, [isSampling]);
  if (!tabArea) return null;
  const title = localise(`${kKey}.button.title`, 'Choose the outputs of "${0}"', protocol.name);
  return (
    <Anchor>
      <StandardButton
        {...getDeviceConfigurationProps(tabArea.model, protocol)}
        id={id}
        icon="vki-stimulator-output-Iso"
        title={title}
        aria-label={title}
        aria-haspopup="dialog"
        aria-expanded={showDeviceSelectionPopup}
        onClick={() => setShowDeviceSelectionPopup(true)}
      />
      {showDeviceSelectionPopup && (
        <DeviceSelectionPopup protocol={protocol} closePopup={() => setShowDeviceSelectionPopup(false)} />
      )}
    </Anchor>
  );
});

/** What keeps the protocol from being enabled, as things stand now. */
function getEnableConflict(protocol: StimulatorProtocol): EnableConflict {
  // This is asked anew at each render of DeviceSelectionPopup, which is an observer, so a change
  // in the observable state read here brings the conflict up to date while the popup is open.
  const state = protocol.hardwareInCorrectStateToEnable();
  // The obstacle may have gone since the popup opened. The result is still an object, not
  // undefined, so the popup keeps its conflict layout, now with an unknown issue and no outputs,
  // until it is closed.
  if (state.possible) return { issue: EnableProtocolIssue.Unknown, outputsInConflict: [] };
  // The two kinds of failure carry their outputs differently. With InUse each entry wraps its
  // output, so [{ output: A }, { output: B }] becomes [A, B]; the other reasons hold a plain list
  // that can be used directly.
  const outputsInConflict: readonly OutputProxyInfo[] =
    state.reason === EnableProtocolIssue.InUse ? state.outputsInConflict.map(({ output }) => output) : state.outputs;
  return { issue: state.reason, outputsInConflict };
}

/**
 * The popup has two modes. Without protocolToEnable it is a plain choice of outputs; with it, the
 * ways to resolve the conflict stand above the list and the rows of primary devices receive the
 * conflict as their state.
 */
export const DeviceSelectionPopup = observer(function DeviceSelectionPopup({
  protocol,
  closePopup,
}: {
  protocol: StimulatorProtocol;
  closePopup(): void;
}) {
  const tabArea = useContext(TabAreaContext);
  const { protocolToEnable, setProtocolToEnable } = useContext(ProtocolContext);
  const theme = useTheme();
  if (!tabArea) return null;
  // Both the popup's own closing and a resolved conflict come through here. Clearing
  // protocolToEnable matters as much as hiding the popup: if it stayed set, the next opening by
  // the button would show the old conflict again.
  const close = () => {
    closePopup();
    setProtocolToEnable(undefined);
  };
  // The conflict belongs to protocolToEnable, whereas the device rows below change the outputs of
  // the protocol given as a prop. It is undefined when nobody has tried to enable a protocol in
  // vain.
  const conflict = protocolToEnable && getEnableConflict(protocolToEnable);
  return (
    <OutputsPopup
      show
      popupId={kPopupId}
      headingId={`${kPopupId}-heading`}
      appearFrom="top"
      hasArrow
      expectedWidth={400}
      expectedHeight={300}
      backgroundColor={theme.backgroundColor(4)}
      passthroughMouseEvents={false}
      takesFocus
      close={{ onClose: close, button: true }}
    >
      <Column>
        <StyledText styleName="PopoverTitle" id={`${kPopupId}-heading`} overrides={{ rightIndent: 28 }}>
          {localise(`${kKey}.DeviceSelectionPopup.title`, 'Choose the outputs for this stimulator protocol.')}
        </StyledText>
        {conflict && protocolToEnable && (
          <EnableProtocolResolutionOptions
            protocolToEnable={protocolToEnable}
            issue={conflict.issue}
            markAsResolved={close}
          />
        )}
        <DevicesList protocol={protocol} devices={tabArea.model.devices} enableConflict={conflict} />
      </Column>
    </OutputsPopup>
  );
});

interface DevicesListProps {
  protocol: StimulatorProtocol;
  devices: StimulatorDevices;
  /**
   * Left undefined, it puts the primary devices into ordinary output selection.
   */
  enableConflict?: EnableConflict | undefined;
}

/**
 * Shows up to three groups: primary devices, other devices, and outputs that could not be
 * reconnected. The first is rendered even when empty, since it then holds the message that no
 * device can stimulate.
 */
const DevicesList = observer(function DevicesList({ protocol, devices, enableConflict }: DevicesListProps) {
  const primary = devices.deviceProxies.filter(({ isAPrimaryDevice }) => isAPrimaryDevice);
  const others = devices.deviceProxies.filter(({ isAPrimaryDevice }) => !isAPrimaryDevice);
  // A disconnected output in some other reconnection status is left out, so the offer to forget an
  // output appears only once its reconnection has failed.
  const lost = protocol.disconnectedOutputProxies.filter(
    ({ reconnectionStatus }) => reconnectionStatus.status === 'Error reconnecting',
  );
  // The "Devices" label, the rules and the explanation are there only to tell two kinds of device
  // apart. Without other devices that label is not rendered, so the first group takes its
  // accessible name from the popup's heading instead.
  const hasOthers = others.length > 0;
  // React wants a string key, so both parts of the id are joined: class "A" with index 1 gives "A
  // 1". The index alone would not do, as it counts within a class.
  const keyOf = ({ id }: (typeof primary)[number]) => `${id.className} ${id.indexInClass}`;
  return (
    <>
      {hasOthers && (
        <>
          <Text weight="semibold" id={`${kPopupId}-devices-list-label`}>
            {localise(`${kKey}.DevicesList.list-label`, 'Devices')}
          </Text>
          <Rule />
        </>
      )}
      <Devices aria-labelledby={`${kPopupId}-${hasOthers ? 'devices-list-label' : 'heading'}`}>
        {primary.length === 0 && (
          <Message messages={[localise(`${kKey}.no-devices`, 'The recording has no device that can stimulate.')]} />
        )}
        {primary.map(device => (
          <DeviceRow
            key={keyOf(device)}
            deviceProxy={device}
            protocol={protocol}
            uiState={enableConflict ? { state: 'Enable conflict', ...enableConflict } : { state: 'Output selection' }}
          />
        ))}
      </Devices>
      {hasOthers && (
        <Devices aria-labelledby={`${kPopupId}-non-primary-devices-list-label`}>
          <Text intent="muted" id={`${kPopupId}-non-primary-devices-list-label`}>
            {localise(`${kKey}.DevicesList.non-primary-list-label`, 'Non-primary devices')}
          </Text>
          {others.map(device => (
            <DeviceRow
              key={keyOf(device)}
              deviceProxy={device}
              protocol={protocol}
              uiState={{ state: 'Non-primary' }}
            />
          ))}
        </Devices>
      )}
      {lost.length > 0 && (
        <Devices aria-labelledby={`${kPopupId}-previously-connected-output-list-label`}>
          <Text intent="muted" id={`${kPopupId}-previously-connected-output-list-label`}>
            {localise(`${kKey}.DevicesList.previously-connected-output-list-label`, 'Previously Connected Outputs')}
          </Text>
          {lost.map((output, index) => (
            <PreviouslyConnectedOutput
              // biome-ignore lint/suspicious/noArrayIndexKey: a lost output is known by its place
              key={index}
              outputProxy={output}
              forgetOutput={() => void protocol.uaUntieOutput(output)}
            />
          ))}
        </Devices>
      )}
      {hasOthers && (
        <>
          <Rule />
          <PrimaryDeviceExplanation />
        </>
      )}
    </>
  );
});

/**
 * The sentence is cut into pieces so that the term itself can be semibold. The prefix has to keep
 * its trailing space, and the full stop is added outside the localised texts.
 */
function PrimaryDeviceExplanation() {
  const theme = useTheme();
  return (
    <Beside>
      <Glyph iconId="vki-info-inverse" style={{ fontSize: 26, color: theme.otherColor('accent') }} />
      <div>
        <StyledText styleName="Paragraph">
          {localise(
            `${kKey}.DeviceSelectionPopup.primary-device-explanation-prefix`,
            'Unless R-Series devices are used, only one Quellan may be used to deliver stimulus per recording. In Varnel Tarvix, this is referred to as the ',
          )}
          <Text displayMode="inline" weight="semibold">
            {localise(`${kKey}.DeviceSelectionPopup.primary-device-explanation`, 'primary device')}
          </Text>
          .
        </StyledText>
        <StyledText styleName="Paragraph">
          {localise(
            `${kKey}.DeviceSelectionPopup.primary-device-suggestion`,
            'Primary devices can be changed in the Recording Devices popup from within ${0}.',
            kChartViewTitle,
          )}
        </StyledText>
      </div>
    </Beside>
  );
}

/**
 * Relative positioning makes this span the reference for absolutely positioned content within it,
 * and flex: none keeps it from being squeezed in a flex row.
 */
const Anchor = styled.span`
  position: relative;
  display: inline-flex;
  flex: none;
`;

/**
 * The width matches the expectedWidth given to the popup, so the two should change together. With
 * border-box the padding counts as part of it, which leaves 400 - 2 × 14 = 372 pixels for the
 * content.
 */
const Column = styled.div`
  display: flex;
  flex-direction: column;
  gap: 10px;
  box-sizing: border-box;
  width: 400px;
  padding: 14px;
`;

/**
 * The group role is what gives the aria-labelledby of each list something to name; a plain div has
 * no role that takes a name.
 */
const Devices = styled.div.attrs({ role: 'group' })`
  display: flex;
  flex-direction: column;
  gap: 10px;
`;

const Rule = styled.hr`
  width: 100%;
  margin: 0;
  border: none;
  border-top: 1px solid ${({ theme }) => theme.subtleDialogSeparatorColor};
`;

const Beside = styled.div`
  display: flex;
  gap: 10px;
`;
