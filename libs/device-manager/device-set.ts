import type { DeviceRecord } from 'engine/devices/settings-tree';
import { localise } from 'libs/localisation/localise';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { type DeviceDescriptor, descriptorsMatch } from 'libs/varn-devices/physical-device-info';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import type { ZorbelDeviceManager } from 'libs/zorbel/zorbel-device-manager';
import { type DeviceProxyId, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { computed, observableRef, runInAction } from 'mobx';
import type { AddedDevice } from './device-manager-interfaces';
import { DeviceProxy } from './device-proxy';
import { closeEnoughRate, type StreamRecord } from './device-settings';
import { type SettingsChange, settingsAfterChange } from './hardware-change';
import { isQuellanR } from './identify-device';
import type { PersistableDeviceHolder } from './persistable-device-holder';
import type { PhysicalDevice } from './physical-device';

/** A device that has other hardware now, and what that made of its settings. */
export interface SwitchedDevice {
  proxy: DeviceProxy;
  newPhysicalDevice: DeviceDescriptor;
  previousPhysicalDevice: DeviceDescriptor;
  settings: SettingsChange;
}

export const firstValidDevice = (devices: readonly PhysicalDevice[]): PhysicalDevice | undefined =>
  devices.find(({ info }) => !isQuellanR(info.serial) && info.deviceError === '');

/**
 * Which devices a recording has, and the hardware behind them. A change is made in the engine; the list follows when it is
 * refreshed, which is left to whoever makes the change.
 */
export class DeviceSet {
  /** In the order in which they were added. A device that stays keeps its object. */
  @observableRef accessor proxies: readonly DeviceProxy[] = [];
  /** All hardware that there is. */
  @observableRef accessor hardware: DevicesImpl | undefined;

  constructor(
    private readonly getEngine: () => ZorbelDeviceManager,
    /** Nothing in a preview. */
    private readonly getRecordingId: () => string | undefined,
  ) {}

  find(id: DeviceProxyId): DeviceProxy | undefined {
    return this.proxies.find(proxy => proxy.maybeId.map(own => proxyIdsAreEqual(own, id)).unwrapOr(false));
  }
  get(id: DeviceProxyId): DeviceProxy {
    const proxy = this.find(id);
    if (proxy) return proxy;
    throw new Error(`The recording has no device ${id.className} ${id.indexInClass}`);
  }

  /** Lists the devices as the engine has them now. */
  refresh(): void {
    const before = this.proxies;
    const engine = this.getEngine();
    const after = engine.sys.getDeviceProxies().map(sys => {
      const id = sys.getDeviceProxyId();
      const known = id && this.find(id);
      if (!known) return new DeviceProxy(sys, this.getRecordingId);
      known.refreshFromZorbel();
      return known;
    });
    for (const proxy of after) {
      proxy.maybeId.map(id => proxy.updateSettingsPath(info => engine.proxySettings(id, info)));
    }
    this.replace(after);
    for (const proxy of before) if (!after.includes(proxy)) disposeProxy(proxy);
  }
  /** The same devices, in another state. */
  refreshEach(): void {
    for (const proxy of this.proxies) proxy.refreshFromZorbel();
  }
  dispose(): void {
    const { proxies } = this;
    this.replace([]);
    for (const proxy of proxies) disposeProxy(proxy);
  }
  private replace(proxies: readonly DeviceProxy[]): void {
    runInAction(() => {
      this.proxies = proxies;
    });
  }

  // Hardware

  /** Available, and not used by this recording, the most capable first. */
  @computed get unused(): readonly PhysicalDevice[] {
    return (this.hardware?.all ?? []).filter(device => !isHardwareOf(this.proxies, device));
  }
  sharesHardwareWith(others: readonly DeviceProxy[]): boolean {
    return this.proxies.some(({ physicalDevice }) => physicalDevice && isHardwareOf(others, physicalDevice));
  }

  /** For a new recording: of what is there now. A unit with which another one samples is taken when there is no other. */
  chooseDefault(): PhysicalDevice | undefined {
    if (this.hardware?.lastSearchResult) this.hardware.updateAvailableDevices();
    const { unused } = this;
    return firstValidDevice(unused.filter(({ info }) => !info.isSampling)) ?? firstValidDevice(unused);
  }

  // Adding and removing. Unless the user wants it otherwise, all signals have one rate.

  /** Answers those that the engine took. The user is told of the others: one may have been unplugged since it was chosen. */
  add(devices: readonly PhysicalDevice[], isMultiRate: boolean): AddedDevice[] {
    const added: AddedDevice[] = [];
    this.addAtRateOfRecording(isMultiRate, ({ sys: engine }) => {
      for (const [place, { sys, info }] of devices.entries()) {
        const others = devices.slice(place + 1).map(device => device.sys);
        const addedDeviceInfo = handleError(() => engine.addDevice(sys, others), {
          type: 'notify and log',
          id: kProjectErrorNotificationId,
          title: localise('device-set.not-added', '${0} ${1} was not added', info.displayName, info.serial),
        });
        if (addedDeviceInfo) added.push({ addedDeviceInfo, physInfo: info });
      }
      return added.map(({ addedDeviceInfo }) => addedDeviceInfo.id);
    });
    return added;
  }

  /** Those that the recording has already stay as they are. Answers whether there were others. */
  addHolders(holders: readonly PersistableDeviceHolder[], isMultiRate: boolean): boolean {
    const missing = holders.filter(({ deviceProxyId }) => !this.find(deviceProxyId));
    this.addAtRateOfRecording(isMultiRate, ({ sys }) => {
      for (const holder of missing) sys.addDeviceHolder(holder);
      return missing.map(({ deviceProxyId }) => deviceProxyId);
    });
    return missing.length > 0;
  }

  /** That of the first device is its quickest input's. */
  private addAtRateOfRecording(isMultiRate: boolean, add: (engine: ZorbelDeviceManager) => DeviceProxyId[]): void {
    const engine = this.getEngine();
    const getRate = () => closeEnoughRate(Number(engine.getSetting('secsPerTick')));
    const rateBefore = this.proxies.length > 0 ? getRate() : undefined;
    const added = add(engine);
    if (added.length === 0 || isMultiRate) return;
    const rate = rateBefore ?? getRate();
    for (const id of added) {
      const info = { path: '' };
      const { streams = [] } = (engine.proxySettings(id, info) ?? {}) as { streams?: StreamRecord[] };
      streams.forEach((_stream, index) => {
        engine.setSetting(`${info.path}.streams.${index}.samplesPerSec.value`, String(rate));
      });
    }
  }

  /** The last one first, as the engine wants it. Answers whether the recording had any of them. */
  removeHolders(holders: readonly PersistableDeviceHolder[]): boolean {
    const present = holders.filter(({ deviceProxyId }) => this.find(deviceProxyId));
    for (const { deviceProxyId } of present.toReversed()) this.getEngine().sys.removeDeviceHolder(deviceProxyId);
    return present.length > 0;
  }

  // Other hardware for a device

  /**
   * Whoever had the hardware gets this device's in return. What that made of the settings is to be given when the same change
   * is made again: the hardware that would fit them may not be there, or not be found yet.
   */
  switchHardware(
    deviceId: DeviceProxyId,
    newHardware: DeviceDescriptor,
    known: readonly SettingsChange[],
  ): SwitchedDevice[] {
    const proxy = this.get(deviceId);
    const previous: DeviceDescriptor = proxy.lastUsedPhysicalDeviceInfo;
    if (descriptorsMatch(previous, newHardware)) return [];
    const other = this.proxies.find(
      one => one !== proxy && descriptorsMatch(one.lastUsedPhysicalDeviceInfo, newHardware),
    );
    const changes = [{ proxy, newPhysicalDevice: newHardware, previousPhysicalDevice: previous }];
    if (other) changes.push({ proxy: other, newPhysicalDevice: previous, previousPhysicalDevice: newHardware });
    const before = changes.map(change => this.recordOf(change.proxy));
    // The engine exchanges the two, whichever is told.
    changes.some(change => change.proxy.updateHardware(change.newPhysicalDevice));
    return changes.map((change, place) => {
      const { id } = change.proxy;
      const from = before[place] as DeviceRecord;
      const knownChange = known.find(one => proxyIdsAreEqual(one.deviceId, id));
      this.settleSettings(change.proxy, change.newPhysicalDevice, from, knownChange);
      return { ...change, settings: { deviceId: id, from, to: this.recordOf(change.proxy) } };
    });
  }

  /** An undo may lead back to hardware that is not there: the device waits for it. */
  private settleSettings(
    proxy: DeviceProxy,
    hardware: DeviceDescriptor,
    before: DeviceRecord,
    known: SettingsChange | undefined,
  ): void {
    const fitted = this.recordOf(proxy);
    const isThere = descriptorsMatch(proxy.sys.getPhysicalDeviceInfo(), hardware);
    const absent = () => known?.to ?? { ...fitted, deviceName: hardware.modelName, hardware };
    const settings = isThere ? known && settingsAfterChange(known, before, fitted) : absent();
    if (settings) this.getEngine().setProxySettings(proxy.id, settings);
  }

  private recordOf({ id }: DeviceProxy): DeviceRecord {
    return this.getEngine().proxySettings(id, { path: '' }) as DeviceRecord;
  }
}

const isHardwareOf = (proxies: readonly DeviceProxy[], { sys }: PhysicalDevice): boolean =>
  proxies.some(({ physicalDevice }) => physicalDevice?.sys.isSameDevice(sys));

/** What the device's outputs complained of is no longer anybody's concern. */
function disposeProxy(proxy: DeviceProxy): void {
  proxy.clearDeviceOutputMessages();
  proxy.dispose();
}
