import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { CustomizableCalculationDefinition } from 'libs/signal-calculation-definition/customizable-calculation-definition';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { z } from 'zod';
import type { OutputNames, SignalCalculation } from './signal-calculation';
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
});

/** Each run gives the calculation a copy of its own, so that later edits reach no other step of the history. */
@userActionClass('c7a2b0de-3a51-4f0e-9c5d-7f1d0f6b8e24', 'Update calculation definition')
export class UseCalculationDefinitionAction extends RecordingUserActionV2<RecordingOfDataset, Inputs> {
  signalCalculationId = '';
  definition: CalculationDefinition | undefined;
  originalDefinition: CalculationDefinition | undefined;
  /** Names that are made anew may come out without the numbers that they had. */
  private originalNames: OutputNames | undefined;

  override storeInputs({ signalCalculationId, definition, originalDefinition }: Inputs): void {
    this.signalCalculationId = signalCalculationId;
    this.definition = this.copy(definition);
    this.originalDefinition = this.copy(originalDefinition);
  }

  override write(serialize: Serialize): JsonObject {
    return {
      definition: this.definition?.write(serialize),
      originalDefinition: this.originalDefinition?.write(serialize),
      signalCalculationId: this.signalCalculationId,
    };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    const { definition, originalDefinition, signalCalculationId } = StoredSchema.parse(data);
    this.definition = CustomizableCalculationDefinition.read(definition, deserialize);
    this.originalDefinition = CustomizableCalculationDefinition.read(originalDefinition, deserialize);
    this.signalCalculationId = signalCalculationId;
  }

  getActionType(): ActionType {
    return ActionType.Data;
  }
  override getDescriptions() {
    return { short: 'Update calculation definition', long: '' };
  }

  do(): Promise<void> {
    this.originalNames = this.calculation.names;
    return this.use(this.definition);
  }
  undo(): Promise<void> {
    if (this.originalNames) this.calculation.restoreNames(this.originalNames);
    return this.use(this.originalDefinition);
  }

  private get calculation(): SignalCalculation {
    return requireExists(getSignalCalculations(this.getRecording().dataset).get(this.signalCalculationId));
  }

  private async use(definition: CalculationDefinition | undefined): Promise<void> {
    const { dataset } = this.getRecording();
    const { calculation } = this;
    void calculation.use(this.copy(requireExists(definition)));
    await calculation.completeEffects();
    dataset.refreshCalculatedSignalSubjects();
  }

  private copy(definition: CalculationDefinition): CalculationDefinition {
    return definition.clone({ copyVisibility: true, dataset: this.getRecording().dataset });
  }
}
