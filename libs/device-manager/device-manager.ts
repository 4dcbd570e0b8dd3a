import { CloneDevManFlags, SysEventType } from 'engine/protocol/enums';
import type { DeviceManagerSys, PhysicalDeviceInfo } from 'engine/protocol/types';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { type RecordingDeviceManager, SysEventOrder } from 'libs/chart-dataset/recording-device-manager';
import { getStreamSettingsLinks } from 'libs/chart-dataset/stream-settings-links';
import { supplyCurrentModels } from 'libs/legacy-serialiser/current-models';
import { persistableClass } from 'libs/persistence/persistable-class';
import { invokeAsyncUserAction, runUserAction, userAction } from 'libs/undohistory/index';
import { assert, assertExists } from 'libs/utility/assert';
import { type Maybe, maybe, None, Some } from 'libs/utility/maybe';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { type DeviceDescriptor, descriptorsMatch } from 'libs/varn-devices/physical-device-info';
import { settle } from 'libs/zorbel/settle';
import { ZorbelDeviceManager } from 'libs/zorbel/zorbel-device-manager';
import type { ZorbelRecordingImpl } from 'libs/zorbel/zorbel-recording';
import { type DeviceProxyId, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { observable, runInAction } from 'mobx';
import {
  AddDevicesAction,
  ApplyAllChannelSamplingRateAction,
  ApplyMultiRateAction,
  ClearAllDevicesAction,
  SetDeviceEnabledAction,
  SetPhysicalDeviceAction,
  SetPrimaryDeviceAction,
} from './device-manager-actions';
import type { RecordingOfDevices } from './device-manager-interfaces';
import { DeviceManagerSampling } from './device-manager-sampling';
import { unawaited } from './device-manager-settings';
import type { DeviceProxy } from './device-proxy';
import { closeEnoughRate, deviceManagerHasProxies, type StreamRecord } from './device-settings';
import { isQuellanR } from './identify-device';
import type { PersistableDeviceHolder } from './persistable-device-holder';
import type { PhysicalDevice } from './physical-device';
import { settingDisplayValue } from './setting-display-value';

export { DeviceProxy } from './device-proxy';

export interface DeviceManagerOptions {
  devices?: DevicesImpl;
  recording?: RecordingOfDevices;
  /** Settings of a recording that was stored without devices of its own. */
  upgradeDataFromRecording?: { deviceManagerSettingsStr?: string };
}

export interface AddedDevice {
  addedDeviceInfo: ReturnType<DeviceManagerSys['addDevice']>;
  physInfo: PhysicalDeviceInfo;
}

/** Which settings a view is about: those of a device as a whole, or of one of its inputs. */
export type DeviceSettingsDescriptor =
  { type: 'device'; deviceId: DeviceProxyId } | { type: 'stream'; deviceId: DeviceProxyId; streamIndex: number };

const kAvailabilityPeriodMs = 1500;

/**
 * The devices of one recording, or of a preview of its settings. Ready for use when it was resumed; until then it only keeps
 * what was stored.
 */
@persistableClass('DeviceManager')
export class DeviceManager extends DeviceManagerSampling implements RecordingDeviceManager {
  @observable accessor status: 'uninitialized' | 'ready' = 'uninitialized';
  private upgradeDataFromRecording: DeviceManagerOptions['upgradeDataFromRecording'];
  private isResumed = false;
  private startEnablerTimer: ReturnType<typeof setInterval> | undefined;
  private disposal: Promise<void> | undefined;

  constructor(options: DeviceManagerOptions = {}, sys?: DeviceManagerSys) {
    super();
    this.upgradeDataFromRecording = options.upgradeDataFromRecording;
    if (sys) this.maybeZorbelDevMan = Some(new ZorbelDeviceManager(sys));
    this.setDependencies(options);
  }

  /** None when the engine has no devices for the recording. */
  static fromDataset(
    recording: Pick<ZorbelRecordingImpl, 'getDeviceManagerSys'>,
    dataset: Dataset,
    options?: DeviceManagerOptions,
  ): Maybe<DeviceManager> {
    const sys = assertExists(recording.getDeviceManagerSys(), 'The recording has no device manager in the engine');
    if (!sys) return None();
    const deviceManager = new DeviceManager(options, sys);
    unawaited(deviceManager.connectDataset(dataset));
    unawaited(deviceManager.init());
    return Some(deviceManager);
  }

  /** For recordings of the first version, which stored the settings as a text. */
  static fromOldProjectRecordingSettings(settings: string | undefined): DeviceManager {
    const deviceManager = new DeviceManager();
    deviceManager._deviceManagerSettingsStr = settings;
    deviceManager.onDeserializeComplete();
    return deviceManager;
  }

  // Dependencies

  setDependencies({ devices, recording }: Pick<DeviceManagerOptions, 'devices' | 'recording'>): void {
    if (recording) this.setRecording(recording);
    if (!devices) return;
    this.unregisterWithDevicesSearch();
    runInAction(() => {
      this.devices = devices;
    });
    devices.register(this.onDevicesEvent);
  }
  setRecording(recording: RecordingOfDevices): void {
    runInAction(() => {
      this.recording = Some(recording);
    });
  }
  private unregisterWithDevicesSearch(): void {
    this.devices?.unregister(this.onDevicesEvent);
  }

  /** Whether it keeps the object, and with it the caller's reference. */
  onZorbelLoadComplete(sys: DeviceManagerSys): boolean {
    if (this.maybeZorbelDevMan.isSome) return false;
    runInAction(() => {
      this.maybeZorbelDevMan = Some(new ZorbelDeviceManager(sys));
    });
    const { deviceManagerSettingsStr } = this.upgradeDataFromRecording ?? {};
    if (deviceManagerSettingsStr) {
      this.upgradeDataFromRecording = undefined;
      this.takeStoredSettings(deviceManagerSettingsStr);
      this.sendAnySettingsToZorbel();
    }
    return true;
  }

  // Storing

  /** Settings of a recording that was not used come out as they went in. */
  override async onBeforeSerializeAsync(): Promise<void> {
    if (this.zorbelSettingsSet === false) {
      console.warn('Serializing device manager settings before they have been set on the Zorbel device manager!');
    }
    if (this.zorbelSettingsSet !== false && this.status === 'ready' && this.maybeZorbelDevMan.isSome) {
      const settings = await this.zorbelDeviceManager.getSettings();
      runInAction(() => {
        this._deviceManagerSettings = settings as typeof this._deviceManagerSettings;
      });
    }
    if (this._deviceManagerSettings) this._deviceManagerSettingsStr = JSON.stringify(this._deviceManagerSettings);
  }

  override onDeserializeComplete(): void {
    const stored = this._deviceManagerSettingsStr;
    this._deviceManagerSettingsStr = '';
    if (stored) this.takeStoredSettings(stored);
  }

  private takeStoredSettings(text: string): void {
    try {
      const settings = JSON.parse(text);
      runInAction(() => {
        this._deviceManagerSettings = settings;
      });
      if (deviceManagerHasProxies(settings)) this.zorbelSettingsSet = false;
    } catch (error) {
      console.warn('The stored settings of devices cannot be read', error);
    }
  }

  // Life

  /** Everything but the last wait has begun when this returns. Repeated for a recording that is used again. */
  async resume(): Promise<void> {
    this.isResumed = true;
    if (this.status === 'ready') {
      this.startPolling();
      return;
    }
    assert(
      this.maybeZorbelDevMan.isSome,
      'Attempting to send device manager settings to zorbel before recording setup has completed.',
    );
    this.sendAnySettingsToZorbel();
    const initialised = this.init();
    this.initWithDataset(false);
    runInAction(() => {
      this.status = 'ready';
    });
    unawaited(this.completeEffects().finally(() => this.startPolling()));
    await initialised;
  }

  async init(): Promise<void> {
    this.sys.initOnMainThread();
    const refreshed = this.refreshDeviceManagerSettings();
    this.refreshDevicesFromZorbel();
    await refreshed;
  }

  suspend(): void {
    this.isResumed = false;
    clearInterval(this.startEnablerTimer);
    this.startEnablerTimer = undefined;
  }

  private startPolling(): void {
    if (!this.isResumed || this.startEnablerTimer !== undefined) return;
    this.refreshSamplingAvailable();
    this.startEnablerTimer = setInterval(() => this.refreshSamplingAvailable(), kAvailabilityPeriodMs);
  }

  /** Also of a recording that is not in use, and does not know its hardware. */
  async querySamplingAvailable(checkStartSampling: boolean): Promise<boolean> {
    const wasResumed = this.isResumed;
    if (!wasResumed) await this.resume();
    const isAvailable = this.zorbelDeviceManager.isSamplingAvailable(checkStartSampling);
    if (!wasResumed) this.suspend();
    return isAvailable;
  }

  /** A second call ends with the first. */
  dispose(): Promise<void> {
    this.disposal ??= this.doDispose();
    return this.disposal;
  }
  private async doDispose(): Promise<void> {
    this.suspend();
    this.disposeDeviceProxies();
    assert(
      !this.outstandingSettingsFetches.active && !this.connectDatasetEffect.active,
      'Disposing of device manager while there are outstanding effects',
      { nonFatal: true },
    );
    // Nobody needs the signals any more, and the engine may not send the event.
    this.sysSetupChannelsEventAwaiter.eventOccurred(SysEventType.kOnSetupChannels);
    await this.completeEffects().catch(error => console.trace(error));
    this.maybeDataset.map(dataset => dataset.unregisterSysEventObserver(this.onSysEvent));
    this.unregisterWithDevicesSearch();
    this.disposeDeviceProxies();
    this.maybeZorbelDevMan.map(manager => manager.release());
    this.disposed = true;
    runInAction(() => {
      this.maybeZorbelDevMan = None();
    });
  }

  // The dataset

  private initWithDataset(dontWaitForSetupChannels: boolean): void {
    if (this.maybeDataset.isSome) return;
    this.dataset.map(dataset => unawaited(this.connectDataset(dataset, dontWaitForSetupChannels)));
  }

  /** From then on the devices sample into the dataset, and its signals follow them. */
  async connectDataset(dataset: Dataset, dontWaitForSetupChannels = false): Promise<void> {
    runInAction(() => {
      this.maybeDataset = Some(dataset);
    });
    const connect = async () => {
      await this.zorbelDeviceManager.connectDataset(dataset.datasetSys);
      dataset.setDeviceManager(this, true);
      dataset.unregisterSysEventObserver(this.onSysEvent);
      dataset.registerSysEventObserver(this.onSysEvent, SysEventOrder.DeviceManager);
      // The engine's own came before anybody listened.
      dataset.onSysEvent(null, SysEventType.kOnSetupChannels);
    };
    this.connectDatasetEffect.add(connect, 'connect a dataset to the device manager');
    if (!dontWaitForSetupChannels) await this.datasetSignalsMayHaveChanged('connectDataset');
    await this.connectDatasetEffect.completeActiveEffect();
  }

  // Copies

  /** Samples into a dataset of its own. */
  clone(flags = CloneDevManFlags.kDefault): DeviceManager {
    const copy = new DeviceManager({ devices: this.devices }, this.zorbelDeviceManager.clone(flags).sys);
    this.copySettingsTo(copy);
    copy.zorbelSettingsSet = true;
    copy.refreshDevicesFromZorbel();
    copy.refreshSamplingAvailable();
    return copy;
  }

  /** The other one has yet to send them to the engine. */
  copySettingsTo(other: DeviceManager): void {
    other._multiRate = this._multiRate;
    this.settings.map(settings => other.takeStoredSettings(JSON.stringify(settings)));
  }

  cloneForPreviewSampling() {
    const deviceManager = this.clone(CloneDevManFlags.kNoTrigger);
    const dataset = this.dataset.unwrap().clone({ copyData: false, deviceManager });
    const dispose = async () => {
      await deviceManager.dispose();
      dataset.dispose();
    };
    return { settingsAccess: deviceManager, deviceManager, dispose };
  }

  establishContextWithProxies(): void {
    this.sys.establishContextWithProxies();
  }
  refreshDevices(): void {
    this.refreshDevicesFromZorbel();
    this.refreshSamplingAvailable();
  }

  // The device set. Devices without an action of their own come with a new recording.

  getFirstValidPhysicalDevice(devices: readonly PhysicalDevice[]): PhysicalDevice | undefined {
    return devices.find(({ info }) => !isQuellanR(info.serial) && info.deviceError === '');
  }

  async addAnyDefaultDevices(asUserAction: boolean): Promise<AddedDevice[]> {
    if (this.deviceProxies.length > 0) return [];
    if (asUserAction) {
      await invokeAsyncUserAction(() => this.uaAddAnyDefaultDevices());
      return [];
    }
    const device = this.getFirstValidPhysicalDevice(this.unusedPhysicalDevices);
    if (!device) return [];
    const added = this.addPhysicalDevices([device]);
    await this.completeEffects();
    return added;
  }

  /** Those that the engine took. */
  addPhysicalDevices(devices: readonly PhysicalDevice[]): AddedDevice[] {
    const added: AddedDevice[] = [];
    this.addAtRateOfRecording(() => {
      for (const { sys, info } of devices) {
        try {
          added.push({ addedDeviceInfo: this.sys.addDevice(sys), physInfo: info });
        } catch (error) {
          console.error(error);
        }
      }
      return added.map(({ addedDeviceInfo }) => addedDeviceInfo.id);
    }, 'addPhysicalDevices');
    return added;
  }

  /** Those that the recording has already stay as they are. */
  addDeviceHolders(holders: readonly PersistableDeviceHolder[]): void {
    const missing = holders.filter(({ deviceProxyId }) => !this.findProxyFromId(deviceProxyId));
    this.addAtRateOfRecording(() => {
      for (const holder of missing) this.sys.addDeviceHolder(holder);
      return missing.map(({ deviceProxyId }) => deviceProxyId);
    }, 'addDeviceHolders');
  }

  /** All signals have one rate unless the user wants it otherwise. That of the first device is its quickest input's. */
  private addAtRateOfRecording(add: () => DeviceProxyId[], caller: string): void {
    const getRate = () => closeEnoughRate(Number(this.zorbelDeviceManager.getSetting('secsPerTick')));
    const rateBefore = this.deviceProxies.length > 0 ? getRate() : undefined;
    const added = add();
    if (added.length === 0) return;
    if (!this.multiRate) {
      const rate = rateBefore ?? getRate();
      for (const id of added) this.setRateOfDevice(id, rate);
    }
    this.devicesChanged(caller);
  }

  private setRateOfDevice(id: DeviceProxyId, rate: number): void {
    const info = { path: '' };
    const { streams = [] } = (this.proxySettings(id, info) ?? {}) as { streams?: StreamRecord[] };
    streams.forEach((_stream, index) => {
      this.zorbelDeviceManager.setSetting(`${info.path}.streams.${index}.samplesPerSec.value`, String(rate));
    });
  }

  /** The last one first, as the engine wants it. */
  removeDeviceHolders(holders: readonly PersistableDeviceHolder[]): void {
    const present = holders.filter(({ deviceProxyId }) => this.findProxyFromId(deviceProxyId));
    if (present.length === 0) return;
    for (const { deviceProxyId } of present.toReversed()) this.sys.removeDeviceHolder(deviceProxyId);
    this.devicesChanged('removeDeviceHolders');
  }

  async clearAllDevices(): Promise<void> {
    const cleared = settle<void>(done => this.sys.clearAllDevices(done));
    this.devicesChanged('clearAllDevices');
    await cleared;
  }

  /** All devices as in these settings, and no others. */
  reinstateDevices(settingsText: string): void {
    this.zorbelDeviceManager.setSettings(settingsText);
    this.zorbelSettingsSet = true;
    this.devicesChanged('reinstateDevices');
  }

  setDeviceEnabled(deviceId: DeviceProxyId, enabled: boolean): void {
    this.sys.setDeviceEnabled(this.proxyFromId(deviceId).id, enabled);
    this.devicesChanged('setDeviceEnabled');
  }
  setPrimaryDevice(deviceId: DeviceProxyId): void {
    this.sys.setPrimaryDevice(this.proxyFromId(deviceId).id);
    this.devicesChanged('setPrimaryDevice');
  }

  /** Whoever had the hardware gets this device's in return. */
  switchHardwareForDevice(deviceId: DeviceProxyId, newHardware: DeviceDescriptor): void {
    const proxy = this.proxyFromId(deviceId);
    const previous: DeviceDescriptor = proxy.lastUsedPhysicalDeviceInfo;
    if (descriptorsMatch(previous, newHardware)) return;
    const other = this.deviceProxies.find(
      one => one !== proxy && descriptorsMatch(one.lastUsedPhysicalDeviceInfo, newHardware),
    );
    const changes = [{ proxy, newPhysicalDevice: newHardware, previousPhysicalDevice: previous }];
    if (other) changes.push({ proxy: other, newPhysicalDevice: previous, previousPhysicalDevice: newHardware });
    // The engine exchanges the two, whichever is told.
    changes.some(change => change.proxy.updateHardware(change.newPhysicalDevice));
    for (const change of changes) this.noteAbsentHardware(change.proxy, change.newPhysicalDevice);
    this.devicesChanged('switchHardwareForDevice');
    for (const change of changes) void this.emit({ type: 'physical hardware for proxy has changed', ...change });
  }

  /** An undo may lead back to hardware that is not there: the device waits for it. */
  private noteAbsentHardware(proxy: DeviceProxy, hardware: DeviceDescriptor): void {
    if (descriptorsMatch(proxy.sys.getPhysicalDeviceInfo(), hardware)) return;
    const settings = this.proxySettings(proxy.id, { path: '' });
    this.zorbelDeviceManager.setProxySettings(proxy.id, { ...settings, deviceName: hardware.modelName, hardware });
  }

  private devicesChanged(caller: string): void {
    this.deviceSettingsMayHaveChanged();
    this.refreshSamplingAvailable();
    unawaited(this.datasetSignalsMayHaveChanged(caller));
  }

  // Settings of a device as a whole

  access(descriptor: DeviceSettingsDescriptor | undefined): Maybe<{ sys: object }> {
    if (descriptor?.type !== 'device') return None();
    const { className, indexInClass } = descriptor.deviceId;
    return this.settings
      .andThen(({ deviceClasses }) => maybe(deviceClasses[className]?.devices[indexInClass]))
      .map(sys => ({ sys }));
  }

  /** The relative path begins with a point. */
  deviceSettingPath(descriptor: DeviceSettingsDescriptor, settingPath: string): string {
    if (descriptor.type === 'device') {
      return this.proxyFromId(descriptor.deviceId).pathToDeviceSettings + settingPath;
    }
    throw new Error(
      'uaUpdateSetting failed. Device manager only supports modification of device-wide settings currently.',
    );
  }

  /** In a preview there is nothing to undo. */
  uaUpdateSetting(
    descriptor: DeviceSettingsDescriptor,
    relativePath: string,
    newValue: unknown,
    newDisplay?: string,
  ): void {
    const settingPath = this.deviceSettingPath(descriptor, relativePath);
    const signalOrDeviceDisplayName = this.proxyFromId(descriptor.deviceId).displayName;
    this.recording.matchWith({
      Some: recording => {
        const inputs = { settingPath, newValue, signalOrDeviceDisplayName, newDisplay };
        void runUserAction(() => getStreamSettingsLinks().makeUpdateAction(recording, inputs));
      },
      None: () => this.updateSetting(settingPath, newValue),
    });
  }

  // Undoable changes

  @userAction uaAddDevices(devicesToAdd: readonly PhysicalDevice[]) {
    return new AddDevicesAction(this.owner, { devicesToAdd, isDefaultDevice: false });
  }
  @userAction uaAddAnyDefaultDevices() {
    const device = this.getFirstValidPhysicalDevice(this.unusedPhysicalDevices);
    if (!device) throw new Error('No default physical device to add');
    return new AddDevicesAction(this.owner, { devicesToAdd: [device], isDefaultDevice: true });
  }
  @userAction uaClearAllDevices() {
    return new ClearAllDevicesAction({ recording: this.owner, inputs: {} });
  }
  @userAction uaSetDeviceEnabled(deviceId: DeviceProxyId, enabled: boolean) {
    return new SetDeviceEnabledAction(this.owner, { deviceId, enabled });
  }
  @userAction uaSetPrimaryDevice(deviceId: DeviceProxyId) {
    const originalDeviceId = this.sys.getPrimaryDeviceProxy()?.getDeviceProxyId();
    return new SetPrimaryDeviceAction({ recording: this.owner, inputs: { deviceId, originalDeviceId } });
  }
  @userAction uaSwitchHardwareForDevice(deviceId: DeviceProxyId, newHardware: DeviceDescriptor) {
    return new SetPhysicalDeviceAction(this.owner, { deviceId, newHardware });
  }
  @userAction uaApplyMultiRate(multiRate: boolean) {
    return new ApplyMultiRateAction(this.owner, { multiRate });
  }
  @userAction uaApplyAllSignalSamplingRate(newRate: number) {
    return new ApplyAllChannelSamplingRateAction({ recording: this.owner, inputs: { newRate } });
  }

  private get owner(): RecordingOfDevices {
    return this.recording.unwrap('The devices belong to no recording');
  }
}

supplyCurrentModels({
  deviceManagerFromOldSettings: settings => DeviceManager.fromOldProjectRecordingSettings(settings),
  deviceIdsAreEqual: (first, second) => proxyIdsAreEqual(first as DeviceProxyId, second as DeviceProxyId),
  settingDisplayValue,
});
