import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import type { TableCalculatedColumn } from '../table/calculated-column';
import { writeReference } from '../table/calculated-column-expression';
import type { RangeCalcDescriptor } from '../table/range-calc-descriptor';
import type { TableDataAccess } from '../table/table-data-access';
import type { TableChannelDescriptor } from '../table/table-descriptors';

export const getRegionTypeInsertionText = (
  { regionType, title, unit }: TableChannelDescriptor,
  { displayName }: Pick<RangeCalcDescriptor, 'displayName'>,
): string => writeReference({ regionType, channelName: title, unit, calcName: displayName });

export class TableCalculatedColumnPropertiesImpl implements PropertiesPanel {
  constructor(
    readonly dataAccess: TableDataAccess,
    readonly project: FullProject,
  ) {}
  dispose(): void {}

  /** The one of the table: the selection only has a copy. */
  get activeColumn(): TableCalculatedColumn | undefined {
    const { uiState, calculatedColumns } = this.dataAccess;
    const { activeCalculatedColumn: selected } = uiState.selection;
    return selected && calculatedColumns.find(({ id }) => id === selected.id);
  }
  get channelIdentifierSuggestions(): string[] {
    return this.dataAccess.regionTypeInfos.flatMap(({ allChannelsList }) =>
      allChannelsList.flatMap(channel =>
        channel.calculations.map(calculation => getRegionTypeInsertionText(channel, calculation)),
      ),
    );
  }
  get regionTypeMenu(): ContextMenuItem[] {
    const column = this.activeColumn;
    if (!column) return [];
    return this.dataAccess.regionTypeInfos.map(({ regionType, allChannelsList }) => ({
      label: regionType,
      ariaLabel: regionType,
      enabled: true,
      expandChildren: true,
      childrenItems: allChannelsList.flatMap(channel =>
        channel.calculations.map(calculation => {
          const label = `${channel.title}: ${calculation.displayName} ${calculation.unitFor(channel.unit)}`.trimEnd();
          const reference = getRegionTypeInsertionText(channel, calculation);
          return {
            label,
            ariaLabel: label,
            enabled: true,
            callback: () => void column.uaSetCalculationExpression(column.calculationExpression + reference),
          };
        }),
      ),
    }));
  }
  /** What was typed for a column goes with it when an undo takes that away. */
  change(column: TableCalculatedColumn, change: () => unknown): void {
    if (this.dataAccess.calculatedColumns.includes(column)) void change();
  }
  uaRemoveColumn(column: TableCalculatedColumn): void {
    void this.dataAccess.uaRemoveCalculatedColumn(column);
  }
}
