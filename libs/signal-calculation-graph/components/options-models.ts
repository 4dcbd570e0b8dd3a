/** The popups in which a node's settings are changed. Each node has its own. */
import { ToggleShowing } from 'libs/utility/toggle-showing';
import type { OutputNodeState } from '../node-types/output-node-state';
import type { ParameterNodeState } from '../node-types/parameter-node-state';
import type { SourceNodeState } from '../node-types/source-node-state';

export class SourceOptionsModel extends ToggleShowing {
  constructor(readonly source: SourceNodeState) {
    super();
  }
}

export class OutputOptionsModel extends ToggleShowing {
  constructor(readonly output: OutputNodeState) {
    super();
  }
}

/**
 * Whatever is not "integer" reads as decimal, a missing type included.
 */
export const numberTypeIdToDisplay = (id: string | undefined): string =>
  id === 'integer' ? 'Whole number' : 'Decimal number';

export class ParameterOptionsModel extends ToggleShowing {
  constructor(readonly param: ParameterNodeState) {
    super();
  }
  /**
   * This text has to equal the value of one of the options below; both come from the same
   * function, so they match.
   */
  get numberTypeDisplay(): string {
    return numberTypeIdToDisplay(this.param.numberType);
  }
  get numberTypeOptions() {
    // A parameter without a type counts as decimal, so that its option is marked as selected in
    // agreement with the displayed text.
    const { numberType = 'decimal' } = this.param;
    return (['integer', 'decimal'] as const).map(id => ({
      id,
      value: numberTypeIdToDisplay(id),
      selected: id === numberType,
    }));
  }
}
