/*
 * Draws the panel of one signal within one channel: its colour, its name, a tag if it is
 * calculated, and the sections that services contribute. The model keeps the channel view and the
 * signal as a pair, and its actions go through that view or its descriptor. Removing and moving
 * change the descriptors first and then close the tab through the container, which the model
 * receives when the panel is first shown.
 */
import { SignalColorPicker } from 'libs/channel-header/signal-color-picker';
import { SignalName } from 'libs/channel-header/signal-name';
import { Row } from 'libs/components/forms/form-rows';
import { Separator } from 'libs/components/forms/separator';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import type { ChannelDescriptor } from 'libs/varn-channels/channel-descriptor';
import type { ChannelSignal } from 'libs/varn-channels/channel-signals';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { PropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { kSignalPropertiesId } from './lane-settings-interfaces';
import { SectionsFromServices } from './sections-from-services';

/** The model of the panel of one signal in one channel. */
export class ChannelSignalPropertiesModel {
  /**
   * Until it is set, the actions still do their work but have no tab to close.
   */
  container: PropertiesPanelsContainer | undefined;
  readonly desiredWidth = 400;
  readonly desiredHeight = 180;

  constructor(
    readonly project: FullProject | undefined,
    readonly channelSignal: ChannelSignal,
  ) {}

  setContainer(container: PropertiesPanelsContainer | undefined): void {
    this.container = container;
  }
  onDidFirstShow(container?: PropertiesPanelsContainer): void {
    this.setContainer(container);
  }

  /**
   * Acts on this channel's descriptor alone, so other channels that show the signal are not
   * addressed.
   */
  removeSignalFromChannel(): void {
    const { channelView, signal } = this.channelSignal;
    // The signal is named by its id here, while a move hands over the signal itself. The result is
    // dropped, so closing the tab does not wait for it.
    void channelView.descriptor?.uaRemove(signal.id);
    this.container?.closeActiveTab(true, this);
  }
  moveSignalToChannel(destination: ChannelDescriptor | undefined): void {
    const { channelView, signal } = this.channelSignal;
    const { descriptor, channelsRef } = channelView;
    // The cast gives the collection a type in which uaMoveSignal may be missing, and the optional
    // call below then does nothing.
    const { descriptorsRef } = channelsRef.collection as unknown as { descriptorsRef: MovesSignals };
    // A move needs both ends: the descriptor the signal leaves and the one it goes to.
    if (destination && descriptor) descriptorsRef.uaMoveSignal?.(signal, descriptor, destination);
    // A removal passes true as the first argument and a move passes false; both name this model as
    // the second.
    this.container?.closeActiveTab(false, this);
  }
  /**
   * Goes to the channel view, not to the signal, and leaves the tab open.
   */
  autoscale(): void {
    this.channelSignal.channelView.uaAutoScale();
  }
}

interface MovesSignals {
  uaMoveSignal?(signal: ChannelSignal['signal'], from: ChannelDescriptor, to: ChannelDescriptor): unknown;
}

/**
 * The model itself is handed to the sections, since hasChannelSignalPropertiesModel looks for the
 * channelSignal field on it.
 */
export const ChannelSignalProperties = observer(function ChannelSignalProperties({
  model,
}: {
  model: ChannelSignalPropertiesModel;
}) {
  const { signal } = model.channelSignal;
  return (
    <Column>
      <Row>
        <SignalColorPicker signal={signal} />
        <SignalName model={signal} />
        {signal.isCalculated && (
          <Calculated title={localise('channel-signal-properties.calculated.title', 'This is a calculated signal')}>
            {localise('channel-signal-properties.calculated', 'Calculated Signal')}
          </Calculated>
        )}
      </Row>
      <Separator />
      <SectionsFromServices model={model} viewModelId={kSignalPropertiesId} container={model.container} />
    </Column>
  );
});

/**
 * Reaches the panel as a section of the category "signals", not by a direct use in the component
 * above.
 */
export const RemoveSignalFromChannel = ({ model }: { model: ChannelSignalPropertiesModel }) => (
  <StandardButton
    text={localise('channel-signal-properties.remove', 'Remove from channel')}
    title={localise('channel-signal-properties.remove.title', 'The signal stays in the recording')}
    onClick={() => model.removeSignalFromChannel()}
  />
);

const Column = styled.div`
  display: flex;
  flex-direction: column;
  gap: 10px;
  padding: 8px;
`;

const Calculated = styled.span`
  flex: none;
  padding: 1px 8px;
  border-radius: ${({ theme }) => theme.tagBorderRadius};
  background: ${({ theme }) => theme.uiColor(0)};
  color: ${({ theme }) => theme.textColor(2)};
  font-size: ${({ theme }) => theme.smallFontSize};
`;
