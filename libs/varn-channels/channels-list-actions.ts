/** Undoable changes of which channels a recording's chart has. Channels are named by their places. */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId, SignalIdSchema } from 'libs/chart-dataset/signal-id';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { serializable } from 'libs/serialiser/serializable';
import {
  ActionType,
  persistableUserAction,
  RecordingUserAction,
  RecordingUserActionV2,
  userActionClass,
} from 'libs/undohistory/index';
import { z } from 'zod';
import { ChannelDescriptor } from './channel-descriptor';
import { kChannelLimitMax } from './channels-constants';
import { getChartView, requireChartView } from './chart-view-access';
import { type KeptScales, KeptScalesSchema, keepScales, restoreScales } from './kept-scale';

const channelsOf = (recording: RecordingOfDataset) => requireChartView(recording).channelDescriptors;
/**
 * Indices count from 0 in the code and from 1 in descriptions: index 0 reads "at index 1".
 */
const place = (index: number) => `at index ${index + 1}`;

@persistableUserAction('AddChannelAction')
export class AddChannelAction extends RecordingUserAction<RecordingOfDataset, { index: number }> {
  @serializable accessor index = 0;

  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Add empty channel', long: place(this.index) };
  }
  do(): void {
    channelsOf(this.getRecording()).addEmpty(this.index);
  }
  /**
   * Takes out whatever stands at that place, so changes made after `do` have to be undone first.
   */
  undo(): void {
    channelsOf(this.getRecording()).removeAt(this.index);
  }
}

@userActionClass('2a6f9d07-5b34-4e1a-b8c2-7d0e4f93a615', 'Remove channel')
export class RemoveChannelAction extends RecordingUserActionV2<
  RecordingOfDataset,
  { channel: ChannelDescriptor; index: number }
> {
  /**
   * `channel` is not checked here because `ChannelDescriptor.read` takes it apart. A record
   * without `scales` is read as one that has none to restore.
   */
  private static readonly stored = z.object({
    index: z.number(),
    channel: z.unknown(),
    scales: KeptScalesSchema.optional(),
  });
  index = 0;
  /** As it was. */
  channel = new ChannelDescriptor();
  private scales: KeptScales = {};

  override storeInputs({ channel, index }: { channel: ChannelDescriptor; index: number }): void {
    this.index = index;
    this.channel = channel.clone();
    // Has to run before `do`, while the lane is still there. Lanes go by their place written as
    // text, so index 2 is asked for as "2".
    this.scales = keepScales(this.getRecording(), [String(index)]);
  }
  override write(serialize: Serialize): JsonObject {
    return { index: this.index, channel: this.channel.write(serialize), scales: this.scales };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const { index, channel, scales = {} } = RemoveChannelAction.stored.parse(data);
    this.index = index;
    this.scales = scales;
    this.channel = ChannelDescriptor.read(undefined, channel, deserialize);
  }

  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Remove channel', long: place(this.index) };
  }
  do(): void {
    const channels = channelsOf(this.getRecording());
    // Copied again before each removal, so that a redo keeps the channel as it stands then. If
    // there is none at this index, the earlier copy remains.
    this.channel = channels.all[this.index]?.clone() ?? this.channel;
    channels.removeAt(this.index);
  }
  undo(): void {
    addCopy(this.getRecording(), this.channel, this.index);
    // Comes after the channel, since the scales belong to the lane at its place.
    restoreScales(this.getRecording(), this.scales);
  }
}

interface MoveInputs {
  signal: Signal;
  from: number;
  to: number;
}

/**
 * `do` is a single move. The stored state is what a move back could not recover: whether the
 * target held the signal before, the order in the channel it left, and the scales of both lanes.
 */
@userActionClass('e94b0c5d-37a8-4f62-8d1b-c05a62e7f938', 'Move signal between channels')
export class MoveSignalBetweenChannelsAction extends RecordingUserActionV2<RecordingOfDataset, MoveInputs> {
  private static readonly stored = z.object({
    signalId: SignalIdSchema,
    from: z.number(),
    to: z.number(),
    wasInBoth: z.boolean().optional(),
    order: z.array(z.string()).optional(),
    scales: KeptScalesSchema.optional(),
  });
  signalId = new SignalId();
  from = 0;
  to = 0;
  /** The channel that it goes to had the signal already, and keeps it. */
  wasInBoth = false;
  /** The signals of the channel that it leaves, by their local ids. */
  private order: readonly string[] = [];
  /** Of both channels. */
  private scales: KeptScales = {};
  /** For the description alone. */
  private signalName = '';

  override storeInputs({ signal, from, to }: MoveInputs): void {
    this.signalId = signal.id.clone();
    this.signalName = signal.displayName;
    this.from = from;
    this.to = to;
    const channels = getChartView(this.getRecording())?.channelDescriptors;
    // Needs the state before the move. A signal in channels 0 and 2 that goes from 0 to 2 gives
    // true. A drop on its own channel gives false, although that channel has the signal, so `undo`
    // treats it as a plain move. Without a chart view it is false too.
    this.wasInBoth = from !== to && (channels?.all[to]?.has(signal.id) ?? false);
    this.order = channels?.all[from]?.signalIds.map(({ localId }) => localId) ?? [];
    this.scales = keepScales(this.getRecording(), [String(from), String(to)]);
  }
  override write(): JsonObject {
    const { signalId, from, to, wasInBoth, order, scales } = this;
    return { signalId: signalId.write(), from, to, wasInBoth: wasInBoth || undefined, order: [...order], scales };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const { signalId, ...others } = MoveSignalBetweenChannelsAction.stored.parse(data);
    // Assigns by name, so the keys of `stored` must match the fields. `signalId` is apart because
    // the plain record has to become a `SignalId` again.
    Object.assign(this, { signalId: SignalId.read(signalId), ...others });
  }

  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    const { subjects, signals } = this.getRecording().dataset;
    // The subject is named only where the dataset has several, and is left out if the signal is
    // not found. Indices 0 and 2 read "from Channel 1 to 3".
    const signal = subjects.multiSubject ? signals.get(this.signalId) : undefined;
    const ofSubject = signal ? ` in subject '${signal.subject.displayName}'` : '';
    const long = `'${this.signalName}'${ofSubject} from Channel ${this.from + 1} to ${this.to + 1}`;
    return { short: 'Drag drop signal between channels', long };
  }
  do(): void {
    channelsOf(this.getRecording()).moveSignal(this.datasetsId, this.from, this.to);
  }
  undo(): void {
    const channels = channelsOf(this.getRecording());
    // Where the target had the signal before, a move back would take it away there, so it is only
    // added again to the channel that it left.
    if (this.wasInBoth) channels.all[this.from]?.add(this.datasetsId);
    else channels.moveSignal(this.datasetsId, this.to, this.from);
    // The signal may come back at another place among its neighbours, so the order is restored
    // once it is in.
    channels.all[this.from]?.restoreOrder(this.order);
    restoreScales(this.getRecording(), this.scales);
  }

  /** The instance that hears from the engine, while there is one. */
  private get datasetsId(): SignalId {
    // `signalId` is a clone or was read from a record, so it is another object than the dataset's
    // own id. Where the dataset lacks the signal, the kept id serves.
    return this.getRecording().dataset.signals.get(this.signalId)?.id ?? this.signalId;
  }
}

/**
 * A larger number is undone by setting the old one, a smaller one by adding the kept copies again.
 */
@userActionClass('71d8e2b3-c4f6-4a09-95be-3f1c8d70a2e4', 'Set number of channels')
export class SetNumberOfChannelsAction extends RecordingUserActionV2<RecordingOfDataset, { setNumOfChannels: number }> {
  private static readonly stored = z.object({
    setNumOfChannels: z.number(),
    currentNumOfChannels: z.number(),
    removedChannelDescriptors: z.array(z.unknown()),
    scales: KeptScalesSchema.optional(),
  });
  setNumOfChannels = 0;
  currentNumOfChannels = 0;
  removedChannelDescriptors: readonly ChannelDescriptor[] = [];
  private scales: KeptScales = {};

  override storeInputs({ setNumOfChannels }: { setNumOfChannels: number }): void {
    const { all } = channelsOf(this.getRecording());
    this.setNumOfChannels = setNumOfChannels;
    this.currentNumOfChannels = all.length;
    this.keepRemoved();
    const removed = all.slice(setNumOfChannels).map(({ id }) => id);
    this.scales = keepScales(this.getRecording(), removed);
  }
  private keepRemoved(): void {
    const { all } = channelsOf(this.getRecording());
    // Relies on `setNumOfChannels` being set already. Going from 5 channels to 3 keeps copies of
    // those at indices 3 and 4; when the number grows, the slice is empty.
    this.removedChannelDescriptors = all.slice(this.setNumOfChannels).map(descriptor => descriptor.clone());
  }
  override write(serialize: Serialize): JsonObject {
    return {
      setNumOfChannels: this.setNumOfChannels,
      currentNumOfChannels: this.currentNumOfChannels,
      removedChannelDescriptors: this.removedChannelDescriptors.map(descriptor => descriptor.write(serialize)),
      scales: this.scales,
    };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const { removedChannelDescriptors, ...others } = SetNumberOfChannelsAction.stored.parse(data);
    Object.assign(this, others);
    this.removedChannelDescriptors = removedChannelDescriptors.map(record =>
      ChannelDescriptor.read(undefined, record, deserialize),
    );
  }

  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Set number of channels', long: `from ${this.currentNumOfChannels} to ${this.setNumOfChannels}` };
  }
  do(): void {
    // Has to come before the cut, and runs on a redo too, so the copies show the channels as they
    // are then.
    this.keepRemoved();
    // Only the number that is applied is capped: a request for 600 makes 500, while the field and
    // the description still say 600.
    channelsOf(this.getRecording()).setNumberOfChannels(Math.min(this.setNumOfChannels, kChannelLimitMax));
  }
  undo(): void {
    // From 3 to 5, the number goes back to 3 and the loop below has nothing to add. From 5 to 3,
    // this is skipped and the two copies are added in their old order.
    if (this.setNumOfChannels >= this.currentNumOfChannels) {
      channelsOf(this.getRecording()).setNumberOfChannels(this.currentNumOfChannels);
    }
    for (const descriptor of this.removedChannelDescriptors) addCopy(this.getRecording(), descriptor);
    restoreScales(this.getRecording(), this.scales);
  }
}

/** The action keeps the original, which may be needed again. */
function addCopy(recording: RecordingOfDataset, descriptor: ChannelDescriptor, atIndex?: number): void {
  const channels = channelsOf(recording);
  const copy = descriptor.clone();
  // Tied to the list before it joins, as a lane may be made for the channel as soon as it is
  // added.
  copy.setDependencies(channels);
  channels.add(copy, atIndex);
}
