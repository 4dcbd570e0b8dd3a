/** Undoable changes of the columns that the user defined. */
import { serializable } from 'libs/serialiser/serializable';
import { ActionType, ProjectUserAction, persistableUserAction } from 'libs/undohistory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { TableCalculatedColumn } from './calculated-column';
import { getTableOfAction } from './table-action-target';

/**
 * What the shared `do` and `undo` need for one edit: `set` names the column's setter, which gets
 * `to` on do and `from` on undo, while `what` goes into the description.
 */
interface Change {
  what: string;
  set: 'setName' | 'setDescription' | 'setUnit' | 'setCalculationExpression';
  from: string;
  to: string;
}

/** Sets one text of a column. The texts have names of their own in what is stored. */
abstract class SetColumnTextAction<Inputs extends { id: string }> extends ProjectUserAction<FullProject, Inputs> {
  @serializable accessor id = '';
  /**
   * Subclasses implement this as a getter, so it follows their fields when these are filled after
   * construction or changed by collapsing. A plain field would keep the values from construction.
   */
  protected abstract readonly change: Change;

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    const { what, to } = this.change;
    // Renaming a column to "Ratio" gives "Set calculated column name" as the short text and
    // "Ratio" as the long one.
    return { short: `Set calculated column ${what}`, long: to };
  }
  do(): void {
    // The setter is looked up by its name: for a rename from "A" to "B" this calls setName("B"),
    // and undo calls setName("A").
    this.findColumn()[this.change.set](this.change.to);
  }
  undo(): void {
    this.findColumn()[this.change.set](this.change.from);
  }

  protected findColumn(): TableCalculatedColumn {
    // Searched anew on each do and undo, not kept: undoing a removal or redoing a creation puts
    // another object with the same id into the table, and a kept reference would change the old
    // one.
    const column = getTableOfAction(this.getProject()).calculatedColumns.find(({ id }) => id === this.id);
    // Without its column the edit cannot be applied, so it stops here instead of passing silently.
    if (!column) throw new Error('Unable to find column in table-column-actions');
    return column;
  }
}

interface NameInputs {
  id: string;
  newName: string;
  originalName: string;
}

@persistableUserAction('SetCalculatedColumnNameAction')
export class SetCalculatedColumnNameAction extends SetColumnTextAction<NameInputs> {
  @serializable accessor originalName = '';
  @serializable accessor newName = '';

  protected get change(): Change {
    return { what: 'name', set: 'setName', from: this.originalName, to: this.newName };
  }
}

interface DescriptionInputs {
  id: string;
  description: string;
  originalDescription: string;
}

@persistableUserAction('SetCalculatedColumnDescriptionAction')
export class SetCalculatedColumnDescriptionAction extends SetColumnTextAction<DescriptionInputs> {
  @serializable accessor originalDescription = '';
  @serializable accessor description = '';

  protected get change(): Change {
    return { what: 'description', set: 'setDescription', from: this.originalDescription, to: this.description };
  }
}

interface UnitInputs {
  id: string;
  unit: string;
  /** What the column showed when `unit` was typed: unknown in actions of former versions. */
  namedUnit: string | undefined;
  /** The user's own: empty while the unit follows from the expression. */
  originalUnit: string;
  originalNamedUnit: string | undefined;
}

@persistableUserAction('SetCalculatedColumnUnitAction')
export class SetCalculatedColumnUnitAction extends SetColumnTextAction<UnitInputs> {
  @serializable accessor originalUnit = '';
  @serializable accessor originalNamedUnit: string | undefined;
  @serializable accessor unit = '';
  @serializable accessor namedUnit: string | undefined;

  protected get change(): Change {
    // Serves the description. Both `do` and `undo` are overridden below, because setUnit takes a
    // second argument for which Change has no place.
    return { what: 'unit', set: 'setUnit', from: this.originalUnit, to: this.unit };
  }
  override do(): void {
    // The two belong together, as the meaning of a typed unit can depend on the one shown before.
    // In ColumnUnit.choose, "load" typed over plain V does not end in V, so the prefix is read
    // from a named unit such as "mV" and stays milli.
    this.findColumn().setUnit(this.unit, this.namedUnit);
  }
  override undo(): void {
    // Restores the earlier pair as a whole; an undefined named unit is passed on as it is.
    this.findColumn().setUnit(this.originalUnit, this.originalNamedUnit);
  }
}

interface ExpressionInputs {
  id: string;
  calculationExpression: string;
  originalCalculationExpression: string;
}

/** What is typed in one go is one step. */
@persistableUserAction('SetCalculatedColumnExpressionAction')
export class SetCalculatedColumnExpressionAction extends SetColumnTextAction<ExpressionInputs> {
  @serializable accessor originalCalculationExpression = '';
  @serializable accessor calculationExpression = '';

  protected get change(): Change {
    return {
      what: 'expression',
      set: 'setCalculationExpression',
      from: this.originalCalculationExpression,
      to: this.calculationExpression,
    };
  }
  /**
   * Typing "A", "A+" and "A+B" into an empty expression can end as one action from empty to "A+B",
   * so that a single undo takes it all back.
   */
  override get collapseRepeatedActions() {
    return {
      // Edits of another column stay separate, since one action holds the id of one column.
      actionCanBeCollapsed: (newer: SetCalculatedColumnExpressionAction) => newer.id === this.id,
      updateToLatestState: (newer: SetCalculatedColumnExpressionAction) => {
        // Only the new text moves on. The original expression stays that of the first edit, and
        // the newer action's own original, a state in between, is not taken over.
        this.calculationExpression = newer.calculationExpression;
      },
    };
  }
}
