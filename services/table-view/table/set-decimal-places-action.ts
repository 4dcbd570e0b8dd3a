import { serializable } from 'libs/serialiser/serializable';
import { ActionType, ProjectUserAction, persistableUserAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getTableOfAction } from './table-action-target';
import { kDefaultCalcTemplate } from './table-definitions';

interface Inputs {
  regionType: string;
  title: string;
  unit: string;
  /** As shown. */
  name: string;
  className: string;
  group: string;
  newDecimalPlaces: number;
  oldDecimalPlaces: number;
}

@persistableUserAction('SetDecimalPlacesAction')
export class SetDecimalPlacesAction extends ProjectUserAction<FullProject, Inputs> {
  @serializable accessor regionType = '';
  @serializable accessor title = '';
  @serializable accessor unit = '';
  @serializable accessor name = '';
  @serializable accessor className = '';
  @serializable accessor group = '';
  @serializable accessor newDecimalPlaces = 0;
  @serializable accessor oldDecimalPlaces = 0;

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: 'Set decimal places', long: [this.name, this.title, this.regionType].join(', ') };
  }
  do(): void {
    this.descriptor.setDecimalPlaces(this.newDecimalPlaces);
  }
  undo(): void {
    this.descriptor.setDecimalPlaces(this.oldDecimalPlaces);
  }

  private get descriptor() {
    const { regionType, title, unit, name, className } = this;
    const { calcDescriptors } = getTableOfAction(this.getProject());
    const find = () => calcDescriptors.find(regionType, title, unit, className);
    const known = find();
    if (known) return known;
    // A history is replayed before the table has filled in its columns.
    const { className: defaultClass } = kDefaultCalcTemplate;
    calcDescriptors.add(regionType, title, unit, name === defaultClass ? defaultClass : className);
    return requireExists(find());
  }
}
