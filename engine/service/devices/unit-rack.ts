import { byCapability, type DeviceModel } from 'engine/devices/device-model';
import type { FoundUnits, UnitsChange } from 'engine/devices/messages';
import { kQuellanClassName, kSerialTestDevices, kSimulatedUnits } from 'engine/devices/simulated-units';
import { hubTree, type UnitState } from 'engine/devices/unit-state';
import { ZorbelError } from 'engine/protocol/error';
import { Unit, type UnitDriver } from './unit';

/** Every unit that this computer has, found by a search or not. The page hears only of those that a search has found. */
export class UnitRack {
  private readonly units = new Map<string, Unit>();
  private readonly known = new Set<string>();
  private readonly classNames = new Set([kQuellanClassName]);
  /** The user does not want these. */
  private disabled: ReadonlySet<string> = new Set();
  private testingFlags = 0;

  constructor(private readonly tell: (change: UnitsChange) => void) {
    for (const model of kSimulatedUnits) this.units.set(model.serial, new Unit(model));
    for (const model of kSerialTestDevices) this.units.set(model.serial, new Unit(model));
  }

  /** The page that showed them is gone. */
  endPreviews(): void {
    for (const unit of this.units.values()) unit.endPreviews();
  }

  get(serial: string): Unit {
    const unit = this.units.get(serial);
    if (!unit) throw new ZorbelError(`The device ${serial} is not there.`, 'NO_DEVICE');
    return unit;
  }

  find(serial: string): Unit | undefined {
    return this.units.get(serial);
  }

  /** No class names mean every class that is not disabled. */
  search(classNames: readonly string[], disabled: ReadonlySet<string>): FoundUnits {
    this.disabled = disabled;
    const found = [...this.units.values()].filter(({ state: { model } }) => {
      const isWanted = classNames.length === 0 || classNames.includes(model.className);
      return isWanted && !disabled.has(model.className) && this.isReachable(model);
    });
    this.known.clear();
    for (const unit of found) this.known.add(unit.serial);
    const present = found.filter(unit => unit.state.isPresent).map(unit => unit.state.model);
    return { units: this.sorted(found), classNames: [...this.classNames], tree: hubTree(present) };
  }

  states(serials: readonly string[]): UnitState[] {
    return this.sorted(serials.flatMap(serial => this.units.get(serial) ?? []));
  }

  knownSerials(): string[] {
    return [...this.known];
  }

  changed(unit: Unit, what: UnitsChange['what'] = 'state', toldStores: number[] = []): void {
    // What samples with one that has been replaced by now still lets go of it.
    const isReplaced = this.units.get(unit.serial) !== unit;
    if (this.known.has(unit.serial) && !isReplaced) this.tell({ units: [unit.state], what, toldStores });
  }

  /** Plugged in while the program runs: it is there without another search. */
  add(model: DeviceModel, driver?: UnitDriver): Unit {
    const unit = new Unit(model, driver);
    this.units.set(unit.serial, unit);
    this.classNames.add(model.className);
    if (this.known.size > 0 && !this.disabled.has(model.className)) {
      this.known.add(unit.serial);
      this.changed(unit, 'plugged');
    }
    return unit;
  }

  remove(serial: string): void {
    this.units.delete(serial);
    this.known.delete(serial);
  }

  addClass(className: string): void {
    this.classNames.add(className);
  }

  hasClass(className: string): boolean {
    return this.classNames.has(className);
  }

  setTestingFlags(toSet: number, toReset: number): void {
    this.testingFlags = (this.testingFlags & ~toReset) | toSet;
  }

  /** A test device answers when its port is switched on and a plug-in has brought its class. */
  private isReachable(model: DeviceModel): boolean {
    const port = kSerialTestDevices.findIndex(device => device.serial === model.serial);
    if (port < 0) return true;
    return (this.testingFlags & (0x80000000 >>> port)) !== 0 && this.classNames.has(model.className);
  }

  private sorted(units: readonly Unit[]): UnitState[] {
    return units.map(unit => unit.state).sort((a, b) => byCapability(a.model, b.model));
  }
}
