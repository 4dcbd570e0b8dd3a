/*
 * Stands between a row of the devices list and the proxy of one recorded device. Most getters read
 * the proxy, its hardware or the device manager afresh, while the state of the connection refresh
 * is kept here as observables. Messages are picked by precedence, from missing hardware through
 * device errors to notes about the recorded signals. Changes that the user makes are handed on to
 * the device manager under the id of the proxy.
 */
import { QelEnumDevConsts } from 'engine/protocol/enums';
import type { PhysicalDeviceInfo } from 'engine/protocol/types';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { getAlertMessagesForDevice } from 'libs/device-manager/device-output-alerts';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import type { PhysicalDevice } from 'libs/device-manager/physical-device';
import { localise } from 'libs/localisation/localise';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { type DeviceDescriptor, PhysicalDeviceInfoModel } from 'libs/varn-devices/physical-device-info';
import type { HardwareMessageInfo } from 'libs/varn-devices-ui/components/hardware-message';
import type { DeviceUIArea } from 'libs/varn-devices-ui/device-ui-elements';
import { hasDeviceSettingsUI, makeDeviceUIArea } from 'libs/varn-devices-ui/device-ui-plugins';
import { observable, runInAction } from 'mobx';
import { getDeviceFeedbackMessage } from './device-feedback';

export interface CompatibleDevice {
  id: string;
  device: PhysicalDevice;
  selected: boolean;
}

const kLeftOut = localise(
  'recording-devices.left-out',
  'Nothing of this device is recorded: it was missing when sampling began, or all its inputs are off. Stop, and start again to record it too.',
);

/**
 * Without `devices` there is no search, so the answer is false.
 */
export const isSearching = (devices: DevicesImpl | undefined): boolean => devices?.searchStatus.type === 'started';

/** One device of a recording, as its row shows it. */
export class DeviceProxyListItemViewModel {
  @observable accessor refreshingConnection = false;
  @observable accessor hasRefreshConnectionFunc = false;
  /**
   * The id at the time the row was built. It stays as it is when the proxy later gets other
   * hardware, so the two can be compared.
   */
  readonly hardwareAtFirst: string | undefined;

  constructor(
    readonly proxy: DeviceProxy,
    readonly deviceManager: DeviceManager,
    readonly devices: DevicesImpl | undefined,
    /** The panels in which the row stands. */
    readonly container?: unknown,
  ) {
    this.hardwareAtFirst = proxy.physicalDevice?.info.id;
    if (!proxy.physicalDevice) return;
    // Finds out whether the device knows `reopen` by calling it. `hasRefreshConnection` stays
    // false until this call succeeds, so the row can offer a refresh some time after it first
    // appears.
    proxy.callFunction('reopen', '{}', true).then(
      () =>
        runInAction(() => {
          this.hasRefreshConnectionFunc = true;
        }),
      () => {}, // the device has no such function
    );
  }

  get enabled(): boolean {
    return this.proxy.enabled;
  }
  get hasPhysicalDevice(): boolean {
    return this.proxy.physicalDevice !== undefined;
  }
  /** As the hardware is now. */
  get physicalDeviceInfo(): PhysicalDeviceInfo | undefined {
    return this.proxy.physicalDevice?.sys.getPhysicalDeviceInfo();
  }
  get deviceError(): string {
    return this.physicalDeviceInfo?.deviceError ?? '';
  }
  get isSearching(): boolean {
    return isSearching(this.devices);
  }
  get isDisabled(): boolean {
    return this.isSearching || !this.physicalDeviceInfo;
  }

  get hasDeviceConfigUI(): boolean {
    const { proxy, deviceManager, hasPhysicalDevice } = this;
    return hasPhysicalDevice && proxy.maybeId.map(id => hasDeviceSettingsUI(deviceManager, id)).unwrapOr(false);
  }
  get deviceConfigUI(): DeviceUIArea | undefined {
    const { proxy, deviceManager, hasPhysicalDevice } = this;
    // `proxy.id` is read after this check, so an area is made just for a proxy with hardware.
    if (!hasPhysicalDevice) return undefined;
    return makeDeviceUIArea(deviceManager, { type: 'device', deviceId: proxy.id }, deviceManager);
  }

  /** A device that samples is busy, which is no trouble when it does so for this recording. */
  get deviceIsUsable(): boolean {
    const { proxy, deviceManager } = this;
    const { physicalDevice } = proxy;
    if (!physicalDevice) return false;
    // Has to come before the readiness check, because while sampling the answer depends on whether
    // the recording left this device out.
    if (deviceManager.isSampling) return !deviceManager.isLeftOut(proxy);
    return new PhysicalDeviceInfoModel(this.physicalDeviceInfo ?? physicalDevice.info).readyForSampling();
  }

  // Connection

  get hasRefreshConnection(): boolean {
    return this.hasPhysicalDevice && this.hasRefreshConnectionFunc;
  }
  /**
   * Asks the device to reopen its connection and copies the two error fields of its JSON answer
   * into the stored info. A failed call or an unreadable answer is logged and not thrown on.
   */
  async refreshConnection(): Promise<void> {
    runInAction(() => {
      this.refreshingConnection = true;
    });
    try {
      const answer = await this.proxy.callFunction('reopen', '{}');
      const { connectionError, deviceError }: PhysicalDeviceInfo = JSON.parse(answer);
      // Read after the await, because the hardware may have gone while the call was under way.
      const { physicalDevice } = this.proxy;
      if (!physicalDevice) return;
      runInAction(() => {
        // An error text counts just together with a connection error: an answer with
        // `connectionError` false and some text stores an empty string.
        const error = connectionError ? deviceError : '';
        physicalDevice.info = { ...physicalDevice.info, connectionError, deviceError: error };
      });
    } catch (error) {
      console.warn('reopen called back with error:', error);
    } finally {
      // Runs after the early return and after a failure too, so the row does not stay in its
      // refreshing state.
      runInAction(() => {
        this.refreshingConnection = false;
      });
    }
  }

  // Messages

  get hardwareStatusMessages(): readonly HardwareMessageInfo[] {
    // During a search the messages would soon be out of date, so none is shown. After that the
    // first finding wins; just the last step can return several messages together.
    if (this.isSearching) return [];
    const { proxy, physicalDeviceInfo: info } = this;
    if (!this.hasPhysicalDevice) return [{ level: 'warn', message: this.whyHardwareIsMissing() }];
    // When the hardware gives no current info, the last known one is judged, and the missing
    // `scanLabel` lets the feedback choose its default button name.
    const feedback = getDeviceFeedbackMessage(info ?? proxy.lastUsedPhysicalDeviceInfo, {
      hasCompatibleDevices: this.canSwapDevice,
      scanLabel: info && 'Refresh connection',
    });
    if (feedback) return [feedback];
    if (this.deviceManager.isLeftOut(proxy)) return [{ level: 'warn', message: kLeftOut }];
    const { otherInputs } = this;
    return [...(otherInputs ? [otherInputs] : []), ...(getAlertMessagesForDevice(proxy) ?? [])];
  }

  /** Other hardware goes on in the signals of the device, under their names, whatever it measures. */
  private get otherInputs(): HardwareMessageInfo | undefined {
    const dataset = this.deviceManager.dataset.unwrapOrUndefined();
    // Returning an empty array lets `flatMap` drop the signals whose input has not changed.
    const changes = this.proxy.recordedSignalIndices.flatMap(index => {
      const signal = dataset?.signals.ofInput(index);
      const other = signal && dataset?.datasetSysSafe?.getChannelIdentity(signal.id.zorbelId ?? '')?.otherInput;
      return other ? localise('recording-devices.other-input', '"${0}" records ${1}', signal.displayName, other) : [];
    });
    if (changes.length === 0) return undefined;
    // Plain quotes are intended: `localise` fills in `${0}`, here with the changes joined by
    // commas.
    const text = 'These signals go on with other inputs than before. From now on ${0}.';
    return { level: 'warn', message: localise('recording-devices.other-inputs', text, changes.join(', ')) };
  }

  private whyHardwareIsMissing(): string {
    const { compatibleDevices, lastUsedPhysicalDeviceInfo, sys } = this.proxy;
    // The hardware last used is still listed as compatible although the proxy does not have it, so
    // it is present but taken.
    if (compatibleDevices.some(({ info }) => info.id === lastUsedPhysicalDeviceInfo.id)) {
      return 'The matching device is already in use or busy sampling in another application. If it is sampling, stop it and click Refresh. If necessary, close the other application.';
    }
    const withError = getUnusedDevices(sys).find(info => info?.deviceError);
    // `||` passes over empty texts: first the error of the proxy's own device, then that of the
    // first unused device with one, then the general advice.
    return (
      sys.getPhysicalDeviceInfo().deviceError ||
      withError?.deviceError ||
      'Device not found. Check cables, then turn the device off and on again. Press Add devices to show more details.'
    );
  }

  // Other hardware

  /** Of units that the recording does not use, it does not hear when they come or go. */
  refreshCompatibleDevices(): void {
    runInAction(() => this.proxy.refreshCompatibleDevices());
  }

  get canSwapDevice(): boolean {
    // With hardware attached, one entry is taken to be the device in use: one compatible device
    // then gives false and two give true. Without hardware, one is enough.
    return this.proxy.compatibleDevices.length > (this.hasPhysicalDevice ? 1 : 0);
  }
  get compatibleDevices(): CompatibleDevice[] {
    const { compatibleDevices, lastUsedPhysicalDeviceInfo: last } = this.proxy;
    // The id is the position in this list, so it holds just until the list is read again.
    return compatibleDevices.map((device, index) => ({
      id: String(index),
      device,
      selected: device.info.id === last.id,
    }));
  }

  // Signals

  get signalsSummary(): string {
    const { recordedSignalIndices, physicalDevice } = this.proxy;
    const count = recordedSignalIndices.length;
    // Without hardware the count stands in for the number of inputs, so no remark is added. With 8
    // recorded signals and 4 analog inputs the text is "8 signals (4 enabled)".
    const enabled = physicalDevice?.info.numAnalogInputs ?? count;
    const signals = count === 1 ? '1 signal' : `${count} signals`;
    return count > enabled ? `${signals} (${enabled} enabled)` : signals;
  }
  get signalsDetail(): string {
    const signals = this.deviceManager.dataset.unwrapOrUndefined()?.signals;
    if (!signals) return '';
    // Indices without a signal are dropped, and names are made unique against all signals of the
    // dataset, not just those of this device.
    return this.proxy.recordedSignalIndices
      .flatMap(index => signals.ofInput(index) ?? [])
      .map(signal => signal.getUniqueDisplayName(signals.all))
      .join(', ');
  }

  // Undoable changes

  toggleEnabled(): void {
    this.deviceManager.uaSetDeviceEnabled(this.proxy.id, !this.enabled);
  }
  setPrimaryDevice(): void {
    this.deviceManager.uaSetPrimaryDevice(this.proxy.id);
  }
  swapCurrentDeviceWithCompatibleDevice(descriptor: DeviceDescriptor): void {
    this.deviceManager.uaSwitchHardwareForDevice(this.proxy.id, descriptor);
  }
}

/** Those that no device of the recording uses. None when the device's plug-in is missing. */
function getUnusedDevices(sys: DeviceProxy['sys']): (PhysicalDeviceInfo | undefined)[] {
  // A throwing call counts as no devices, so that `whyHardwareIsMissing` can still give its
  // general advice.
  try {
    return sys
      .getCompatibleDevices(QelEnumDevConsts.kDevManEnumDevUnusedIncludingWithHWError)
      .map(device => device.getPhysicalDeviceInfo());
  } catch {
    return [];
  }
}
