/*
 * Swaps the definition of a signal calculation as an undoable step of a recording. The inputs are
 * taken in once, as copies of the new and the former definition, together with the regions on
 * outputs that the new one lacks. Doing applies the new definition inside the names helper and
 * takes those regions away; undoing applies the former one and puts them back. The step keeps the
 * calculation's id rather than the object, so it can be stored, read and run on whatever
 * calculation has that id then.
 */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { NamesAroundAction, NamesAroundActionSchema } from 'libs/chart-dataset/signal-names';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { CustomizableCalculationDefinition } from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { RegionsOfSignals, RegionsOfSignalsSchema } from 'libs/varn-regions/regions-of-signals';
import { z } from 'zod';
import type { SignalCalculation } from './signal-calculation';
import { getSignalCalculations } from './signal-calculations-access';

interface Inputs {
  signalCalculationId: string;
  definition: CalculationDefinition;
  originalDefinition: CalculationDefinition;
}

const StoredSchema = z.object({
  definition: z.unknown(),
  originalDefinition: z.unknown(),
  signalCalculationId: z.string(),
  names: NamesAroundActionSchema.optional(),
  regions: RegionsOfSignalsSchema.optional(),
});

/** Each run gives the calculation a copy of its own, so that later edits reach no other step of the history. */
@userActionClass('c7a2b0de-3a51-4f0e-9c5d-7f1d0f6b8e24', 'Update calculation definition')
export class UseCalculationDefinitionAction extends RecordingUserActionV2<RecordingOfDataset, Inputs> {
  signalCalculationId = '';
  definition: CalculationDefinition | undefined;
  originalDefinition: CalculationDefinition | undefined;
  private names = new NamesAroundAction();
  private regions = new RegionsOfSignals();

  override storeInputs({ signalCalculationId, definition, originalDefinition }: Inputs): void {
    this.signalCalculationId = signalCalculationId;
    this.definition = this.copy(definition);
    this.originalDefinition = this.copy(originalDefinition);
    // Needs the id set above, through which the calculation is found. It must also happen before
    // the first run: the outputs missing in the new definition are worked out while the
    // calculation still has the former one.
    this.regions = RegionsOfSignals.of(this.getRecording().dataset, this.calculation.outputsMissingIn(definition));
  }

  override write(serialize: Serialize): JsonObject {
    return {
      definition: this.definition?.write(serialize),
      originalDefinition: this.originalDefinition?.write(serialize),
      signalCalculationId: this.signalCalculationId,
      names: this.names.write(),
      regions: this.regions.write(),
    };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const { definition, originalDefinition, signalCalculationId, names, regions } = StoredSchema.parse(data);
    this.definition = CustomizableCalculationDefinition.read(definition, deserialize);
    this.originalDefinition = CustomizableCalculationDefinition.read(originalDefinition, deserialize);
    this.signalCalculationId = signalCalculationId;
    this.names = new NamesAroundAction(names);
    // Names and regions may be absent from a stored record; without regions the empty set from the
    // field initialiser stays.
    if (regions) this.regions = RegionsOfSignals.read(regions);
  }

  getActionType(): ActionType {
    return ActionType.Data;
  }
  override getDescriptions() {
    return { short: 'Update calculation definition', long: '' };
  }

  do(): Promise<void> {
    const { dataset } = this.getRecording();
    return this.names.do(dataset, () => {
      this.use(this.definition);
      this.regions.takeAway(dataset);
    });
  }
  async undo(): Promise<void> {
    const { dataset } = this.getRecording();
    await this.names.undo(dataset, () => this.use(this.originalDefinition));
    // Waits until the original definition is in use again, because these regions belong to outputs
    // that the new definition does not have.
    this.regions.putBack(dataset);
  }

  private use(definition: CalculationDefinition | undefined): void {
    // The outcome is not awaited, so neither doing nor undoing waits for it.
    void this.calculation.use(this.copy(requireExists(definition)));
  }
  /**
   * Looked up anew at each use, so the step keeps no reference to a calculation object that may
   * have been replaced.
   */
  private get calculation(): SignalCalculation {
    return requireExists(getSignalCalculations(this.getRecording().dataset).get(this.signalCalculationId));
  }

  private copy(definition: CalculationDefinition): CalculationDefinition {
    return definition.clone({ copyVisibility: true, dataset: this.getRecording().dataset });
  }
}
