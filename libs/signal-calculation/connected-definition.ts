import type { Dataset } from 'libs/chart-dataset/dataset';
import type { DatasetEvent } from 'libs/chart-dataset/dataset-contents';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import type { DefinitionChange } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import { customizableExtn } from 'libs/signal-calculation-definition/customizable-calculation-definition';

const kChangesOfResult: readonly string[] = ['graph changed', 'input changed', 'output changed'];

/** Has a calculation follow its definition and the signals that it takes, until it is disconnected. */
export class ConnectedDefinition {
  private customDefinition: CalculationDefinition | undefined;

  constructor(
    private readonly definition: CalculationDefinition,
    private readonly dataset: Dataset,
    private readonly update: () => unknown,
  ) {
    definition.register(this.onDefinitionChanged);
    dataset.register(this.onDatasetEvent);
    this.followCustomDefinition();
  }

  disconnect(): void {
    this.definition.unregister(this.onDefinitionChanged);
    this.dataset.unregister(this.onDatasetEvent);
    this.customDefinition?.unregister(this.onCustomDefinitionChanged);
  }

  /** The user may make another one at any time. */
  private followCustomDefinition(): void {
    const current = customizableExtn(this.definition).customizable?.customFunction?.definition;
    if (current === this.customDefinition) return;
    this.customDefinition?.unregister(this.onCustomDefinitionChanged);
    current?.register(this.onCustomDefinitionChanged);
    this.customDefinition = current;
  }

  private readonly onDefinitionChanged = ({ type }: DefinitionChange): void => {
    this.followCustomDefinition();
    if (kChangesOfResult.includes(type)) this.update();
  };
  private readonly onCustomDefinitionChanged = (): void => void this.update();
  /** The engine knows a source by another id now, or names of results are to follow its name. */
  private readonly onDatasetEvent = (event: DatasetEvent): void => {
    if (event.type !== 'zorbel id arrived' && event.type !== 'signal renamed') return;
    if (this.definition.isInputSource(event.id)) this.update();
  };
}
