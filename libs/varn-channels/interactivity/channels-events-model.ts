import type { Constructor } from 'libs/varn-mixins/constructor';
import { reaction } from 'mobx';
import type { ChannelDescriptorList } from '../channel-descriptors-interfaces';
import type { Channels } from '../channels';
import { ChannelsEventsState, type EventsSource } from './channels-events-state';
import { StateModel, withExtend } from './with-extend';

type LanesWithEvents = Pick<Channels, 'dataset' | 'lanes'>;

const eventsModel = withExtend<ChannelsEventsState>({ Model: StateModel })
  .withReaction(state =>
    reaction(
      () =>
        // The engine can tell of the events of a signal once it has given it an id.
        state.channels.lanes.map(({ signals }) =>
          signals.map(({ id, eventDisplayMode }) => [id.zorbelId, eventDisplayMode]),
        ),
      () => state.updateVisibleEvents(),
      { fireImmediately: true },
    ),
  )
  .withDispose(state => state.release());

export function makeChannelsEventsModel(
  channels: LanesWithEvents,
  source: EventsSource,
): StateModel<ChannelsEventsState> {
  if (source.type !== 'channel' && source.type !== 'range calc') {
    throw new Error('makeChannelsEventsModel() failed: unsupported events source');
  }
  return eventsModel.build(new ChannelsEventsState(channels, source)).model;
}

export const withStandardChannelsEvents =
  () =>
  <Base extends Constructor<LanesWithEvents>>(BaseClass: Base) =>
    class WithStandardChannelsEvents extends BaseClass {
      makeEvents = ({ all }: ChannelDescriptorList): StateModel<ChannelsEventsState> =>
        makeChannelsEventsModel(this, { type: 'channel', channel: all[0] });
    };
