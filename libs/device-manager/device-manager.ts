import { pathForKind } from 'engine/devices/settings-tree';
import { CloneDevManFlags, RecordMode, SysEventType } from 'engine/protocol/enums';
import type { SysEventData } from 'engine/protocol/event-data';
import type { DeviceManagerSys, ReportedPath, UnitSys } from 'engine/protocol/types';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { type RecordingDeviceManager, SysEventOrder } from 'libs/chart-dataset/recording-device-manager';
import { getStreamSettingsLinks } from 'libs/chart-dataset/stream-settings-links';
import { withNotifyEvents } from 'libs/event-listeners/with-events';
import { supplyCurrentModels } from 'libs/legacy-serialiser/current-models';
import { persistableClass } from 'libs/persistence/persistable-class';
import { invokeAsyncUserAction, runUserAction, userAction } from 'libs/undohistory/index';
import { assert, assertExists } from 'libs/utility/assert';
import { type Maybe, maybe, None, Some } from 'libs/utility/maybe';
import type { DevicesEvent, DevicesImpl } from 'libs/varn-devices/devices';
import type { DeviceDescriptor } from 'libs/varn-devices/physical-device-info';
import { EventAwaiter } from 'libs/varn-effects/event-awaiter';
import { LazyEffects } from 'libs/varn-effects/lazy-effects';
import { getProject } from 'libs/varn-project/project-access';
import { settle } from 'libs/zorbel/settle';
import { ZorbelDeviceManager } from 'libs/zorbel/zorbel-device-manager';
import type { ZorbelRecordingImpl } from 'libs/zorbel/zorbel-recording';
import {
  type DeviceProxyId,
  isSignalsData,
  isSysEventOutputAlertEvent,
  type OutputAlertEvent,
  proxyIdsAreEqual,
  type SysDeviceEvent,
} from 'libs/zorbel-sys/zorbel-types';
import { observable, observableRef, runInAction } from 'mobx';
import {
  AddDevicesAction,
  ApplyAllChannelSamplingRateAction,
  ApplyMultiRateAction,
  ClearAllDevicesAction,
  SetDeviceEnabledAction,
  SetPhysicalDeviceAction,
  SetPrimaryDeviceAction,
} from './device-manager-actions';
import {
  type AddedDevice,
  type DeviceManagerEvent,
  type DeviceSettingsDescriptor,
  isDeviceManager,
  type RecordingOfDevices,
} from './device-manager-interfaces';
import { DeviceManagerPersistable } from './device-manager-persistable';
import type { DeviceProxy } from './device-proxy';
import { DeviceSampling } from './device-sampling';
import { DeviceSet, firstValidDevice } from './device-set';
import { refreshingDeviceSettingsFromZorbel, type SettingsTree, type StreamRecord } from './device-settings';
import { EngineSettings } from './engine-settings';
import type { SettingsChange } from './hardware-change';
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

const kAvailabilityPeriodMs = 1500;

/** For work that nobody waits for: its queue has reported a failure already. */
const unawaited = (work: Promise<unknown>): void => void work.catch(() => {});

/**
 * The devices of one recording, or of a preview of its settings. Ready for use when it was resumed; until then it only keeps
 * what was stored. Its parts do what is asked of it; here stands what follows from each change and each event of the engine.
 */
@persistableClass('DeviceManager')
export class DeviceManager
  extends withNotifyEvents<DeviceManagerEvent>()(DeviceManagerPersistable)
  implements RecordingDeviceManager
{
  @observable accessor status: 'uninitialized' | 'ready' = 'uninitialized';
  @observableRef accessor maybeZorbelDevMan: Maybe<ZorbelDeviceManager> = None();
  /** The one that is connected, or is being connected. */
  @observableRef accessor maybeDataset: Maybe<Dataset> = None();
  /** None in a preview. */
  @observableRef accessor recording: Maybe<RecordingOfDevices> = None();
  disposed = false;

  private readonly findEngine = () => this.maybeZorbelDevMan.unwrapOrUndefined();
  private readonly deviceSet = new DeviceSet(
    () => this.zorbelDeviceManager,
    () => this.recording.unwrapOrUndefined()?.id,
  );
  private readonly engineSettings = new EngineSettings(this.findEngine, () => this.deviceSet.refresh());
  private readonly sampling = new DeviceSampling(
    this.findEngine,
    () => this.maybeDataset.unwrapOrUndefined(),
    this.deviceSet,
  );

  readonly settingsChanges = this.engineSettings.changes;
  readonly outstandingSettingsFetches = this.engineSettings.fetches;
  readonly signalSettingsAtoms = this.engineSettings.signalAtoms;
  readonly isSamplingAtom = this.sampling.atom;
  readonly connectDatasetEffect = new LazyEffects();
  readonly updateDatasetSignalsEffect = new LazyEffects();
  readonly sysSetupChannelsEventAwaiter = new EventAwaiter<object>();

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
      this.deviceSet.hardware = devices;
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
      this.engineSettings.read(deviceManagerSettingsStr);
      this.sendAnySettingsToZorbel();
    }
    return true;
  }

  get zorbelDeviceManager(): ZorbelDeviceManager {
    return this.maybeZorbelDevMan.unwrap('The devices of the recording are not connected to the engine');
  }
  get sys(): DeviceManagerSys {
    return this.zorbelDeviceManager.sys;
  }

  // Life

  /** Everything but the last wait has begun when this returns. Repeated for a recording that is used again. */
  async resume(): Promise<void> {
    this.isResumed = true;
    if (this.status === 'ready') {
      this.startPolling();
      return;
    }
    const initialised = this.connectToEngine();
    unawaited(this.completeEffects().finally(() => this.startPolling()));
    await initialised;
  }

  /** Once, for whoever needs the devices first. */
  private connectToEngine(): Promise<void> {
    assert(
      this.maybeZorbelDevMan.isSome,
      'Attempting to send device manager settings to zorbel before recording setup has completed.',
    );
    this.sendAnySettingsToZorbel();
    const initialised = this.init();
    if (this.maybeDataset.isNone) this.dataset.map(dataset => unawaited(this.connectDataset(dataset)));
    runInAction(() => {
      this.status = 'ready';
    });
    return initialised;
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

  /** Ends when everything that was asked of the engine is done and known here. */
  async completeEffects(): Promise<void> {
    const queues = [this.connectDatasetEffect, this.outstandingSettingsFetches, this.updateDatasetSignalsEffect];
    // The end of one may be the start of another.
    while (queues.some(({ active }) => active)) {
      for (const queue of queues) await queue.completeActiveEffect();
    }
  }

  /** A second call ends with the first. */
  dispose(): Promise<void> {
    this.disposal ??= this.doDispose();
    return this.disposal;
  }
  private async doDispose(): Promise<void> {
    this.suspend();
    this.deviceSet.dispose();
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
    // What was still under way may have listed them again.
    this.deviceSet.dispose();
    this.maybeZorbelDevMan.map(manager => manager.release());
    this.disposed = true;
    runInAction(() => {
      this.maybeZorbelDevMan = None();
    });
  }

  // The dataset

  get dataset(): Maybe<Dataset> {
    return this.maybeDataset.isSome ? this.maybeDataset : this.recording.map(({ dataset }) => dataset);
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

  /**
   * Ends when the dataset's signals follow the devices. To be called in the turn of the change, and only when there was one:
   * each makes the engine raise its event once, in a later turn. An event that got lost ends the wait after a while.
   */
  async datasetSignalsMayHaveChanged(caller = ''): Promise<void> {
    if (this.maybeDataset.isNone || this.maybeZorbelDevMan.isNone) return;
    const event = SysEventType.kOnSetupChannels;
    this.zorbelDeviceManager.deviceManagerEventTimeout(() => this.sysSetupChannelsEventAwaiter.eventTimedOut(event));
    await this.updateDatasetSignalsEffect
      .add(() => this.sysSetupChannelsEventAwaiter.waitForEvent(event), `update dataset signals: ${caller}`, true)
      .completeActiveEffect();
  }

  // The set of devices

  /** All hardware that there is. */
  get devices(): DevicesImpl | undefined {
    return this.deviceSet.hardware;
  }
  get deviceProxies(): readonly DeviceProxy[] {
    return this.deviceSet.proxies;
  }
  /** Switched on, but not connected. The others record without them. */
  get missingDevices(): readonly DeviceProxy[] {
    return this.deviceProxies.filter(
      ({ enabled, lastUsedPhysicalDeviceInfo: { connectionError } }) => enabled && connectionError,
    );
  }
  get unusedPhysicalDevices(): readonly PhysicalDevice[] {
    return this.deviceSet.unused;
  }
  findProxyFromId(id: DeviceProxyId): DeviceProxy | undefined {
    return this.deviceSet.find(id);
  }
  proxyFromId(id: DeviceProxyId): DeviceProxy {
    return this.deviceSet.get(id);
  }
  deviceDisplayName(id: DeviceProxyId): string | undefined {
    return this.findProxyFromId(id)?.displayName;
  }
  getFirstValidPhysicalDevice(devices: readonly PhysicalDevice[]): PhysicalDevice | undefined {
    return firstValidDevice(devices);
  }
  get anyDeviceInUseByAnotherRecording(): boolean {
    return (getProject()?.recordings.openedRecordings ?? []).some(
      ({ isSampling, deviceManager }) =>
        isSampling && isDeviceManager(deviceManager) && this.sharesHardwareWith(deviceManager),
    );
  }
  sharesHardwareWith(other: DeviceManager): boolean {
    return !Object.is(other, this) && this.deviceSet.sharesHardwareWith(other.deviceProxies);
  }

  refreshDevicesFromZorbel(): void {
    this.deviceSet.refresh();
  }
  refreshDevices(): void {
    this.refreshDevicesFromZorbel();
    this.refreshSamplingAvailable();
  }
  establishContextWithProxies(): void {
    this.sys.establishContextWithProxies();
  }

  async addAnyDefaultDevices(asUserAction: boolean): Promise<AddedDevice[]> {
    if (this.deviceProxies.length > 0) return [];
    if (asUserAction) {
      await invokeAsyncUserAction(() => this.uaAddAnyDefaultDevices());
      return [];
    }
    const device = this.deviceSet.chooseDefault();
    if (!device) return [];
    const added = this.addPhysicalDevices([device]);
    await this.completeEffects();
    return added;
  }
  /** Those that the engine took. */
  addPhysicalDevices(devices: readonly PhysicalDevice[]): AddedDevice[] {
    const added = this.deviceSet.add(devices, this.multiRate);
    if (added.length > 0) this.devicesChanged('addPhysicalDevices');
    return added;
  }
  addDeviceHolders(holders: readonly PersistableDeviceHolder[]): void {
    if (this.deviceSet.addHolders(holders, this.multiRate)) this.devicesChanged('addDeviceHolders');
  }
  removeDeviceHolders(holders: readonly PersistableDeviceHolder[]): void {
    if (this.deviceSet.removeHolders(holders)) this.devicesChanged('removeDeviceHolders');
  }
  async clearAllDevices(): Promise<void> {
    const cleared = settle<void>(done => this.sys.clearAllDevices(done));
    this.devicesChanged('clearAllDevices');
    await cleared;
  }
  /** All devices as in these settings, and no others. */
  reinstateDevices(settingsText: string): void {
    this.zorbelDeviceManager.setSettings(settingsText);
    this.engineSettings.areSent = true;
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
  /** Answers what the hardware made of the settings, to be given when the same change is made again. */
  switchHardwareForDevice(
    deviceId: DeviceProxyId,
    newHardware: DeviceDescriptor,
    known: readonly SettingsChange[] = [],
  ): SettingsChange[] {
    const switched = this.deviceSet.switchHardware(deviceId, newHardware, known);
    if (switched.length > 0) this.devicesChanged('switchHardwareForDevice');
    for (const { settings, ...change } of switched) {
      void this.emit({ type: 'physical hardware for proxy has changed', ...change });
    }
    return switched.map(({ settings }) => settings);
  }

  private devicesChanged(caller: string): void {
    this.deviceSettingsMayHaveChanged();
    this.refreshSamplingAvailable();
    unawaited(this.datasetSignalsMayHaveChanged(caller));
  }
  /** After a change of the devices made here. The signals of the dataset follow later. */
  deviceSettingsMayHaveChanged(): void {
    this.refreshDevicesFromZorbel();
    unawaited(this.engineSettings.fetch());
  }

  // Settings

  get _deviceManagerSettings(): SettingsTree | undefined {
    return this.engineSettings.tree;
  }
  get settings(): Maybe<SettingsTree> {
    return maybe(this._deviceManagerSettings);
  }
  get zorbelSettingsSet(): boolean | undefined {
    return this.engineSettings.areSent;
  }

  sendAnySettingsToZorbel(): void {
    if (this.maybeZorbelDevMan.isNone || !this.engineSettings.haveDevices) return;
    this.settingsChanges.add(() => this.doSendSettingsToZorbel());
  }
  doSendSettingsToZorbel(): void {
    this.engineSettings.send(this.multiRate);
    this.refreshDevicesFromZorbel();
    unawaited(this.refreshDeviceManagerSettings());
  }

  refreshDeviceManagerSettings(): Promise<void> {
    return this.updateSettingsFromZorbel(false);
  }
  /** For changes that the engine made of its own. */
  async updateSettingsFromZorbel(
    refreshDevices: boolean,
    onRefreshComplete?: (settings: SettingsTree) => void,
  ): Promise<void> {
    if (refreshingDeviceSettingsFromZorbel()) await this.engineSettings.fetch(onRefreshComplete, refreshDevices);
  }

  /**
   * Without the recording, which a change of one setting is an action of. With the kind of input that the setting belongs to,
   * another one that is plugged in now keeps its own.
   */
  updateSetting(absolutePath: string, value: unknown, inputKind?: string): void {
    const path = inputKind === undefined ? absolutePath : pathForKind(absolutePath, inputKind);
    this.sys.setSetting(`${path}.value`, String(value));
    this.onDeviceSettingChanged();
  }
  /** Listeners find the new settings here. */
  onDeviceSettingChanged(): void {
    unawaited(this.engineSettings.fetch(() => void this.emit({ type: 'device setting changed' })));
  }
  setProxySettings(deviceId: DeviceProxyId, settings: string): void {
    this.settingsChanges.add(() => {
      this.zorbelDeviceManager.setProxySettings(deviceId, settings);
      this.refreshDevicesFromZorbel();
      const tell = () => void this.emit({ type: 'device proxy settings changed', deviceId });
      unawaited(this.engineSettings.fetch(tell));
    });
  }

  /** Fills in the place of the device's settings in the whole, without the leading point. */
  proxySettings(id: DeviceProxyId, info: ReportedPath): object | undefined {
    return this.zorbelDeviceManager.proxySettings(id, info);
  }
  access(descriptor: DeviceSettingsDescriptor | undefined): Maybe<{ sys: object }> {
    if (descriptor?.type !== 'device') return None();
    return maybe(this.engineSettings.ofDevice(descriptor.deviceId)).map(sys => ({ sys }));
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

  // Rates

  get multiRate(): boolean {
    return this._multiRate;
  }
  applyMultiRate(multiRate: boolean): void {
    this._multiRate = multiRate;
  }
  /** In samples per second; none without devices. */
  get allSignalSamplingRate(): Maybe<number> {
    return maybe(this.engineSettings.rate);
  }
  applyAllSignalSamplingRate(newRate: number, multiRateStatus = false): void {
    if (this.multiRate !== multiRateStatus) this.applyMultiRate(multiRateStatus);
    this.settingsChanges.add(() => {
      this.engineSettings.setRate(newRate);
      unawaited(this.applyStreamSettingsToSignals());
    });
  }
  async applyStreamSettingsToSignals(): Promise<void> {
    await this.engineSettings.fetch(settings => void this.emit({ type: 'hardware might have changed', settings }));
  }

  // Inputs

  /** The settings of each input of the device. */
  deviceStreamSettings(id: DeviceProxyId): readonly StreamRecord[] {
    return this.engineSettings.ofDevice(id)?.streams ?? [];
  }
  recordedSignalSettings(index: number, info: ReportedPath): Maybe<object> {
    const zorbelId = this.maybeDataset.unwrapOrUndefined()?.signals.ofInput(index)?.id.zorbelId;
    if (zorbelId !== undefined) this.engineSettings.observeSignal(zorbelId);
    return this.maybeZorbelDevMan.andThen(manager => maybe(manager.recordedChannelSettings(index, info)));
  }
  isStreamEnabled(zorbelId: string): boolean {
    this.engineSettings.observeSignal(zorbelId);
    return this.sys.isStreamEnabled(zorbelId);
  }
  willStreamSampleIfEnabled(zorbelId: string): boolean {
    this.engineSettings.observeSignal(zorbelId);
    return this.sys.willStreamSampleIfEnabled(zorbelId);
  }
  performStreamAction(...args: Parameters<DeviceManagerSys['performStreamAction']>): void {
    this.sys.performStreamAction(...args);
  }
  getStreamStatus(id: DeviceProxyId, streamIndex: number, statusType: string): string | undefined {
    return this.sys.getStreamStatus(id, streamIndex, statusType);
  }
  getUnit(channelId: string): UnitSys | undefined {
    return this.sys.getUnit(channelId);
  }
  callFunction(objectPath: string, functionName: string, jsonArgument: string): Promise<string> {
    return settle(done => this.sys.callFunction(objectPath, functionName, jsonArgument, done));
  }

  // Sampling

  get isSampling(): boolean {
    return this.sampling.isOn;
  }
  /** The block that is being sampled will not be kept. */
  get isMonitoring(): boolean {
    return this.isSampling && this.recordMode === RecordMode.kMonitor;
  }
  /** It is there, and nothing of it is sampled: it was missing when the run began, or all its inputs are off. */
  isLeftOut({ physicalDevice, sys }: DeviceProxy): boolean {
    return this.isSampling && physicalDevice !== undefined && !sys.isInRun();
  }
  get recordMode(): RecordMode {
    return this.sampling.mode;
  }
  set recordMode(mode: RecordMode) {
    this.sys.setRecordMode(mode);
    this.onSamplingChanged();
  }
  /** Answers whether the engine did it; why not comes as an event. */
  setSampling(sampling: boolean): Promise<boolean> {
    return this.sampling.set(sampling);
  }
  onSamplingChanged(): void {
    this.isSamplingAtom.reportChanged();
  }

  get isSamplingAvailable(): boolean {
    return this.sampling.isAvailable;
  }
  /** To try the hardware takes a moment and may disturb it: only for callers who are about to sample. */
  refreshSamplingAvailable(checkCanStartSampling = false): boolean {
    return this.sampling.refreshAvailable(checkCanStartSampling);
  }
  onSetSamplingAvailableChanged(): void {
    this.refreshSamplingAvailable();
  }
  /** Also of a recording that was never in use, and does not know its hardware. What others see of it stays as it was. */
  async querySamplingAvailable(checkStartSampling: boolean): Promise<boolean> {
    if (this.status !== 'ready') await this.connectToEngine();
    return this.zorbelDeviceManager.isSamplingAvailable(checkStartSampling);
  }

  // Events

  /** Hears of each event after the dataset and before the recording, which relies on the marks made here. */
  readonly onSysEvent = (_error: Error | null, type: SysEventType, data?: object): void => {
    switch (type) {
      case SysEventType.kOnPhysicalDevicesReconnected:
        this.deviceSet.refreshEach();
        break;
      case SysEventType.kOnRecordStart:
      case SysEventType.kOnSamplingStopped:
        this.onSamplingChanged();
        break;
      case SysEventType.kOnCleanupAfterSampling:
        this.onSamplingChanged();
        this.deviceSet.refreshEach();
        break;
      case SysEventType.kOnSetupChannels:
        this.sysSetupChannelsEventAwaiter.eventOccurred(type, data);
        if (isSignalsData(data)) this.engineSettings.signalsChanged(data.channelIds ?? []);
        break;
      case SysEventType.kOnInputHardwareChanged:
        if (!isSignalsData(data)) {
          this.refreshSamplingAvailable();
          break;
        }
        unawaited(this.updateSettingsFromZorbel(true));
        this.engineSettings.signalsChanged();
        break;
      case SysEventType.kOnDeviceManagerError:
      case SysEventType.kOnDeviceEvent:
        try {
          this.handleDeviceSysEvent((data ?? {}) as SysEventData<typeof type>);
        } catch (error) {
          console.error((error as Error).message);
        }
    }
  };
  /** Marks in the event whether sampling has to stop, or may have to. */
  handleDeviceSysEvent(event: SysDeviceEvent): void {
    if (isSysEventOutputAlertEvent(event)) this.handleOutputAlertEvent(event);
    else this.sampling.handleDeviceEvent(event);
  }
  handleOutputAlertEvent(event: OutputAlertEvent): void {
    const { deviceProxyId } = event.streamInDevice;
    if (deviceProxyId) this.findProxyFromId(deviceProxyId)?.setOutputAlertInfo(event);
  }

  /** The second one of a search: by then the recording is connected to what was found. */
  readonly onDevicesEvent = ({ type }: DevicesEvent): void => {
    if (type !== 'after search completed' || this.maybeZorbelDevMan.isNone) return;
    this.refreshDevices();
    void this.emit({ type: 'hardware scan completed' });
    // Present hardware offers its own options, and may not take every value.
    const tell = (settings: object) => void this.emit({ type: 'device manager settings arrived', settings });
    unawaited(this.updateSettingsFromZorbel(false, tell));
  };

  // Undoable changes

  @userAction uaAddDevices(devicesToAdd: readonly PhysicalDevice[]) {
    return new AddDevicesAction(this.owner, { devicesToAdd, isDefaultDevice: false });
  }
  /** What the program does by itself when the first device is found. */
  @userAction uaAddAnyDefaultDevices() {
    const device = this.deviceSet.chooseDefault();
    if (!device) throw new Error('No default physical device to add');
    const action = new AddDevicesAction(this.owner, { devicesToAdd: [device], isDefaultDevice: true });
    return Object.assign(action, { leavesUndone: true });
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
  private get owner(): RecordingOfDevices {
    return this.recording.unwrap('The devices belong to no recording');
  }

  // The stored form

  override async onBeforeSerializeAsync(): Promise<void> {
    const settings = await this.engineSettings.write(this.status === 'ready');
    if (settings) this._deviceManagerSettingsStr = settings;
  }
  override onDeserializeComplete(): void {
    const stored = this._deviceManagerSettingsStr;
    this._deviceManagerSettingsStr = '';
    if (stored) this.engineSettings.read(stored);
  }

  // Copies

  /** Samples into a dataset of its own. */
  clone(flags = CloneDevManFlags.kDefault): DeviceManager {
    const copy = new DeviceManager({ devices: this.devices }, this.zorbelDeviceManager.clone(flags).sys);
    this.copySettingsTo(copy);
    copy.engineSettings.areSent = true;
    copy.refreshDevices();
    return copy;
  }
  /** The other one has yet to send them to the engine. */
  copySettingsTo(other: DeviceManager): void {
    other._multiRate = this._multiRate;
    if (this.engineSettings.text) other.engineSettings.read(this.engineSettings.text);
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
}

supplyCurrentModels({
  deviceManagerFromOldSettings: settings => DeviceManager.fromOldProjectRecordingSettings(settings),
  deviceIdsAreEqual: (first, second) => proxyIdsAreEqual(first as DeviceProxyId, second as DeviceProxyId),
  settingDisplayValue,
});
