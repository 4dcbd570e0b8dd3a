/*
 * Deletes a calculation as one step of the undo history. storeInputs() records everything that the
 * removal destroys: the definition, the place among the calculations, the channels that showed
 * each signal, their order, the regions and the looks. do() removes the calculation. undo() builds
 * it again under its old id, applies it to one channel, then spreads its signals over the recorded
 * channels and puts the regions back. The order matters, as each of these steps needs the signals
 * that the one before has brought back.
 */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId, SignalIdSchema } from 'libs/chart-dataset/signal-id';
import { NamesAroundAction, NamesAroundActionSchema } from 'libs/chart-dataset/signal-names';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { defineSignalCalculation, editSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { CustomizableCalculationDefinition } from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import type { ChannelDescriptors } from 'libs/varn-channels/channel-descriptors';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { RegionsOfSignals, RegionsOfSignalsSchema } from 'libs/varn-regions/regions-of-signals';
import { z } from 'zod';
import type { AppliedCalculation } from './applied-calculation';
import { appliedCalculationsOfChart } from './applied-calculations-of-chart';
import { ApplyOperationSchema, PersistApplyCalcOperation } from './apply-operation';
import { getCalculationTitle } from './calculation-title';
import { looksOf, restoreLooks, type SignalLooks, SignalLooksSchema } from './signal-looks';

/**
 * Live objects that only storeInputs() sees; everything kept from them is copied or reduced to
 * ids, so that the action can be saved.
 */
interface Inputs {
  signalCalculation: SignalCalculation;
  appliedCalc: AppliedCalculation;
}

/** Stored numbers: never change one. */
export enum DeleteAppliedSignalCalculationVersions {
  /** The names that users gave were kept on the ids of the signals. */
  First = 1,
  RequestedName = 2,
}

const SignalsByIdSchema = z.record(z.string(), z.array(SignalIdSchema));

/**
 * Fields marked optional may be absent from a stored action. The fields of the regions lie at the
 * top level beside the others, not in an object of their own.
 */
const StoredSchema = z.object({
  persistedOriginalOperation: ApplyOperationSchema,
  definition: z.unknown(),
  signalCalculationId: z.string(),
  names: NamesAroundActionSchema.optional(),
  channelToOutputSignalMap: SignalsByIdSchema,
  channelOrders: z.record(z.string(), z.array(z.string())).optional(),
  ...RegionsOfSignalsSchema.shape,
  signalLooks: SignalLooksSchema.optional(),
  position: z.number().optional(),
  deleteAppliedSignalCalculationVersion: z.enum(DeleteAppliedSignalCalculationVersions),
});

type SignalsById = ReadonlyMap<string, readonly SignalId[]>;

/**
 * A Map has no JSON form, so it is stored as an object keyed by channel id. The order of the keys
 * counts, because reapply() falls back on the first channel.
 */
const writeMap = (map: SignalsById): z.infer<typeof SignalsByIdSchema> =>
  Object.fromEntries([...map].map(([key, ids]) => [key, ids.map(id => id.write())]));
const readMap = (record: z.infer<typeof SignalsByIdSchema>): SignalsById =>
  new Map(Object.entries(record).map(([key, ids]) => [key, ids.map(SignalId.read)]));

/** Removes a calculation with its signals. It keeps where they were shown, so that an undo puts every one back. */
@userActionClass('a1f4f7b3-62ce-4f1c-8f0a-6d3b9f2e7c15', 'Delete signal calculation')
export class DeleteAppliedSignalCalculationAction extends RecordingUserActionV2<RecordingOfDataset, Inputs> {
  persistedOriginalOperation = new PersistApplyCalcOperation();
  definition: CalculationDefinition | undefined;
  signalCalculationId = '';
  private names = new NamesAroundAction();
  /** By the ids of channels. */
  channelToOutputSignalMap: SignalsById = new Map();
  /** All signals of these channels by their local ids. */
  channelOrders: Readonly<Record<string, readonly string[]>> = {};
  private regions = new RegionsOfSignals();
  signalLooks: SignalLooks = {};
  /** Among the calculations. */
  position: number | undefined;
  /**
   * Set only by read(), for actions of the first version. reapply() then passes the ids on, so
   * that the names are upgraded once the calculation exists again.
   */
  signalIdsPendingNameUpgrade: readonly SignalId[] | undefined;

  /**
   * Has to run before the removal, since afterwards the channels no longer show the signals and
   * nothing could be recorded.
   */
  override storeInputs({ signalCalculation, appliedCalc }: Inputs): void {
    const { dataset } = this.getRecording();
    const { outputSignals } = signalCalculation;
    this.definition = this.copy(signalCalculation.definition);
    // A clone, as the applied calculation is disposed when the action is done.
    this.persistedOriginalOperation = appliedCalc.persistedOperation.clone();
    this.signalCalculationId = signalCalculation.id;
    // For the calculations A, B, C and a deletion of B this is 1, and an undo moves B back to 1.
    this.position = getSignalCalculations(dataset).indexOf(signalCalculation);
    const { descriptors } = appliedCalculationsOfChart(this.getRecording());
    // Turns "signal to channels" into "channel to signals". If s1 is shown in channel A and s2 in
    // A and B, the result is A: [s1, s2] and B: [s2]. Each list follows the order of the outputs,
    // not that of the channel.
    const inChannels = new Map<string, SignalId[]>();
    for (const { id } of outputSignals) {
      for (const channel of descriptors.findAllWithSignal(id)) {
        inChannels.set(channel.id, [...(inChannels.get(channel.id) ?? []), id.clone()]);
      }
    }
    this.channelToOutputSignalMap = inChannels;
    // Includes signals of other origin. For a channel that shows x, s1, y, s2 the map above holds
    // only s1 and s2, which does not tell that y stood between them.
    this.channelOrders = Object.fromEntries(
      [...inChannels.keys()].map(id => [id, descriptors.get(id)?.signalIds.map(({ localId }) => localId) ?? []]),
    );
    this.regions = RegionsOfSignals.of(dataset, outputSignals);
    this.signalLooks = looksOf(outputSignals);
  }

  override write(serialize: Serialize): JsonObject {
    return {
      persistedOriginalOperation: this.persistedOriginalOperation.write(),
      definition: this.definition?.write(serialize),
      signalCalculationId: this.signalCalculationId,
      names: this.names.write(),
      channelToOutputSignalMap: writeMap(this.channelToOutputSignalMap),
      channelOrders: this.channelOrders as Record<string, string[]>,
      ...this.regions.write(),
      signalLooks: this.signalLooks,
      position: this.position,
      deleteAppliedSignalCalculationVersion: DeleteAppliedSignalCalculationVersions.RequestedName,
    };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const stored = StoredSchema.parse(data);
    this.persistedOriginalOperation = PersistApplyCalcOperation.read(stored.persistedOriginalOperation);
    this.definition = CustomizableCalculationDefinition.read(stored.definition, deserialize);
    this.signalCalculationId = stored.signalCalculationId;
    this.names = new NamesAroundAction(stored.names);
    this.channelToOutputSignalMap = readMap(stored.channelToOutputSignalMap);
    this.channelOrders = stored.channelOrders ?? {};
    // Takes the whole record, because write() spread the fields of the regions into it.
    this.regions = RegionsOfSignals.read(stored);
    this.signalLooks = stored.signalLooks ?? {};
    this.position = stored.position;
    if (stored.deleteAppliedSignalCalculationVersion === DeleteAppliedSignalCalculationVersions.First) {
      // A signal that was shown in two channels occurs twice: A: [s1, s2] and B: [s2] give s1, s2,
      // s2. One that was shown nowhere is absent.
      this.signalIdsPendingNameUpgrade = [...this.channelToOutputSignalMap.values()].flat();
    }
  }

  getActionType(): ActionType {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Delete signal calculation', long: getCalculationTitle(this.definition) };
  }

  do(): Promise<void> {
    return this.names.do(this.getRecording().dataset, () => this.remove());
  }
  async undo(): Promise<void> {
    const { dataset } = this.getRecording();
    // The calculation has to exist again before its signals can be looked up below, hence the
    // await.
    await this.names.undo(dataset, () => this.bringBack());
    // If the calculation could not be found, the list is empty and no signals are added to
    // channels.
    const created = getSignalCalculations(dataset).get(this.signalCalculationId)?.outputSignals ?? [];
    this.restoreSignals(created, appliedCalculationsOfChart(this.getRecording()).descriptors);
    // Comes last, because the regions belong to signals that have to be in the dataset again.
    this.regions.putBack(dataset);
  }

  private async remove(): Promise<void> {
    const { dataset } = this.getRecording();
    const calculations = getSignalCalculations(dataset);
    const calculation = calculations.get(this.signalCalculationId);
    if (!calculation) {
      // Unlike the undo of an addition, a deletion treats a missing calculation as an error.
      throw new Error(`Could not delete calculation. No calculation with id ${this.signalCalculationId}`);
    }
    // Effects that are still running finish first, so that none of them meets a calculation that
    // is gone.
    await calculations.completeEffects();
    appliedCalculationsOfChart(this.getRecording()).appliedCalcs.removeAppliedSignalCalculation(calculation);

    // The dataset's regions learn of the missing signals before the recorded ones are taken out.
    // Both follow the removal, so a refusal because of dependent signals leaves the regions alone.
    getDatasetRegions(dataset).signalsChanged();
    this.regions.takeAway(dataset);
  }

  private bringBack(): void {
    const { dataset } = this.getRecording();
    const { descriptors } = appliedCalculationsOfChart(this.getRecording());
    const definition = this.copy(requireExists(this.definition));
    const { functions } = definition;
    const calculations = getSignalCalculations(dataset);
    // A calculation that already has the id is used again; a second one is not built beside it. A
    // new one takes over the clone made above, so it needs no further copy.
    const calculation =
      calculations.get(this.signalCalculationId) ??
      defineSignalCalculation({ functions })
        .from(definition, { doNotClone: true })
        .build(dataset, { id: this.signalCalculationId }).lastCalc;
    // Actions stored without a position leave the calculation where it is.
    if (this.position !== undefined) calculations.moveTo(calculation, this.position);
    // A throw in reapply(), for example when there is no channel, is handed to handleError() to be
    // shown and logged under the title below.
    handleError(() => this.reapply(calculation, definition, descriptors), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: 'Signal calculation was not applied',
    });
  }

  private reapply(
    calculation: SignalCalculation,
    definition: CalculationDefinition,
    channels: ChannelDescriptors,
  ): void {
    // Applies only to a calculation that does not hold this definition yet, such as one that was
    // found under the id. Its result is deliberately not waited for.
    if (calculation.definition !== definition) void calculation.use(definition);
    if (this.signalIdsPendingNameUpgrade) calculation.upgradeOutputSignalNames(this.signalIdsPendingNameUpgrade);
    // The channel in which it was applied may have gone before it. Then the first one that showed a signal stands in.
    const [firstShown = ''] = this.channelToOutputSignalMap.keys();
    // If the recorded channel and the first shown one are both gone, the first of all channels is
    // taken. This choice does not settle where the output signals end up, since restoreSignals()
    // places them anew.
    const channel =
      this.persistedOriginalOperation.findChannel(channels) ?? channels.get(firstShown) ?? channels.all.at(0);
    // Reached only when the list has no channels at all.
    if (!channel) throw new Error('There is no channel for the signals of the calculation.');
    const { includeSourceSignalsInChannel } = this.persistedOriginalOperation;
    editSignalCalculation(calculation, definition.functions).addTo(channels, channel, includeSourceSignalsInChannel);
  }

  /** To the channels that showed them. */
  private restoreSignals(created: readonly Signal[], channels: ChannelDescriptors): void {
    for (const { id } of created) channels.removeAllOccurencesOfSignal(id);
    for (const [channelId, ids] of this.channelToOutputSignalMap) {
      // A channel that has been deleted since is skipped, and its signals are not moved elsewhere.
      const channel = channels.get(channelId);
      for (const { id } of matching(created, ids)) channel?.add(id);
      // Runs after the loop has added every signal of this channel, because the recorded order
      // names them along with the others.
      channel?.restoreOrder(this.channelOrders[channelId] ?? []);
    }
    restoreLooks(created, this.signalLooks);
  }

  /**
   * Used both to store the definition and to build from it, so the action's copy is never the one
   * that the calculation works with.
   */
  private copy(definition: CalculationDefinition): CalculationDefinition {
    return definition.clone({ copyVisibility: true, dataset: this.getRecording().dataset });
  }
}

/** A calculation that is made again under its id gives its signals the ids that they had. */
const matching = (created: readonly Signal[], ids: readonly SignalId[]): Signal[] =>
  ids.flatMap(({ localId }) => created.find(signal => signal.id.localId === localId) ?? []);
