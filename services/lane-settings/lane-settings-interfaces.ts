/** The names of the properties panels of lanes and their signals, and the order of what services add to them. */
import type { ChannelSignal } from 'libs/varn-channels/channel-signals';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import { isChannelView } from 'libs/varn-channels/channel-view';

export const kLaneSettingsService = 'Lane Settings';
export { kLaneSettingsPropertiesId } from 'libs/varn-channels/channels-constants';
export const kLaneViewSettingsPropertiesId = 'Lane View Settings';
export const kChannelSettingsPropertiesId = 'Channel Settings';
export const kSignalPropertiesId = 'Signal Properties';
export const kScaleSettingsPropertiesId = 'Scale Settings';
export const kCalculationPropertiesId = 'Calculation';
export const kChannelSamplingPropertiesTitle = 'Sampling (Old)';

/** Higher first. */
export const BuiltInChannelPropertySectionPriorities = {
  Calculation: 30,
  EventsDisplayOptions: 27,
  Sampling: 25,
  Units: 20,
  HideSignalFromChannel: 10,
  RemoveSignalFromChannel: 9,
  MoveSignalToChannel: 8,
  OpenReadout: 7,
  Autoscale: 6,
  AddCalculation: 5,

  ShowReadouts: 30,
  RemoveChannel: 20,
} as const;

/** The model of the panel of a channel. */
export interface ChannelPropertiesModel {
  readonly channel: ChannelView;
  /** Takes the channel out of the chart. */
  remove(): void;
}

export function isChannelPropertiesModel(object: unknown): object is ChannelPropertiesModel {
  const { channel, remove } = (object ?? {}) as Partial<ChannelPropertiesModel>;
  return isChannelView(channel) && typeof remove === 'function';
}

export const hasChannelSignalPropertiesModel = (object: unknown): object is { channelSignal: ChannelSignal } =>
  Boolean((object as { channelSignal?: unknown } | null | undefined)?.channelSignal);
