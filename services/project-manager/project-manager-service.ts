/** What the user sees and does with projects as a whole, and with the list of their recordings. */
import 'app/project-dialog/supply-project-dialog';
import { getPath } from 'libs/file-utility/path';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import {
  kDefaultProjectModelPriority,
  type LightNotificationDefinition,
  type MenuItemTemplate,
  type SidebarPanel,
} from 'libs/service-api/service-api-interfaces';
import type { VarnApi } from 'libs/varn-api/varn-api';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { autorun } from 'mobx';
import { getFullProjectManager } from 'services/project-access/project-manager';
import { setProjectPlace } from 'shell/page/dialogs/project-place';
import { ImportDatasetWarning, kImportDatasetWarningId } from './import-dataset-warning';
import { kProjectPanelTitle, kRecordingsPanelTitle, projectManagerMenu, projectMenu } from './project-manager-menu';
import { ProjectProperties } from './project-properties';
import { kProjectManager, RecordingsListProjectModel } from './recordings-list-project-model';
import { Recordings } from './recordings-panel';

const kBusyWaitMs = 100;

export class ServiceImpl extends ServiceBase {
  readonly models = [
    {
      id: kProjectManager,
      persisted: true,
      priority: kDefaultProjectModelPriority,
      modelFactory: () => new RecordingsListProjectModel(),
    },
  ];
  readonly sidebarPanels: SidebarPanel[] = [
    { id: 'Project', title: kProjectPanelTitle, component: ProjectProperties, priority: 100 },
    {
      id: 'Default',
      title: kRecordingsPanelTitle,
      component: Recordings,
      modelProvider: project => project.getProjectModelById(kProjectManager)?.recordingsList,
      priority: 150,
    },
  ];
  readonly lightNotifications: LightNotificationDefinition[] = [
    { id: kImportDatasetWarningId, title: 'Import dataset warning', component: ImportDatasetWarning },
  ];

  /** Published anew when the project manager starts. */
  get apis(): VarnApi[] {
    return [{ name: 'projectManager', api: getFullProjectManager() }];
  }

  /** File dialogs offer the folder of the open project. */
  init(): void {
    autorun(() => {
      const path = getFullProjectManager()?.openProjectInfo?.fullPath;
      setProjectPlace(path && getPath().dirname(path));
    });
  }

  getMenu(project?: FullProject): MenuItemTemplate[] | undefined {
    const projectManager = getFullProjectManager();
    return projectManager && [...projectManagerMenu(projectManager), ...projectMenu(project)];
  }

  /** The open project is closed before anything that it uses. */
  async beforeUninitAsync(): Promise<void> {
    const projectManager = getFullProjectManager();
    if (!projectManager) return;
    while (projectManager.projectBusy) await new Promise(resolve => setTimeout(resolve, kBusyWaitMs));
    if (projectManager.hasOpenProject) await projectManager.closeProject({ closingTarvix: true });
  }
}

defineService(new ServiceImpl('Project Manager'));
