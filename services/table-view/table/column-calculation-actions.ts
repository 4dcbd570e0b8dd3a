/** Undoable changes of the calculations that a signal shows. */
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { z } from 'zod';
import { getTableOfAction } from './table-action-target';

interface Inputs {
  regionType: string;
  /** Its title. */
  channelName: string;
  unit: string;
  className: string;
}

const fields = { channelName: z.string(), regionType: z.string(), unit: z.string(), className: z.string() };

@userActionClass('b4b6a3f6-8d0e-4f0c-9a52-6f6c0f3a51d1', 'Set column calculation')
export class SetColumnCalculationAction extends ProjectUserActionV2<FullProject, Inputs> {
  static schema = z.object(fields);
  channelName = '';
  regionType = '';
  unit = '';
  className = '';

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: 'Set table column calculation', long: this.className };
  }
  do(): void {
    const { calcDescriptors } = getTableOfAction(this.getProject());
    calcDescriptors.add(this.regionType, this.channelName, this.unit, this.className);
  }
  undo(): void {
    const { calcDescriptors } = getTableOfAction(this.getProject());
    calcDescriptors.remove(this.regionType, this.channelName, this.unit, this.className);
  }
}

@userActionClass('0c2a4a7e-5c6b-4b0b-8a43-0f4b0d2fca7b', 'Remove column calculation')
export class RemoveColumnCalculationAction extends ProjectUserActionV2<FullProject, Inputs> {
  static schema = z.object({
    ...fields,
    before: z.object({ place: z.number(), decimalPlaces: z.number() }).optional(),
  });
  channelName = '';
  regionType = '';
  unit = '';
  className = '';
  /** How the column was shown. */
  before: { place: number; decimalPlaces: number } | undefined;

  override storeInputs(inputs: Inputs): void {
    super.storeInputs(inputs);
    const { regionType, channelName, unit, className } = inputs;
    const { calcDescriptors } = getTableOfAction(this.getProject());
    this.before = calcDescriptors.getPlace(regionType, channelName, unit, className);
  }
  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: 'Remove table column calculation', long: this.className };
  }
  do(): void {
    const { calcDescriptors } = getTableOfAction(this.getProject());
    calcDescriptors.remove(this.regionType, this.channelName, this.unit, this.className);
  }
  undo(): void {
    const { regionType, channelName, unit, className, before } = this;
    const { calcDescriptors } = getTableOfAction(this.getProject());
    if (before) calcDescriptors.restore(regionType, channelName, unit, className, before);
    else calcDescriptors.add(regionType, channelName, unit, className);
  }
}
