/** Puts the preset annotations into the program: their keys, and the dialog in which they are made. */
import { kMenuGroupPriorities, kSetupMenuPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuSetup } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate, ServiceEvents } from 'libs/service-api/service-api-interfaces';
import { getProject } from 'libs/varn-project/project-access';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { getAnnotationPresetsModel, kAnnotationPresetsModelId } from './annotation-presets-interfaces';
import { showAnnotationPresetsDialog } from './annotation-presets-modal';
import { AnnotationPresetsProjectModel } from './annotation-presets-project-model';

export class ServiceImpl extends ServiceBase {
  readonly models = [
    { id: kAnnotationPresetsModelId, modelFactory: () => new AnnotationPresetsProjectModel(), persisted: true },
  ];
  readonly apis = [{ name: 'annotationPresets', api: () => showAnnotationPresetsDialog(queryProject(getProject())) }];

  onEvent(event: ServiceEvents, project?: FullProject): void {
    getAnnotationPresetsModel(queryProject(project))?.onServiceEvent(event);
  }

  getMenu(openProject?: FullProject): MenuItemTemplate[] {
    const project = queryProject(openProject);
    if (!project) return [];
    return [
      {
        label: kCommonTxtMenuSetup,
        priority: kMenuGroupPriorities.kGroupSetup,
        submenu: [
          {
            label: localise('annotation-presets-service.setup.item', 'Preset &Annotations...'),
            priority: kSetupMenuPriorities.kPresetAnnotations,
            click: () => showAnnotationPresetsDialog(project),
          },
        ],
      },
    ];
  }
}

const queryProject = (project: unknown): FullProject | undefined =>
  project === undefined ? undefined : queryFullProject(project);

defineService(new ServiceImpl('Annotation Presets Service'));
