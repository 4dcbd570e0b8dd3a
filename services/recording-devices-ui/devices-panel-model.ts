import type { StreamRecord } from 'engine/devices/settings-tree';
import { settingValue } from 'engine/devices/settings-tree';
import { withControlledPopup, withControlledSubProperties } from 'libs/components/controlled-popups';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { isQuellanR } from 'libs/device-manager/identify-device';
import { localise } from 'libs/localisation/localise';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import type { Recording } from 'libs/varn-recordings/recording';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { ownsPopup } from 'libs/varn-state/varn-state-interfaces';
import { defineViewModel } from 'libs/varn-view-templates/define-view-model';
import { DeviceProxyListItemViewModel, isSearching } from './device-list-item';
import { kAddDevicePanelId } from './texts';

/** Of a panel with rows of devices, in pixels. */
export const kPanelWidth = 560;
export const kAddDevicesPopup = { type: 'add recording devices', dismissibleByOverlay: false };
const kMainsFilterIsOn = 1;

/** The devices of the recording that the chart shows. */
export class RecordingDevicesState {
  /** One for each device, which knows more and more of it. */
  private readonly items = new WeakMap<DeviceProxy, DeviceProxyListItemViewModel>();

  constructor(
    readonly recording: Pick<Recording, 'deviceManager' | 'reconnectToDevice' | 'setSuppressAddDefaultDevices'>,
    readonly devices: DevicesImpl | undefined,
  ) {}

  get deviceManager(): DeviceManager {
    return this.recording.deviceManager;
  }
  get deviceProxies(): readonly DeviceProxy[] {
    return this.deviceManager.deviceProxies;
  }
  get isSearching(): boolean {
    return isSearching(this.devices);
  }
  get canEditDevices(): boolean {
    return !this.isSearching && !this.deviceManager.isSampling;
  }

  listItems(container?: unknown): DeviceProxyListItemViewModel[] {
    return this.deviceProxies.map(proxy => {
      const known = this.items.get(proxy);
      // Hardware that has come since may know other functions.
      if (known && known.container === container && known.hardwareAtFirst === proxy.physicalDevice?.info.id)
        return known;
      const item = new DeviceProxyListItemViewModel(proxy, this.deviceManager, this.devices, container);
      this.items.set(proxy, item);
      return item;
    });
  }

  /** The connection is tried anew, without a search. */
  readonly onRefreshDevicesComplete = (): void => this.recording.reconnectToDevice(false);

  /** Plug-ins tell what is connected now only when it is searched. */
  async refreshDevices(): Promise<void> {
    await this.devices?.searchForDevices();
    this.onRefreshDevicesComplete();
  }

  /** A hub filters the mains for one recording at a time. */
  get mainsFilterRSeriesMessage(): string | undefined {
    const { deviceManager } = this;
    if (deviceManager.isSampling) return undefined;
    const hub = this.deviceProxies.find(({ lastUsedPhysicalDeviceInfo: info }) => isQuellanR(info.serial));
    const isBusy = hub?.physicalDevice?.sys.getPhysicalDeviceInfo()?.isSampling;
    if (!hub || !isBusy || !hasMainsFilterEnabled(deviceManager)) return undefined;
    return localise(
      'recording-devices-vm.r-series-mains-filter-message',
      'Cannot sample due to this recording requiring exclusive access to Quellan R (${0}) for mains filtering.',
      hub.lastUsedPhysicalDeviceInfo.serial,
    );
  }

  openAddDevices(): void {
    ownsPopup(getUIStore())?.pushActivePopup(kAddDevicesPopup);
  }
  configureDevice(deviceIndex: number): void {
    ownsPopup(getUIStore())?.pushActivePopup({ type: 'configure device', deviceIndex, dismissibleByOverlay: false });
  }
}

const hasMainsFilterEnabled = (deviceManager: DeviceManager): boolean =>
  (deviceManager.dataset.unwrapOrUndefined()?.signals.all ?? []).some(({ streamSettings }) => {
    const stream = streamSettings?.settingsSys.unwrapOrUndefined() as StreamRecord | undefined;
    return stream !== undefined && settingValue(stream.inputSettings, 'MainsFilter') === kMainsFilterIsOn;
  });

const Panel = defineViewModel().default(
  (recording: Recording, devices: DevicesImpl | undefined) => new RecordingDevicesState(recording, devices),
);

export class RecordingDevicesViewModel extends Panel.Type {
  readonly desiredWidth = kPanelWidth;
}

/** The program can open the panel, and from it the one to add devices, through the stack of active popups. */
export const RecordingDevicesViewModelImpl = withControlledSubProperties<RecordingDevicesViewModel>({
  propertiesType: kAddDevicesPopup.type,
  subPropertiesInfo: { model: viewModel => viewModel, id: kAddDevicePanelId },
})(
  withControlledPopup<RecordingDevicesViewModel>({
    onOpen: () => ({ type: 'recording devices', dismissibleByOverlay: true }),
  })(RecordingDevicesViewModel),
);

/** Never while the hardware is still looked for. */
export const anyDeviceHasError = (deviceManager: DeviceManager, devices: DevicesImpl): boolean =>
  !isSearching(devices) && deviceManager.deviceProxies.some(({ canSample }) => !canSample);
