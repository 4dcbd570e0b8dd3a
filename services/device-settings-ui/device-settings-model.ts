/*
 * Connects a settings panel to the device manager of a recording. On first show the content gets
 * the present settings and, unless sampling runs, is made editable and follows later changes until
 * the panel is disposed of.
 */
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceSettingsDescriptor } from 'libs/device-manager/device-manager-interfaces';
import type { DeviceSettingsPanelModel } from 'libs/varn-devices-ui/components/cancellable-device-settings-view';
import { CancellableDeviceSettingsViewContent } from 'libs/varn-devices-ui/settings-view-content';
import type { PanelContainer } from 'libs/varn-devices-ui/settings-views';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';
import { reaction } from 'mobx';

/** What the panel is opened on. */
export interface DeviceSettingsMetadata {
  deviceId: DeviceProxyId;
  deviceManager: DeviceManager;
}

/** The settings of a device as a whole. The recording gets each change at once, and can take it back. */
export class DeviceSettingsModel implements DeviceSettingsPanelModel, PropertiesPanel {
  readonly content = CancellableDeviceSettingsViewContent.create();
  readonly descriptor: DeviceSettingsDescriptor;
  private readonly deviceManager: DeviceManager;
  private stopFollowing: (() => void) | undefined;

  constructor({ deviceId, deviceManager }: DeviceSettingsMetadata) {
    this.descriptor = { type: 'device', deviceId };
    this.deviceManager = deviceManager;
  }

  /**
   * Turns false as soon as sampling starts, even if the content is still editable.
   */
  get ready(): boolean {
    return this.content.activeType === 'editable' && !this.deviceManager.isSampling;
  }
  get desiredWidth(): number {
    return this.content.desiredWidth;
  }
  get desiredHeight(): number {
    return this.content.desiredHeight;
  }

  onDidFirstShow(container?: unknown): void {
    const { content, deviceManager, descriptor } = this;
    const dataset = deviceManager.dataset.unwrap();
    content.show(dataset, deviceManager, descriptor, undefined, container as PanelContainer | undefined);
    content.deviceSettingsArrived(deviceManager);
    // During sampling the settings are shown but neither made editable nor followed, so
    // stopFollowing stays undefined.
    if (deviceManager.isSampling) return;
    // Not awaited, so that the panel can show at once; a rejection ends up as a message in the
    // content.
    content.settingsAreEditable().catch(error => content.failed(getErrorObject(error).message));
    // A reaction does not run for the value it starts with, which is why the settings are handed
    // over once above.
    this.stopFollowing = reaction(
      () => deviceManager.settings.unwrapOrUndefined(),
      () => content.deviceSettingChanged(deviceManager),
    );
  }

  async disposeAsync(): Promise<void> {
    // Stops first, so that no change reaches the content while it is being left.
    this.stopFollowing?.();
    // The settings are the recording's own, not those of a copy that ends with the panel.
    await this.content.leave();
  }
}
