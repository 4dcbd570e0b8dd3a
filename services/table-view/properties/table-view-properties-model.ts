/*
 * Supplies the dropdowns of a panel on the whole table: summary calculations, region types, groups
 * and calculated columns. Each getter builds its list anew from `dataAccess`, and each click hands
 * the change back to it or to the options it holds, so no ticks are stored here. In the first
 * three a click flips a tick, while in the list of calculated columns it selects a column. A
 * separate function sums up the ticked items of a list as text.
 */
import type { ListDisplayOptions, ListItem } from 'libs/components/list/components/list-models';
import type { MultiSelectDropdownModel } from 'libs/components/multi-select-dropdown/multi-select-dropdown';
import { localise } from 'libs/localisation/localise';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import { getSummaryCalculationsStore } from '../table/summary-calculations';
import type { TableDataAccess } from '../table/table-data-access';
import type { TableModel } from '../table/table-model';

/**
 * Also limits the channel dropdown in the panel on a region type.
 */
export const kMaxDropdownHeight = 300;
const kChecklist: ListDisplayOptions = { type: 'checklist', maxHeight: kMaxDropdownHeight };

/** Each is known by its name. */
const makeItem = (name: string, selected: boolean): ListItem => ({ id: name, name, selected });

/** Of the panel on the whole table. Each list is that of a dropdown. */
export class TableViewPropertiesImpl implements PropertiesPanel {
  constructor(
    readonly dataAccess: TableDataAccess,
    readonly table: TableModel,
  ) {}
  onDidShow(): void {}
  dispose(): void {}

  get calculationDropdownModel(): MultiSelectDropdownModel {
    const { summaryOptions } = this.dataAccess;
    return {
      list: {
        items: getSummaryCalculationsStore().items.map(({ name }) => makeItem(name, summaryOptions.hasEnabled(name))),
        // `selected` is the state before the click. With two summaries enabled, either can be
        // unticked; a click on the one that remains then does nothing, while ticking another is
        // possible at any time.
        onItemClicked: ({ name, selected }) => {
          // One always stays.
          if (!selected || summaryOptions.enabledSummaries.length > 1) {
            void this.dataAccess.uaSetEnabledItem(name, !selected);
          }
        },
      },
    };
  }
  get regionDropdownModel(): MultiSelectDropdownModel {
    const { regionTypeInfos, regionOptions } = this.dataAccess;
    return {
      list: {
        options: kChecklist,
        items: regionTypeInfos.map(({ regionType }) => makeItem(regionType, regionOptions.hasEnabled(regionType))),
        // Sets no lower limit, unlike the summaries above: the last region type can be unticked
        // too.
        onItemClicked: ({ name, selected }) => void this.dataAccess.uaSetEnabledRegion(name, !selected),
      },
    };
  }
  get groupsDropdownModel(): MultiSelectDropdownModel {
    // The dropdown offers only the non-empty groups, the same list that `showAllGroups` counts
    // against.
    const { nonEmptyGroups, groupDisplayOptions } = this.dataAccess;
    return {
      list: {
        options: kChecklist,
        items: nonEmptyGroups.map(({ name }) => makeItem(name, groupDisplayOptions.isGroupEnabled(name))),
        onItemClicked: ({ name, selected }) => void groupDisplayOptions.uaSetGroupEnabled(name, !selected),
      },
    };
  }
  get calculatedColumnsDropdownModel(): MultiSelectDropdownModel {
    const { calculatedColumns, uiState } = this.dataAccess;
    return {
      list: {
        options: { type: 'basic', maxHeight: kMaxDropdownHeight },
        items: calculatedColumns.map(({ name }) => makeItem(name, false)),
        // The items are made with `selected` false, as a click here is a choice and not a tick. An
        // item carries only the name, so the column is looked up by it to get the id that the
        // selection needs; the first match is taken.
        onItemClicked: ({ name }) => {
          const column = calculatedColumns.find(other => other.name === name);
          if (column) uiState.selection.setCalculatedColumn(column.id);
        },
      },
    };
  }

  showAllRegionTypes(isShown: boolean): void {
    const { regionTypeInfos, enabledRegionTypeInfos, regionOptions } = this.dataAccess;
    // Compares the number of enabled types with the number wanted, which is all of them for
    // showing and 0 for hiding. With 3 of 5 enabled both directions go through; with 5 of 5
    // showing all is skipped.
    const changesNothing = enabledRegionTypeInfos.length === (isShown ? regionTypeInfos.length : 0);
    if (!changesNothing) void regionOptions.uaSetEnabledRegionButton(isShown);
  }
  showAllGroups(isShown: boolean): void {
    const { nonEmptyGroups, enabledGroups, groupDisplayOptions } = this.dataAccess;
    // The same test as for region types. When both lists are empty, neither direction calls
    // anything.
    const changesNothing = enabledGroups.length === (isShown ? nonEmptyGroups.length : 0);
    if (!changesNothing) void groupDisplayOptions.uaSetAllGroupsEnabled(isShown);
  }
  /**
   * The table is told only once the column has been created. If that fails,
   * `onCalculatedColumnAdded` isn't called and the rejection goes to the caller.
   */
  async createCalculatedColumn(): Promise<void> {
    await this.dataAccess.uaCreateCalculatedColumn();
    this.table.onCalculatedColumnAdded();
  }
}

/** What a checklist has ticked, in one line. */
export function summariseTicks(items: readonly ListItem[]): string {
  // The test for none comes before the test for all, because in an empty list 0 ticked equals 0
  // items and would otherwise read as all selected. Two ticked of three, say Rest and Exercise,
  // give "Rest, Exercise" in the order of the list.
  const ticked = items.filter(({ selected }) => selected);
  if (ticked.length === 0) return localise('table-view-properties.none-selected', 'None selected');
  if (ticked.length === items.length) return localise('table-view-properties.all-selected', 'All selected');
  return ticked.map(({ name }) => name).join(', ');
}
