/*
 * Adds, removes, enables and swaps the devices of a recording, and builds the undoable actions for
 * this. Control goes round in a circle: a "ua" method returns an action, and the action's do, undo
 * or redo calls back into the plain methods here. Those tell the engine first and then call
 * devicesChanged, which refreshes settings, sampling and signals. They don't wait for the signals,
 * so the actions call completeEffects around them. Calling a plain method directly makes the
 * change without an entry in the undo history.
 */
import type { DeviceRecord } from 'engine/devices/settings-tree';
import { getStreamSettingsLinks } from 'libs/chart-dataset/stream-settings-links';
import { invokeAsyncUserAction, runUserAction, userAction } from 'libs/undohistory/index';
import { type Maybe, maybe, None } from 'libs/utility/maybe';
import { type DeviceDescriptor, descriptorsMatch } from 'libs/varn-devices/physical-device-info';
import { settle } from 'libs/zorbel/settle';
import { type DeviceProxyId, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import {
  AddDevicesAction,
  ApplyAllChannelSamplingRateAction,
  ApplyMultiRateAction,
  ClearAllDevicesAction,
  SetDeviceEnabledAction,
  SetPhysicalDeviceAction,
  SetPrimaryDeviceAction,
} from './device-manager-actions';
import type { AddedDevice, DeviceSettingsDescriptor, RecordingOfDevices } from './device-manager-interfaces';
import { DeviceManagerSampling } from './device-manager-sampling';
import { unawaited } from './device-manager-settings';
import type { DeviceProxy } from './device-proxy';
import { closeEnoughRate, type StreamRecord } from './device-settings';
import { type SettingsChange, settingsAfterChange } from './hardware-change';
import { isQuellanR } from './identify-device';
import type { PersistableDeviceHolder } from './persistable-device-holder';
import type { PhysicalDevice } from './physical-device';

/**
 * Which devices a recording has, and the hardware behind them. Methods named with "ua" make undoable actions, which call the
 * others.
 */
export abstract class DeviceManagerDeviceSet extends DeviceManagerSampling {
  /**
   * The order of the list decides among several that fit. A unit with a device error is passed
   * over.
   */
  getFirstValidPhysicalDevice(devices: readonly PhysicalDevice[]): PhysicalDevice | undefined {
    return devices.find(({ info }) => !isQuellanR(info.serial) && info.deviceError === '');
  }

  async addAnyDefaultDevices(asUserAction: boolean): Promise<AddedDevice[]> {
    if (this.deviceProxies.length > 0) return [];
    if (asUserAction) {
      // The action adds the device itself, so the caller gets an empty list even when one was
      // added. Without hardware uaAddAnyDefaultDevices throws, whereas the direct way below just
      // returns an empty list.
      await invokeAsyncUserAction(() => this.uaAddAnyDefaultDevices());
      return [];
    }
    const device = this.chooseDefaultDevice();
    if (!device) return [];
    const added = this.addPhysicalDevices([device]);
    await this.completeEffects();
    return added;
  }

  /** Of the hardware that is there now. A unit with which another recording samples is taken when there is no other. */
  private chooseDefaultDevice(): PhysicalDevice | undefined {
    // The list is refreshed only if a search has already given a result; otherwise the choice is
    // made from what is known.
    if (this.devices?.lastSearchResult) this.devices.updateAvailableDevices();
    const unused = this.unusedPhysicalDevices;
    const free = unused.filter(({ info }) => !info.isSampling);
    return this.getFirstValidPhysicalDevice(free) ?? this.getFirstValidPhysicalDevice(unused);
  }

  /** Those that the engine took. */
  addPhysicalDevices(devices: readonly PhysicalDevice[]): AddedDevice[] {
    const added: AddedDevice[] = [];
    this.addAtRateOfRecording(() => {
      for (const { sys, info } of devices) {
        // Each unit has its own try, so one that the engine refuses is logged and the rest are
        // still added. The result can thus be shorter than the input, or empty.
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
    // Compared by device id, so a second call with the same holders adds nothing and reports no
    // change.
    const missing = holders.filter(({ deviceProxyId }) => !this.findProxyFromId(deviceProxyId));
    this.addAtRateOfRecording(() => {
      for (const holder of missing) this.sys.addDeviceHolder(holder);
      return missing.map(({ deviceProxyId }) => deviceProxyId);
    }, 'addDeviceHolders');
  }

  /** All signals have one rate unless the user wants it otherwise. That of the first device is its quickest input's. */
  private addAtRateOfRecording(add: () => DeviceProxyId[], caller: string): void {
    const getRate = () => closeEnoughRate(Number(this.zorbelDeviceManager.getSetting('secsPerTick')));
    // Must be read before add(), which may change what the engine reports. In a recording without
    // devices there is no earlier rate, and the one read after adding is used instead.
    const rateBefore = this.deviceProxies.length > 0 ? getRate() : undefined;
    const added = add();
    if (added.length === 0) return;
    if (!this.multiRate) {
      // If getRate gave 400 before, the new devices are set to 400 and the old ones are not
      // touched. In multi-rate mode this is skipped and the new devices keep the rates they came
      // with.
      const rate = rateBefore ?? getRate();
      for (const id of added) this.setRateOfDevice(id, rate);
    }
    this.devicesChanged(caller);
  }

  private setRateOfDevice(id: DeviceProxyId, rate: number): void {
    const info = { path: '' };
    // proxySettings also fills in info.path, so it has to run before the path is used. With path
    // 'p' and two streams, 'p.streams.0.samplesPerSec.value' and 'p.streams.1.samplesPerSec.value'
    // are written. A device without settings has no streams here, and nothing is written.
    const { streams = [] } = (this.proxySettings(id, info) ?? {}) as { streams?: StreamRecord[] };
    streams.forEach((_stream, index) => {
      this.zorbelDeviceManager.setSetting(`${info.path}.streams.${index}.samplesPerSec.value`, String(rate));
    });
  }

  /** The last one first, as the engine wants it. */
  removeDeviceHolders(holders: readonly PersistableDeviceHolder[]): void {
    // Holders whose device has gone already are passed over, so an undo can still remove the
    // others.
    const present = holders.filter(({ deviceProxyId }) => this.findProxyFromId(deviceProxyId));
    if (present.length === 0) return;
    for (const { deviceProxyId } of present.toReversed()) this.sys.removeDeviceHolder(deviceProxyId);
    this.devicesChanged('removeDeviceHolders');
  }

  async clearAllDevices(): Promise<void> {
    const cleared = settle<void>(done => this.sys.clearAllDevices(done));
    // Reported as soon as the clearing has been started, not when it is done; the promise settles
    // after the engine has called back.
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

  /**
   * Whoever had the hardware gets this device's in return. Answers what that made of the settings. To be given when the same
   * change is made again: the hardware that would fit the settings may not be there, or not be found yet.
   */
  switchHardwareForDevice(
    deviceId: DeviceProxyId,
    newHardware: DeviceDescriptor,
    known: readonly SettingsChange[] = [],
  ): SettingsChange[] {
    const proxy = this.proxyFromId(deviceId);
    const previous: DeviceDescriptor = proxy.lastUsedPhysicalDeviceInfo;
    // The device has this hardware already: nothing is touched, no event is sent, and the caller
    // gets no changes.
    if (descriptorsMatch(previous, newHardware)) return [];
    const other = this.deviceProxies.find(
      one => one !== proxy && descriptorsMatch(one.lastUsedPhysicalDeviceInfo, newHardware),
    );
    // Example: A has unit X, B has Y, and A is to get Y. The list becomes A from X to Y, then B
    // from Y to X. If no other device has Y, the entry for A stands alone.
    const changes = [{ proxy, newPhysicalDevice: newHardware, previousPhysicalDevice: previous }];
    if (other) changes.push({ proxy: other, newPhysicalDevice: previous, previousPhysicalDevice: newHardware });
    // Taken before the hardware changes, as the engine may fit the settings to the new unit. The
    // some() below stops at the first proxy that reports success, so the second is asked only if
    // the first did not.
    const before = changes.map(change => this.recordOf(change.proxy));
    // The engine exchanges the two, whichever is told.
    changes.some(change => change.proxy.updateHardware(change.newPhysicalDevice));
    const settings = changes.map((change, place) => {
      const from = before[place] as DeviceRecord;
      // Matched by device id, since known changes need not be in the order of this list.
      const knownChange = known.find(one => proxyIdsAreEqual(one.deviceId, change.proxy.id));
      this.settleSettings(change.proxy, change.newPhysicalDevice, from, knownChange);
      return { deviceId: change.proxy.id, from, to: this.recordOf(change.proxy) };
    });
    this.devicesChanged('switchHardwareForDevice');
    // Sent after the settings are settled and devicesChanged has run, one event for each device
    // involved. Nobody waits for the listeners.
    for (const change of changes) void this.emit({ type: 'physical hardware for proxy has changed', ...change });
    return settings;
  }

  /** An undo may lead back to hardware that is not there: the device waits for it. */
  private settleSettings(
    proxy: DeviceProxy,
    hardware: DeviceDescriptor,
    before: DeviceRecord,
    known: SettingsChange | undefined,
  ): void {
    // What the engine made of the settings. With the hardware there and no known change, this
    // stands and nothing is written. With a known change, settingsAfterChange combines it with the
    // record from before. With the hardware absent, the known result is written, or the fitted
    // settings under the awaited unit's name and descriptor.
    const fitted = this.recordOf(proxy);
    const isThere = descriptorsMatch(proxy.sys.getPhysicalDeviceInfo(), hardware);
    const absent = () => known?.to ?? { ...fitted, deviceName: hardware.modelName, hardware };
    const settings = isThere ? known && settingsAfterChange(known, before, fitted) : absent();
    if (settings) this.zorbelDeviceManager.setProxySettings(proxy.id, settings);
  }

  private recordOf({ id }: DeviceProxy): DeviceRecord {
    return this.proxySettings(id, { path: '' }) as DeviceRecord;
  }

  private devicesChanged(caller: string): void {
    this.deviceSettingsMayHaveChanged();
    this.refreshSamplingAvailable();
    // This goes on after the method has returned. A caller that needs the signals up to date has
    // to wait for the effects, as the actions do.
    unawaited(this.datasetSignalsMayHaveChanged(caller));
  }

  // Settings of a device as a whole

  access(descriptor: DeviceSettingsDescriptor | undefined): Maybe<{ sys: object }> {
    if (descriptor?.type !== 'device') return None();
    const { className, indexInClass } = descriptor.deviceId;
    // An unknown class or an index beyond the last device yields undefined rather than an error,
    // because of the optional chaining and plain indexing.
    return this.settings
      .andThen(({ deviceClasses }) => maybe(deviceClasses[className]?.devices[indexInClass]))
      .map(sys => ({ sys }));
  }

  /** The relative path begins with a point. */
  deviceSettingPath(descriptor: DeviceSettingsDescriptor, settingPath: string): string {
    if (descriptor.type === 'device') {
      // The two parts are joined as they are, with no separator added, so a path without its
      // leading point would run into the device's own.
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
    // Throws for descriptors that are not of a device, so the lookup of the display name below is
    // reached for devices alone.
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
    const device = this.chooseDefaultDevice();
    if (!device) throw new Error('No default physical device to add');
    // The unit is chosen when the action is made, and is fixed in it from then on. The flag lets
    // the action hold back signal events if the recording already has data.
    return new AddDevicesAction(this.owner, { devicesToAdd: [device], isDefaultDevice: true });
  }
  @userAction uaClearAllDevices() {
    return new ClearAllDevicesAction({ recording: this.owner, inputs: {} });
  }
  @userAction uaSetDeviceEnabled(deviceId: DeviceProxyId, enabled: boolean) {
    return new SetDeviceEnabledAction(this.owner, { deviceId, enabled });
  }
  @userAction uaSetPrimaryDevice(deviceId: DeviceProxyId) {
    // Read now, while the old primary device is still in place; the action cannot find it out once
    // it has run.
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

  /**
   * The undoable methods above that build an action from this class need a recording and throw
   * without one. uaUpdateSetting does not come through here and also works without.
   */
  private get owner(): RecordingOfDevices {
    return this.recording.unwrap('The devices belong to no recording');
  }
}
