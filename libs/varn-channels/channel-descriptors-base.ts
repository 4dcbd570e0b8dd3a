import type { Dataset, DatasetEvent } from 'libs/chart-dataset/dataset';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { action, observableRef } from 'mobx';
import { ChannelDescriptor } from './channel-descriptor';
import type { ChannelDescriptorList } from './channel-descriptors-interfaces';

/** What all lists of channels do: they get a channel for every new signal that is recorded, and lose it with the signal. */
export abstract class ChannelDescriptorsBase implements ChannelDescriptorList {
  /** Replaced as a whole, so that observers never see it half renumbered. */
  @observableRef accessor all: readonly ChannelDescriptor[] = [];
  private stopListening: (() => void) | undefined;

  abstract readonly dataset: Dataset;
  abstract add(descriptor: ChannelDescriptor, atIndex?: number): void;
  abstract removeAt(index: number): void;
  abstract uaAdd(atIndex?: number): unknown;
  abstract uaRemoveAt(descriptor: ChannelDescriptor, index: number): unknown;

  get(id: string): ChannelDescriptor | undefined {
    // Mostly ids are places. Each lane observes what is looked at here, so a search would cost all of them dearly.
    const atPlace = this.all[Number(id)];
    return atPlace?.id === id ? atPlace : this.all.find(descriptor => descriptor.id === id);
  }

  protected makeEmpty(): ChannelDescriptor {
    return new ChannelDescriptor();
  }
  addEmpty(atIndex?: number): ChannelDescriptor {
    const descriptor = this.makeEmpty();
    descriptor.setDependencies(this);
    this.add(descriptor, atIndex);
    return descriptor;
  }
  remove(descriptor: ChannelDescriptor): void {
    const index = this.all.indexOf(descriptor);
    if (index >= 0) this.removeAt(index);
  }

  moveSignal(signalId: SignalId, from: number, to: number): void {
    this.all[from]?.remove(signalId);
    this.all[to]?.add(signalId);
  }
  /** Channels stay, also empty ones. */
  removeAllOccurencesOfSignal(signalId: SignalId): void {
    for (const descriptor of this.all) descriptor.remove(signalId);
  }

  // Following the recorded signals

  registerWithDataset(): void {
    this.unregisterWithDataset();
    const { dataset } = this;
    dataset.register(this.onDatasetEvent);
    this.stopListening = () => dataset.unregister(this.onDatasetEvent);
  }
  protected unregisterWithDataset(): void {
    this.stopListening?.();
    this.stopListening = undefined;
  }
  protected joinAll(): void {
    for (const descriptor of this.all) descriptor.setDependencies(this);
  }

  private readonly onDatasetEvent = (event: DatasetEvent): void => {
    if (event.type !== 'recorded signals changed') return;
    this.clearUnneededEmptyChannels();
    this.appendChannelPerSignal(event.added);
    this.removeChannelsForSignals(event.removed);
    this.addPlaceholderChannelsIfEmpty();
  };

  /** Channels that wait for the first signals make room for them. */
  clearUnneededEmptyChannels(): void {
    if (this.all.every(({ signalIds }) => signalIds.length === 0)) this.all = [];
  }
  @action appendChannelPerSignal(ids: readonly SignalId[]): void {
    for (const id of ids) this.add(new ChannelDescriptor(this, [id]));
  }
  /** Channels that were empty before stay. */
  @action removeChannelsForSignals(ids: readonly SignalId[]): void {
    const emptied = this.all.filter(descriptor => {
      const held = descriptor.signalIds.length;
      descriptor.replaceSignals(ids, []);
      return held > 0 && descriptor.signalIds.length === 0;
    });
    for (const descriptor of emptied) this.remove(descriptor);
  }
  addPlaceholderChannelsIfEmpty(): void {
    if (this.all.length === 0) this.addEmpty();
  }
}
