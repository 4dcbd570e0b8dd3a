import { serializable } from 'libs/serialiser/serializable';
import { ActionType, ProjectUserAction, persistableUserAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getTableViewAccess } from '../table-view-interfaces';
import type { RangeCalcDescriptor } from './range-calc-descriptor';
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

  private get descriptor(): RangeCalcDescriptor {
    const { regionType, title, unit, name, className } = this;
    const dataAccess = requireExists(getTableViewAccess(this.getProject())?.dataAccess);
    const known = dataAccess.calcDescriptors.get(regionType, title, unit, className);
    if (known) return known;
    // A history is replayed before the table has filled in its columns.
    dataAccess.updateRegionTypes();
    const { className: defaultClass } = kDefaultCalcTemplate;
    dataAccess.calcDescriptors.add(regionType, title, unit, name === defaultClass ? defaultClass : className);
    return requireExists(dataAccess.calcDescriptors.get(regionType, title, unit, className));
  }
}
