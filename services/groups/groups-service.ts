/** Sets of subjects that the user names, fills and compares. */
import { kMenuGroupPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuView } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api';
import type { MenuItemTemplate, SidebarPanel } from 'libs/service-api/service-api-interfaces';
import { kGroupPropertiesTitle } from 'libs/varn-groups/group';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import { makeSidebarTabItem } from 'libs/varn-sidebar/sidebar-tab-item';
import { kGroupPropertiesId } from 'libs/varn-state/ui-store';
import { GroupProperties } from './group-properties';
import { kGroupsPanelId, kGroupsPanelTitle, kGroupsService } from './groups-interfaces';
import { GroupsPanel } from './groups-list';
import { GroupsProjectModel } from './groups-project-model';

const getModel = (project: unknown): GroupsProjectModel | undefined =>
  requireFullProject(project).getProjectModelById(kGroupsService);

export class ServiceImpl extends ServiceBase {
  readonly models = [{ id: kGroupsService, modelFactory: () => new GroupsProjectModel() }];
  readonly sidebarPanels: SidebarPanel[] = [
    {
      id: kGroupsPanelId,
      title: kGroupsPanelTitle,
      component: GroupsPanel,
      modelProvider: getModel,
      priority: 130,
    },
  ];
  readonly propertiesPanels = [
    {
      id: kGroupPropertiesId,
      title: kGroupPropertiesTitle,
      component: GroupProperties,
      modelProvider: (project: unknown) => getModel(project)?.groupProperties,
    },
  ];

  getMenu(project?: FullProject): MenuItemTemplate[] {
    if (!project) return [];
    const item = {
      label: localise('groups-service.view.groups', '&Groups'),
      accelerator: 'CmdOrCtrl+G',
    };
    return [
      {
        label: kCommonTxtMenuView,
        priority: kMenuGroupPriorities.kGroupView,
        submenu: [makeSidebarTabItem(requireFullProject(project), kGroupsPanelTitle, item)],
      },
    ];
  }
}

defineService(new ServiceImpl(kGroupsService));
