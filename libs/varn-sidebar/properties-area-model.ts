/*
 * Keeps a panel filled with the properties view whose id is active in the UI store. A project
 * calls onCreate or onLoad once, which gives the panel its layout and then starts a reaction
 * through init. From there each change of the active id or of the services rebuilds the panel from
 * nothing, until dispose ends it.
 */
import { objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { getServicesAccess, type ServiceGlobal } from 'libs/service-api/services';
import { requireExists } from 'libs/utility/assert';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { HierarchicalPanelAreaModel } from 'libs/varn-properties/models/panel-area-model';
import { PropertiesNavigator } from 'libs/varn-properties/models/properties-navigator';
import { allPropertiesPanelPlugins } from 'libs/varn-properties/models/properties-plugins';
import {
  makePropertiesAreaViewDescriptor,
  makeTabPanelForPropertiesView,
} from 'libs/varn-properties/models/view-descriptor';
import { type AnyUIStore, getUIStore } from 'libs/varn-state/ui-store-access';
import { reaction } from 'mobx';
import { createPanelAreaLayout, findSidebarStack, kPropertiesAreaId } from './sidebar-layout';

/** Shows the active properties view, and those that the user reaches from it. */
@persistableClass('PropertiesAreaModel')
export class PropertiesAreaModel extends Persistable {
  @varnSerializable(objectNoRefs()) accessor panel = new HierarchicalPanelAreaModel();
  private project: FullProject | undefined;
  private stopFollowing: (() => void) | undefined;

  constructor(
    private readonly servicesAccess: Pick<ServiceGlobal, 'services'> = getServicesAccess(),
    private readonly uiStore: AnyUIStore | undefined = getUIStore(),
  ) {
    super();
  }

  /**
   * For a new project: the panel gets a fresh layout of its own.
   */
  onCreate(project: FullProject): void {
    this.panel.onLoad(createPanelAreaLayout(kPropertiesAreaId));
    this.init(project);
  }

  /**
   * For a stored project: the area must already be in the sidebar stack of its layout, under
   * kPropertiesAreaId.
   */
  onLoad(project: FullProject): void {
    this.panel.onLoad(requireExists(findSidebarStack(project.layout)?.getById(kPropertiesAreaId)));
    this.init(project);
  }

  init(project?: FullProject): void {
    if (project) this.project = project;
    // A second init replaces the first reaction; otherwise both would rebuild the panel.
    this.stopFollowing?.();
    this.stopFollowing = reaction(
      () => [this.activeId, ...this.servicesAccess.services],
      () => this.updatePanel(),
      { fireImmediately: true },
    );
  }

  updatePanel(): void {
    // Cleared before the checks, so that without an active id or project the panel ends up empty
    // instead of showing the last view.
    this.panel.clear();
    const { activeId, project } = this;
    if (activeId === undefined || !project) return;
    const plugins = allPropertiesPanelPlugins(this.servicesAccess);
    handleError(
      () => {
        const describe = (id?: string) => (id ? makePropertiesAreaViewDescriptor(project, plugins, id) : undefined);
        // The navigator finds further views with the same plugins as the first; a change of
        // services leads to a new navigator.
        const navigator = new PropertiesNavigator((_metadata, id) => describe(id), this.panel.layout);
        navigator.init(this.panel);
        const descriptor = describe(activeId);
        const tab = descriptor && makeTabPanelForPropertiesView(navigator, descriptor);
        // An id for which no descriptor or tab can be made leaves the panel empty.
        if (tab) this.panel.add(tab);
      },
      { type: 'notify and log', id: kProjectErrorNotificationId, title: 'The properties could not be shown' },
    );
  }

  dispose(): void {
    // Stopped first, so that no change can fill the panel again after it is cleared.
    this.stopFollowing?.();
    this.panel.clear();
  }

  private get activeId(): string | undefined {
    return this.uiStore?.persistentStore?.activeProperties.id;
  }
}
