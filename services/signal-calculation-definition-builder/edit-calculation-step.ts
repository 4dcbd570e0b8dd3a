import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import type { DefinitionContent } from 'libs/signal-calculation-definition/definition-text';
import { UserActionV2 } from 'libs/undohistory/user-action';

/** One edit in the builder. It lives in the builder's own history, which is never stored. */
export class EditCalculationStep extends UserActionV2 {
  constructor(
    readonly target: CalculationDefinition,
    private readonly before: DefinitionContent,
    private readonly after: DefinitionContent,
    private readonly restore: (state: DefinitionContent) => void,
  ) {
    super();
    this.updateDescriptions();
  }

  override getDescriptions() {
    return { short: 'Edit calculation' };
  }
  /** The user has done it already. */
  override do(): void {}
  override redo(): void {
    this.restore(this.after);
  }
  override undo(): void {
    this.restore(this.before);
  }
}
