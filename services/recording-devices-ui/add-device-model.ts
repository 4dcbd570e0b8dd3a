/*
 * Backs the popup in which the user ticks free devices and adds them to the recording. The state
 * keeps nothing but the ids of the ticked devices and looks the devices themselves up among the
 * manager's unused ones whenever they are needed. From its constructor until `dispose` it listens
 * to the device manager and holds back the recording's own choice of default devices. When the
 * panel is applied, the devices still ticked at that moment go to the device manager in one call.
 */
import type { PhysicalDeviceInfo } from 'engine/protocol/types';
import { withControlledPopup } from 'libs/components/controlled-popups';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceManagerEvent } from 'libs/device-manager/device-manager-interfaces';
import type { PhysicalDevice } from 'libs/device-manager/physical-device';
import { kDevicesOnlineSupportUrl } from 'libs/varn-config';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import {
  type DeviceDescriptor,
  descriptorsMatch,
  PhysicalDeviceInfoModel,
} from 'libs/varn-devices/physical-device-info';
import type { HardwareMessageInfo } from 'libs/varn-devices-ui/components/hardware-message';
import { defineViewModel } from 'libs/varn-view-templates/define-view-model';
import { observable, runInAction } from 'mobx';
import { getDeviceFeedbackMessage } from './device-feedback';
import { isSearching } from './device-list-item';
import { type DeviceTreeItem, getDeviceTree } from './device-tree';
import { kAddDevicesPopup, kPanelWidth, type RecordingDevicesState } from './devices-panel-model';

interface Options {
  /** While the user chooses, the recording must not choose for itself. */
  setSuppressAddDefaultDevicesToRecording(isSuppressed: boolean): void;
}

/** Which of the free devices the user has ticked. */
export class AddDeviceVMState {
  /**
   * Ids rather than device objects, so that a tick still holds when the manager lists the same
   * hardware through another object.
   */
  readonly selectedIds = observable.set<string>();

  /**
   * Takes on two things that `dispose` has to give back: the listener and the suppression. A state
   * that is built and never disposed leaves both in force.
   */
  constructor(
    readonly deviceManager: DeviceManager,
    readonly devices: DevicesImpl | undefined,
    readonly options: Options,
  ) {
    deviceManager.register(this.onDeviceManagerEvent);
    options.setSuppressAddDefaultDevicesToRecording(true);
  }
  dispose(): void {
    this.deviceManager.unregister(this.onDeviceManagerEvent);
    this.options.setSuppressAddDefaultDevicesToRecording(false);
  }

  get all(): readonly PhysicalDevice[] {
    return this.deviceManager.unusedPhysicalDevices;
  }
  /**
   * Passes over ids that no longer belong to a free device: with a and b ticked and b alone still
   * free, the result holds just b.
   */
  get allSelected(): PhysicalDevice[] {
    return this.all.filter(device => this.isSelected(device));
  }
  isSelected({ info }: PhysicalDevice): boolean {
    return this.selectedIds.has(info.id);
  }
  setHardwareSelected({ info }: PhysicalDevice, selected: boolean): void {
    runInAction(() => {
      if (selected) this.selectedIds.add(info.id);
      else this.selectedIds.delete(info.id);
    });
  }

  get canEditDevices(): boolean {
    return !this.deviceManager.isSampling;
  }
  get canAddDevices(): boolean {
    return this.allSelected.length > 0;
  }
  /**
   * `setHardwareSelected` does not check this itself, so a caller has to ask here before it ticks
   * a device.
   */
  canBeSelected({ info }: PhysicalDevice): boolean {
    return this.canEditDevices && new PhysicalDeviceInfoModel(info).readyForSampling();
  }

  get isSearching(): boolean {
    return isSearching(this.devices);
  }
  /** For devices that were switched on, or did not answer, when they were last looked for. */
  findDevices(): void {
    // The promise is not awaited; progress shows through `isSearching`. Without `devices` the call
    // does nothing.
    void this.devices?.searchForDevices();
  }

  getDeviceTree(): DeviceTreeItem[] {
    return getDeviceTree(this.devices?.quellanRDeviceTree ?? null, this.all);
  }
  getHeaderMessage() {
    return {
      message: "If your device doesn't appear here or won't respond, ",
      hyperlink: { text: 'get help here.', url: kDevicesOnlineSupportUrl },
    };
  }
  /**
   * The number counts analog inputs, and digital ones change just the wording: 8 and 0 give "8
   * analog inputs", 1 and 2 give "1 analog/digital input".
   */
  getDeviceInputsMessage({ numAnalogInputs, numDigitalInputs }: DeviceDescriptor): string {
    const kind = numDigitalInputs > 0 ? 'analog/digital' : 'analog';
    return `${numAnalogInputs} ${kind} ${numAnalogInputs === 1 ? 'input' : 'inputs'}`;
  }
  getDeviceFeedbackMessage(descriptor: Pick<PhysicalDeviceInfo, 'id' | 'serial'>): HardwareMessageInfo | undefined {
    const device = this.all.find(({ info }) => descriptorsMatch(info, descriptor));
    return device && getDeviceFeedbackMessage(device.info, { hasCompatibleDevices: false, isAddingDevice: true });
  }

  /**
   * An arrow function in a field keeps `this` and stays the same reference, which `unregister`
   * needs in order to find it.
   */
  private readonly onDeviceManagerEvent = ({ type }: DeviceManagerEvent): void => {
    if (type !== 'hardware scan completed') return;
    // Ticks of devices that are gone after the scan are dropped, so that such a device does not
    // come back already ticked when it is plugged in later.
    const present = new Set(this.all.map(({ info }) => info.id));
    runInAction(() => {
      for (const id of [...this.selectedIds]) if (!present.has(id)) this.selectedIds.delete(id);
    });
  };
}

const Panel = defineViewModel().cancellable({
  // The devices are added by an action of the project.
  useProjectHistory: true,
  makeState: ({ recording, deviceManager, devices }: RecordingDevicesState) =>
    new AddDeviceVMState(deviceManager, devices, {
      setSuppressAddDefaultDevicesToRecording: isSuppressed => recording.setSuppressAddDefaultDevices(isSuppressed),
    }),
  onDidApply({ deviceManager, allSelected }) {
    if (allSelected.length > 0) deviceManager.uaAddDevices(allSelected);
  },
});

/** It leaves the stack of active popups as it closes, so that the program can open it again. */
const ListedPanel = withControlledPopup<InstanceType<typeof Panel.Type>>({ onOpen: () => kAddDevicesPopup })(
  Panel.Type,
);

export class AddDeviceViewModel extends ListedPanel {
  readonly desiredWidth = kPanelWidth;

  /**
   * Ends the state's listening and its suppression together with the popup.
   */
  override dispose(): void {
    super.dispose();
    this.state.dispose();
  }
}
