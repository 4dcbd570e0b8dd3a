/** The commands by which projects come and go. They rest while a project is opening or closing, or a recording samples. */

import type { ProjectManager } from 'app/projects/project-manager';
import { kFileMenuPriorities, kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuFile, kCommonTxtMenuView } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import { makeSidebarTabItem } from 'libs/varn-sidebar/sidebar-tab-item';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { kProjectDialogModalId } from 'libs/varn-state/components/app-modal-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { openProjectFromDialog } from 'services/project-access/open-project';

export const kProjectPanelTitle = 'Project';
export const kRecordingsPanelTitle = 'Recordings';

export function projectManagerMenu(projectManager: ProjectManager): MenuItemTemplate[] {
  const file = {
    label: kCommonTxtMenuFile,
    priority: kMenuGroupPriorities.kGroupFile,
    submenu: fileMenu(projectManager),
  };
  if (!projectManager.hasOpenProject) return [file];
  return [
    file,
    {
      label: kForDevelopersLabel,
      priority: kMenuGroupPriorities.kGroupForDevelopers,
      submenu: developerMenu(projectManager),
    },
  ];
}

const isIdle = ({ projectBusy, projectSampling }: ProjectManager): boolean => !projectBusy && !projectSampling;

/** What a command could not do is told, since nobody waits for it. */
const running = (what: string, work: () => Promise<unknown>) => () =>
  void handleErrorAsync(work, { type: 'notify and log', id: kProjectErrorNotificationId, title: what });

function fileMenu(projectManager: ProjectManager): MenuItemTemplate[] {
  const enabled = isIdle(projectManager);
  const { kNewProject, kRecentProject, kCloseProject } = kFileMenuPriorities;
  const isDialogOpen = getAppModalAccess().active?.options.modalId === kProjectDialogModalId;
  const items: MenuItemTemplate[] = [
    {
      label: localise('project-manager-menu.file.new.project', '&New Project'),
      accelerator: 'CmdOrCtrl+Shift+N',
      priority: kNewProject,
      enabled,
      click: running('The project was not created', () => projectManager.createProject()),
    },
    {
      label: localise('project-manager-menu.file.open.project', '&Open Project'),
      accelerator: 'CmdOrCtrl+O',
      priority: kRecentProject,
      enabled,
      click: openProjectFromDialog,
    },
  ];
  if (!isDialogOpen) {
    items.splice(1, 0, {
      label: localise('project-manager-menu.file.project', '&Projects...'),
      accelerator: 'CmdOrCtrl+Shift+P',
      priority: kRecentProject,
      enabled,
      click: () => projectManager.showProjectDialog(),
    });
  }
  if (!projectManager.hasOpenProject) return items;
  return [
    ...items,
    {
      id: 'close-project',
      label: localise('project-manager-menu.file.close.project', '&Close Project'),
      accelerator: 'CmdOrCtrl+F4',
      priority: kCloseProject,
      enabled,
      click: running('The project was not closed', async () => {
        await projectManager.closeProject();
        getUIStore()?.checkProjectManagement?.();
      }),
    },
    { type: 'separator', priority: kCloseProject },
  ];
}

function developerMenu(projectManager: ProjectManager): MenuItemTemplate[] {
  const enabled = isIdle(projectManager);
  const { saveSnapshotOnClose, disableAutoloadLastProject } = projectManager;
  return [
    {
      label: 'Projects',
      submenu: [
        {
          label: 'Save Project Snapshot',
          enabled,
          click: running('The project was not saved', () => projectManager.saveProject()),
        },
        {
          label: 'Save Project Snapshot (keeping undo history)',
          enabled,
          click: running('The project was not saved', async () => projectManager.workspaceProject?.saveDuringSession()),
        },
        makeSwitch('Save project snapshot upon close / reload', saveSnapshotOnClose, isOn =>
          projectManager.setSaveSnapshotOnClose(isOn),
        ),
        makeSwitch('Disable auto-open project', disableAutoloadLastProject, isOn =>
          projectManager.setDisableAutoloadLastProject(isOn),
        ),
      ],
    },
  ];
}

/** A plain item while it is off. */
const makeSwitch = (label: string, isOn: boolean, set: (isOn: boolean) => void): MenuItemTemplate => ({
  label,
  ...(isOn ? { type: 'checkbox', checked: true } : undefined),
  click: () => set(!isOn),
});

export function projectMenu(project: unknown): MenuItemTemplate[] {
  const fullProject = queryFullProject(project);
  if (!fullProject) return [];
  return [
    {
      label: kCommonTxtMenuView,
      priority: kMenuGroupPriorities.kGroupView,
      submenu: [
        makeSidebarTabItem(fullProject, kProjectPanelTitle, {
          label: localise('project-menu.view.project', '&Project'),
          accelerator: 'CmdOrCtrl+P',
        }),
        makeSidebarTabItem(fullProject, kRecordingsPanelTitle, {
          label: localise('project-menu.view.recordings', '&Recordings'),
          accelerator: 'CmdOrCtrl+E',
        }),
      ],
    },
  ];
}
