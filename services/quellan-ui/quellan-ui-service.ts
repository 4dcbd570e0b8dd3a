/** Gives Quellan units panels of their own for the settings of their inputs. */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { VarnDeviceUIFeature } from 'libs/varn-devices-ui/device-ui-plugins';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { QuellanSettingsUI } from './quellan-settings-ui';

const kPluginDescriptor = { name: 'quellan-ui', relPath: 'quellan-ui' };

export class ServiceImpl extends ServiceBase {
  constructor(name: string) {
    super(name);
    getFeaturesStore().add(new VarnDeviceUIFeature(kPluginDescriptor, new QuellanSettingsUI()));
  }
}

defineService(new ServiceImpl('Quellan UI'));
