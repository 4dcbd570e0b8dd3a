/** Undoable changes of a recording's delta reference. Its channel is named by the channel's place. */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { type TickPosition, type TickPositionRecord, writeTickPosition } from 'libs/chart-dataset/types';
import { localise } from 'libs/localisation/localise';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, freezeActionInput, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import type { ChannelDescriptor } from 'libs/varn-channels/channel-descriptor';
import { tickPosInMonitoringBlock } from 'libs/varn-channels/recorded-data';
import { TickPositionSchema } from 'libs/zorbel-sys/zorbel-types';
import { z } from 'zod';
import type { DeltaChannel, DeltaStart } from './delta-start';
import { roundedTickPosition, tickPositionFrom } from './tick-positions';

/**
 * Without a position there was no reference before the action. A position without channelId stood
 * for all channels.
 */
const UndoDataSchema = z.object({
  position: TickPositionSchema.optional(),
  channelId: z.string().optional(),
  channelKey: z.string().optional(),
});

interface Previous {
  previousPosition: TickPositionRecord | undefined;
  previousChannel: DeltaChannel | undefined;
}

export interface SetDeltaPositionInputs extends Previous {
  position: TickPositionRecord;
  /** All channels when absent. */
  channel: ChannelDescriptor | undefined;
}

/**
 * Both actions remember the reference as it was before them, store it as undoData and put it back
 * from there. A new action gets these fields from storeInputs, a stored one from readUndoData.
 */
abstract class DeltaAction<Inputs extends Previous> extends RecordingUserActionV2<RecordingOfDataset, Inputs> {
  previousPosition: TickPosition | undefined;
  previousChannel: DeltaChannel | undefined;

  override storeInputs({ previousPosition, previousChannel }: Inputs): void {
    this.previousPosition = freezeActionInput(tickPositionFrom(previousPosition));
    this.previousChannel = previousChannel;
  }
  override write(): JsonObject {
    const { previousPosition, previousChannel } = this;
    const position = previousPosition && writeTickPosition(previousPosition);
    return { undoData: { position, channelId: previousChannel?.id, channelKey: previousChannel?.key } };
  }
  /**
   * The id decides whether there was a channel at all. The key may be missing beside it.
   */
  protected readUndoData({ position, channelId, channelKey }: z.infer<typeof UndoDataSchema>): void {
    this.previousPosition = tickPositionFrom(position);
    this.previousChannel = channelId === undefined ? undefined : { id: channelId, key: channelKey };
  }
  getActionType() {
    return ActionType.Metadata;
  }

  /**
   * Looked up at each use, so an action read from storage works as soon as it has been given its
   * recording.
   */
  protected get delta(): DeltaStart {
    return this.getRecording().dataset.deltaStart as DeltaStart;
  }
  /**
   * Does nothing when there was no reference before. An action that set the first one has to clear
   * it instead.
   */
  protected restorePrevious(): void {
    if (this.previousPosition) this.delta.setPosition(this.previousPosition, this.previousChannel);
  }
}

/**
 * The id is written into stored histories as _typeId_ and leads back to this class when they are
 * read, so changing it would cut off stored actions.
 */
@userActionClass('c6b0f1d4-8e27-4f3a-9d52-1a7be3604c98', 'Set delta reference')
export class SetDeltaPositionAction extends DeltaAction<SetDeltaPositionInputs> {
  /**
   * The arguments are a pair of position and channel, with null for all channels, as in [{
   * blockIndex: 0, offsetInBlock: 40 }, { id: '2' }].
   */
  private static readonly stored = z.object({
    argsRecovery: z.tuple([TickPositionSchema, z.object({ id: z.string() }).nullable()]),
    undoData: UndoDataSchema,
  });
  /**
   * Holds until storeInputs or read puts the real position here.
   */
  position: TickPosition = roundedTickPosition({ blockIndex: 0, offsetInBlock: 0 });
  channelId: string | undefined;

  override storeInputs(inputs: SetDeltaPositionInputs): void {
    super.storeInputs(inputs);
    // Drops come from pixels. The trackers on the traces know whole ticks only.
    this.position = roundedTickPosition(inputs.position);
    this.channelId = inputs.channel?.id;
  }
  override write(): JsonObject {
    // Null and not undefined, as the pair is stored as JSON and the schema asks for null.
    const channel = this.channelId === undefined ? null : { id: this.channelId };
    return { argsRecovery: [writeTickPosition(this.position), channel], ...super.write() };
  }
  override read(...[data, deserialize]: Parameters<DeltaAction<SetDeltaPositionInputs>['read']>): void {
    super.read(data, deserialize);
    // Parsing throws on a record of another shape, before position and channel are touched.
    const { argsRecovery, undoData } = SetDeltaPositionAction.stored.parse(data);
    const [position, channel] = argsRecovery;
    this.position = roundedTickPosition(position);
    this.channelId = channel?.id;
    this.readUndoData(undoData);
  }

  /**
   * Judged by where the reference goes, not by where it was.
   */
  override get isOnMonitoredData(): boolean {
    return tickPosInMonitoringBlock(this.position, this.getRecording().dataset);
  }
  override get changedPlace(): TickPosition {
    return this.position;
  }
  /**
   * Ids count from 0 and users from 1, so id '1' reads as channel 2.
   */
  getDescriptions() {
    return {
      short: localise('delta.set-position.short-description', 'Set delta reference'),
      long:
        this.channelId === undefined
          ? localise('delta.set-position.long-description.all-channels', 'Within all channels')
          : localise(
              'delta.set-position.long-description.single-channel',
              'Within channel ${0}',
              Number(this.channelId) + 1,
            ),
    };
  }
  do(): void {
    const { channelId } = this;
    this.delta.setPosition(this.position, channelId === undefined ? undefined : { id: channelId });
  }
  /**
   * Without a previous position this action set the first reference, so undoing it means having
   * none.
   */
  undo(): void {
    if (this.previousPosition) this.restorePrevious();
    else this.delta.clear();
  }
  /**
   * A run of moves in one recording becomes one step: the older action takes over the newest
   * position and channel but keeps its own previous state. After moves to 10, 20 and 30, undo
   * returns to what stood before 10.
   */
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: SetDeltaPositionAction) => newer.recordingId === this.recordingId,
      updateToLatestState: ({ position, channelId }: SetDeltaPositionAction) => {
        // A copy, so that the two actions do not share one position object.
        this.position = position.clone();
        this.channelId = channelId;
      },
    };
  }
}

/**
 * Needs no arguments, as what it cleared is in undoData. Its id has to stay for stored histories,
 * like that of the other action.
 */
@userActionClass('5e93a7c2-40bd-4d18-b6f1-e28c05d97a3b', 'Clear delta reference')
export class ClearDeltaAction extends DeltaAction<Previous> {
  private static readonly stored = z.object({ undoData: UndoDataSchema });

  override read(...[data, deserialize]: Parameters<DeltaAction<Previous>['read']>): void {
    super.read(data, deserialize);
    this.readUndoData(ClearDeltaAction.stored.parse(data).undoData);
  }
  /**
   * It has no position of its own to check, so the reference itself is asked.
   */
  override get isOnMonitoredData(): boolean {
    return this.delta.isOnMonitoredData;
  }
  getDescriptions() {
    return { short: localise('delta.clear.description', 'Clear delta reference'), long: '' };
  }
  do(): void {
    this.delta.clear();
  }
  undo(): void {
    this.restorePrevious();
  }
}
