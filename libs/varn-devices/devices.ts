import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import type { PhysicalDeviceSys } from 'engine/protocol/types';
import { type BusyDetails, IBusyActivity, IBusyChecker } from 'libs/busy/index';
import { PhysicalDevice } from 'libs/device-manager/physical-device';
import { withNotifyEvents } from 'libs/event-listeners/with-events';
import { instances, is } from 'libs/factory/index';
import { localise } from 'libs/localisation/localise';
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { logToFileAndConsole } from 'libs/varn-log/log';
import { getAvailableDevices } from 'libs/zorbel/index';
import { observableRef, runInAction } from 'mobx';
import { allSupportedQelDeviceClassNames } from './devices-interfaces';
import { type DeviceSearchResult, searchForDevices } from './search-devices';

export type DevicesSearchStatus =
  { type: 'started' } | { type: 'succeeded'; result: DeviceSearchResult } | { type: 'failed'; reason: string };

/** Recordings connect to their hardware at the first; who lists their devices waits for the second. */
export interface DevicesEvent {
  type: 'search completed' | 'after search completed';
  result: DeviceSearchResult;
}

/** All hardware that there is. It is searched once in a run of the program, and again only after a search that failed. */
@persistableClass('Devices')
@is(IBusyActivity)
export class DevicesImpl extends withNotifyEvents<DevicesEvent>()(Persistable) {
  /** "started" from the beginning: until the first search has ended nobody knows what there is. */
  @observableRef accessor searchStatus: DevicesSearchStatus = { type: 'started' };
  /** The most capable first. */
  @observableRef accessor all: readonly PhysicalDevice[] = [];
  /** Which device is plugged into which hub; null without hubs. */
  @observableRef accessor quellanRDeviceTree: DeviceSearchResult['quellanRDeviceTree'] = null;
  setupDevicesCalled = false;
  /** The classes that are looked for, when developers restrict that. */
  deviceClassNamesWhitelist: readonly string[] | undefined;
  private busyDisposers: (() => void)[] = [];

  get lastSearchResult(): DeviceSearchResult | undefined {
    return this.searchStatus.type === 'succeeded' ? this.searchStatus.result : undefined;
  }

  // Searching

  setupDevices(): void {
    if (this.setupDevicesCalled && this.searchStatus.type !== 'failed') return;
    if (!this.setupDevicesCalled) {
      this.busyDisposers = instances(IBusyChecker).map(checker => checker.registerActivity(this));
    }
    this.setupDevicesCalled = true;
    void this.searchForDevices();
  }

  /** Never fails: how it went stands in the status. */
  async searchForDevices(search = searchForDevices): Promise<void> {
    this.updateSearchStatus({ type: 'started' });
    logToFileAndConsole('Entering searchForDevicesAsync()');
    try {
      const result = await search(this.classNamesToSearch);
      runInAction(() => {
        this.quellanRDeviceTree = result.quellanRDeviceTree;
      });
      this.updateAvailableDevices();
      logToFileAndConsole('searchForDevicesAsync() updateAvailableDevices() done');
      this.updateSearchStatus({ type: 'succeeded', result });
      await this.announce({ type: 'search completed', result });
      await this.announce({ type: 'after search completed', result });
      logToFileAndConsole('searchForDevicesAsync() completed');
    } catch (error) {
      this.updateSearchStatus({
        type: 'failed',
        reason: `Search for devices failed: ${(error as Error).message}`,
      });
    }
  }

  updateSearchStatus(status: DevicesSearchStatus): void {
    runInAction(() => {
      this.searchStatus = status;
    });
  }

  /** The hardware was found all the same when a listener fails, and the others must hear of it. */
  private async announce(event: DevicesEvent): Promise<void> {
    for (const kind of ['sync', 'async'] as const) {
      for (const listener of [...this.source.listenersByType(kind)]) {
        try {
          const answer = listener(event);
          if (kind === 'async') await answer;
        } catch (error) {
          console.error(`A listener failed at "${event.type}"`, error);
        }
      }
    }
  }

  /** Closing now might interrupt an update of a device. */
  isBusy(): BusyDetails | undefined {
    if (this.searchStatus.type !== 'started') return undefined;
    return {
      message: localise(
        'close-warning.incomplete-device-scan-warning',
        'You currently have a devices search in progress',
      ),
      detail: localise(
        'close-warning.incomplete-device-scan-additional-warning',
        'While searching for devices, any pending firmware updates are applied. Closing now could prevent your hardware devices from working correctly.',
      ),
    };
  }

  // What was found

  /** Also after a recording has reconnected, which may have changed the state of its hardware. */
  updateAvailableDevices(): void {
    this.setAvailable(getAvailableDevices(true));
  }

  setAvailable(devices: readonly PhysicalDeviceSys[]): void {
    const before = this.all;
    runInAction(() => {
      this.all = devices.map(sys => new PhysicalDevice(sys));
    });
    for (const device of before) device.dispose();
  }

  deviceFromSys(sys: PhysicalDeviceSys): PhysicalDevice {
    const device = this.all.find(one => one.sys.isSameDevice(sys));
    if (device) return device;
    throw new Error(`${sys.getDisplayName()} is not available`);
  }

  dispose(): void {
    for (const disposeRegistration of this.busyDisposers) disposeRegistration();
    this.busyDisposers = [];
    for (const device of this.all) device.dispose();
  }

  // What is looked for

  setDeviceClassNamesWhitelist(classNames: readonly string[]): void {
    this.deviceClassNamesWhitelist = classNames;
  }
  setDeviceClassesIncludedInSearches(classNames: readonly string[]): void {
    this.setDeviceClassNamesWhitelist(classNames);
  }
  setDeviceClassIncludedInSearches(className: string, included: boolean): void {
    const others = (this.deviceClassNamesWhitelist ?? allSupportedQelDeviceClassNames).filter(
      name => name !== className,
    );
    this.deviceClassNamesWhitelist = included ? [...others, className] : others;
  }

  private get classNamesToSearch(): readonly string[] | undefined {
    const isRestricted = getUserPreferencesStore().getUserPreference('allow-device-whitelisting') === true;
    return isRestricted ? this.deviceClassNamesWhitelist : undefined;
  }
}

const devices = new DevicesImpl();

/** One for each window. Those of child windows never search. */
export const getDevices = (): DevicesImpl => devices;
