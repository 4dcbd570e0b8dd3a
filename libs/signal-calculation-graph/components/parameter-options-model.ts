/*
 * Presents a parameter's state to its settings popup, with the number type as dropdown texts and
 * the range as two separate limits. The getters keep no copy but read the parameter whenever
 * asked, and opening and closing come from the base class.
 */
import { ToggleShowing } from 'libs/utility/toggle-showing';
import type { ParameterNodeState } from '../node-types/parameter-node-state';

export const numberTypeIdToDisplay = (id: string | undefined): string =>
  id === 'integer' ? 'Whole number' : 'Decimal number';

/** The popup in which the settings of a parameter are changed. Each parameter has its own. */
export class ParameterOptionsModel extends ToggleShowing {
  constructor(readonly param: ParameterNodeState) {
    super();
  }
  get numberTypeDisplay(): string {
    return numberTypeIdToDisplay(this.param.numberType);
  }
  get numberTypeOptions() {
    const { numberType = 'decimal' } = this.param;
    return (['integer', 'decimal'] as const).map(id => ({
      id,
      value: numberTypeIdToDisplay(id),
      selected: id === numberType,
    }));
  }
  /**
   * Undefined both when there is no range at all and when the range has no lower limit.
   */
  get rangeMinDisplay(): number | undefined {
    return this.param.range?.rangeMin;
  }
  get rangeMaxDisplay(): number | undefined {
    return this.param.range?.rangeMax;
  }
}
