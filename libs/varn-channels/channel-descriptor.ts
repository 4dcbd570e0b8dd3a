import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId, SignalIdSchema } from 'libs/chart-dataset/signal-id';
import { withNotifyEvents } from 'libs/event-listeners/with-events';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import {
  readExtensions,
  readRecordingExtensions,
  serviceExtenders,
  useExtensions,
  withExtensions,
  writeRecordingExtensions,
} from 'libs/service-api/api-mixins';
import { userAction } from 'libs/undohistory/index';
import { generateUUID } from 'libs/utility/uuid';
import { isChannelServiceExtension } from 'libs/varn-channels-api/built-in-extensions';
import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import type { ChannelDescriptorList } from './channel-descriptors-interfaces';
import { AddSignalToChannelAction, RemoveSignalFromChannelAction } from './signal-in-channel-actions';

/** Stored number: never change it. */
const kDescriptorVersion = 1;

export const ChannelDescriptorSchema = z.object({
  id: z.string(),
  /** Older versions knew places only. */
  key: z.string().optional(),
  signalIds: z.array(SignalIdSchema),
  _persisted: z.record(z.string(), z.unknown()).optional(),
  version: z.literal(kDescriptorVersion),
});

export type StoredChannelDescriptor = z.infer<typeof ChannelDescriptorSchema>;

export type ChannelDescriptorEvent = { type: 'signal added'; id: SignalId } | { type: 'signal removed'; id: SignalId };

class ExtensibleDescriptor extends useExtensions(() =>
  serviceExtenders(service =>
    isChannelServiceExtension(service) ? service.channelDescriptorModelProviders : undefined,
  ),
)(withExtensions()(withNotifyEvents<ChannelDescriptorEvent>()(class {}))) {}

const kToBeRead = Symbol('a descriptor whose parts are about to be read');

/**
 * One channel: the signals that a lane shows, in order. Its id is its place in its list, so it changes when channels before
 * it come or go.
 */
export class ChannelDescriptor extends ExtensibleDescriptor {
  /** Empty until the descriptor is in a list. */
  @observable accessor id = '';
  /** The same for as long as the channel lives, wherever it stands, and again when its removal is undone. */
  key = generateUUID();
  @observableRef accessor signalIds: readonly SignalId[] = [];
  descriptors: ChannelDescriptorList | undefined;

  constructor(descriptors?: ChannelDescriptorList, signalIds: readonly SignalId[] | typeof kToBeRead = []) {
    super();
    this.descriptors = descriptors;
    if (signalIds === kToBeRead) return;
    this.signalIds = signalIds;
    this.updateExtensions('model first created', this);
  }

  static read(recording: object | undefined, data: unknown, deserialize: Deserialize): ChannelDescriptor {
    const { id, key, signalIds, _persisted = {} } = ChannelDescriptorSchema.parse(data);
    const descriptor = new ChannelDescriptor(undefined, kToBeRead);
    descriptor.id = id;
    descriptor.key = key ?? descriptor.key;
    descriptor.signalIds = signalIds.map(SignalId.read);
    descriptor.persisted = (
      recording ? readRecordingExtensions(recording, _persisted, deserialize) : readExtensions(_persisted, deserialize)
    ) as typeof descriptor.persisted;
    descriptor.updateExtensions('model loaded', descriptor);
    return descriptor;
  }

  write(serialize: Serialize): StoredChannelDescriptor {
    return {
      id: this.id,
      key: this.key,
      signalIds: this.signalIds.map(id => id.write()),
      _persisted: writeRecordingExtensions(this.persisted, serialize),
      version: kDescriptorVersion,
    };
  }

  /** The same channel once more: in no list yet, with extensions of its own. */
  clone(): ChannelDescriptor {
    const copy = new ChannelDescriptor(
      undefined,
      this.signalIds.map(id => id.clone()),
    );
    copy.id = this.id;
    copy.key = this.key;
    return copy;
  }

  setDependencies(descriptors: ChannelDescriptorList): void {
    this.descriptors = descriptors;
  }
  /** For its list, which numbers its descriptors. */
  setIdForUpgrade(id: string): void {
    this.id = id;
  }

  /** Without those that the dataset does not hold. */
  signals(dataset: Pick<Dataset, 'signals'>): Signal[] {
    return this.signalIds.flatMap(id => dataset.signals.get(id) ?? []);
  }
  has(signalId: SignalId): boolean {
    return this.signalIds.some(id => id.equals(signalId));
  }

  /** Behind the others, unless it is there already. */
  add(signalId: SignalId): void {
    this.replaceSignals([], [signalId]);
  }
  remove(signalId: SignalId): void {
    this.replaceSignals([signalId], []);
  }
  @action replaceSignals(oldIds: readonly SignalId[], newIds: readonly SignalId[]): void {
    const removed = this.signalIds.filter(id => oldIds.some(old => old.equals(id)));
    const kept = this.signalIds.filter(id => !removed.includes(id));
    const added = newIds.filter(id => !kept.some(other => other.equals(id)));
    if (removed.length + added.length === 0) return;
    this.signalIds = [...kept, ...added];
    for (const id of removed) void this.emit({ type: 'signal removed', id });
    for (const id of added) void this.emit({ type: 'signal added', id });
  }
  /** By the local ids of its signals as they stood before some of them went. Those that are not among them stay behind. */
  restoreOrder(localIds: readonly string[]): void {
    const place = ({ localId }: SignalId) => (localIds.includes(localId) ? localIds.indexOf(localId) : localIds.length);
    this.signalIds = this.signalIds.toSorted((a, b) => place(a) - place(b));
  }
  /** The engine may have given the outputs of a calculation other ids. */
  copyUpdatedSignalIds(updated: readonly SignalId[]): void {
    this.signalIds = this.signalIds.map(id => updated.find(other => other.equals(id)) ?? id);
  }

  @userAction uaAdd(signal: Signal) {
    return new AddSignalToChannelAction({ recording: this.recording, inputs: { signalId: signal.id, id: this.id } });
  }
  @userAction uaRemove(signalId: SignalId) {
    return new RemoveSignalFromChannelAction({ recording: this.recording, inputs: { signalId, id: this.id } });
  }

  private get recording() {
    const recording = this.descriptors?.recording;
    if (!recording) throw new Error('channels must belong to a recording');
    return recording;
  }
}
