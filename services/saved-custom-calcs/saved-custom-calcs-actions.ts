/** Undoable changes of a project's saved calculations. */
import { list, objectNoRefs } from 'libs/persistence/index';
import { serializable } from 'libs/serialiser/serializable';
import { ActionType, ProjectUserAction, persistableUserAction } from 'libs/undohistory/index';
import { kVersionsWithText, type SavedCalc } from './saved-calc';
import { getSavedCustomCalcsProjectModel } from './saved-custom-calcs-interfaces';

type Calculation = Pick<SavedCalc, 'name' | 'description' | 'functionJs'>;

/**
 * The do and undo that adding actions share; a subclass says what is added. Undo can go by name
 * alone, because the library refuses a name that it already has, so after do each name stands for
 * what this action added.
 */
abstract class AddToLibraryAction<Inputs extends object> extends ProjectUserAction<object, Inputs> {
  protected abstract readonly added: readonly Calculation[];

  getActionType() {
    return ActionType.Data;
  }
  do(): void {
    const library = getSavedCustomCalcsProjectModel(this.getProject());
    for (const { name, description, functionJs } of this.added) library.add(name, description, functionJs);
  }
  undo(): void {
    const library = getSavedCustomCalcsProjectModel(this.getProject());
    for (const { name } of this.added) library.remove(name);
  }
}

/**
 * The action stores a text of its own, so it takes the same versions as a saved calculation, and
 * older steps of the history are upgraded when they are read.
 */
@persistableUserAction('AddCustomCalcAction', [], kVersionsWithText)
export class AddCustomCalcAction extends AddToLibraryAction<Calculation> {
  @serializable accessor name = '';
  @serializable accessor description = '';
  @serializable accessor functionJs = '';

  getDescriptions() {
    return { short: 'Add custom calculation to library', long: this.name };
  }
  /**
   * The action has the three fields of a calculation itself, so it serves as its own list of one.
   */
  protected get added() {
    return [this];
  }
}

@persistableUserAction('ImportCustomCalcAction')
export class ImportCustomCalcAction extends AddToLibraryAction<{
  filePath: string;
  importedCalcs: readonly SavedCalc[];
}> {
  /**
   * The calculations are stored in the action, so a redo does not read the file again. The path
   * only serves the description.
   */
  @serializable(list(objectNoRefs())) accessor importedCalcs: SavedCalc[] = [];
  @serializable accessor filePath = '';

  getDescriptions() {
    return { short: 'Import custom calculation file', long: this.filePath };
  }
  protected get added() {
    return this.importedCalcs;
  }
}
