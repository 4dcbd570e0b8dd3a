/** Areas of tabs: side by side, or as a path into ever deeper views. */
import { Persistable, persistableClass } from 'libs/persistence';
import { LayoutLeafPanel } from 'libs/varn-layout/layout-leaf-panel';
import { action, computed, createAtom, observable, observableRef } from 'mobx';
import type { PropertiesPanel, PropertiesViewComponent } from './properties-plugins';
import type { TabPanelModel } from './tab-panel-model';

/**
 * Tabs of which one is selected. An area is stored with its owner, but its tabs and its place are not: the owner gives it
 * both again when it was read. The models of the tabs are disposed with them.
 */
@persistableClass('PanelAreaModel')
export class PanelAreaModel extends Persistable {
  @observable accessor selectedTabIndex = 0;
  @observableRef accessor layout: LayoutLeafPanel | undefined;
  readonly hierarchical: boolean = false;

  /** Kept as it was given, so changes are made known by hand. */
  private list: TabPanelModel[];
  private readonly changes = createAtom('tabs');

  constructor(tabPanels: TabPanelModel[] = []) {
    super();
    this.list = tabPanels;
  }

  get tabs(): readonly TabPanelModel[] {
    this.changes.reportObserved();
    return this.list;
  }

  @computed get visibleTabPanels(): readonly TabPanelModel[] {
    return this.tabs.filter(({ visible }) => visible);
  }
  @computed get tabTitles(): readonly string[] {
    return this.visibleTabPanels.map(({ tabTitle }) => tabTitle);
  }
  @computed get selectedTab(): TabPanelModel | undefined {
    return this.tabs[this.selectedTabIndex];
  }
  @computed get selectedTabComponent(): PropertiesViewComponent | undefined {
    return this.selectedTab?.component;
  }
  @computed get selectedTabModel(): PropertiesPanel | undefined {
    return this.selectedTab?.model;
  }
  @computed get selectedTabTitle(): string | undefined {
    return this.selectedTab?.tabTitle;
  }

  onCreate(order: number, id = 'panel-area'): void {
    this.onLoad(new LayoutLeafPanel({ order, id }));
  }

  @action onLoad(layout: LayoutLeafPanel): void {
    this.layout = layout;
  }

  /** The tabs stay in the list. */
  dispose(): void {
    for (const tab of this.list) this.disposeTab(tab);
  }

  disposeTab(tabPanel: TabPanelModel): void {
    tabPanel.dispose();
  }

  @action clear(): void {
    this.dispose();
    this.change(() => this.list.splice(0));
    this.selectedTabIndex = 0;
  }

  @action add(panel: TabPanelModel): void {
    this.change(() => this.list.push(panel));
  }

  @action replace(index: number, panel: TabPanelModel): void {
    this.change(() => this.list.splice(index, 1, panel));
  }

  /** The index is not checked. */
  @action selectTab(tabIndex: number): void {
    this.selectedTabIndex = tabIndex;
  }

  @action selectTabWithTitle(title: string): void {
    const index = this.list.findIndex(({ tabTitle }) => tabTitle === title);
    if (index === -1) {
      throw new Error(`Error selecting tab. Panel area does not contain a tab with title: ${title}`);
    }
    this.selectedTabIndex = index;
  }

  /** The selection keeps its number. */
  @action sort(): void {
    this.change(() => {
      this.list = this.list.toSorted((a, b) => b.priority - a.priority);
    });
  }

  tabsAfter(tabTitle: string): TabPanelModel[] {
    const index = this.tabs.findIndex(tab => tab.tabTitle === tabTitle);
    return index === -1 ? [] : this.tabs.slice(index + 1);
  }

  protected change(edit: () => void): void {
    edit();
    this.changes.reportChanged();
  }

  /** Takes the tabs out of the list. */
  protected drop(tabs: readonly TabPanelModel[]): void {
    this.change(() => {
      for (const tab of tabs.filter(one => this.list.includes(one))) this.list.splice(this.list.indexOf(tab), 1);
    });
  }
}

/** The tabs lead from the first view to the one shown: going back to one drops those after it. */
@persistableClass('HierarchicalPanelAreaModel')
export class HierarchicalPanelAreaModel extends PanelAreaModel {
  override readonly hierarchical = true;

  @action override selectTab(tabIndex: number): void {
    this.selectTabWithTitle(this.tabs[tabIndex].tabTitle);
  }

  @action override selectTabWithTitle(tabTitle: string): void {
    const deeper = this.tabsAfter(tabTitle);
    for (const tab of deeper) tab.setVisible(false, this);
    for (const tab of deeper) this.disposeTab(tab);
    this.drop(deeper);
    super.selectTabWithTitle(tabTitle);
  }
}
