/*
 * Offers projects a stored model that holds changes back until there is a device, and gives older
 * code a way to it. One id names the service, marks the model and finds it again.
 */
import { supplyCurrentModels } from 'libs/legacy-serialiser/current-models';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { kDefaultProjectModelPriority } from 'libs/service-api/service-api-interfaces';
import { getProject } from 'libs/varn-project/project-access';
import { DefaultDeviceHandler } from './default-device-handler';

/** Stored with projects: never change it. */
const kDefaultDeviceServiceId = 'Default Device Handler';

export class ServiceImpl extends ServiceBase {
  readonly models = [
    {
      id: kDefaultDeviceServiceId,
      modelFactory: () => new DefaultDeviceHandler(),
      persisted: true,
      // After the recordings, which it builds on.
      priority: kDefaultProjectModelPriority - 1,
    },
  ];
}

defineService(new ServiceImpl(kDefaultDeviceServiceId));
// Looked up at each call, so the answer follows the current project and is undefined without one.
supplyCurrentModels({ getDefaultDeviceHandler: () => getProject()?.getProjectModelById(kDefaultDeviceServiceId) });
