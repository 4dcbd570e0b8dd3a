import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { SidebarModel } from './sidebar-model';

/** An item of the View menu that shows a tab of the sidebar, checked while it is the one shown. */
export function makeSidebarTabItem(
  project: FullProject | undefined,
  tabTitle: string,
  item: Pick<MenuItemTemplate, 'label' | 'accelerator' | 'priority'>,
): MenuItemTemplate {
  const tabs = (project?.sidebar as SidebarModel | undefined)?.mainArea;
  return {
    ...item,
    type: 'checkbox',
    checked: tabs?.selectedTabTitle === tabTitle,
    click: () => tabs?.selectTabWithTitle(tabTitle),
  };
}
