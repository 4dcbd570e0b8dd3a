/** Plug-ins may describe the settings of devices. */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { addDeviceUIInstantiator } from 'libs/varn-plugins/load-plugin';

export class ServiceImpl extends ServiceBase {
  constructor(name: string) {
    super(name);
    // Before any plug-in is loaded.
    addDeviceUIInstantiator();
  }
}

defineService(new ServiceImpl('OpenDevices'));
