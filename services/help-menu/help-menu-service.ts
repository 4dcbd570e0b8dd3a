/** Shows and hides the help panel of the sidebar. */
import { kMenuGroupPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuView } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { SidebarModel } from 'libs/varn-sidebar/sidebar-model';

export const kHelpMenuService = 'Help-Menu';

export class ServiceImpl extends ServiceBase {
  /**
   * Gives an empty menu when there is no project or the project has no sidebar, since there is
   * then no panel to show or hide.
   */
  getMenu(project?: FullProject): MenuItemTemplate[] {
    // The cast is not checked at run time: what follows relies on helpIsVisible and setHelpVisible
    // being there.
    const sidebar = project && (requireFullProject(project).sidebar as SidebarModel | undefined);
    if (!sidebar) return [];
    const { helpIsVisible } = sidebar;
    const hints: MenuItemTemplate = {
      label: localise('help-menu-service.hint.view', '&Hints'),
      type: 'checkbox',
      priority: 10,
      checked: helpIsVisible,
      // Sets the opposite of what was read when the menu was built, which is also what the check
      // mark shows. The menu has to be built again after a change, or the next click would set the
      // same value once more.
      click: () => sidebar.setHelpVisible(!helpIsVisible),
    };
    return [{ label: kCommonTxtMenuView, priority: kMenuGroupPriorities.kGroupView, submenu: [hints] }];
  }
}

defineService(new ServiceImpl(kHelpMenuService));
