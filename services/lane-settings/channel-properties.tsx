/*
 * Draws the panel of one channel: a row for each of its signals, a dropdown that adds signals, the
 * ends of its scale and the sections that services contribute. The model is made from a channel
 * and gets its panels container on first show; the component reads both and hands the container on
 * to the rows, whose buttons lead to the panel of a signal. The button that removes the channel is
 * not drawn by the component itself: it arrives as one of the contributed sections, gets the same
 * model and ends in its remove().
 */
import { SignalColorPicker } from 'libs/channel-header/signal-color-picker';
import { SignalName } from 'libs/channel-header/signal-name';
import type { Signal } from 'libs/chart-dataset/signal';
import { Row } from 'libs/components/forms/form-rows';
import { Separator } from 'libs/components/forms/separator';
import { MultiColumnDropdownSelector } from 'libs/components/list/components/multi-column-dropdown';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { ShowSubPropertiesButton } from 'libs/varn-properties/components/show-sub-properties-button';
import type { PropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { unitConversionSummary } from 'services/unit-conversion/unit-summary';
import {
  type ChannelPropertiesModel,
  kChannelSettingsPropertiesId,
  kSignalPropertiesId,
} from './lane-settings-interfaces';
import { ScalePropertiesModel, ScaleSettings } from './scale-settings';
import { SectionsFromServices } from './sections-from-services';
import { availableSignalsList } from './signal-picker';

/** The model of the panel of one channel. */
export class ChannelPropertiesImpl implements ChannelPropertiesModel {
  readonly scaleProperties: ScalePropertiesModel;
  /**
   * Undefined until the panel is first shown, which is why remove() calls it optionally.
   */
  container: PropertiesPanelsContainer | undefined;
  readonly desiredWidth = 400;

  constructor(
    readonly project: FullProject | undefined,
    readonly channel: ChannelView,
  ) {
    // Made once per model, so texts typed into the scale fields outlast a new render of the panel.
    this.scaleProperties = new ScalePropertiesModel(channel.scale);
  }

  setContainer(container: PropertiesPanelsContainer | undefined): void {
    this.container = container;
  }
  onDidFirstShow(container?: PropertiesPanelsContainer): void {
    this.setContainer(container);
  }

  /**
   * Has to stay a method of this name: isChannelPropertiesModel looks for a function called remove
   * before the service offers its button for this model.
   */
  remove(): void {
    const { descriptor, channelsRef } = this.channel;
    const { descriptorsRef } = channelsRef.collection;
    // uaRemoveAt takes the descriptor together with its place in the list, so the index is looked
    // up while the descriptor is still there. For a channel without a descriptor nothing is taken
    // out and just the tab closes.
    if (descriptor) descriptorsRef.uaRemoveAt(descriptor, descriptorsRef.all.indexOf(descriptor));
    this.container?.closeActiveTab(true);
  }
}

const kAddSignal = localise('channel-properties.add-signal', 'Add signal');

/**
 * Being an observer, it draws again when observable values it has read change. The dropdown needs
 * a descriptor to add to, and the scale fields need a known range, so each is left out without its
 * own. The scale takes no focus here, as this panel is not opened just to type a range.
 */
export const ChannelProperties = observer(function ChannelProperties({ model }: { model: ChannelPropertiesImpl }) {
  const { channel, container, scaleProperties } = model;
  const { signals, descriptor } = channel;
  return (
    <Column>
      {signals.map(signal => (
        <SignalRow key={signal.getUniqueDisplayName(signals)} signal={signal} channel={channel} container={container} />
      ))}
      {descriptor && (
        <AddSignal>
          <MultiColumnDropdownSelector
            model={availableSignalsList(channel.dataset, signals, signal => void descriptor.uaAdd(signal))}
            title={kAddSignal}
            currentValue={kAddSignal}
            itemAriaLabel={kAddSignal}
          />
        </AddSignal>
      )}
      {signals.length === 0 && (
        <Text intent="muted">{localise('channel-properties.no-signals', 'This channel shows no signals yet.')}</Text>
      )}
      {scaleProperties.hasScale && (
        <>
          <Separator />
          <ScaleSettings model={scaleProperties} takesFocus={false} />
        </>
      )}
      <SectionsFromServices
        model={model}
        viewModelId={kChannelSettingsPropertiesId}
        container={container}
        leadingSeparator
      />
    </Column>
  );
});

interface SignalRowProps {
  signal: Signal;
  channel: ChannelView;
  container: PropertiesPanelsContainer | undefined;
}

/**
 * The metadata of the button carries channelView and signal, the same two fields that the model of
 * the signal panel reads from its channelSignal.
 */
const SignalRow = observer(function SignalRow({ signal, channel, container }: SignalRowProps) {
  // An empty or missing unit name draws nothing, so such a row has no blank box at its end.
  const { name: unit } = unitConversionSummary(signal);
  return (
    <Row>
      <SignalColorPicker signal={signal} />
      <SignalName model={signal} allSignals={channel.signals} commitOnUnmount={false} />
      {unit && <Unit>{unit}</Unit>}
      <ShowSubPropertiesButton
        container={container}
        metadata={{ channelView: channel, signal }}
        viewModelId={kSignalPropertiesId}
        hoverText={localise('channel-properties.signal', 'Signal properties')}
        ariaLabel={`Show properties of ${signal.displayName}`}
      />
    </Row>
  );
});

/**
 * Its section brings no model of its own, so SectionsFromServices falls back to the model of the
 * panel and passes that.
 */
export const RemoveChannel = ({ model }: { model: ChannelPropertiesImpl }) => (
  <StandardButton
    text={localise('channel-properties.remove', 'Remove channel')}
    title={localise('channel-properties.remove.title', 'Its signals stay in the recording')}
    onClick={() => model.remove()}
  />
);

const Column = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
  padding: 8px;
`;

const AddSignal = styled.div`
  display: flex;
`;

const Unit = styled.span`
  flex: none;
  min-width: 28px; /* so that names end at one line beside most units */
  color: ${({ theme }) => theme.textColor(2)};
`;
