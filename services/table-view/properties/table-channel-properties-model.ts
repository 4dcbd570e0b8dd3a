/*
 * Holds the state behind a panel where calculations are ticked for the signal selected in the
 * table. Being shown starts a reaction on that signal, and each change of it replaces the model of
 * the detection settings, folds the groups afresh and refreshes the settings tab. The groups are
 * computed from the shared store of calculations and the descriptors of the signal, so a click
 * changes the descriptors and the ticks follow from them. Disposal ends the reaction and the
 * settings model, and showing the panel again starts both anew.
 */
import type { GroupedListModel, ListItem, ListItemGroup } from 'libs/components/list/components/list-models';
import { getDataCalculationsStore } from 'libs/range-calc/data-calculations-store';
import {
  isPropertiesPanelsContainer,
  type PropertiesPanelsContainer,
} from 'libs/varn-properties/models/panels-container';
import type { PropertiesNavigator } from 'libs/varn-properties/models/properties-navigator';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import { action, computed, observable, observableRef, reaction } from 'mobx';
import type { RangeCalcDescriptor } from '../table/range-calc-descriptor';
import type { RegionPreview } from '../table/table-cells';
import type { TableDataAccess } from '../table/table-data-access';
import { kCyclicMeasurementsClass } from '../table/table-definitions';
import type { TableChannelDescriptor } from '../table/table-descriptors';
import type { TableModel } from '../table/table-model';
import { TablePanelIds } from '../table-view-interfaces';
import { TableCalculationPropertiesImpl } from './table-calculation-properties-model';

/** Of the panel that chooses what is calculated of a signal. It may be shown again after its disposal. */
export class TableChannelPropertiesImpl implements PropertiesPanel, RegionPreview {
  /** By the place of the group. */
  readonly collapsed = observable.map<number, boolean>();
  /** Of the list. */
  scrollPosition = 0;
  /**
   * The navigator's methods are optional here, which is why `refreshTab` is called with `?.`.
   */
  @observableRef accessor container: (PropertiesPanelsContainer & Partial<PropertiesNavigator>) | undefined;
  /** Of the panel on the detection settings, which leads on from this one. */
  @observableRef accessor metadata: TableCalculationPropertiesImpl | undefined;
  /**
   * Ends the reaction on the selected signal; undefined while none is running.
   */
  private stopFollowing: (() => void) | undefined;

  constructor(
    readonly dataAccess: TableDataAccess,
    readonly table: TableModel,
  ) {}

  /**
   * Throws unless the container is one for properties panels. It may be called more than once: an
   * earlier reaction is stopped first, so two never run side by side. The container is stored
   * before the reaction starts because `onChannelChanged` closes and refreshes tabs through it.
   */
  @action onDidFirstShow(container: unknown): void {
    if (!isPropertiesPanelsContainer(container)) {
      throw new Error('The signal of the table is shown where nothing can be navigated to');
    }
    this.container = container;
    this.stopFollowing?.();
    this.stopFollowing = reaction(
      () => this.activeChannel,
      channel => this.onChannelChanged(channel),
      { fireImmediately: true },
    );
  }
  /**
   * With the reaction stopped, a later change of signal can't build another settings model that
   * nobody would dispose of.
   */
  @action dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    this.metadata?.dispose();
    this.metadata = undefined;
  }
  /**
   * Runs for the signal selected at the start and for each later one, undefined included. The old
   * settings model is disposed of before its field is overwritten, as no other reference to it is
   * kept here. Every group is then folded unless it holds a ticked calculation: with ticks only in
   * the second of three groups, `collapsed` becomes true, false, true. Without a signal nothing is
   * ticked, so all groups fold.
   */
  @action private onChannelChanged(channel: TableChannelDescriptor | undefined): void {
    this.metadata?.dispose();
    this.metadata = channel && new TableCalculationPropertiesImpl(channel, this.dataAccess);
    this.groups.forEach(({ items }, index) => {
      this.collapsed.set(index, !items.some(({ selected }) => selected));
    });
    if (!this.metadata) return;
    // The settings that are open belong to the signal before.
    if (this.settingsAreVisible) this.container?.closeActiveTab();
    // Comes after the open settings have been closed, and hands the tab the model of the new
    // signal.
    this.container?.refreshTab?.(this.metadata, TablePanelIds.cyclicMeasurementsSettings);
  }

  get activeChannel(): TableChannelDescriptor | undefined {
    return this.dataAccess.uiState.selection.activeChannel;
  }
  get settingsAreVisible(): boolean {
    return this.container?.activeTab?.tabId === TablePanelIds.cyclicMeasurementsSettings;
  }
  /**
   * Descriptors are looked up by region type, title and unit together, the same three that
   * `toggleCalculation` passes on.
   */
  get calcDescriptor(): readonly RangeCalcDescriptor[] | undefined {
    const { activeChannel: channel } = this;
    return channel && this.dataAccess.calcDescriptors.getArray(channel.regionType, channel.title, channel.unit);
  }

  // The list of calculations

  @computed get groups(): readonly ListItemGroup[] {
    // Without a signal this set is empty, and no item is ticked.
    const chosen = new Set(this.calcDescriptor?.map(({ className }) => className));
    return getDataCalculationsStore().calculationGroups.map(({ name, calculations }) => ({
      name,
      items: calculations.map(calculation => ({
        id: calculation.className,
        name: calculation.name,
        selected: chosen.has(calculation.className),
      })),
    }));
  }
  get listModel(): GroupedListModel {
    return {
      groups: this.groups,
      collapsed: this.collapsed,
      onItemClicked: item => this.toggleCalculation(item),
      onGroupClicked: index => this.toggleCollapsed(index),
    };
  }
  get anyCyclicMeasurementSelected(): boolean {
    const group = this.groups.find(({ name }) => name === kCyclicMeasurementsClass);
    return group?.items.some(({ selected }) => selected) ?? false;
  }
  @action toggleCollapsed(index: number): void {
    // A group that isn't in the map yet reads as undefined, so its first toggle folds it.
    this.collapsed.set(index, !this.collapsed.get(index));
  }
  /** A signal keeps one calculation. */
  private async toggleCalculation({ id: className, name }: ListItem): Promise<void> {
    // An unticked calculation is added, and the table hears of it only once the adding has
    // finished. A ticked one is removed only while another remains: with two ticked, a click on
    // one removes it, and a click on the other then does nothing.
    const { activeChannel: channel, calcDescriptor: chosen = [] } = this;
    if (!channel) return;
    const { regionType, title, unit } = channel;
    const { calcDescriptors } = this.dataAccess;
    if (!chosen.some(descriptor => descriptor.className === className)) {
      await calcDescriptors.uaAdd(regionType, title, unit, className);
      this.table.onCalculationAdded(regionType, title, unit, className, name);
    } else if (chosen.length > 1) await calcDescriptors.uaRemove(regionType, title, unit, className);
  }
}
