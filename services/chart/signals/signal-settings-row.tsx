import { SignalColorPicker } from 'libs/channel-header/signal-color-picker';
import { SignalName } from 'libs/channel-header/signal-name';
import type { Signal } from 'libs/chart-dataset/signal';
import { getButtonTitleWithDisabledReason } from 'libs/components/base-button';
import { Icon } from 'libs/components/icon';
import { InlineICONButton } from 'libs/components/inline-icon-button';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { localise } from 'libs/localisation/localise';
import { ShowPropertiesViewInPopupButton } from 'libs/varn-properties/components/show-in-popup-button';
import { allPropertiesPanelPlugins } from 'libs/varn-properties/models/properties-plugins';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { getDisabledStates } from './disabled-states';
import { GainsDropdown } from './gains-dropdown';
import { RatesDropdown } from './rate-selector';
import { getDeviceStreamSettings, isDeviceQuellan, validUserSignal } from './recorded-signals';
import { SignalSwitch, SignalSwitchIcon } from './signal-switch';

const kSignalSamplingSettingsViewId = 'Signal Sampling Settings';
const signalSettingsTitle = 'Show all sampling settings of this signal';

interface SignalSettingsRowProps {
  deviceManager: DeviceManager;
  signal: Signal;
  showIndividualRate: boolean;
  allSignals: readonly Signal[];
}

/** The cells of one signal in the grid of all. */
export const SignalSettingsRow = observer(function SignalSettingsRow(props: SignalSettingsRowProps) {
  const { deviceManager, signal, showIndividualRate, allSignals } = props;
  const { streamSettings, id, displayName } = signal;
  const { zorbelId } = id;
  if (!streamSettings || streamSettings.settingsSys.isNone || zorbelId === undefined) return null;

  const settings = getDeviceStreamSettings(signal);
  const { toggleInfo, signalInfo, rangeInfo } = getDisabledStates(zorbelId, streamSettings, settings, deviceManager);
  const streamEnabled = deviceManager.isStreamEnabled(zorbelId);
  const deviceIsQuellan = isDeviceQuellan(deviceManager, signal);
  const switchState = { streamEnabled, toggleDisabledReason: toggleInfo.disabledReason, deviceIsQuellan };
  const colorAndName = (
    <>
      <SignalColorPicker signal={signal} disabled={signalInfo.disabled} />
      <SignalName model={signal} allSignals={allSignals} />
    </>
  );

  if (!validUserSignal(signal) || !settings || !deviceManager.willStreamSampleIfEnabled(zorbelId)) {
    return (
      <>
        <SignalSwitchIcon {...switchState} />
        {colorAndName}
        <Unavailable title={signalInfo.disabledReason} $columns={showIndividualRate ? 3 : 2}>
          <Icon iconId="vki-info-inverse" size={14} />
          {localise('recorded-signal-settings-view.sampling.error.message', 'Settings unavailable')}
        </Unavailable>
        <SettingsButton key="settings" signal={signal} isDisabled isUnavailable />
      </>
    );
  }
  return (
    <>
      <SignalSwitch
        {...switchState}
        deviceManager={deviceManager}
        signalId={id}
        signalName={displayName}
        canToggleDisabled={toggleInfo.disabled}
      />
      {colorAndName}
      <GainsDropdown
        signalId={id}
        signalName={displayName}
        deviceStreamSettings={settings}
        isDisabled={rangeInfo.disabled}
        signalDisabledReason={rangeInfo.disabledReason}
      />
      {showIndividualRate && (
        <RatesDropdown
          signalName={displayName}
          deviceStreamSettings={settings}
          isDisabled={signalInfo.disabled}
          deviceManager={deviceManager}
          signalDisabledReason={signalInfo.disabledReason}
        />
      )}
      <SettingsButton
        key="settings"
        signal={signal}
        isDisabled={signalInfo.disabled}
        disabledReason={signalInfo.disabledReason}
      />
    </>
  );
});

interface SettingsButtonProps {
  signal: Signal;
  isDisabled: boolean;
  disabledReason?: string;
  isUnavailable?: boolean;
}

/**
 * Its place stays where the program has no such view. An open view stays too when sampling begins or the unit is unplugged: there
 * may be changes in it that the user has yet to apply.
 */
function SettingsButton({ signal, isDisabled, disabledReason, isUnavailable }: SettingsButtonProps) {
  const [isOpen, setIsOpen] = useState(false);
  const hasPanel = allPropertiesPanelPlugins().some(({ id }) => id === kSignalSamplingSettingsViewId);
  if (isUnavailable && !isOpen) return null;
  if (!hasPanel) return <span />;
  const button = (
    <InlineICONButton
      icon="vki-propspanel-outline"
      title={getButtonTitleWithDisabledReason({ title: signalSettingsTitle, disabled: isDisabled, disabledReason })}
      aria-label={signalSettingsTitle}
      disabled={isDisabled}
    />
  );
  if (isDisabled && !isOpen) return button;
  return (
    <Place $isUnavailable={isUnavailable}>
      <ShowPropertiesViewInPopupButton
        model={{ signal, isDisabled }}
        propertiesViewModelId={kSignalSamplingSettingsViewId}
        hoverText={signalSettingsTitle}
        onDidOpen={() => setIsOpen(true)}
        onClose={() => setIsOpen(false)}
      >
        {button}
      </ShowPropertiesViewInPopupButton>
    </Place>
  );
}

/** Then the row has no column left for it. */
const Place = styled.div<{ $isUnavailable: boolean | undefined }>`
  position: ${({ $isUnavailable }) => $isUnavailable && 'absolute'};
  right: 0;
`;

/** Fills the rest of the row. */
const Unavailable = styled.span<{ $columns: number }>`
  display: flex;
  grid-column: span ${({ $columns }) => $columns};
  align-items: center;
  gap: 6px;
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 12px;
`;
