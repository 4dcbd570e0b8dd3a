/** Gives signals the settings of their inputs. To be imported once by a window in which devices can be set. */
import type { StreamRecord } from 'engine/devices/settings-tree';
import { setStreamSettingsLinks } from 'libs/chart-dataset/stream-settings-links';
import type { RecordingOfDevices } from 'libs/device-manager/device-manager-interfaces';
import { DeviceStreamSettings } from './device-stream-settings';
import { UpdateDeviceSettingAction } from './update-device-setting-action';
import { UpdateDeviceStreamSettingAction } from './update-device-stream-setting-action';

setStreamSettingsLinks({
  makeStreamSettings: (holder, settings) => new DeviceStreamSettings(holder, settings as StreamRecord),
  makeUpdateAction: (recording, inputs) => new UpdateDeviceSettingAction(recording as RecordingOfDevices, inputs),
  makePreviewAction: (dataset, inputs) => new UpdateDeviceStreamSettingAction(dataset, inputs),
});
