/** Undoable changes of the columns that the user defined. */
import { serializable } from 'libs/serialiser/serializable';
import { ActionType, ProjectUserAction, persistableUserAction } from 'libs/undohistory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { TableCalculatedColumn } from './calculated-column';
import { getTableOfAction } from './table-action-target';

function findColumn(project: FullProject, id: string): TableCalculatedColumn {
  const column = getTableOfAction(project).calculatedColumns.find(other => other.id === id);
  if (!column) throw new Error('Unable to find column in table-column-actions');
  return column;
}

interface NameInputs {
  id: string;
  newName: string;
  originalName: string;
}

@persistableUserAction('SetCalculatedColumnNameAction')
export class SetCalculatedColumnNameAction extends ProjectUserAction<FullProject, NameInputs> {
  @serializable accessor originalName = '';
  @serializable accessor newName = '';
  @serializable accessor id = '';

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: 'Set calculated column name', long: this.newName };
  }
  do(): void {
    findColumn(this.getProject(), this.id).setName(this.newName);
  }
  undo(): void {
    findColumn(this.getProject(), this.id).setName(this.originalName);
  }
}

interface DescriptionInputs {
  id: string;
  description: string;
  originalDescription: string;
}

@persistableUserAction('SetCalculatedColumnDescriptionAction')
export class SetCalculatedColumnDescriptionAction extends ProjectUserAction<FullProject, DescriptionInputs> {
  @serializable accessor originalDescription = '';
  @serializable accessor description = '';
  @serializable accessor id = '';

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: 'Set calculated column description', long: this.description };
  }
  do(): void {
    findColumn(this.getProject(), this.id).setDescription(this.description);
  }
  undo(): void {
    findColumn(this.getProject(), this.id).setDescription(this.originalDescription);
  }
}

interface UnitInputs {
  id: string;
  unit: string;
  /** The user's own: empty while the unit follows from the expression. */
  originalUnit: string;
}

@persistableUserAction('SetCalculatedColumnUnitAction')
export class SetCalculatedColumnUnitAction extends ProjectUserAction<FullProject, UnitInputs> {
  @serializable accessor originalUnit = '';
  @serializable accessor unit = '';
  @serializable accessor id = '';

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: 'Set calculated column unit', long: this.unit };
  }
  do(): void {
    findColumn(this.getProject(), this.id).setUnit(this.unit);
  }
  undo(): void {
    findColumn(this.getProject(), this.id).setUnit(this.originalUnit);
  }
}

interface ExpressionInputs {
  id: string;
  calculationExpression: string;
  originalCalculationExpression: string;
}

/** What is typed in one go is one step. */
@persistableUserAction('SetCalculatedColumnExpressionAction')
export class SetCalculatedColumnExpressionAction extends ProjectUserAction<FullProject, ExpressionInputs> {
  @serializable accessor originalCalculationExpression = '';
  @serializable accessor calculationExpression = '';
  @serializable accessor id = '';

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: 'Set calculated column expression', long: this.calculationExpression };
  }
  do(): void {
    findColumn(this.getProject(), this.id).setCalculationExpression(this.calculationExpression);
  }
  undo(): void {
    findColumn(this.getProject(), this.id).setCalculationExpression(this.originalCalculationExpression);
  }
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: SetCalculatedColumnExpressionAction) => newer.id === this.id,
      updateToLatestState: (newer: SetCalculatedColumnExpressionAction) => {
        this.calculationExpression = newer.calculationExpression;
      },
    };
  }
}
