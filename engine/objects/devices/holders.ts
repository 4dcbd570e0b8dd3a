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

/** The devices of one recording in order of addition, and the recorded channels that their inputs feed. */
export class Holders {
  private list: Holder[] = [];
  /** Kept while nothing is switched on. */
  private lastSecsPerTick = 0.001;

  get all(): readonly Holder[] {
    return this.list;
  }

  find(id: DeviceProxyId): Holder | undefined {
    return this.list.find(holder => isSameId(holder.id, id));
  }

  withSerial(serial: string): Holder | undefined {
    return this.list.find(holder => holder.record.hardware.serial === serial);
  }

  /** A device keeps its index when others go; a new one takes the lowest that is free. */
  add(model: DeviceModel, features: UnitFeatures): Holder {
    const { className, classGuid } = model;
    let indexInClass = 0;
    while (this.find({ className, classGuid, indexInClass })) indexInClass++;
    const record = newDeviceRecord(model, features, this.nextOrder(), this.freeChannels(model.inputs.length));
    return this.put({ className, classGuid, indexInClass }, record);
  }

  /** Puts a stored device back. Its channels are its old ones unless others have taken them. */
  restore(id: DeviceProxyId, stored: DeviceRecord): Holder {
    const record = structuredClone(stored);
    record.order = this.nextOrder();
    record.isPrimary = false;
    const holder = this.put(id, record);
    this.settleChannels();
    return holder;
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

  fit(holder: Holder, model: DeviceModel, features: UnitFeatures): boolean {
    const fitted = fitDeviceRecord(holder.record, model, features);
    if (JSON.stringify(fitted) === JSON.stringify(holder.record)) return false;
    holder.record = fitted;
    return true;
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
    this.list = holders.sort((a, b) => a.record.order - b.record.order);
    for (const [order, { record }] of this.list.entries()) record.order = order;
    this.lastSecsPerTick = tree.secsPerTick;
    this.settleChannels();
    this.keepOnePrimary();
  }

  /** The ticks of the next block are those of its quickest input. */
  get secsPerTick(): number {
    let highest = 0;
    for (const { record } of this.list) {
      if (!record.enabled) continue;
      for (const stream of record.streams) {
        if (stream.enabled.value) highest = Math.max(highest, rateOf(stream));
      }
    }
    if (highest > 0) this.lastSecsPerTick = secsPerTickOf(highest);
    return this.lastSecsPerTick;
  }

  setRate(samplesPerSec: number): void {
    for (const { record } of this.list) {
      for (const stream of record.streams) chooseValue(stream.samplesPerSec, samplesPerSec);
    }
    this.lastSecsPerTick = secsPerTickOf(samplesPerSec);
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

  private freeChannels(count: number): number[] {
    const taken = new Set(this.list.flatMap(({ record }) => record.streams.map(stream => stream.recordedSignal)));
    const free: number[] = [];
    for (let channel = 0; free.length < count; channel++) if (!taken.has(channel)) free.push(channel);
    return free;
  }

  /** The first to claim a channel has it; everybody else gets the lowest free ones. */
  private settleChannels(): void {
    const taken = new Set<number>();
    const without: StreamRecord[] = [];
    for (const { record } of this.list) {
      for (const stream of record.streams) {
        if (stream.recordedSignal < 0 || taken.has(stream.recordedSignal)) without.push(stream);
        else taken.add(stream.recordedSignal);
      }
    }
    let channel = 0;
    for (const stream of without) {
      while (taken.has(channel)) channel++;
      stream.recordedSignal = channel;
      taken.add(channel);
    }
  }

  private keepOnePrimary(): void {
    const primary = this.list.find(({ record }) => record.isPrimary) ?? this.list[0];
    for (const holder of this.list) holder.record.isPrimary = holder === primary;
  }
}

function isSameId(a: DeviceProxyId, b: DeviceProxyId): boolean {
  return a.classGuid === b.classGuid && a.className === b.className && a.indexInClass === b.indexInClass;
}

export function pathOf({ className, indexInClass }: DeviceProxyId): string {
  return `deviceClasses.${className}.devices.${indexInClass}`;
}
