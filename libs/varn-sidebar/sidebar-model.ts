/*
 * Builds the model behind the sidebar and ties it to one project at a time. A new project goes
 * through onCreate, which puts the parts into the layout; a read one goes through onLoad, which
 * finds them by id and falls back to onCreate when the layout has no sidebar. Both paths end in
 * init, which sets minimum sizes and starts a reaction that rebuilds the tabs through makePanels.
 * The layout getters depend on the open project, so onCreate and onLoad store it before anything
 * else. Importing the module also registers the factory for the model.
 */
import { objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { kDefaultSidebarToolPriority, type SidebarPanel } from 'libs/service-api/service-api-interfaces';
import { getServicesAccess, type ServiceGlobal } from 'libs/service-api/services';
import { requireExists } from 'libs/utility/assert';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import type { FlowedPanels } from 'libs/varn-layout/flowed-panels';
import type { ResizablePanelBase } from 'libs/varn-layout/resizable-panel-base';
import { SplitterPanel } from 'libs/varn-layout/splitter-panel';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { supplyProjectParts } from 'libs/varn-project/project-parts';
import { PanelAreaModel } from 'libs/varn-properties/models/panel-area-model';
import { TabPanelModel } from 'libs/varn-properties/models/tab-panel-model';
import { type AnyUIStore, getUIStore } from 'libs/varn-state/ui-store-access';
import { action, observable, reaction, runInAction } from 'mobx';
import { PropertiesAreaModel } from './properties-area-model';
import {
  createHelpPanelLayout,
  createPanelAreaLayout,
  createSidebarStack,
  findSidebarStack,
  kHelpPanelId,
  kMainPanelLayoutId,
  kMinimumSidebarPanelHeight,
  kMinimumSidebarWidth,
  kSidebarPartOrder,
  kSplitterId,
} from './sidebar-layout';

/**
 * The column at the right of the main window: help, the active properties, and a tab for each panel of the services. Its
 * places are part of the project's layout and found there again by id; its tabs are made anew for every opened project and
 * whenever a service is defined.
 */
@persistableClass('SidebarModel')
export class SidebarModel extends Persistable {
  /**
   * Stored with the project, so help that was hidden stays hidden on reopening: addHelpIfMissing
   * reads it.
   */
  @varnSerializable() @observable accessor helpIsVisible = true;
  @varnSerializable(objectNoRefs()) accessor mainArea = new PanelAreaModel();
  @varnSerializable(objectNoRefs()) accessor propertiesArea: PropertiesAreaModel;
  private openProject: FullProject | undefined;
  private stopFollowingServices: (() => void) | undefined;

  constructor(
    private readonly servicesAccess: Pick<ServiceGlobal, 'services'> = getServicesAccess(),
    uiStore: AnyUIStore | undefined = getUIStore(),
  ) {
    super();
    this.propertiesArea = new PropertiesAreaModel(servicesAccess, uiStore);
  }

  get project(): FullProject {
    return requireExists(this.openProject, 'The sidebar has no project yet');
  }
  get sidebarLayout(): FlowedPanels {
    return requireExists(findSidebarStack(this.project.layout), 'The layout of the project has no sidebar');
  }
  /**
   * The main layout has a splitter with the same id, so the search starts at the sidebar's own
   * stack.
   */
  get splitter(): SplitterPanel {
    return requireExists(this.sidebarLayout.getById(kSplitterId)) as SplitterPanel;
  }
  /** While help is shown. */
  get helpPanelBounds(): ResizablePanelBase['bounds'] | undefined {
    // Help has order 0 and the other parts order 1, so help is at index 0 while shown. When it is
    // hidden, index 0 holds another part.
    return this.sidebarLayout.panels[0]?.bounds;
  }

  @action onCreate(project: FullProject): void {
    this.openProject = project;
    const { layout } = project;
    this.propertiesArea.onCreate(project);
    this.mainArea.onLoad(createPanelAreaLayout(kMainPanelLayoutId));
    const mainSplitter = new SplitterPanel(layout.splitterPanelIndex);
    layout.main.add(mainSplitter);
    mainSplitter.init(layout.main);
    const stack = createSidebarStack(layout.sidebarLayoutPanelIndex);
    // The stack has to be in the main layout before the next step, because sidebarLayout looks it
    // up there by id and throws if it is absent.
    layout.main.add(stack);
    this.addHelpIfMissing();
    const { propertiesArea, mainArea } = this;
    stack.add(propertiesArea.panel.layout as ResizablePanelBase);
    // The order of these three calls is the order on screen: properties, splitter, tabs.
    stack.add(new SplitterPanel(kSidebarPartOrder));
    stack.add(mainArea.layout as ResizablePanelBase);
    this.splitter.init(stack);
    this.init(project);
  }

  /** The project's layout was read. */
  @action onLoad(project: FullProject): void {
    this.openProject = project;
    const { layout } = project;
    const stack = findSidebarStack(layout);
    if (!stack) {
      // onCreate has already run init when it returns, so nothing below may run as well.
      this.onCreate(project);
      return;
    }
    layout.splitterPanel?.init(layout.main);
    this.mainArea.onLoad(requireExists(stack.getById(kMainPanelLayoutId)));
    this.propertiesArea.onLoad(project);
    // Reads the layouts of both areas, so it follows their onLoad calls.
    this.fixUpOrders();
    this.addHelpIfMissing();
    this.splitter.init(stack);
    this.init(project);
  }

  init(project: FullProject): void {
    this.openProject = project;
    const { sidebarLayout, mainArea, propertiesArea } = this;
    // Whatever they were drawn to on a larger screen.
    for (const stack of [project.layout.main, sidebarLayout]) stack.keepsMinimumsInside = true;
    sidebarLayout.setMinimumSize(kMinimumSidebarWidth);
    for (const { layout } of [mainArea, propertiesArea.panel]) {
      (layout as ResizablePanelBase).setMinimumSize(undefined, kMinimumSidebarPanelHeight);
    }
    // Without this, a second init would leave two reactions, each rebuilding the tabs.
    this.stopFollowingServices?.();
    // Copying the list makes the reaction depend on its elements, and a new array never equals the
    // last one, so any change to the list rebuilds the tabs. Firing immediately makes the first
    // set.
    this.stopFollowingServices = reaction(
      () => [...this.servicesAccess.services],
      () => this.makePanels(),
      { fireImmediately: true },
    );
  }

  /** The panel of the highest priority is selected. */
  @action makePanels(): void {
    const { mainArea } = this;
    mainArea.clear();
    for (const panel of this.servicesAccess.services.flatMap(({ sidebarPanels }) => sidebarPanels ?? [])) {
      // A panel whose model provider throws is reported and left out, while the remaining panels
      // still get their tabs.
      const tab = handleError(() => this.makeTab(panel), {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        title: `Error displaying '${panel.title}' in the sidebar`,
      });
      if (tab) mainArea.add(tab);
    }
    mainArea.sort();
  }

  setHelpVisible(isVisible: boolean): void {
    if (isVisible) this.addHelpToLayout();
    else this.removeHelpFromLayout();
  }

  @action addHelpToLayout(): void {
    this.sidebarLayout.add(createHelpPanelLayout());
    this.helpIsVisible = true;
  }

  @action removeHelpFromLayout(): void {
    // Makes hiding twice harmless: the second call finds the flag already false.
    if (!this.helpIsVisible) return;
    this.sidebarLayout.removeById(kHelpPanelId);
    this.helpIsVisible = false;
  }

  addHelpIfMissing(): void {
    // Four parts are help, properties, splitter and tabs. The empty stack in onCreate has 0 and a
    // stack saved without help has 3; help is then added only if the flag asks for it.
    if (this.sidebarLayout.panels.length !== 4 && this.helpIsVisible) this.addHelpToLayout();
  }

  /** Layouts of earlier versions had others, which would put the help panel between them. */
  fixUpOrders(): void {
    const parts = [this.mainArea.layout, this.splitter, this.propertiesArea.panel.layout] as ResizablePanelBase[];
    runInAction(() => {
      for (const part of parts) part.order = kSidebarPartOrder;
    });
  }

  dispose(): void {
    // Stopped first, so that a change of services cannot fill the cleared area again.
    this.stopFollowingServices?.();
    this.mainArea.clear();
    this.propertiesArea.dispose();
  }

  private makeTab({ id, title, component, modelProvider, priority }: SidebarPanel): TabPanelModel {
    const { project } = this;
    const model = modelProvider?.(project);
    // A model of the project lives on when the tabs are made anew.
    const isOwned = !project.models.some(other => other === model);
    // An id that is not a string becomes 'Unknown'. The fallbacks below use ||, so an empty title
    // and a priority of 0 are replaced too.
    const tabId = typeof id === 'string' ? id : 'Unknown';
    const tabPriority = priority || kDefaultSidebarToolPriority;
    return new TabPanelModel(tabId, title || 'Untitled', component, model, tabPriority, true, isOwned);
  }
}

supplyProjectParts({
  makeSidebar: (servicesAccess, uiStore) =>
    new SidebarModel(servicesAccess as Pick<ServiceGlobal, 'services'>, uiStore),
});
