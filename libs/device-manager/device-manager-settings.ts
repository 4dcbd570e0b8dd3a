import { pathForKind } from 'engine/devices/settings-tree';
import { SysEventType } from 'engine/protocol/enums';
import type { DeviceManagerSys, ReportedPath, UnitSys } from 'engine/protocol/types';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { withNotifyEvents } from 'libs/event-listeners/with-events';
import { type Maybe, maybe, None } from 'libs/utility/maybe';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import type { ChangesQueue } from 'libs/varn-effects/changes-queue';
import { EventAwaiter } from 'libs/varn-effects/event-awaiter';
import { LazyEffects } from 'libs/varn-effects/lazy-effects';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { settle } from 'libs/zorbel/settle';
import type { ZorbelDeviceManager } from 'libs/zorbel/zorbel-device-manager';
import { type DeviceProxyId, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { computed, type IAtom, observableRef, runInAction } from 'mobx';
import type { DeviceManagerEvent, RecordingOfDevices } from './device-manager-interfaces';
import { DeviceManagerPersistable } from './device-manager-persistable';
import { DeviceProxy } from './device-proxy';
import {
  closeEnoughRate,
  refreshingDeviceSettingsFromZorbel,
  type SettingsTree,
  type StreamRecord,
} from './device-settings';
import { EngineSettings, type FetchRequest } from './engine-settings';
import type { PhysicalDevice } from './physical-device';

/** For work that nobody waits for: its queue has reported a failure already. */
export const unawaited = (work: Promise<unknown>): void => void work.catch(() => {});

/**
 * The devices of a recording and their settings, which follow the engine's. Settings that were read from the project are the
 * truth until the engine has them; from then on the engine's are.
 */
export abstract class DeviceManagerSettings extends withNotifyEvents<DeviceManagerEvent>()(DeviceManagerPersistable) {
  @observableRef accessor maybeZorbelDevMan: Maybe<ZorbelDeviceManager> = None();
  /** The one that is connected, or is being connected. */
  @observableRef accessor maybeDataset: Maybe<Dataset> = None();
  /** None in a preview. */
  @observableRef accessor recording: Maybe<RecordingOfDevices> = None();
  /** All hardware that there is. */
  @observableRef accessor devices: DevicesImpl | undefined;
  /** In the order in which they were added. A device that stays keeps its object. */
  @observableRef accessor deviceProxies: readonly DeviceProxy[] = [];
  disposed = false;

  private readonly engineSettings = new EngineSettings(
    () => this.maybeZorbelDevMan,
    () => this.refreshDevicesFromZorbel(),
  );
  protected readonly sysSetupChannelsEventAwaiter = new EventAwaiter<object>();
  readonly connectDatasetEffect = new LazyEffects();
  protected readonly updateDatasetSignalsEffect = new LazyEffects();

  get zorbelDeviceManager(): ZorbelDeviceManager {
    return this.maybeZorbelDevMan.unwrap('The devices of the recording are not connected to the engine');
  }
  get sys(): DeviceManagerSys {
    return this.zorbelDeviceManager.sys;
  }
  get dataset(): Maybe<Dataset> {
    return this.maybeDataset.isSome ? this.maybeDataset : this.recording.map(({ dataset }) => dataset);
  }
  get settings(): Maybe<SettingsTree> {
    return maybe(this._deviceManagerSettings);
  }

  // Kept by the engine's settings

  protected get _deviceManagerSettings(): SettingsTree | undefined {
    return this.engineSettings.tree;
  }
  protected set _deviceManagerSettings(settings: SettingsTree | undefined) {
    this.engineSettings.tree = settings;
  }
  get zorbelSettingsSet(): boolean | undefined {
    return this.engineSettings.areSent;
  }
  set zorbelSettingsSet(areSent: boolean | undefined) {
    this.engineSettings.areSent = areSent;
  }
  protected get settingsChanges(): ChangesQueue {
    return this.engineSettings.changes;
  }
  protected get outstandingSettingsFetches(): LazyEffects {
    return this.engineSettings.fetches;
  }
  protected get signalSettingsAtoms(): ReadonlyMap<string, IAtom> {
    return this.engineSettings.signalAtoms;
  }

  /** Ends when everything that was asked of the engine is done and known here. */
  async completeEffects(): Promise<void> {
    const queues = [this.connectDatasetEffect, this.outstandingSettingsFetches, this.updateDatasetSignalsEffect];
    // The end of one may be the start of another.
    while (queues.some(({ active }) => active)) {
      for (const queue of queues) await queue.completeActiveEffect();
    }
  }

  // Devices

  findProxyFromId(id: DeviceProxyId): DeviceProxy | undefined {
    return this.deviceProxies.find(proxy => proxy.maybeId.map(own => proxyIdsAreEqual(own, id)).unwrapOr(false));
  }
  proxyFromId(id: DeviceProxyId): DeviceProxy {
    const proxy = this.findProxyFromId(id);
    if (proxy) return proxy;
    throw new Error(`The recording has no device ${id.className} ${id.indexInClass}`);
  }
  deviceDisplayName(id: DeviceProxyId): string | undefined {
    return this.findProxyFromId(id)?.displayName;
  }

  /** Available hardware that this recording does not use, the most capable first. */
  @computed get unusedPhysicalDevices(): readonly PhysicalDevice[] {
    const used = this.deviceProxies.flatMap(({ physicalDevice }) => physicalDevice ?? []);
    return (this.devices?.all ?? []).filter(({ sys }) => !used.some(device => device.sys.isSameDevice(sys)));
  }

  /** Lists the devices as the engine has them now. */
  refreshDevicesFromZorbel(): void {
    const before = this.deviceProxies;
    const after = this.sys.getDeviceProxies().map(sys => {
      const id = sys.getDeviceProxyId();
      const known = id && this.findProxyFromId(id);
      if (!known) return new DeviceProxy(sys, () => this.recording.unwrapOrUndefined()?.id);
      known.refreshFromZorbel();
      return known;
    });
    for (const proxy of after) {
      proxy.maybeId.map(id => proxy.updateSettingsPath(info => this.proxySettings(id, info)));
    }
    runInAction(() => {
      this.deviceProxies = after;
    });
    for (const proxy of before) if (!after.includes(proxy)) disposeProxy(proxy);
  }

  protected disposeDeviceProxies(): void {
    const proxies = this.deviceProxies;
    runInAction(() => {
      this.deviceProxies = [];
    });
    for (const proxy of proxies) disposeProxy(proxy);
  }

  /** After a change of the devices made here. The signals of the dataset follow later. */
  deviceSettingsMayHaveChanged(): void {
    this.refreshDevicesFromZorbel();
    unawaited(this.fetchSettings(false));
  }

  // Settings on their way to the engine

  sendAnySettingsToZorbel(): void {
    if (this.maybeZorbelDevMan.isNone || !this.engineSettings.haveDevices) return;
    this.settingsChanges.add(() => this.doSendSettingsToZorbel());
  }

  /** Settings that the engine cannot read leave the recording without devices, not unopened. */
  doSendSettingsToZorbel(): void {
    const { _deviceManagerSettings: settings, zorbelDeviceManager } = this;
    if (!settings) return;
    handleError(() => zorbelDeviceManager.setSettings(JSON.stringify(settings)), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: 'The devices of a recording are not available',
      errorMessage: message => `${message} Add the devices again to record with them.`,
    });
    this.zorbelSettingsSet = true;
    if (!this.multiRate) zorbelDeviceManager.setAllChannelsSamplesPerSec(closeEnoughRate(settings.secsPerTick));
    this.refreshDevicesFromZorbel();
    unawaited(this.refreshDeviceManagerSettings());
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
    unawaited(this.fetchSettings(false, () => void this.emit({ type: 'device setting changed' })));
  }

  setProxySettings(deviceId: DeviceProxyId, settings: string): void {
    this.settingsChanges.add(() => {
      this.zorbelDeviceManager.setProxySettings(deviceId, settings);
      this.refreshDevicesFromZorbel();
      const tell = () => void this.emit({ type: 'device proxy settings changed', deviceId });
      unawaited(this.fetchSettings(false, tell));
    });
  }

  // Settings on their way back

  refreshDeviceManagerSettings(): Promise<void> {
    return this.updateSettingsFromZorbel(false);
  }

  /** For changes that the engine made of its own. */
  async updateSettingsFromZorbel(
    refreshDevices: boolean,
    onRefreshComplete?: FetchRequest['onRefreshComplete'],
  ): Promise<void> {
    if (refreshingDeviceSettingsFromZorbel()) await this.fetchSettings(refreshDevices, onRefreshComplete);
  }

  private fetchSettings(refreshDevices: boolean, onRefreshComplete?: FetchRequest['onRefreshComplete']): Promise<void> {
    return this.engineSettings.fetch({ refreshDevices, onRefreshComplete });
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
    return this.engineSettings.rate;
  }

  applyAllSignalSamplingRate(newRate: number, multiRateStatus = false): void {
    if (this.multiRate !== multiRateStatus) this.applyMultiRate(multiRateStatus);
    this.settingsChanges.add(() => {
      const { _deviceManagerSettings: settings } = this;
      if (settings) {
        runInAction(() => {
          this._deviceManagerSettings = { ...settings, secsPerTick: closeEnoughRate(newRate) };
        });
      }
      this.zorbelDeviceManager.setAllChannelsSamplesPerSec(newRate);
      unawaited(this.applyStreamSettingsToSignals());
    });
  }

  async applyStreamSettingsToSignals(): Promise<void> {
    await this.fetchSettings(false, settings => void this.emit({ type: 'hardware might have changed', settings }));
  }

  // The dataset's signals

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

  // Single streams and objects of the engine

  /** Fills in the place of the device's settings in the whole, without the leading point. */
  proxySettings(id: DeviceProxyId, info: ReportedPath): object | undefined {
    return this.zorbelDeviceManager.proxySettings(id, info);
  }

  recordedSignalSettings(index: number, info: ReportedPath): Maybe<object> {
    const zorbelId = this.maybeDataset.unwrapOrUndefined()?.signals.recorded[index]?.id.zorbelId;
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

  /** The settings of each input of the device. */
  deviceStreamSettings(id: DeviceProxyId): readonly StreamRecord[] {
    const { className, indexInClass } = id;
    const device = this._deviceManagerSettings?.deviceClasses[className]?.devices[indexInClass];
    return device?.streams ?? [];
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
}

/** What the device's outputs complained of is no longer anybody's concern. */
function disposeProxy(proxy: DeviceProxy): void {
  proxy.clearDeviceOutputMessages();
  proxy.dispose();
}
