import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { UserActionV2 } from 'libs/undohistory/user-action';

export type DefinitionState = Pick<
  CalculationDefinition,
  'functionJs' | 'inputSources' | 'inputParameters' | 'autoLayout'
>;

export const stateOf = ({
  functionJs,
  inputSources,
  inputParameters,
  autoLayout,
}: CalculationDefinition): DefinitionState => ({ functionJs, inputSources, inputParameters, autoLayout });

/** One edit in the builder. It lives in the builder's own history, which is never stored. */
export class EditCalculationStep extends UserActionV2 {
  constructor(
    readonly target: CalculationDefinition,
    private readonly before: DefinitionState,
    private readonly after: DefinitionState,
    private readonly restore: (state: DefinitionState) => void,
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
