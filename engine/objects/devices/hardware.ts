import { byCapability } from 'engine/devices/device-model';
import {
  type FoundUnits,
  kAddDeviceFile,
  kPrepared,
  kPreparing,
  kReconnect,
  kReleaseSuspender,
  kSamplingState,
  kSearchUnits,
  kSetTestingFlags,
  kSuspended,
  kUnitMessage,
  kUnitsChanged,
  type SamplingState,
  type UnitsChange,
} from 'engine/devices/messages';
import { kQuellanClassName } from 'engine/devices/simulated-units';
import { kOutputsChanged, type OutputStates } from 'engine/devices/stimulus-messages';
import type { UnitState } from 'engine/devices/unit-state';
import type { DeviceMessage, SysDeviceEvent } from 'engine/protocol/event-data';
import type { Cb, HubEntry, SamplingSuspenderSys } from 'engine/protocol/types';
import type { Connection } from '../connection';
import type { SampledDataset } from '../sampled-dataset';
import { PhysicalDevice } from './physical-device';

/** A device manager, as the hardware sees it. */
export interface HardwareUser {
  readonly store: number | undefined;
  readonly connected: SampledDataset | undefined;
  uses(serial: string): boolean;
  /** Runs the work when the dataset's events so far were handled. */
  afterEvents(work: () => void): void;
  /** `before` is how the unit was. */
  unitChanged(unit: PhysicalDevice, before: UnitState, what: UnitsChange['what'], isTold: boolean): void;
  unitMessage(serial: string, data: DeviceMessage): void;
  /** Called at the beginning of each run. */
  keepDataset(): void;
  samplingChanged(state: SamplingState): void;
  outputsChanged(states: OutputStates): void;
  serviceDied(reason: string): void;
  startSuspended(data: SysDeviceEvent, suspender: SamplingSuspenderSys): void;
}

/** Called whenever an engine has loaded the plug-in, or tried to: with what is wrong, if anything is. */
export type OnPluginLoaded = (problems: readonly string[]) => void;

const ofConnections = new WeakMap<Connection, Hardware>();

/** What the page knows of the units, and the way from the service's device events to the device managers concerned. */
export class Hardware {
  /** True while units are searched, when little can be asked of them. */
  isSearching = false;
  /** Before the first search nobody can say that a unit is missing. */
  hasSearched = false;
  private readonly devices = new Map<string, PhysicalDevice>();
  private readonly classNames = new Set([kQuellanClassName]);
  /** Plug-ins that the page wants, with whoever hears of their problems. */
  private readonly deviceFiles = new Map<string, OnPluginLoaded>();
  private testingFlags = 0;
  private readonly users = new Set<HardwareUser>();
  private readonly runWatchers = new Set<() => void>();

  static of(connection: Connection): Hardware {
    const known = ofConnections.get(connection);
    if (known) return known;
    const made = new Hardware(connection);
    ofConnections.set(connection, made);
    return made;
  }

  private constructor(readonly connection: Connection) {
    connection.on(kUnitsChanged, change => {
      for (const unit of change.units) this.take(unit, change.what, change.toldStores);
    });
    connection.on(kUnitMessage, ({ serial, data }) => {
      for (const user of this.users) if (user.uses(serial)) user.unitMessage(serial, data);
    });
    connection.on(kPreparing, ({ store }) => {
      const prepared = () => connection.post(kPrepared, { store });
      // Behind event 13: what its handlers have called is in force before the devices start.
      const user = this.userOf(store);
      if (!user) {
        prepared();
        return;
      }
      // Asked for while the run before was ending, whose end has let go of it.
      user.keepDataset();
      user.afterEvents(prepared);
    });
    connection.on(kSamplingState, ({ store, state }) => {
      this.userOf(store)?.samplingChanged(state);
      this.tellRunWatchers();
    });
    connection.on(kOutputsChanged, ({ store, states }) => {
      this.userOf(store)?.outputsChanged(states);
      this.tellRunWatchers();
    });
    connection.on(kSuspended, ({ store, suspender, data }) => {
      let isReleased = false;
      this.userOf(store)?.startSuspended(data, {
        release: allowSampling => {
          if (isReleased) return;
          isReleased = true;
          connection.post(kReleaseSuspender, { store, suspender, allowSampling });
        },
      });
    });
    connection.onReopened(() => this.tellNewService());
    connection.onClosed(reason => {
      for (const user of this.users) user.serviceDied(reason);
      this.tellRunWatchers();
    });
  }

  /** Called whenever a run or its stimuli begin or end, also of one that this page has nothing to do with. */
  watchRuns(watcher: () => void): () => void {
    this.runWatchers.add(watcher);
    return () => void this.runWatchers.delete(watcher);
  }
  private tellRunWatchers(): void {
    for (const watcher of this.runWatchers) watcher();
  }

  addUser(user: HardwareUser): void {
    this.users.add(user);
  }

  removeUser(user: HardwareUser): void {
    this.users.delete(user);
  }

  addDeviceFile(path: string, onLoaded: OnPluginLoaded): void {
    this.deviceFiles.set(path, onLoaded);
    this.connection.request(kAddDeviceFile, { path }, (_error, answer) => answer && onLoaded(answer.problems));
  }

  setTestingFlags(toSet: number, toReset: number): void {
    this.testingFlags = (this.testingFlags & ~toReset) | toSet;
    this.connection.post(kSetTestingFlags, { toSet, toReset });
  }

  /** No class names mean every class. */
  search(classNames: string[], callback: Cb<{ quellanRDeviceTree: HubEntry[] | null }>): void {
    this.isSearching = true;
    this.connection.request(kSearchUnits, { classNames }, (error, found) => {
      this.isSearching = false;
      if (found) this.found(found);
      if (error) callback(error);
      else callback(null, { quellanRDeviceTree: found?.tree ?? null });
    });
  }

  /** Finds out how these units are now; with `rescan` also what else is there. */
  reconnect(serials: string[], rescan: boolean, callback: Cb): void {
    this.connection.request(kReconnect, { serials, rescan }, (error, answer) => {
      for (const unit of answer?.units ?? []) this.take(unit, 'state', []);
      callback(error);
    });
  }

  /** The unit when it is plugged in. */
  present(serial: string): PhysicalDevice | undefined {
    const device = this.devices.get(serial);
    return device?.unit.isPresent ? device : undefined;
  }

  /** The unit as it was last seen, there or not. */
  seen(serial: string): PhysicalDevice | undefined {
    return this.devices.get(serial);
  }

  /** Most capable first. */
  available(includeInUse: boolean): PhysicalDevice[] {
    return [...this.devices.values()]
      .filter(device => device.unit.isPresent && (includeInUse || !this.isUsed(device.serial)))
      .sort((a, b) => byCapability(a.unit.model, b.unit.model));
  }

  isUsed(serial: string): boolean {
    return [...this.users].some(user => user.uses(serial));
  }

  isClassLoaded(className: string): boolean {
    return this.classNames.has(className);
  }

  /** A Quellan R stands beside the unit and does not work for another recording. */
  hasQuellanR(serial: string, group: number): boolean {
    const parent = this.devices.get(serial)?.unit.model.parentSerial;
    if (!parent || !this.present(parent)) return false;
    return ![...this.devices.values()].some(({ unit }) => {
      const usesIt = unit.model.parentSerial === parent && unit.sampledBy;
      return usesIt && unit.sampledBy?.group !== group;
    });
  }

  /** Keeps what an action or a search has told of a unit. */
  take(unit: UnitState, what: UnitsChange['what'] = 'state', toldStores: number[] = []): void {
    const { serial } = unit.model;
    // Of one that is new, recordings that were opened before have waited for it.
    const device = this.devices.get(serial) ?? new PhysicalDevice(unit);
    this.devices.set(serial, device);
    this.classNames.add(unit.model.className);
    const before = device.unit;
    device.unit = unit;
    for (const user of this.users) {
      const isTold = user.store !== undefined && toldStores.includes(user.store);
      if (user.uses(serial)) user.unitChanged(device, before, what, isTold);
      // What hangs on a hub can do more while the hub is there.
      for (const child of unit.model.isHub ? this.devices.values() : []) {
        if (child.unit.model.parentSerial !== serial || !user.uses(child.serial)) continue;
        user.unitChanged(child, child.unit, 'state', false);
      }
    }
  }

  /** It starts without plug-ins, and has told nobody of its units. */
  private tellNewService(): void {
    for (const [path, onLoaded] of this.deviceFiles) this.addDeviceFile(path, onLoaded);
    this.connection.post(kSetTestingFlags, { toSet: this.testingFlags, toReset: 0 });
    if (this.hasSearched) this.search([], () => {});
  }

  private found({ units, classNames }: FoundUnits): void {
    this.hasSearched = true;
    for (const name of classNames) this.classNames.add(name);
    const serials = new Set(units.map(unit => unit.model.serial));
    for (const { unit } of this.devices.values()) {
      if (!serials.has(unit.model.serial) && unit.isPresent) this.take({ ...unit, isPresent: false }, 'unplugged');
    }
    for (const unit of units) this.take(unit);
  }

  /** Of the recording with this id. */
  datasetWithId(id: string): SampledDataset | undefined {
    for (const { connected } of this.users) if (connected?.id === id) return connected;
    return undefined;
  }

  private userOf(store: number): HardwareUser | undefined {
    return [...this.users].find(user => user.store === store);
  }
}
