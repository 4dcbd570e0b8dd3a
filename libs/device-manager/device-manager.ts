import { CloneDevManFlags, SysEventType } from 'engine/protocol/enums';
import type { DeviceManagerSys } from 'engine/protocol/types';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { type RecordingDeviceManager, SysEventOrder } from 'libs/chart-dataset/recording-device-manager';
import { supplyCurrentModels } from 'libs/legacy-serialiser/current-models';
import { persistableClass } from 'libs/persistence/persistable-class';
import { assert, assertExists } from 'libs/utility/assert';
import { type Maybe, None, Some } from 'libs/utility/maybe';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { ZorbelDeviceManager } from 'libs/zorbel/zorbel-device-manager';
import type { ZorbelRecordingImpl } from 'libs/zorbel/zorbel-recording';
import { type DeviceProxyId, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { observable, runInAction } from 'mobx';
import { DeviceManagerDeviceSet } from './device-manager-device-set';
import type { RecordingOfDevices } from './device-manager-interfaces';
import { unawaited } from './device-manager-settings';
import { deviceManagerHasProxies } from './device-settings';
import { settingDisplayValue } from './setting-display-value';

export { DeviceProxy } from './device-proxy';

export interface DeviceManagerOptions {
  devices?: DevicesImpl;
  recording?: RecordingOfDevices;
  /** Settings of a recording that was stored without devices of its own. */
  upgradeDataFromRecording?: { deviceManagerSettingsStr?: string };
}

const kAvailabilityPeriodMs = 1500;

/**
 * The devices of one recording, or of a preview of its settings. Ready for use when it was resumed; until then it only keeps
 * what was stored.
 */
@persistableClass('DeviceManager')
export class DeviceManager extends DeviceManagerDeviceSet implements RecordingDeviceManager {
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
}

supplyCurrentModels({
  deviceManagerFromOldSettings: settings => DeviceManager.fromOldProjectRecordingSettings(settings),
  deviceIdsAreEqual: (first, second) => proxyIdsAreEqual(first as DeviceProxyId, second as DeviceProxyId),
  settingDisplayValue,
});
