/** Undoable changes of a project's saved calculations. */
import { list, objectNoRefs } from 'libs/persistence/index';
import { serializable } from 'libs/serialiser/serializable';
import { ActionType, ProjectUserAction, persistableUserAction } from 'libs/undohistory/index';
import type { SavedCalc } from './saved-calc';
import { getSavedCustomCalcsProjectModel } from './saved-custom-calcs-interfaces';

@persistableUserAction('AddCustomCalcAction')
export class AddCustomCalcAction extends ProjectUserAction<
  object,
  { name: string; description: string; functionJs: string }
> {
  @serializable accessor name = '';
  @serializable accessor description = '';
  @serializable accessor functionJs = '';

  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Add custom calculation to library', long: this.name };
  }
  do(): void {
    getSavedCustomCalcsProjectModel(this.getProject()).add(this.name, this.description, this.functionJs);
  }
  undo(): void {
    getSavedCustomCalcsProjectModel(this.getProject()).remove(this.name);
  }
}

@persistableUserAction('ImportCustomCalcAction')
export class ImportCustomCalcAction extends ProjectUserAction<
  object,
  { filePath: string; importedCalcs: readonly SavedCalc[] }
> {
  @serializable(list(objectNoRefs())) accessor importedCalcs: SavedCalc[] = [];
  @serializable accessor filePath = '';

  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Import custom calculation file', long: this.filePath };
  }
  do(): void {
    const model = getSavedCustomCalcsProjectModel(this.getProject());
    for (const { name, description, functionJs } of this.importedCalcs) model.add(name, description, functionJs);
  }
  undo(): void {
    const model = getSavedCustomCalcsProjectModel(this.getProject());
    for (const { name } of this.importedCalcs) model.remove(name);
  }
}
