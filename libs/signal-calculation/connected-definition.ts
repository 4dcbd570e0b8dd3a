/*
 * Calls `update` when a definition changes in a way that affects the result, or when the
 * definition within its custom function changes at all. It is registered with both, and moves the
 * second registration when another custom definition takes the place of the former.
 */
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import type { DefinitionChange } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import { customizableExtn } from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';

const kChangesOfResult: readonly string[] = ['graph changed', 'input changed', 'output changed'];

/** Has a calculation follow its definition, until it is disconnected. */
export class ConnectedDefinition {
  private customDefinition: CalculationDefinition | undefined;

  constructor(
    private readonly definition: CalculationDefinition,
    private readonly update: () => unknown,
  ) {
    definition.register(this.onDefinitionChanged);
    this.followCustomDefinition();
  }

  disconnect(): void {
    this.definition.unregister(this.onDefinitionChanged);
    this.customDefinition?.unregister(this.onCustomDefinitionChanged);
  }

  /** The user may make another one at any time. */
  private followCustomDefinition(): void {
    const current = customizableExtn(this.definition).customizable?.customFunction?.definition;
    // Without this, each change would register the same listener again.
    if (current === this.customDefinition) return;
    this.customDefinition?.unregister(this.onCustomDefinitionChanged);
    current?.register(this.onCustomDefinitionChanged);
    this.customDefinition = current;
  }

  /**
   * Arrow functions in fields keep `this`, and give register and unregister the same function.
   * Fields are set before the constructor's body runs, so it can use them already.
   */
  private readonly onDefinitionChanged = ({ type }: DefinitionChange): void => {
    // Done for every type of change and before the update, also for those that lead to none.
    this.followCustomDefinition();
    if (kChangesOfResult.includes(type)) this.update();
  };
  private readonly onCustomDefinitionChanged = (): void => void this.update();
}
