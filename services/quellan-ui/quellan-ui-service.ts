/** Gives Quellan units panels of their own for the settings of their inputs. */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { VarnDeviceUIFeature } from 'libs/varn-devices-ui/device-ui-plugins';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { makePluginDescriptor } from 'libs/varn-plugins/plugins-util';
import { QuellanSettingsUI } from './quellan-settings-ui';

export class ServiceImpl extends ServiceBase {
  constructor(name: string) {
    super(name);
    getFeaturesStore().add(new VarnDeviceUIFeature(makePluginDescriptor('quellan-ui'), new QuellanSettingsUI()));
  }
}

defineService(new ServiceImpl('Quellan UI'));
