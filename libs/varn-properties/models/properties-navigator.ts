import { hasLeftChannel } from 'libs/varn-channels/channel-signals';
import { LayoutLeafPanel } from 'libs/varn-layout/layout-leaf-panel';
import { type AnyUIStore, getUIStore } from 'libs/varn-state/ui-store-access';
import { action, when } from 'mobx';
import type { PanelAreaModel } from './panel-area-model';
import type { PropertiesPanelsContainer } from './panels-container';
import type { TabPanelModel } from './tab-panel-model';
import { makeTabPanelForPropertiesView, type PropertiesViewDescriptor } from './view-descriptor';

export type MakePropertiesViewDescriptor = (
  metadata: unknown,
  viewModelId?: string,
) => PropertiesViewDescriptor | undefined;

/**
 * Moves the user between properties views within one area. It owns nothing: the tabs belong to the area. Until it has an
 * area it does nothing.
 */
export class PropertiesNavigator implements PropertiesPanelsContainer {
  container: PanelAreaModel | undefined;

  constructor(
    private readonly makeTabPropertiesViewDescriptor: MakePropertiesViewDescriptor,
    /** Kept for its owner. */
    readonly layout: LayoutLeafPanel = new LayoutLeafPanel({ id: 'properties-navigator' }),
    private readonly uiStoreAccess: () => AnyUIStore | undefined = getUIStore,
  ) {}

  init(container: PanelAreaModel): void {
    this.container = container;
  }

  get activeTab(): TabPanelModel | undefined {
    return this.container?.selectedTab;
  }

  /** Goes back to the view when it is on the path, and leaves it as it is; otherwise opens it at the end. */
  @action navigateTo(metadata: unknown, viewModelId: string): void {
    const { container } = this;
    if (!container) return;
    let tab = container.tabs.find(({ tabId }) => tabId === viewModelId);
    if (!tab) {
      tab = this.makeTab(metadata, viewModelId);
      if (tab) {
        container.add(tab);
        this.closeWithSignal(tab, metadata);
      }
    }
    if (tab) container.selectTabWithTitle(tab.tabTitle);
  }

  /** A view of a signal of a lane ends, with those that were opened from it, when the signal is there no more. */
  private closeWithSignal(tab: TabPanelModel, metadata: unknown): void {
    when(
      () => !tab.isOpen || hasLeftChannel(metadata),
      () => tab.isOpen && this.closeActiveTab(true, tab.model),
    );
  }

  makeTab(model: unknown, propertiesViewModelId?: string): TabPanelModel | undefined {
    const descriptor = this.makeTabPropertiesViewDescriptor(model, propertiesViewModelId);
    return descriptor && makeTabPanelForPropertiesView(this, descriptor);
  }

  @action closeActiveTab(closeActivePopupIfSingleTab = false, view?: object): void {
    const { container } = this;
    const index = view ? container?.tabs.findIndex(({ model }) => model === view) : container?.selectedTabIndex;
    if (view && !container?.tabs[index ?? -1]?.isOpen) return;
    if (container && index) container.selectTab(index - 1);
    else if (closeActivePopupIfSingleTab) this.uiStoreAccess()?.setActivePopup();
  }

  /** Shows the view of that id anew, made from other metadata. */
  @action refreshTab(metadata: unknown, viewModelId: string): void {
    const { container } = this;
    const index = container?.tabs.findIndex(({ tabId }) => tabId === viewModelId) ?? -1;
    if (!container || index === -1) return;
    const former = container.tabs[index];
    const tab = this.makeTab(metadata, viewModelId);
    if (!tab) return;
    container.replace(index, tab);
    if (former.model !== tab.model) container.disposeTab(former);
  }
}
