/** Who describes the settings of which device: services and plug-ins offer it, and all other devices have a plain panel. */
import type { StreamRecord } from 'engine/devices/settings-tree';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceSettingsDescriptor } from 'libs/device-manager/device-manager-interfaces';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { throwPluginError } from 'libs/signal-calculation-functions/function-results';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { type PluginFeature, VarnPluginFeature } from 'libs/varn-plugins/plugin';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';
import { describeDefaultStreamSettingsUI, streamDisplayName } from './default-stream-ui';
import type { DeviceSettingsAccess, DeviceUIArea } from './device-ui-elements';

type Describe<Settings> = (
  settings: Settings,
  deviceId: DeviceProxyId,
  deviceManager: DeviceManager,
  deviceProxy: DeviceProxy,
) => DeviceUIArea | undefined;

/** What a plug-in or a service offers for a family of devices. It describes a panel again whenever a setting has changed. */
export interface DeviceUI extends PluginFeature {
  /** Plug-ins may have forgotten it: then it is for no device. */
  matchesDevice?(classGuid: string, internalName: string): boolean;
  describeStreamSettingsUI?: Describe<StreamRecord>;
  describeDeviceSettingsUI?: Describe<object>;
  dispose?(): void;
}

/** For devices that nobody claims. */
export class DefaultDeviceSettingsUI implements DeviceUI {
  readonly name = 'Default Device Sampling Settings';
  readonly type = 'Device UI';

  matchesDevice(): boolean {
    return true;
  }
  describeStreamSettingsUI: Describe<StreamRecord> = (settings, deviceId, deviceManager) =>
    describeDefaultStreamSettingsUI(
      settings,
      deviceManager,
      streamDisplayName(settings, deviceId, deviceManager),
      deviceId,
    );
  dispose(): void {}
}

/** One such object in the store of features. A description that fails is reported, and there is no panel. */
export class VarnDeviceUIFeature extends VarnPluginFeature<DeviceUI> {
  /** What plug-ins offer answers its failures with a record, and must not get the device for it. */
  matchesDevice(classGuid: string, internalName: string): boolean {
    return this.feature.matchesDevice?.(classGuid, internalName) === true;
  }
  get hasDeviceSettingsUI(): boolean {
    return this.feature.describeDeviceSettingsUI !== undefined;
  }

  readonly describeStreamSettingsUI: Describe<StreamRecord> = (...args) =>
    this.describe('signal sampling settings', () => {
      const { feature } = this;
      return feature.describeStreamSettingsUI
        ? feature.describeStreamSettingsUI(...args)
        : new DefaultDeviceSettingsUI().describeStreamSettingsUI(...args);
    });
  readonly describeDeviceSettingsUI: Describe<object> = (...args) =>
    this.describe('device settings', () => this.feature.describeDeviceSettingsUI?.(...args));

  private describe(what: string, work: () => DeviceUIArea | undefined): DeviceUIArea | undefined {
    // What plug-ins offer answers its failures.
    return handleError(() => throwPluginError(work()), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      errorMessage: message =>
        `Failed to display ${what} for device plugin with name '${this.name}'. Error was: ${message}`,
    });
  }
}

export const isPluginDeviceUI = (object: DeviceUI | VarnDeviceUIFeature): object is VarnDeviceUIFeature =>
  'hasDeviceSettingsUI' in object;

/** In the order in which they were added. */
export const getDeviceUIPlugins = (): VarnDeviceUIFeature[] =>
  getFeaturesStore().allOfType('Device UI') as VarnDeviceUIFeature[];

export const getDeviceUIPluginMatching = (classGuid: string, internalName: string): VarnDeviceUIFeature | undefined =>
  getDeviceUIPlugins().find(plugin => plugin.matchesDevice(classGuid, internalName));

export function getDeviceUIMatching(classGuid?: string, internalName?: string): DeviceUI | VarnDeviceUIFeature {
  const plugin = classGuid && internalName ? getDeviceUIPluginMatching(classGuid, internalName) : undefined;
  return plugin ?? new DefaultDeviceSettingsUI();
}

/** Whether there is more to set than its inputs. */
export function hasDeviceSettingsUI(deviceManager: DeviceManager, deviceId: DeviceProxyId): boolean {
  const { displayName } = deviceManager.proxyFromId(deviceId);
  const deviceUI = getDeviceUIMatching(deviceId.classGuid, displayName);
  return isPluginDeviceUI(deviceUI) && deviceUI.hasDeviceSettingsUI;
}

/** Nothing where there is nothing to set, and while the settings of a new device are still to come. */
export function makeDeviceUIArea(
  deviceManager: DeviceManager,
  descriptor: DeviceSettingsDescriptor,
  settingsAccess: DeviceSettingsAccess,
): DeviceUIArea | undefined {
  const { deviceId } = descriptor;
  const proxy = deviceManager.proxyFromId(deviceId);
  const deviceUI = getDeviceUIMatching(deviceId.classGuid, proxy.displayName);
  const settings = settingsAccess.access(descriptor).unwrapOrUndefined()?.sys;
  if (!settings) return undefined;
  if (descriptor.type === 'stream') {
    return deviceUI.describeStreamSettingsUI?.(settings as StreamRecord, deviceId, deviceManager, proxy);
  }
  return deviceUI.describeDeviceSettingsUI?.(settings, deviceId, deviceManager, proxy);
}
