/** Writes the open project, with its recordings, as one file for other computers. */
import { kExportMenuPriorities, kFileMenuPriorities, kMenuGroupPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuFile, kCommonTxtMenuFileExport } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { showExportProjectDialog } from 'services/files/export-dialogs';
import { getFullProjectManager } from 'services/project-access/project-manager';
import { ProjectExporter } from './project-exporter';

export class ServiceImpl extends ServiceBase {
  readonly fileExporters = [new ProjectExporter()];
  readonly apis = [{ name: 'projectExport', api: { fileExporters: this.fileExporters } }];

  getMenu(openProject?: FullProject): MenuItemTemplate[] {
    const manager = getFullProjectManager();
    if (!manager?.hasOpenProject || !openProject) return [];
    const project = queryFullProject(openProject);
    const isFree = !getAppModalAccess().active && !manager.projectBusy && !manager.projectSampling;
    return [
      {
        label: kCommonTxtMenuFile,
        priority: kMenuGroupPriorities.kGroupFile,
        submenu: [
          {
            label: kCommonTxtMenuFileExport,
            priority: kFileMenuPriorities.kExport,
            submenu: [
              {
                label: localise('export-project-service.export.project', 'Export &Project...'),
                priority: kExportMenuPriorities.kExportProject,
                enabled: project !== undefined && isFree,
                click: () => void showExportProjectDialog(project),
              },
            ],
          },
        ],
      },
    ];
  }
}

defineService(new ServiceImpl('Export project'));
