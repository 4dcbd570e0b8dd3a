import { generateUniqueName } from 'libs/chart-dataset/generate-unique-name';
import { localise } from 'libs/localisation/localise';
import { objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { getDataCalculationsStore } from 'libs/range-calc/data-calculations-store';
import { kUnknownUnits } from 'libs/range-calc/range-calc-interfaces';
import { userAction } from 'libs/undohistory/index';
import { generateUUID } from 'libs/utility/uuid';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { action, observable, observableRef, reaction } from 'mobx';
import { TablePanelIds } from '../table-view-interfaces';
import { CalculatedCell, ColumnUnit, calculateCell, kErrorCalculation, type PlainResult } from './calculated-cells';
import {
  SetCalculatedColumnDescriptionAction,
  SetCalculatedColumnExpressionAction,
  SetCalculatedColumnNameAction,
  SetCalculatedColumnUnitAction,
} from './calculated-column-edit-actions';
import { CalculatedColumnExpression, type ColumnReference } from './calculated-column-expression';
import type { SummaryCalculation } from './summary-calculations';
import type { ColumnSummary, TableGroup } from './table-definitions';
import type { TableSummaryOptions } from './table-summary-options';

export const kNewColumnName = localise('table-calculated-column.new-name', 'New column');
const kCalculatingCell = new CalculatedCell(undefined, '', undefined, undefined, true);

/** What a column asks of the table. */
export interface TableOfColumn {
  readonly calculatedColumns: readonly TableCalculatedColumn[];
  readonly nonEmptyGroups: readonly TableGroup[];
  readonly summaryOptions: TableSummaryOptions;
  readonly data: {
    readonly initCalled: boolean;
    readonly summaryData: {
      findCell(
        column: ColumnReference,
        className: string | undefined,
        groupName: string,
        summary: SummaryCalculation,
      ): ColumnSummary | undefined;
    };
  };
}

interface CellResult {
  groupName: string;
  summaryName: string;
  result: PlainResult | 'calculating' | undefined;
}

/**
 * A column that the user defined by an expression over other columns. It has a cell for each group and summary, which is the
 * expression of the same summaries of those columns.
 */
@persistableClass('TableCalculatedColumn')
export class TableCalculatedColumn extends Persistable {
  readonly propertiesId = TablePanelIds.calculatedColumn;
  @varnSerializable() accessor columnId = '';
  @varnSerializable() @observable accessor userDefinedName: string | undefined;
  @varnSerializable() @observable accessor defaultName = '';
  @varnSerializable() @observable accessor description = '';
  /** The user's own. */
  @varnSerializable() @observable accessor _unit = '';
  /** The computed unit that `_unit` is a name for, once that is known. It is no name for any other. */
  @varnSerializable() @observable accessor namedUnit: string | undefined;
  @varnSerializable(objectNoRefs()) @observableRef accessor expression = new CalculatedColumnExpression();
  /** That of the cells. */
  @observable accessor prefixedUnitsName = kUnknownUnits;
  /** Why no cell can be worked out. */
  @observable accessor errorMessage = '';
  /** By group and summary. */
  readonly validCalcs = observable.map<string, Map<string, boolean>>();
  readonly groupRangeCalcs = observable.map<string, ReadonlyMap<string, CalculatedCell>>(undefined, { deep: false });
  private stopFollowing: (() => void) | undefined;

  /** Without a table the column is about to be read. */
  constructor(
    public project?: FullProject,
    public dataAccess?: TableOfColumn,
    columnId: string = generateUUID(),
  ) {
    super();
    if (!dataAccess) return;
    this.columnId = columnId;
    this.defaultName = generateUniqueName(kNewColumnName, this.namesOfOthers);
    this.init();
  }
  setDependencies(project: FullProject, dataAccess: TableOfColumn): void {
    this.project = project;
    this.dataAccess = dataAccess;
  }
  init(): void {
    this.stopFollowing?.();
    this.stopFollowing = reaction(
      () => ({ results: this.calculateCells(), typedUnit: this._unit, namedUnit: this.namedUnit }),
      ({ results, typedUnit, namedUnit }) => this.updateCalculations(results, typedUnit, namedUnit),
      { fireImmediately: true },
    );
  }
  dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    this.clearCalculations();
  }
  private get access(): TableOfColumn {
    if (this.dataAccess) return this.dataAccess;
    throw new Error('The column is used before it has its table');
  }

  // Name, unit and expression

  get id(): string {
    return this.columnId;
  }
  get name(): string {
    return this.userDefinedName || this.defaultName;
  }
  get propertiesTitle(): string {
    return this.name;
  }
  get unit(): string {
    const isMeant = [this._unit.trim(), this.namedUnit, kUnknownUnits].includes(this.prefixedUnitsName);
    return (isMeant && this._unit) || this.prefixedUnitsName;
  }
  get calculationExpression(): string {
    return this.expression.calculationInput;
  }
  private get namesOfOthers(): string[] {
    return this.access.calculatedColumns.filter(({ id }) => id !== this.id).map(({ name }) => name);
  }

  /** Without one of its own it has its default name again, for as long as no other column has got that. */
  @action setName(name: string): void {
    const isNamed = name.trim() !== '';
    const unique = generateUniqueName(isNamed ? name : this.defaultName, this.namesOfOthers);
    if (!isNamed) this.defaultName = unique;
    this.userDefinedName = isNamed ? unique : undefined;
  }
  @action setDescription(description: string): void {
    this.description = description;
  }
  /** Without a computed unit that it names, it is a name for the one without a prefix. */
  @action setUnit(unit: string, namedUnit?: string): void {
    this._unit = unit;
    this.namedUnit = namedUnit;
  }
  @action setCalculationExpression(text: string): void {
    this.expression.setCalculationInput(text);
  }

  private get openProject(): FullProject {
    return this.project ?? getProjectOrThrow();
  }
  @userAction uaSetName(newName: string) {
    return new SetCalculatedColumnNameAction(this.openProject, { id: this.id, newName, originalName: this.name });
  }
  @userAction uaSetDescription(description: string) {
    const inputs = { id: this.id, description, originalDescription: this.description };
    return new SetCalculatedColumnDescriptionAction(this.openProject, inputs);
  }
  @userAction uaSetUnit(unit: string) {
    const inputs = {
      id: this.id,
      unit,
      namedUnit: this.prefixedUnitsName === kUnknownUnits ? undefined : this.prefixedUnitsName,
      originalUnit: this._unit,
      originalNamedUnit: this.namedUnit,
    };
    return new SetCalculatedColumnUnitAction(this.openProject, inputs);
  }
  @userAction uaSetCalculationExpression(calculationExpression: string) {
    const inputs = {
      id: this.id,
      calculationExpression,
      originalCalculationExpression: this.calculationExpression,
    };
    return new SetCalculatedColumnExpressionAction(this.openProject, inputs);
  }

  // Cells

  get rangeCalculations(): ReadonlyMap<string, ReadonlyMap<string, CalculatedCell>> {
    return this.groupRangeCalcs;
  }
  get errorCalculation(): CalculatedCell {
    return kErrorCalculation;
  }
  /** What the number beside the name of the summary is, where several columns are joined. */
  getNote({ note, noteForColumns }: SummaryCalculation): string | undefined {
    return this.expression.columnIdentifiers.length > 1 ? noteForColumns : note;
  }
  getCalcClassname({ calcName }: ColumnReference): string | undefined {
    return getDataCalculationsStore().getClassName(calcName);
  }

  private findDependentCell(
    reference: ColumnReference,
    groupName: string,
    summary: SummaryCalculation,
  ): ColumnSummary | undefined {
    const { summaryData } = this.access.data;
    return summaryData.findCell(reference, this.getCalcClassname(reference), groupName, summary);
  }
  /** All summaries that the column follows. */
  get dependentCellCalculations(): ColumnSummary[] {
    const { nonEmptyGroups, summaryOptions } = this.access;
    const cells: ColumnSummary[] = [];
    for (const reference of this.expression.columnIdentifiers) {
      const ofColumn = nonEmptyGroups.flatMap(({ name }) =>
        summaryOptions.enabledSummaries.flatMap(summary => this.findDependentCell(reference, name, summary) ?? []),
      );
      if (ofColumn.length === 0) return cells;
      cells.push(...ofColumn);
    }
    return cells;
  }

  private calculateCells(): CellResult[] {
    const { expression } = this;
    const { nonEmptyGroups, summaryOptions, data } = this.access;
    const { columnIdentifiers } = expression;
    if (columnIdentifiers.length === 0 || !data.initCalled) return [];
    return nonEmptyGroups.flatMap(({ name: groupName }) =>
      summaryOptions.enabledSummaries.map(summary => {
        const sources = columnIdentifiers.flatMap(
          reference => this.findDependentCell(reference, groupName, summary) ?? [],
        );
        const isComplete = sources.length === columnIdentifiers.length;
        return {
          groupName,
          summaryName: summary.name,
          result: isComplete ? calculateCell(expression, sources) : undefined,
        };
      }),
    );
  }
  @action private updateCalculations(
    results: readonly CellResult[],
    typedUnit: string,
    namedUnit: string | undefined,
  ): void {
    this.clearCalculations();
    const found = results.flatMap(({ result }) => (result && result !== 'calculating' ? result : []));
    const unit = ColumnUnit.choose(found, typedUnit, namedUnit);
    const byGroup = new Map<string, Map<string, CalculatedCell>>();
    for (const { groupName, summaryName, result } of results) {
      this.setCalculationCellValid(groupName, summaryName, result !== undefined);
      if (!result) continue;
      const cell = result === 'calculating' ? kCalculatingCell : unit.makeCell(result);
      const cells = byGroup.get(groupName) ?? new Map<string, CalculatedCell>();
      byGroup.set(groupName, cells.set(summaryName, cell));
    }
    this.groupRangeCalcs.replace(byGroup);
    this.prefixedUnitsName = unit.name;
    if (typedUnit && unit.name !== kUnknownUnits) this.namedUnit ??= unit.name;
    this.errorMessage = results.length > 0 && !this.valid ? kErrorCalculation.displayValue : '';
  }
  @action clearCalculations(): void {
    for (const cells of this.groupRangeCalcs.values()) for (const cell of cells.values()) cell.dispose();
    this.groupRangeCalcs.clear();
    this.validCalcs.clear();
  }

  // Validity

  @action setCalculationCellValid(groupName: string, summaryName: string, isValid: boolean): void {
    if (!this.validCalcs.has(groupName)) this.validCalcs.set(groupName, new Map());
    this.validCalcs.get(groupName)?.set(summaryName, isValid);
  }
  calculationCellIsValid(groupName: string, summaryName: string): boolean {
    return this.validCalcs.get(groupName)?.get(summaryName) === true;
  }
  get valid(): boolean {
    return [...this.validCalcs.values()].some(ofGroup => [...ofGroup.values()].includes(true));
  }
  get calculationIsValid(): boolean {
    return this.expression.valid && this.valid;
  }
  get calculationValidityMessage(): string {
    if (!this.expression.valid) return this.expression.errorMessage;
    return this.valid ? 'Calculation is valid' : this.errorMessage;
  }

  /** Follows the table on its own, until it is disposed. */
  clone(): TableCalculatedColumn {
    const copy = this.copyState();
    copy.init();
    return copy;
  }
  /** For those who only keep what the column is. */
  copyState(): TableCalculatedColumn {
    const copy = new TableCalculatedColumn();
    const { project, dataAccess, columnId, userDefinedName, defaultName, description, _unit, namedUnit, expression } =
      this;
    Object.assign(copy, { project, dataAccess, columnId, userDefinedName, defaultName, description, _unit, namedUnit });
    copy.expression = expression.clone();
    return copy;
  }
}
