import { withControlledOpen } from 'libs/components/hoc/with-controlled-open';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import { ShowPropertiesViewInPopupButton } from 'libs/varn-properties/components/show-in-popup-button';
import type { PropertiesNavigator } from 'libs/varn-properties/models/properties-navigator';
import { allPropertiesPanelPlugins } from 'libs/varn-properties/models/properties-plugins';
import type { OwnsPopup } from 'libs/varn-state/ui-store-mixins';
import type { ComponentProps } from 'react';

const kChannelSettingsPropertiesId = 'Channel Settings';
const kSignalPropertiesId = 'Signal Properties';

const hasPage = (page: string): boolean => allPropertiesPanelPlugins().some(({ id }) => id === page);

/** Some service has the properties of channels. */
export const hasChannelProperties = (): boolean => hasPage(kChannelSettingsPropertiesId);

/** The page for each kind of popup that the menu of a lane asks for. */
const kPages: Readonly<Record<string, string>> = {
  units: 'Unit Properties',
  'add calculation': 'Add Calculation Properties',
  'edit calculation': 'Signal Calculation Properties',
  sampling: 'Signal Sampling Settings',
};

/** The first of the active popups that is of the lane. What was closed may have left its place in the list. */
const findPopupOfLane = (lane: ChannelView, popups: OwnsPopup | undefined) =>
  popups?.find(popup => (popup?.type === 'signals' || popup?.type === 'signal') && popup.channel === lane.descriptor)
    ?.value;

const isOfLane = (lane: ChannelView, popups: OwnsPopup | undefined): boolean =>
  findPopupOfLane(lane, popups) !== undefined;

type ButtonProps = Omit<
  ComponentProps<typeof ShowPropertiesViewInPopupButton>,
  'model' | 'propertiesViewModelId' | 'hoverText'
>;

/** Opens the properties of a lane's channel, and opens by itself when the lane's menu asks for them. */
export const ShowSignalsPropertiesButton = withControlledOpen<ChannelView, PropertiesNavigator>({
  show: isOfLane,
  onUserOpen: ({ descriptor: channel }, popups) =>
    popups?.setActivePopup({ type: 'signals', channel, dismissibleByOverlay: true }),
  onUserClose: (lane, popups) => {
    if (isOfLane(lane, popups)) popups?.setActivePopup();
  },
  onDidOpen: (channelView, _firstViewModel, popups, navigator) => {
    const popup = findPopupOfLane(channelView, popups);
    if (popup?.type !== 'signal') return;
    const channelSignal = { channelView, signal: popup.signal };
    for (const page of [kSignalPropertiesId, kPages[popups?.activePopup?.type ?? '']]) {
      if (page && hasPage(page)) navigator.navigateTo(channelSignal, page);
    }
  },
})((props: ButtonProps & { model: ChannelView }) => (
  <ShowPropertiesViewInPopupButton
    {...props}
    propertiesViewModelId={kChannelSettingsPropertiesId}
    hoverText="Channel properties"
  />
));
