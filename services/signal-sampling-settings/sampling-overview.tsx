/** Says where a recorded signal comes from, and leads to the settings of that input. */
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalDeviceSettings } from 'libs/chart-dataset/signal-device-settings';
import { Row, RowLabel, RowValue } from 'libs/components/forms/form-rows';
import { localise } from 'libs/localisation/localise';
import type { ChannelSignal } from 'libs/varn-channels/channel-signals';
import { ShowSubPropertiesButton } from 'libs/varn-properties/components/show-sub-properties-button';
import type { PropertiesSection } from 'libs/varn-properties/models/properties-plugins';
import { observer } from 'mobx-react-lite';
import {
  BuiltInChannelPropertySectionPriorities,
  hasChannelSignalPropertiesModel,
  kSignalPropertiesId,
} from 'services/lane-settings/lane-settings-interfaces';

/**
 * The type field decides which other fields exist. Only 'none' lacks a device name and brings its
 * own message instead.
 */
export type SamplingOverview =
  | { type: 'sampling supported'; streamName: string; deviceName: string }
  | { type: 'sampling disabled'; deviceName: string }
  | { type: 'none'; message: string };

/**
 * The part of the stream settings that is read here. They are cast to it without a check at run
 * time, so both fields are optional and their absence is handled.
 */
interface NamedStream {
  streamName?: string;
  inputSettings?: { inputHWName?: string };
}

/**
 * Goes from the least that is known to the most: without a device manager or settings no device is
 * named, without sampling only the device is, and otherwise the input as well.
 */
export function signalSamplingOverview(holder: SignalDeviceSettings): SamplingOverview {
  const deviceManager = holder.deviceManager.unwrapOrUndefined();
  const settings = holder.settingsSys.unwrapOrUndefined() as NamedStream | undefined;
  if (!deviceManager || !settings) return { type: 'none', message: 'Sampling unavailable' };
  const { deviceName } = holder;
  if (!deviceManager.isSamplingAvailable || !holder.samplingEnabled) return { type: 'sampling disabled', deviceName };
  const { streamName = '', inputSettings } = settings;
  const hardware = inputSettings?.inputHWName;
  // With hardware "Bridge" and stream "Input 3" the name is "Bridge on Input 3", without hardware
  // just "Input 3". describe() then puts the device name after a comma.
  return { type: 'sampling supported', streamName: hardware ? `${hardware} on ${streamName}` : streamName, deviceName };
}

/**
 * 'none' has to be dealt with first, because the device name read next exists only on the other
 * two.
 */
const describe = (overview: SamplingOverview): string => {
  if (overview.type === 'none') return overview.message;
  const { deviceName } = overview;
  if (overview.type === 'sampling supported') return `${overview.streamName}, ${deviceName}`;
  return localise('sampling-overview.disabled', '${0}: not sampled', deviceName);
};

interface SamplingOverviewSectionProps {
  model: ChannelSignal;
  container?: unknown;
}

/**
 * As an observer it renders again when MobX observables read during rendering change, including
 * those read inside signalSamplingOverview().
 */
const SamplingOverviewSection = observer(function SamplingOverviewSection({
  model,
  container,
}: SamplingOverviewSectionProps) {
  const { streamSettings } = model.signal as Signal;
  if (!streamSettings) return null;
  return (
    <Row>
      <RowLabel as="span">{localise('sampling-overview.label', 'Input:')}</RowLabel>
      <RowValue>{describe(signalSamplingOverview(streamSettings))}</RowValue>
      <ShowSubPropertiesButton
        container={container}
        metadata={model}
        viewModelId="Signal Sampling Settings"
        hoverText={localise('sampling-overview.settings', 'Sampling settings')}
        ariaLabel="Show sampling settings"
      />
    </Row>
  );
});

export const devicesUIPropertiesSectionPlugins = [
  {
    // Offers the section only for the signal properties view and only while the signal's stream
    // settings are active. Otherwise the list is empty.
    sectionsForProperties(model: object, viewModelId: string): PropertiesSection[] {
      // The type guard has to come before channelSignal is read, since model may be any object.
      if (viewModelId !== kSignalPropertiesId || !hasChannelSignalPropertiesModel(model)) return [];
      const { channelSignal } = model;
      if (!channelSignal.signal.streamSettings?.active) return [];
      const { Sampling: priority } = BuiltInChannelPropertySectionPriorities;
      return [{ component: SamplingOverviewSection, model: channelSignal, priority }];
    },
  },
];
