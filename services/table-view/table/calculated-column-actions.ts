/** Undoable creation and removal of the columns that the user defines. */
import { generateUniqueName } from 'libs/chart-dataset/generate-unique-name';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { z } from 'zod';
import { kNewColumnName, TableCalculatedColumn } from './calculated-column';
import { getTableOfAction } from './table-action-target';

@userActionClass('7e2c9f04-b6d3-45a8-91fe-c03a6d8b2f75', 'Create calculated column')
export class CreateCalculatedColumnAction extends ProjectUserActionV2<FullProject, { id: string }> {
  /**
   * The id is the whole input. A redo therefore makes a fresh column, and the edits that follow in
   * the history set its texts again.
   */
  static schema = z.object({ id: z.string() });
  id = '';

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    // Worked out from the columns in the table at the time of the call, not read from the column
    // that this action creates.
    const names = getTableOfAction(this.getProject()).calculatedColumns.map(({ name }) => name);
    return { short: 'Create calculated column', long: generateUniqueName(kNewColumnName, names) };
  }
  /** Later actions know the column by its id. */
  do(): void {
    const dataAccess = getTableOfAction(this.getProject());
    dataAccess.addCalculatedColumn(new TableCalculatedColumn(this.getProject(), dataAccess, this.id));
  }
  undo(): void {
    getTableOfAction(this.getProject()).removeCalculatedColumn(this.id);
  }
}

@userActionClass('d15b08a7-3e4f-4c62-a97d-6f80e2b4c193', 'Remove calculated column')
export class RemoveCalculatedColumnAction extends ProjectUserActionV2<
  FullProject,
  { column: TableCalculatedColumn; place?: number }
> {
  /** Never shown: an undo adds a copy of it. */
  column = new TableCalculatedColumn();
  /**
   * Index among the table's columns before the removal, at which undo puts the column back.
   */
  place: number | undefined;

  override storeInputs({ column }: { column: TableCalculatedColumn }): void {
    // A copy, so that what undo restores does not hang on the live column.
    this.column = column.copyState();
    const { calculatedColumns } = getTableOfAction(this.getProject());
    // Has to be taken before `do` runs: once the column is removed, the search would give -1.
    this.place = calculatedColumns.findIndex(({ id }) => id === column.id);
  }
  override write(serialize: Serialize): JsonObject {
    return { column: serialize(this.column), place: this.place };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    this.column = deserialize<TableCalculatedColumn>(data.column);
    // A stored action may lack the place, which then stays undefined and is passed on like that by
    // undo. Other values that are not numbers make the parse throw.
    this.place = z.number().optional().parse(data.place);
  }

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: 'Remove calculated column', long: this.column.name };
  }
  do(): void {
    // Goes by id because the column in the table is a different object from the copy held here.
    getTableOfAction(this.getProject()).removeCalculatedColumn(this.column.id);
  }
  undo(): void {
    const dataAccess = getTableOfAction(this.getProject());
    // Neither the copied state nor a deserialised column is given its project and table in this
    // class, so they are set before the clone is made and added.
    this.column.setDependencies(this.getProject(), dataAccess);
    dataAccess.addCalculatedColumn(this.column.clone(), this.place);
    // Follows the adding, so that the selected id belongs to a column of the table again.
    dataAccess.uiState.selection.setCalculatedColumn(this.column.id);
  }
}
