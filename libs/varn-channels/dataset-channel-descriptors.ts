import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { useExtensionsFromServices, withExtensions } from 'libs/service-api/api-mixins';
import { observableRef } from 'mobx';
import type { ChannelDescriptor } from './channel-descriptor';
import { ChannelDescriptorsBase } from './channel-descriptors-base';

/** Names a signal of another dataset, which may have one like it. */
export interface NamedSignal {
  readonly displayName: string;
  readonly subject?: Pick<SubjectDescriptor, 'name'> | undefined;
}

const notImplemented = (message = 'Method not implemented.'): never => {
  throw new Error(message);
};

class ChannelsOfDataset extends ChannelDescriptorsBase {
  @observableRef accessor dataset: Dataset;
  makeDescriptor: (() => ChannelDescriptor) | undefined;

  constructor(dataset?: Dataset, signals: 'all signals' | readonly NamedSignal[] = []) {
    super();
    this.dataset = dataset as Dataset;
    if (!dataset) return;
    const named: readonly NamedSignal[] = signals === 'all signals' ? dataset.signals.all : signals;
    this.appendChannelPerSignal(
      named.flatMap(
        ({ displayName, subject }) => dataset.signals.findSignal(displayName, subject?.name ?? '')?.id ?? [],
      ),
    );
  }

  init(makeDescriptor?: () => ChannelDescriptor): void {
    this.registerWithDataset();
    if (makeDescriptor) this.makeDescriptor = makeDescriptor;
    this.joinAll();
  }

  protected override makeEmpty(): ChannelDescriptor {
    return this.makeDescriptor?.() ?? super.makeEmpty();
  }

  /** Those in the list keep their ids. A new one gets the next, since lanes find it by its place. */
  add(descriptor: ChannelDescriptor, atIndex = this.all.length): void {
    if (!descriptor.id || this.get(descriptor.id)) descriptor.id = this.nextId();
    this.all = this.all.toSpliced(atIndex, 0, descriptor);
  }
  private nextId(): string {
    let next = this.all.length;
    while (this.get(String(next))) next++;
    return String(next);
  }
  removeAt(index: number): void {
    this.all = this.all.toSpliced(index, 1);
  }

  findAllWithSignal(): never {
    return notImplemented();
  }
  uaAdd(): never {
    return notImplemented();
  }
  uaRemoveAt(): never {
    return notImplemented();
  }
  uaSetNumberOfChannels(): never {
    return notImplemented();
  }
  setNumberOfChannels(): never {
    return notImplemented('Method not implemented');
  }
  removeFromEnd(): never {
    return notImplemented();
  }
  uaMoveSignal(): never {
    return notImplemented();
  }
}

/**
 * The channels of a preview. They are not stored, not changed undoably, and tell nobody of their changes: lanes are made from
 * what is there when they are made. Call `onCreate` before use.
 */
export class DatasetChannelDescriptors extends useExtensionsFromServices(
  service => service.channelDescriptorsModelProviders,
)(withExtensions()(ChannelsOfDataset)) {
  onCreate(): void {
    this.init();
    this.updateExtensions('model first created', this);
  }
  override dispose(): void {
    this.unregisterWithDataset();
    super.dispose();
  }
}
