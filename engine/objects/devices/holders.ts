import { chooseValue, fitDeviceRecord, newDeviceRecord } from 'engine/devices/build-settings';
import type { DeviceModel } from 'engine/devices/device-model';
import type { UnitFeatures } from 'engine/devices/input-kinds';
import { rateOf } from 'engine/devices/sampling-plan';
import { type DeviceRecord, type SettingsTree, type StreamRecord, secsPerTickOf } from 'engine/devices/settings-tree';
import type { DeviceProxyId } from 'engine/protocol/types';

/** One device of a recording: its identity, and its settings in the form in which they are stored. */
export interface Holder {
  readonly id: DeviceProxyId;
  record: DeviceRecord;
}

export interface NewDevice {
  readonly model: DeviceModel;
  readonly features: UnitFeatures;
}

/** The devices of one recording in order of addition, and the recorded channels that their inputs feed. */
export class Holders {
  private list: Holder[] = [];
  /** Of the rate that was chosen for all signals; at first that of the first device's quickest input. */
  private secsPerTick = 0.001;

  /** `findChannels` answers which channels the inputs of these devices are to feed, beside those that are taken. */
  constructor(
    private readonly findChannels: (devices: readonly DeviceRecord[], taken: ReadonlySet<number>) => number[],
  ) {}

  get all(): readonly Holder[] {
    return this.list;
  }

  find(id: DeviceProxyId): Holder | undefined {
    return this.list.find(holder => isSameId(holder.id, id));
  }

  withSerial(serial: string): Holder | undefined {
    return this.list.find(holder => holder.record.hardware.serial === serial);
  }

  /** With its serial number when the recording has another one of that name. */
  nameOf({ deviceName, hardware }: DeviceRecord): string {
    const namesakes = this.list.filter(({ record }) => record.deviceName === deviceName);
    return namesakes.length > 1 ? `${deviceName} ${hardware.serial}` : deviceName;
  }

  /**
   * A device keeps its index when others go; a new one takes the lowest that is free. What belongs to `others`, who are added
   * next, it leaves to them.
   */
  add({ model, features }: NewDevice, others: readonly NewDevice[] = []): Holder {
    const { className, classGuid } = model;
    let indexInClass = 0;
    while (this.find({ className, classGuid, indexInClass })) indexInClass++;
    const recordOf = (device: NewDevice) => {
      const withoutChannels = device.model.inputs.map(() => -1);
      return newDeviceRecord(device.model, device.features, this.nextOrder(), withoutChannels);
    };
    const record = recordOf({ model, features });
    if (this.list.length === 0 && record.streams.length > 0) {
      this.secsPerTick = secsPerTickOf(Math.max(...record.streams.map(rateOf)));
    }
    this.giveChannels([record, ...others.map(recordOf)]);
    return this.put({ className, classGuid, indexInClass }, record);
  }

  /** Puts a stored device back. Its channels are its old ones unless others have them. */
  restore(id: DeviceProxyId, stored: DeviceRecord): Holder {
    const record = structuredClone(stored);
    record.order = this.nextOrder();
    record.isPrimary = false;
    this.giveChannels([record]);
    return this.put(id, record);
  }

  remove(id: DeviceProxyId): boolean {
    const before = this.list.length;
    this.list = this.list.filter(holder => !isSameId(holder.id, id));
    this.keepOnePrimary();
    return this.list.length < before;
  }

  clear(): void {
    this.list = [];
  }

  setPrimary(id: DeviceProxyId): void {
    if (!this.find(id)) return;
    for (const holder of this.list) holder.record.isPrimary = isSameId(holder.id, id);
  }

  /** Those that exchange their hardware do so together: each may leave channels to the other. Answers whether anything changed. */
  fit(...fittings: readonly (NewDevice & { holder: Holder })[]): boolean {
    const changed = fittings.flatMap(({ holder, ...unit }) => {
      const fitted = this.fitted(holder.record, unit);
      if (JSON.stringify(fitted) === JSON.stringify(holder.record)) return [];
      holder.record = fitted;
      return fitted;
    });
    this.giveChannels(
      changed.map(record => ({ ...record, streams: record.streams.filter(stream => stream.recordedSignal < 0) })),
    );
    return changed.length > 0;
  }

  /**
   * Settings from a preview or an undo action, fitted to `unit` if that is there. They do not move the channels of inputs, and
   * take away none that has come since.
   */
  replace(holder: Holder, settings: DeviceRecord, unit: NewDevice | undefined): void {
    const { order, isPrimary, streams, hardware } = holder.record;
    const record = unit ? this.fitted(settings, unit) : settings;
    const isSameUnit = record.hardware.serial === hardware.serial;
    const present = new Set(streams);
    const coming: StreamRecord[] = [];
    const replaced = record.streams.map(stream => {
      const now = [...present].find(one => isSameInput(one, stream, isSameUnit));
      if (now) present.delete(now);
      if (!now) coming.push(stream);
      else if (stream.recordedSignal < 0) return now;
      else stream.recordedSignal = now.recordedSignal;
      return stream;
    });
    if (isSameUnit) replaced.push(...present);
    holder.record = { ...record, order, isPrimary, streams: replaced.filter(stream => !coming.includes(stream)) };
    this.giveChannels([{ ...record, streams: coming }]);
    holder.record.streams = replaced;
  }

  /** Inputs that the unit has got since are sampled as often as its others, or as was chosen for all. */
  private fitted(record: DeviceRecord, { model, features }: NewDevice): DeviceRecord {
    const fitted = fitDeviceRecord(record, model, features);
    const [neighbour] = record.streams;
    const rate = neighbour ? rateOf(neighbour) : 1 / this.secsPerTick;
    for (const stream of fitted.streams) if (stream.recordedSignal < 0) chooseValue(stream.samplesPerSec, rate);
    return fitted;
  }

  /** The document's records are the live ones: whoever hands it out copies it. */
  tree(): SettingsTree {
    const deviceClasses: SettingsTree['deviceClasses'] = {};
    for (const { id, record } of this.list) {
      deviceClasses[id.className] ??= { classGuid: id.classGuid, devices: {} };
      const { devices } = deviceClasses[id.className] as { devices: Record<string, DeviceRecord> };
      devices[id.indexInClass] = record;
    }
    return { secsPerTick: this.secsPerTick, deviceClasses };
  }

  replaceAll(tree: SettingsTree): void {
    const holders = Object.entries(tree.deviceClasses).flatMap(([className, { classGuid, devices }]) =>
      Object.entries(devices).map(([index, record]) => ({
        id: { className, classGuid, indexInClass: Number(index) },
        record,
      })),
    );
    this.list = [];
    holders.sort((a, b) => a.record.order - b.record.order);
    for (const [order, { record }] of holders.entries()) record.order = order;
    this.giveChannels(holders.map(({ record }) => record));
    this.list = holders;
    this.secsPerTick = tree.secsPerTick;
    this.keepOnePrimary();
  }

  /** Inputs that do not offer the rate get the nearest one. */
  setRate(samplesPerSec: number): void {
    for (const { record } of this.list) {
      for (const stream of record.streams) {
        chooseValue(stream.samplesPerSec, samplesPerSec);
        delete stream.setAside?.samplesPerSec;
      }
    }
    this.secsPerTick = secsPerTickOf(samplesPerSec);
  }

  stream(channel: number): { holder: Holder; stream: StreamRecord } | undefined {
    for (const holder of this.list) {
      const stream = holder.record.streams.find(one => one.recordedSignal === channel);
      if (stream) return { holder, stream };
    }
    return undefined;
  }

  private put(id: DeviceProxyId, record: DeviceRecord): Holder {
    const holder: Holder = { id: { ...id }, record };
    this.list.push(holder);
    this.keepOnePrimary();
    return holder;
  }

  private nextOrder(): number {
    return (this.list.at(-1)?.record.order ?? -1) + 1;
  }

  /** To devices and inputs that come; those that are there keep theirs. */
  private giveChannels(devices: readonly DeviceRecord[]): void {
    const taken = new Set(this.list.flatMap(({ record }) => record.streams.map(stream => stream.recordedSignal)));
    const channels = this.findChannels(devices, taken);
    for (const [place, stream] of devices.flatMap(({ streams }) => streams).entries()) {
      stream.recordedSignal = channels[place] ?? -1;
    }
  }

  private keepOnePrimary(): void {
    const primary = this.list.find(({ record }) => record.isPrimary) ?? this.list[0];
    for (const holder of this.list) holder.record.isPrimary = holder === primary;
  }
}

/** Settings of former versions number the inputs that have names now. What their signals are called tells which ones they are. */
function isSameInput(a: StreamRecord, b: StreamRecord, areOfSameUnit: boolean): boolean {
  if (a.isNamed === b.isNamed) return a.streamName === b.streamName;
  return areOfSameUnit && a.signalName === b.signalName;
}

function isSameId(a: DeviceProxyId, b: DeviceProxyId): boolean {
  return a.classGuid === b.classGuid && a.className === b.className && a.indexInClass === b.indexInClass;
}

export function pathOf({ className, indexInClass }: DeviceProxyId): string {
  return `deviceClasses.${className}.devices.${indexInClass}`;
}
