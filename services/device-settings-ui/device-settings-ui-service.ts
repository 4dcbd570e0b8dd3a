/** The panel for the settings that a plug-in describes for a device as a whole. */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { CancellableDeviceSettingsView } from 'libs/varn-devices-ui/components/cancellable-device-settings-view';
import { type DeviceSettingsMetadata, DeviceSettingsModel } from './device-settings-model';

const kDeviceSettingsUIServiceId = 'Device Settings UI';
/** The list of devices opens it by this name. */
const kDeviceSettingsUIViewId = 'Device Settings UI';
const kDeviceSettingsUITitle = 'Configure Device';

export class ServiceImpl extends ServiceBase {
  readonly propertiesPanels = [
    {
      id: kDeviceSettingsUIViewId,
      title: kDeviceSettingsUITitle,
      component: CancellableDeviceSettingsView,
      modelProvider: (_project: unknown, metadata?: unknown) =>
        metadata ? new DeviceSettingsModel(metadata as DeviceSettingsMetadata) : undefined,
    },
  ];
}

defineService(new ServiceImpl(kDeviceSettingsUIServiceId));
