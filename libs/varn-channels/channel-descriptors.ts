/*
 * Holds the ordered channels of a recording, tells listeners of changes, and stores and reads the
 * list. Adding and removing replace the whole array and number the channels by place, while the
 * undoable methods just build actions for the history. ChannelsOfRecording does this work, and
 * ChannelDescriptors adds extensions, storage and the life cycle. A list that was read is
 * incomplete until onLoad gives it the recording, subscribes it to dataset and devices, and joins
 * its channels to it. Clearing all devices saves the channels beforehand, and its undo rebuilds
 * them where they differ.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId, SignalIdSchema } from 'libs/chart-dataset/signal-id';
import { kClearAllDevicesActionId } from 'libs/device-manager/device-manager-interfaces';
import { EventSource, type Listener } from 'libs/event-listeners/event-listeners';
import { createDeserialize, type Deserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize, type Serialize } from 'libs/persistence/save';
import {
  ExtensionsSchema,
  readRecordingExtensions,
  useExtensionsFromServices,
  withExtensions,
  writeRecordingExtensions,
} from 'libs/service-api/api-mixins';
import { actionExtender } from 'libs/undohistory/action-extender';
import { userAction } from 'libs/undohistory/index';
import { kChannelSignalCalculationsExtension } from 'libs/varn-channels-api/built-in-extensions';
import { action } from 'mobx';
import { z } from 'zod';
import { ChannelDescriptor, type StoredChannelDescriptor } from './channel-descriptor';
import { ChannelDescriptorsBase } from './channel-descriptors-base';
import type { ChannelDescriptorsEvent } from './channel-descriptors-interfaces';
import {
  AddChannelAction,
  MoveSignalBetweenChannelsAction,
  RemoveChannelAction,
  SetNumberOfChannelsAction,
} from './channels-list-actions';
import { getChartView } from './chart-view-access';
import { KeptScalesSchema, keepScales, restoreScales } from './kept-scale';

/** Stored numbers: never change one. */
export enum ChannelDescriptorsVersions {
  First = 1,
  UseReadWrite = 2,
}

/**
 * The channels stay unchecked here, since ChannelDescriptor.read parses each one. Older data must
 * pass through upgrade first, because the literal refuses its version.
 */
const ChannelDescriptorsSchema = ExtensionsSchema.extend({
  all: z.array(z.unknown()),
  version: z.literal(ChannelDescriptorsVersions.UseReadWrite),
});

const isSameList = (some: readonly ChannelDescriptor[], others: readonly ChannelDescriptor[]): boolean =>
  some.length === others.length && some.every((one, place) => isSame(one, others[place]));

/** With the same signals and extensions; the engine may have given the signals other ids. */
function isSame(one: ChannelDescriptor, other: ChannelDescriptor | undefined): boolean {
  const partsOf = (descriptor: ChannelDescriptor) => {
    const { signalIds, ...parts } = descriptor.write(createSerialize(new PersistenceContextImpl()));
    // The count has to be compared as well: the check below walks through the signals of one
    // channel only, so [0] would otherwise equal [0, 1].
    return JSON.stringify({ ...parts, numSignals: signalIds.length });
  };
  if (!other || partsOf(one) !== partsOf(other)) return false;
  return one.signalIds.every((id, place) => other.signalIds[place]?.equals(id));
}

interface StoredChannelDescriptors {
  _persisted: Record<string, unknown>;
  all: StoredChannelDescriptor[];
  version: ChannelDescriptorsVersions.UseReadWrite;
}

class ChannelsOfRecording extends ChannelDescriptorsBase {
  recording: RecordingOfDataset;
  private readonly source = new EventSource<ChannelDescriptorsEvent>();

  /** One channel for each signal that has one of the names, in the order of the names. */
  constructor(recording: RecordingOfDataset, signalNames: 'all signals' | readonly string[] = []) {
    super();
    this.recording = recording;
    if (signalNames.length === 0) return; // a recording that is being read has no dataset yet
    const { signals } = this.dataset;
    const names = signalNames === 'all signals' ? signals.all.map(({ displayName }) => displayName) : signalNames;
    // The Set keeps signals with one name from getting channels twice: ECG, Respiration, ECG
    // becomes two names, and the first finds both of its signals. Their channels then stand
    // together, in the order 0, 2, 1.
    this.appendChannelPerSignal([...new Set(names)].flatMap(name => signals.findAll(name).map(({ id }) => id)));
  }

  get dataset(): Dataset {
    return this.recording.dataset;
  }

  register(listener: Listener<ChannelDescriptorsEvent>): void {
    this.source.register(listener);
  }
  unregister(listener: Listener<ChannelDescriptorsEvent>): void {
    this.source.unregister(listener);
  }
  /**
   * The change does not wait for the promise of its listeners, and a rejection ends in the
   * console.
   */
  private tell(event: ChannelDescriptorsEvent): void {
    this.source.notify(event).catch(error => console.error('A listener failed', error));
  }

  /**
   * Callers see to it that the descriptor knows its list, as addEmpty and replaceAll do. The place
   * told is looked up afterwards because toSpliced clamps: index 9 in a list of four puts the
   * channel at 4, and 4 is what listeners must hear.
   */
  @action add(descriptor: ChannelDescriptor, atIndex = this.all.length): void {
    this.setAll(this.all.toSpliced(atIndex, 0, descriptor));
    this.tell({ type: 'channel descriptor added', atIndex: this.all.indexOf(descriptor) });
  }
  /**
   * Listeners are told first, so they can still look up the channel at its index. Removing 1 of
   * four then turns channels 2 and 3 into 1 and 2.
   */
  @action removeAt(index: number): void {
    this.tell({ type: 'channel descriptor removed', atIndex: index });
    this.setAll(this.all.toSpliced(index, 1));
  }
  removeFromEnd(): void {
    this.removeAt(this.all.length - 1);
  }
  /**
   * Channels come and go at the end, one event each: from 4 to 2, channel 3 goes and then 2. A
   * negative count empties the list; without the Math.max the second loop would never end, as no
   * length falls below 0.
   */
  @action setNumberOfChannels(count: number): void {
    while (this.all.length < count) this.addEmpty();
    while (this.all.length > Math.max(0, count)) this.removeFromEnd();
  }
  /**
   * Goes through replaceAll, so that listeners hear of the clearing. It is told for a list without
   * channels too, since every holds for an empty array.
   */
  override clearUnneededEmptyChannels(): void {
    if (this.all.every(({ signalIds }) => signalIds.length === 0)) this.replaceAll([]);
  }
  /**
   * The old channels are still in the list when the clearing is told. The new ones follow one by
   * one, each joined to the list before its event and numbered afresh.
   */
  @action protected replaceAll(descriptors: readonly ChannelDescriptor[]): void {
    this.tell({ type: 'clear all channels' });
    this.all = [];
    for (const descriptor of descriptors) {
      descriptor.setDependencies(this);
      this.add(descriptor);
    }
  }

  /** Lanes, selections and stored actions name a channel by its place. */
  private setAll(descriptors: readonly ChannelDescriptor[]): void {
    descriptors.forEach((descriptor, index) => {
      descriptor.setIdForUpgrade(String(index));
    });
    this.all = descriptors;
  }

  findAllWithSignal(signalId: SignalId): ChannelDescriptor[] {
    return this.all.filter(descriptor => descriptor.has(signalId));
  }

  @userAction uaAdd(atIndex = this.all.length) {
    return new AddChannelAction(this.recording, { index: atIndex });
  }
  @userAction uaRemoveAt(channel: ChannelDescriptor, index: number) {
    return new RemoveChannelAction({ recording: this.recording, inputs: { channel, index } });
  }
  @userAction uaSetNumberOfChannels(setNumOfChannels: number) {
    return new SetNumberOfChannelsAction({ recording: this.recording, inputs: { setNumOfChannels } });
  }
  @userAction uaMoveSignal(signal: Signal, from: ChannelDescriptor, to: ChannelDescriptor) {
    // Places instead of descriptors, so that the action can be stored. A channel that is not in
    // the list gives -1.
    const inputs = { signal, from: this.all.indexOf(from), to: this.all.indexOf(to) };
    return new MoveSignalBetweenChannelsAction({ recording: this.recording, inputs });
  }
}

interface UpgradesRecordings {
  upgradeLegacyRecordings(descriptors: ChannelDescriptors): void;
}

/**
 * The channels of a recording's chart, whose ids are their places. They change through undoable actions, and with the signals
 * that the recording's devices give. Listeners hear of each change.
 */
export class ChannelDescriptors extends useExtensionsFromServices(service => service.channelDescriptorsModelProviders)(
  withExtensions()(ChannelsOfRecording),
) {
  private stopFollowingDevices: (() => void) | undefined;

  /**
   * Without names the constructor returns before it needs the dataset. The channels are assigned
   * directly, so no events are told and the stored ids stay. They do not know their list until
   * init joins them, and until then their undoable methods throw.
   */
  static read(recording: RecordingOfDataset, data: unknown, deserialize: Deserialize): ChannelDescriptors {
    const { _persisted, all } = ChannelDescriptorsSchema.parse(upgrade(data));
    const descriptors = new ChannelDescriptors(recording);
    descriptors.persisted = readRecordingExtensions(recording, _persisted, deserialize) as typeof descriptors.persisted;
    descriptors.all = all.map(record => ChannelDescriptor.read(recording, record, deserialize));
    descriptors.updateExtensions('model loaded', descriptors);
    return descriptors;
  }

  write(serialize: Serialize): StoredChannelDescriptors {
    return {
      _persisted: writeRecordingExtensions(this.persisted, serialize),
      all: this.all.map(descriptor => descriptor.write(serialize)),
      version: ChannelDescriptorsVersions.UseReadWrite,
    };
  }

  /** By their numbers, in the order of the inputs that feed them. */
  private get fedSignals(): number[] {
    const { deviceProxies = [] } = this.dataset.deviceManagerRef ?? {};
    return deviceProxies.flatMap(({ recordedSignalIndices }) => recordedSignalIndices);
  }

  /** Removing all devices takes the lanes along; its undo puts them back as they were. */
  private followDevices(): void {
    // init may run more than once, and a second subscription would restore the channels twice.
    this.stopFollowingDevices?.();
    const { deviceManager } = this.recording;
    if (!deviceManager) return;
    this.stopFollowingDevices = actionExtender.registerSubscriber(deviceManager, {
      actionUuid: kClearAllDevicesActionId,
      persistenceKey: 'ChannelDescriptors',
      schema: z.object({
        all: z.array(z.unknown()),
        signals: z.array(SignalIdSchema).optional(),
        fed: z.array(z.number()).optional(),
        scales: KeptScalesSchema.optional(),
      }),
      provideStateBeforeDo: async () => {
        // The one wait comes first, so the signals, channels and scales below are all read at the
        // same moment.
        await getChartView(this.recording)?.main.completeAutoscale();
        const serialize = createSerialize(new PersistenceContextImpl());
        const signals = this.dataset.signals.ids.map(id => id.write());
        const places = this.all.map(({ id }) => id);
        const scales = keepScales(this.recording, places);
        return { all: this.all.map(descriptor => descriptor.write(serialize)), signals, fed: this.fedSignals, scales };
      },
      postUndo: ({ all, signals, fed = [], scales = {} }) => {
        if (signals?.length === 0) return; // the lanes were waiting for some
        const deserialize = createDeserialize(new PersistenceContextImpl());
        const { fedSignals } = this;
        // An input whose signal another device has recorded since then feeds another one now.
        const follow = (id: SignalId) => {
          // Finds the input by its position: with 0, 1, 2 fed before and 3, 1, 2 now, signal 0
          // becomes the one that input 3 feeds. Zero is a valid number, hence the comparison with
          // undefined. A signal without a recorded index, or whose input is not found, keeps its
          // id.
          const now = fedSignals[fed.indexOf(id.recordedIndex ?? -1)];
          return (now !== undefined && this.dataset.signals.ofInput(now)?.id) || id;
        };
        const former = all.map(record => ChannelDescriptor.read(this.recording, record, deserialize));
        for (const descriptor of former) descriptor.signalIds = descriptor.signalIds.map(follow);
        // What that device has recorded stays in the chart.
        const known = signals?.map(record => follow(SignalId.read(record)));
        // A channel counts as newer when at least one of its signals was not there before. If the
        // state has no signals, known is undefined and no channel counts.
        const newer = this.all.filter(({ signalIds }) => signalIds.some(id => known?.every(one => !one.equals(id))));
        // Equal lists are left alone, which spares the lanes a clearing. Newer channels go behind
        // the former ones, so the places under which the scales were kept still fit.
        if (newer.length > 0 || !isSameList(former, this.all)) this.replaceAll([...former, ...newer]);
        restoreScales(this.recording, scales);
      },
    });
  }

  /**
   * The recording must be set before, because the dataset and the device manager are reached
   * through it.
   */
  init(): void {
    this.registerWithDataset();
    this.followDevices();
    this.joinAll();
  }
  onCreate(recording: RecordingOfDataset): void {
    this.recording = recording;
    this.init();
    this.updateExtensions('model first created', this);
  }
  onLoad(recording: RecordingOfDataset): void {
    this.recording = recording;
    this.init();
    this.updateExtensions('model upgraded', this);
  }
  /** The whole recording has been read. */
  runPostDeserializationUpgrades(recording: RecordingOfDataset): void {
    this.recording = recording;
    if (!this.hasExtension(kChannelSignalCalculationsExtension)) return;
    this.accessExtension<Partial<UpgradesRecordings>>(kChannelSignalCalculationsExtension).upgradeLegacyRecordings?.(
      this,
    );
  }
  override dispose(): void {
    // Both subscriptions end before the base class is disposed. Either may never have begun, which
    // does no harm.
    this.stopFollowingDevices?.();
    this.unregisterWithDataset();
    super.dispose();
  }
}

/** The first version had its members in a state of their own. */
function upgrade(data: unknown): unknown {
  // The new version is written after the spread, so it wins over one inside the state. Data with
  // another number passes unchanged, and the schema then accepts or refuses it.
  const { state, version } = data as { state?: object; version?: number };
  return version === ChannelDescriptorsVersions.First
    ? { ...state, version: ChannelDescriptorsVersions.UseReadWrite }
    : data;
}
