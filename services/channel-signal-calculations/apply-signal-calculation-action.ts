/*
 * Adds a calculation to a channel as one step of the undo history. storeInputs() fixes what every
 * run needs: a copy of the definition, the target channel, an id for the calculation and the scale
 * from before. do() builds the calculation under that id and notes how its signals look; undo()
 * removes it with its regions and restores the scale. Both run inside the names helper, which
 * wraps the change to the dataset. write() and read() carry the same state through a saved
 * history.
 */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { NamesAroundAction, NamesAroundActionSchema } from 'libs/chart-dataset/signal-names';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { CustomizableCalculationDefinition } from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { type KeptScale, KeptScaleSchema, keepScale, restoreScale } from 'libs/varn-channels/kept-scale';
import { RegionsOfSignals } from 'libs/varn-regions/regions-of-signals';
import { z } from 'zod';
import { appliedCalculationsOfChart } from './applied-calculations-of-chart';
import { type ApplyOperation, ApplyOperationSchema, PersistApplyCalcOperation } from './apply-operation';
import { getCalculationTitle } from './calculation-title';
import { looksOf, restoreLooks, type SignalLooks, SignalLooksSchema } from './signal-looks';

interface Inputs {
  definition: CalculationDefinition;
  operation: ApplyOperation;
}

/**
 * The optional fields may be absent from a stored action; read() then starts with empty names and
 * looks, and an undo leaves the scale alone. The definition is unknown here because its own reader
 * interprets it.
 */
const StoredSchema = z.object({
  definition: z.unknown(),
  operation: ApplyOperationSchema,
  signalCalculationId: z.string(),
  originalScale: KeptScaleSchema.optional(),
  names: NamesAroundActionSchema.optional(),
  signalLooks: SignalLooksSchema.optional(),
});

/** Makes a new calculation, whose signals go to a channel. A redo gives them the same ids and colours again. */
@userActionClass('5d0b6c1e-8c52-4a3a-9a77-0e3c2f6b41d9', 'Add signal calculation')
export class ApplySignalCalculationAction extends RecordingUserActionV2<RecordingOfDataset, Inputs> {
  definition: CalculationDefinition | undefined;
  operation = new PersistApplyCalcOperation();
  signalCalculationId = '';
  private originalScale: KeptScale | undefined;
  private names = new NamesAroundAction();
  /**
   * Empty until the first do() has finished, then the looks that a redo gives back.
   */
  private signalLooks: SignalLooks = {};

  override storeInputs({ definition, operation }: Inputs): void {
    // The action keeps a clone, so that later edits to the caller's definition do not change what
    // a redo builds.
    this.definition = this.copy(definition);
    this.operation = new PersistApplyCalcOperation(operation);
    // The id is taken once, here and not in apply(), so that each redo builds the calculation
    // under the same one. Later actions in the history can then still find it.
    this.signalCalculationId = getSignalCalculations(this.getRecording().dataset).createNextId();
    // Has to be read before do(), since the new signals may change the scale of the channel.
    this.originalScale = keepScale(this.getRecording(), operation.channel.id);
  }
  override write(serialize: Serialize): JsonObject {
    return {
      definition: this.definition?.write(serialize),
      operation: this.operation.write(),
      signalCalculationId: this.signalCalculationId,
      originalScale: this.originalScale,
      names: this.names.write(),
      signalLooks: this.signalLooks,
    };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const { definition, operation, signalCalculationId, originalScale, names, signalLooks } = StoredSchema.parse(data);
    this.definition = CustomizableCalculationDefinition.read(definition, deserialize);
    this.operation = PersistApplyCalcOperation.read(operation);
    this.signalCalculationId = signalCalculationId;
    this.originalScale = originalScale;
    this.names = new NamesAroundAction(names);
    this.signalLooks = signalLooks ?? {};
  }

  getActionType(): ActionType {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Add signal calculation', long: getCalculationTitle(this.definition) };
  }

  async do(): Promise<void> {
    const { dataset } = this.getRecording();
    await this.names.do(dataset, () => this.apply());
    const created = getSignalCalculations(dataset).get(this.signalCalculationId)?.outputSignals ?? [];
    // In the first run there are no looks to restore, and the next line records what the signals
    // were given. In a redo the recorded looks are put back first and then read again.
    restoreLooks(created, this.signalLooks);
    this.signalLooks = looksOf(created);
  }
  undo(): Promise<void> {
    return this.names.undo(this.getRecording().dataset, () => this.remove());
  }

  /**
   * Works from ids alone, because a redo may meet other channel objects than the first run did.
   * toOperation() throws when the channel id is no longer known.
   */
  private apply(): void {
    const { dataset } = this.getRecording();
    const { descriptors } = appliedCalculationsOfChart(this.getRecording());
    const { channel, includeSourceSignalsInChannel } = this.operation.toOperation(descriptors);
    // A fresh clone for each run keeps the action's own definition apart from the one in the
    // dataset. That is why the builder is told not to clone again.
    const definition = this.copy(requireExists(this.definition));
    defineSignalCalculation({ functions: definition.functions })
      .from(definition, { doNotClone: true })
      .build(dataset, { id: this.signalCalculationId })
      .addTo(descriptors, channel, includeSourceSignalsInChannel);
  }

  private async remove(): Promise<void> {
    const calculations = getSignalCalculations(this.getRecording().dataset);
    const calculation = calculations.get(this.signalCalculationId);
    // With no calculation under the id there is nothing to undo, so the scale stays untouched,
    // too.
    if (!calculation) return;
    // Waits for the effects of calculations that are still running, so that they do not arrive
    // after the removal.
    await calculations.completeEffects();
    const { dataset } = this.getRecording();
    // Collected before the removal, while the output signals are still part of the dataset, but
    // taken away only after it. If the removal throws because of dependent signals, the regions
    // and the scale remain as they are.
    const regions = RegionsOfSignals.of(dataset, calculation.outputSignals);
    appliedCalculationsOfChart(this.getRecording()).appliedCalcs.removeAppliedSignalCalculation(calculation);
    regions.takeAway(dataset);
    if (this.originalScale) {
      // Comes last, when the signals have left the channel and can no longer influence its scale.
      restoreScale(this.getRecording(), this.operation.channelDescriptorId, this.originalScale);
    }
  }

  private copy(definition: CalculationDefinition): CalculationDefinition {
    return definition.clone({ copyVisibility: true, dataset: this.getRecording().dataset });
  }
}
