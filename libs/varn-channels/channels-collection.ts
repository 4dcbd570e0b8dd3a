import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import type { Signal } from 'libs/chart-dataset/signal';
import { isEventSource, type ModelEvent } from 'libs/event-listeners/event-listeners';
import { list, objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { action, observableRef } from 'mobx';
import type { ChannelDescriptor } from './channel-descriptor';
import type { ChannelDescriptorList, ChannelDescriptorsEvent } from './channel-descriptors-interfaces';
import { ChannelView } from './channel-view';
import { ChannelViewState, ChannelViewYState } from './channel-view-state';
import { kMaxChannelsToShowInOverview } from './channels-constants';
import type { ChannelViewDependencies } from './channels-interfaces';
import type { ChannelsView } from './channels-view';

export interface ChannelsCollectionDependencies extends ChannelViewDependencies {
  channelsView: ChannelsView | undefined;
  makeChannel(descriptor: ChannelDescriptor): ChannelView;
}

/**
 * One lane for each channel, in the same order. It follows the channels of a recording; those of a preview tell nobody of their
 * changes, so its lanes stay as they were made.
 */
@persistableClass('ChannelsCollection')
export class ChannelsCollection extends Persistable {
  @varnSerializable(list(objectNoRefs()), { dataType: 'all' }) @observableRef accessor items: readonly ChannelView[] =
    [];
  private deps: ChannelsCollectionDependencies | undefined;

  /** False when a damaged file has given it lanes that are none, or lack a part: none of them could be drawn or stored again. */
  get isWhole(): boolean {
    return this.items.every(
      lane =>
        lane instanceof ChannelView &&
        lane.state instanceof ChannelViewState &&
        lane.channelViewYState instanceof ChannelViewYState &&
        lane.channelViewYState.transform instanceof LinearScaling,
    );
  }

  get descriptorsRef(): ChannelDescriptorList {
    return this.requireDeps().descriptors;
  }
  private requireDeps(): ChannelsCollectionDependencies {
    if (!this.deps) throw new Error('The lanes are used before they have channels');
    return this.deps;
  }

  /** Lanes that there are already, as those that were read, are kept. */
  setDependencies(deps: ChannelsCollectionDependencies): void {
    this.stopListening();
    this.deps = deps;
    for (const lane of this.items) lane.setDependencies(deps);
    this.setupEventListener();
  }
  @action setupEventListener(): void {
    const { descriptorsRef } = this;
    this.stopListening();
    if (isEventSource(descriptorsRef)) descriptorsRef.register(this.onChannelDescriptorEvent);
    if (this.items.length === 0) for (const index of descriptorsRef.all.keys()) this.onChannelDescriptorAdded(index);
  }
  private stopListening(): void {
    const descriptors = this.deps?.descriptors;
    if (isEventSource(descriptors)) descriptors.unregister(this.onChannelDescriptorEvent);
  }
  @action dispose(): void {
    this.stopListening();
    this.removeAll();
  }

  /** Lane by lane. */
  get visibleChannels(): Signal[] {
    return this.items.flatMap(({ signals }) => signals);
  }

  readonly onChannelDescriptorEvent = action((event: ModelEvent): void => {
    const change = event as ChannelDescriptorsEvent;
    if (change.type === 'channel descriptor added') this.onChannelDescriptorAdded(change.atIndex);
    else if (change.type === 'channel descriptor removed') this.onChannelDescriptorRemoved(change.atIndex);
    else if (change.type === 'clear all channels') this.onChannelDescriptorArrayCleared();
  });

  onChannelDescriptorAdded(index: number): void {
    const { descriptors, makeChannel } = this.requireDeps();
    const descriptor = descriptors.all[index];
    // A strip of a few lanes has none for the channels before it.
    if (descriptor && index <= this.items.length)
      this.setItems(this.items.toSpliced(index, 0, makeChannel(descriptor)));
  }
  protected makeLanes(descriptors: readonly ChannelDescriptor[]): ChannelView[] {
    const { makeChannel } = this.requireDeps();
    return descriptors.map(descriptor => makeChannel(descriptor));
  }
  /** The channel is still in its list. */
  onChannelDescriptorRemoved(index: number): void {
    this.items[index]?.dispose();
    this.setItems(this.items.toSpliced(index, 1));
  }
  onChannelDescriptorArrayCleared(): void {
    const layout = this.deps?.channels.layoutInteractivity;
    if (layout) layout.channelAtMaximumHeight = undefined; // or the next lane in its place would be it
    this.removeAll();
  }
  private removeAll(): void {
    for (const lane of this.items) lane.dispose();
    this.items = [];
  }

  /** Lanes find their channels by their places, and so does the layout find the lane that is maximised. */
  protected setItems(items: readonly ChannelView[]): void {
    const layout = this.deps?.channels.layoutInteractivity;
    const maximised = layout?.channelAtMaximumHeight;
    items.forEach((lane, index) => {
      lane.setDescriptorId(String(index));
    });
    this.items = items;
    if (layout && maximised) layout.channelAtMaximumHeight = items.includes(maximised) ? maximised : undefined;
  }
}

/** The lanes of the strip that shows the whole recording, which are never more than a few. */
@persistableClass('OverviewChannelsCollection')
export class OverviewChannelsCollection extends ChannelsCollection {
  static reduceChannelViews(lanes: readonly ChannelView[]): readonly ChannelView[] {
    return lanes.slice(0, kMaxChannelsToShowInOverview);
  }
  /** A strip that would be left without any lane begins anew with the channels that there still are. */
  override onChannelDescriptorRemoved(index: number): void {
    super.onChannelDescriptorRemoved(index);
    if (this.items.length === 0) this.setItems(this.makeLanes(this.descriptorsRef.all.toSpliced(index, 1)));
  }
  protected override setItems(items: readonly ChannelView[]): void {
    super.setItems(OverviewChannelsCollection.reduceChannelViews(items));
  }
}
