/** Undoable changes of which signals a channel shows. */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { SignalId, SignalIdSchema } from 'libs/chart-dataset/signal-id';
import { localise } from 'libs/localisation/localise';
import type { Deserialize } from 'libs/persistence/load';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { z } from 'zod';
import { getSignalTitle } from './channel-titles';
import { getChartView, requireChartView } from './chart-view-access';
import { type KeptScales, KeptScalesSchema, keepScales, restoreScales } from './kept-scale';

interface Inputs {
  signalId: SignalId;
  /** Of the channel. */
  id: string;
}

/**
 * What adding and hiding have in common. storeInputs has to run before do, since it records how
 * the channel was: whether the change was already made, the order of the signals and the scales.
 * Undo gives these back through changeBack and restoreScales.
 */
abstract class SignalInChannelAction extends RecordingUserActionV2<RecordingOfDataset, Inputs> {
  signalId = new SignalId();
  id = '';
  /** The channel was as the action makes it, so that there is nothing to undo. */
  changesNothing = false;
  /** The channel's signals by their local ids. */
  protected order: readonly string[] = [];
  private scales: KeptScales = {};

  /**
   * Gets whether the channel held the signal before the action, and tells whether that is already
   * the state the action leads to.
   */
  protected abstract isDone(holdsSignal: boolean): boolean;
  protected abstract changeBack(): void;

  override storeInputs({ signalId, id }: Inputs): void {
    this.signalId = signalId.clone();
    this.id = id;
    // A missing view or channel is no error here: changesNothing becomes false and the order
    // empty. The descriptor getter, which do and undo go through, insists on both.
    const descriptor = getChartView(this.getRecording())?.channelDescriptors.get(id);
    // For a signal that the channel already holds, adding gives true here, and undo then leaves
    // the signal where it was instead of removing it.
    this.changesNothing = descriptor !== undefined && this.isDone(descriptor.has(signalId));
    this.order = descriptor?.signalIds.map(({ localId }) => localId) ?? [];
    this.scales = keepScales(this.getRecording(), [id]);
  }
  override write(): JsonObject {
    // False is written as undefined, which JSON leaves out. The schema takes the field as
    // optional, and an action read without it counts as one that changed something.
    const changesNothing = this.changesNothing || undefined;
    const { signalId, id, order, scales } = this;
    return { signalId: signalId.write(), id, changesNothing, order: [...order], scales };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    // The signal id is taken out because it has to become a SignalId again, while the other fields
    // can be assigned as parsed. Those absent from the data keep their initial values, such as an
    // empty order.
    const { signalId, ...others } = AddSignalToChannelActionSchema.parse(data);
    Object.assign(this, { signalId: SignalId.read(signalId), ...others });
  }

  getActionType() {
    return ActionType.Data;
  }
  protected get quotedSignal(): string {
    return `'${getSignalTitle(this.signalId, this.getRecording().dataset.signals)}'`;
  }

  undo(): void {
    if (this.changesNothing) return;
    this.changeBack();
    restoreScales(this.getRecording(), this.scales);
  }

  protected add(): void {
    this.descriptor.add(this.datasetsId);
  }
  protected remove(): void {
    this.descriptor.remove(this.datasetsId);
  }

  /**
   * Looked up by id at each use, so an action read from storage needs no more than the id to find
   * its channel.
   */
  protected get descriptor() {
    const { channelDescriptors } = requireChartView(this.getRecording());
    return requireExists(channelDescriptors.get(this.id), 'Unable to find descriptor from channel-descriptor-actions');
  }
  /** The instance that hears from the engine. */
  private get datasetsId(): SignalId {
    // The stored id may be a copy, so it serves only to find the dataset's signal, whose own id
    // goes to the descriptor.
    return requireExists(this.getRecording().dataset.signals.get(this.signalId)).id;
  }
}

export const AddSignalToChannelActionSchema = z.object({
  signalId: SignalIdSchema,
  id: z.string(),
  changesNothing: z.boolean().optional(),
  order: z.array(z.string()).optional(),
  scales: KeptScalesSchema.optional(),
});
/**
 * Both actions store the same fields, and the shared read parses either of them with the one
 * schema above.
 */
export const RemoveSignalFromChannelActionSchema = AddSignalToChannelActionSchema;

@userActionClass('8c0f3a52-6d1e-4c57-9a43-2f7de0a91b64', 'Add signal to channel')
export class AddSignalToChannelAction extends SignalInChannelAction {
  protected isDone(holdsSignal: boolean): boolean {
    return holdsSignal;
  }
  getDescriptions() {
    return {
      short: localise('channel-descriptor-actions.add-signal.shortdesc', 'Add signal to channel'),
      long: localise('channel-descriptor-actions.add-signal.longdesc', '${0}', this.quotedSignal),
    };
  }
  do(): void {
    this.add();
  }
  protected changeBack(): void {
    this.remove();
  }
}

@userActionClass('b3e6d1c8-0f2a-4b9d-8e75-91c4a6f03d27', 'Hide signal from channel')
export class RemoveSignalFromChannelAction extends SignalInChannelAction {
  protected isDone(holdsSignal: boolean): boolean {
    return !holdsSignal;
  }
  getDescriptions() {
    return {
      short: localise('channel-descriptor-actions.hide-signal.shortdesc', 'Hide signal from channel'),
      long: localise('channel-descriptor-actions.hide-signal.longdesc', '${0}', this.quotedSignal),
    };
  }
  do(): void {
    this.remove();
  }
  protected changeBack(): void {
    this.add();
    // Adding takes only the id and cannot know where the signal stood. If b was hidden from a, b,
    // c, the recorded order still has b in the middle, and it can be applied only once b is back.
    this.descriptor.restoreOrder(this.order);
  }
}
