/** Keeps the region types of each project, and the search for regions. */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { RegionsProjectModel } from './regions-project-model';
import { kRegionsViewService } from './regions-view-interfaces';

export class ServiceImpl extends ServiceBase {
  readonly models = [
    { id: kRegionsViewService, modelFactory: (project: FullProject) => new RegionsProjectModel(project) },
  ];
}

defineService(new ServiceImpl(kRegionsViewService));
