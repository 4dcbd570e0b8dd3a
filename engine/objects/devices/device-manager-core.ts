import { nameNumberedStreams } from 'engine/devices/build-settings';
import {
  kChangePlan,
  kFindRun,
  kSetRecordMode,
  kStopSampling,
  kWait,
  type SamplingState,
  type UnitsChange,
} from 'engine/devices/messages';
import { readDeviceRecord, readSettingsTree } from 'engine/devices/read-settings';
import { channelSetup, plannedInput, rateOf, type SamplingPlan } from 'engine/devices/sampling-plan';
import { atPath, type DeviceRecord, type SettingsTree, ticksPerSecOf } from 'engine/devices/settings-tree';
import type { OutputStates } from 'engine/devices/stimulus-messages';
import type { UnitState } from 'engine/devices/unit-state';
import { DeviceEvent, RecordMode, SysEventType, TMessageFlags, TMessageSeverity } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { DeviceMessage, SignalsData, SysDeviceEvent } from 'engine/protocol/event-data';
import { kPing } from 'engine/protocol/service-messages';
import type { DeviceProxyId, SamplingSuspenderSys } from 'engine/protocol/types';
import { Core } from '../core';
import { Channels } from '../dataset/channels';
import type { ConnectedManager, DeviceInput, SampledDataset } from '../sampled-dataset';
import type { Hardware, HardwareUser } from './hardware';
import { type Holder, Holders, type NewDevice } from './holders';
import type { PhysicalDevice } from './physical-device';
import { Stimulator } from './stimulator';
import { writeSetting } from './write-setting';

const kEventPatience = 5000;
/** For a preview's devices until it has a dataset. */
const kNothingRecorded = new Channels(0, {
  slotsWithData: 0,
  recordedAs: () => [],
  shownAs: () => [],
  isSource: () => false,
});
let lastGroup = 0;

/**
 * The devices of one recording with their settings, and the dataset that they sample into. Every change is told to the
 * dataset with event 7, in a later turn.
 */
export class DeviceManagerCore extends Core implements HardwareUser {
  readonly devices = new Holders((devices, taken) => {
    const inputs = devices.flatMap(device => {
      const model = this.hardware.seen(device.hardware.serial)?.unit.model;
      return device.streams.map(stream => ({
        setup: channelSetup(device, stream, model, 1),
        formerSlot: stream.recordedSignal < 0 ? undefined : stream.recordedSignal,
      }));
    });
    return (this.dataset ?? kNothingRecorded).placeInputs(inputs, taken);
  });
  readonly stimulator = new Stimulator(this);
  isSampling = false;
  private recordMode = RecordMode.kRecord;
  private dataset: SampledDataset | undefined;
  private link: ConnectedManager | undefined;
  private kept: SampledDataset | undefined;
  /** Callers who fear that event 7 is lost; the event forgets them. */
  private readonly impatient = new Set<() => void>();

  constructor(
    readonly hardware: Hardware,
    /** Managers cloned from one another share the hardware; clones are for previews. */
    readonly group = ++lastGroup,
    readonly isPreview = false,
  ) {
    super();
    hardware.addUser(this);
  }

  clone(): DeviceManagerCore {
    const copy = new DeviceManagerCore(this.hardware, this.group, true);
    copy.devices.replaceAll(structuredClone(this.devices.tree()));
    return copy;
  }

  protected override end(): void {
    this.hardware.removeUser(this);
    const { kept } = this;
    // Only a preview can be left while it samples: a recording stays open for its run.
    if (kept) this.hardware.connection.request(kStopSampling, { store: kept.store }, () => kept.letGo());
    if (this.dataset && this.dataset.manager === this.link) this.dataset.manager = undefined;
    this.link = undefined;
  }

  // The dataset

  afterEvents(work: () => void): void {
    if (this.dataset) this.dataset.afterEvents(work);
    else work();
  }

  get connected(): SampledDataset | undefined {
    return this.dataset;
  }

  get store(): number | undefined {
    return this.dataset?.store;
  }

  /** A recording's own dataset, before anybody works with it. */
  attach(dataset: SampledDataset, link: ConnectedManager): void {
    this.dataset = dataset;
    this.link = link;
    dataset.manager = link;
  }

  /** A run may have outlived the page that began it: then the manager finds itself recording. */
  connect(dataset: SampledDataset, link: ConnectedManager, done: (error: ZorbelError | null) => void): void {
    this.attach(dataset, link);
    this.changed();
    this.hardware.connection.request(kFindRun, { store: dataset.store }, (error, run) => {
      if (run && this.dataset === dataset) {
        this.isSampling = run.isSampling;
        this.keepDataset();
        this.stimulator.takeOver(run);
      }
      dataset.announceFilling();
      // Its run has died with the service: there is none to be found.
      done(error?.code === 'SERVICE' ? null : error);
    });
  }

  /** The service takes questions in order, so its answer to this one comes behind everything asked before. */
  whenSettled(callback: () => void): void {
    this.hardware.connection.request(kPing, {}, () => callback());
  }

  /** Calls back unless an event 7 comes within 5 s. */
  waitForSetup(callback: () => void): void {
    this.impatient.add(callback);
    this.hardware.connection.request(kWait, { milliseconds: kEventPatience }, () => {
      if (this.impatient.delete(callback)) callback();
    });
  }

  /** Tells the dataset its inputs, and everybody else in a later turn; without channels the change concerns all. */
  changed(channels?: readonly number[]): void {
    const { dataset } = this;
    if (!dataset) return;
    this.stimulator.keepSettings();
    dataset.setInputs(this.inputs());
    dataset.raise(SysEventType.kOnSetupChannels, channels && signalsData(channels), () => this.impatient.clear());
    const { store } = dataset;
    // Also while a run is prepared: what is set in that event's handlers holds from the first sample on.
    if (this.kept || this.isSampling) this.hardware.connection.post(kChangePlan, { store, plan: this.plan() });
  }

  // Devices

  /** `others` are added next. */
  addDevice(
    device: PhysicalDevice,
    others: readonly PhysicalDevice[] = [],
  ): { id: DeviceProxyId; info: { record: DeviceRecord } } {
    const { model } = device.unit;
    if (!device.unit.isPresent) throw new ZorbelError(`${device.getDisplayName()} is not connected.`, 'NO_DEVICE');
    if (this.uses(model.serial)) {
      throw new ZorbelError(`${device.getDisplayName()} is already used by this recording.`, 'IN_USE');
    }
    const holder = this.devices.add(
      this.describe(device),
      others.map(one => this.describe(one)),
    );
    // It may have the place of one that was removed.
    this.stimulator.forget(holder.id);
    this.changed();
    return { id: { ...holder.id }, info: { record: structuredClone(holder.record) } };
  }

  restoreDevice(id: DeviceProxyId, info: object): void {
    // Also called for devices that have just been added.
    if (this.devices.find(id)) return;
    this.fit(this.devices.restore(id, readDeviceRecord((info as { record?: unknown }).record)));
    this.changed();
  }

  removeDevice(id: DeviceProxyId): void {
    if (this.devices.remove(id)) this.changed();
  }

  clear(): void {
    this.devices.clear();
    this.changed();
  }

  setPrimary(id: DeviceProxyId): void {
    this.devices.setPrimary(id);
    this.changed();
  }

  setEnabled(id: DeviceProxyId, enabled: boolean): void {
    const holder = this.devices.find(id);
    if (!holder) return;
    holder.record.enabled = enabled;
    this.changed(channelsOf(holder));
  }

  /** Gives a device other hardware. Whoever had that gets this one's in return. */
  switchHardware(id: DeviceProxyId, device: PhysicalDevice): void {
    const holder = this.devices.find(id);
    if (!holder) throw new ZorbelError('The device is no longer part of this recording.', 'NO_DEVICE');
    const former = this.hardware.seen(holder.record.hardware.serial);
    const other = this.devices.withSerial(device.serial);
    if (other === holder) return;
    const fitting = { holder, ...this.describe(device) };
    if (other && former) this.devices.fit(fitting, { holder: other, ...this.describe(former) });
    else this.devices.fit(fitting);
    this.changed();
  }

  uses(serial: string): boolean {
    return this.devices.withSerial(serial) !== undefined;
  }

  /** The unit behind a device, when it is plugged in. */
  unitOf(holder: Holder): PhysicalDevice | undefined {
    return this.hardware.present(holder.record.hardware.serial);
  }

  // Settings

  settingsText(): string {
    return JSON.stringify(this.devices.tree());
  }

  setSettings(text: string): void {
    let tree: SettingsTree;
    try {
      tree = readSettingsTree(text);
    } catch (error) {
      throw new ZorbelError(`The device settings cannot be read: ${(error as Error).message}`, 'SETTINGS');
    }
    this.devices.replaceAll(tree);
    for (const holder of this.devices.all) this.fit(holder);
    this.changed();
  }

  setDeviceSettings(id: DeviceProxyId, settings: object | string): void {
    const holder = this.devices.find(id);
    if (!holder) throw new ZorbelError('The device is no longer part of this recording.', 'NO_DEVICE');
    const record = readDeviceRecord(typeof settings === 'string' ? JSON.parse(settings) : structuredClone(settings));
    const unit = this.hardware.present(record.hardware.serial);
    this.devices.replace(holder, record, unit && this.describe(unit));
    this.fit(holder);
    this.changed(channelsOf(holder));
  }

  getSetting(path: string): string | undefined {
    const value = atPath(this.devices.tree(), path);
    if (value === undefined) return undefined;
    return typeof value === 'object' ? JSON.stringify(value) : String(value);
  }

  setSetting(path: string, text: string): void {
    const change = writeSetting(this.devices, path, text);
    if (change) this.changed(change.channels);
  }

  setRate(samplesPerSec: number): void {
    this.devices.setRate(samplesPerSec);
    this.changed();
  }

  // Sampling

  get mode(): RecordMode {
    return this.recordMode;
  }

  set mode(mode: RecordMode) {
    if (mode === this.recordMode) return;
    this.recordMode = mode;
    const { store } = this;
    if (store !== undefined) this.hardware.connection.post(kSetRecordMode, { store, recordMode: mode });
  }

  /** Everything that is switched on and there. */
  plan(): SamplingPlan {
    const devices = this.devices.all.filter(({ record }) => record.enabled);
    const active = devices.flatMap(holder => {
      const unit = this.unitOf(holder);
      const inputs = unit?.unit.model.inputs.length ?? 0;
      return holder.record.streams
        .filter(stream => unit && stream.enabled.value && stream.streamInDevice < inputs)
        .map(stream => ({ holder, stream, unit: unit as PhysicalDevice }));
    });
    const samplesPerSec = Math.max(...active.map(({ stream }) => rateOf(stream)), 0) || this.ticksPerSec;
    return {
      samplesPerSec,
      devices: devices.map(holder => ({
        serial: holder.record.hardware.serial,
        deviceName: this.devices.nameOf(holder.record),
        deviceProxyId: { ...holder.id },
        missingInputs: this.missingInputs(holder),
      })),
      inputs: active.map(({ holder, stream, unit }) =>
        plannedInput(this.named(holder.record), stream, unit.unit, samplesPerSec),
      ),
    };
  }

  /** Those that are switched on, and which the unit has not got now. */
  private missingInputs(holder: Holder): string[] {
    const model = this.unitOf(holder)?.unit.model;
    if (!model?.namesInputs) return [];
    return holder.record.streams
      .filter(({ enabled, streamInDevice }) => enabled.value && !model.inputs[streamInDevice])
      .map(({ signalName, streamName }) => signalName ?? streamName);
  }

  // What the hardware tells

  unitChanged(device: PhysicalDevice, before: UnitState, what: UnitsChange['what'], isTold: boolean): void {
    const holder = this.devices.withSerial(device.serial);
    if (!holder) return;
    const isFitted = this.fit(holder);
    // Hardware that has just been found names its inputs, which were numbered until then. Others may have come or gone.
    if (before === device.unit || (isFitted && device.unit.model.namesInputs)) this.changed(channelsOf(holder));
    else if (isFitted) this.dataset?.setInputs(this.inputs());
    const isVisible = isFitted || what !== 'state' || conditionOf(before) !== conditionOf(device.unit);
    if (isTold || !isVisible) return;
    if (what === 'plugged') this.dataset?.raise(SysEventType.kOnPhysicalDevicesReconnected);
    if (what !== 'front end') this.dataset?.raise(SysEventType.kOnInputHardwareChanged);
    const channels = what === 'front end' ? channelsWithOther(holder, before, device.unit) : channelsOf(holder);
    this.dataset?.raise(SysEventType.kOnInputHardwareChanged, signalsData(channels));
  }

  unitMessage(serial: string, data: DeviceMessage): void {
    const holder = this.devices.withSerial(serial);
    if (!holder) return;
    const streamInDevice = { deviceProxyId: { ...holder.id }, ...data.streamInDevice };
    const deviceName = this.devices.nameOf(holder.record);
    this.dataset?.raise(SysEventType.kOnDeviceEvent, {
      type: 'device event',
      deviceEvent: DeviceEvent.kNoDeviceEvent,
      deviceName,
      ...data,
      streamInDevice,
    });
  }

  /** A recording stays open while it is sampled into, whoever lets go of it. */
  keepDataset(): void {
    if (this.kept || !this.dataset) return;
    this.kept = this.dataset;
    this.kept.retain();
  }

  /** Nothing samples into it any more; events that are on their way still reach it. */
  leaveDataset(): void {
    const { kept } = this;
    this.kept = undefined;
    kept?.afterEvents(() => kept.letGo());
  }

  outputsChanged(states: OutputStates): void {
    this.stimulator.take(states);
  }

  samplingChanged(state: SamplingState): void {
    if (state === 'stopped') this.stimulator.ended();
    if (state !== 'over') {
      this.isSampling = state === 'sampling';
      return;
    }
    this.leaveDataset();
  }

  /** The page sees the end that the service can no longer tell. */
  serviceDied(reason: string): void {
    const { dataset } = this;
    if (!dataset || !this.kept) return;
    dataset.raise(SysEventType.kOnDeviceManagerError, {
      type: 'device manager event',
      flags: TMessageFlags.kMessageDeviceError,
      severity: TMessageSeverity.kMessageError,
      deviceEvent: DeviceEvent.kNoDeviceEvent,
      alertFlags: 0,
      message: `Sampling has ended: ${reason}`,
      deviceName: '',
      streamInDevice: {},
    });
    dataset.endFilling();
    dataset.raise(SysEventType.kOnSamplingStopped, undefined, () => {
      this.isSampling = false;
      this.stimulator.ended();
    });
    dataset.raise(SysEventType.kOnCleanupAfterSampling);
    this.samplingChanged('over');
  }

  startSuspended(data: SysDeviceEvent, samplingSuspender: SamplingSuspenderSys): void {
    this.dataset?.raise(SysEventType.kOnDeviceEvent, { ...data, samplingSuspender });
  }

  private fit(holder: Holder): boolean {
    const unit = this.unitOf(holder);
    if (!unit) return false;
    nameNumberedStreams(holder.record, unit.unit.model, signal => this.dataset?.defaultNameOf(String(signal)));
    return this.devices.fit({ holder, ...this.describe(unit) });
  }

  private describe({ serial, unit: { model } }: PhysicalDevice): NewDevice {
    const features = {
      hasQuellanR: this.hardware.hasQuellanR(serial, this.group),
      isDigital: model.isDigital ?? false,
    };
    return { model, features };
  }

  private named(record: DeviceRecord): DeviceRecord {
    return { ...record, deviceName: this.devices.nameOf(record) };
  }

  /** Of the next block. */
  private get ticksPerSec(): number {
    return ticksPerSecOf(this.devices.tree());
  }

  private inputs(): (DeviceInput | undefined)[] {
    const { ticksPerSec } = this;
    const inputs: (DeviceInput | undefined)[] = [];
    for (const { record } of this.devices.all) {
      const model = this.hardware.seen(record.hardware.serial)?.unit.model;
      for (const stream of record.streams) {
        const setup = channelSetup(this.named(record), stream, model, ticksPerSec);
        const willSample = record.enabled && Boolean(stream.enabled.value);
        const isLacking = model !== undefined && !model.inputs[stream.streamInDevice];
        inputs[stream.recordedSignal] = { ...setup, willSample, isHardwareMissing: model === undefined, isLacking };
      }
    }
    return Array.from(inputs);
  }
}

function signalsData(channels: readonly number[]): SignalsData {
  return { type: 'signals data', channelIds: channels.map(String) };
}

function channelsOf({ record }: Holder): number[] {
  return record.streams.map(stream => stream.recordedSignal);
}

/** Channels whose input has another front end than before. */
function channelsWithOther({ record }: Holder, before: UnitState, now: UnitState): number[] {
  const hasChanged = (input: number) => before.model.inputs[input]?.kind !== now.model.inputs[input]?.kind;
  return record.streams.filter(stream => hasChanged(stream.streamInDevice)).map(stream => stream.recordedSignal);
}

/** Everything about a unit that a recording shows, which is not that somebody samples with it. */
function conditionOf({ sampledBy: _, inputs: __, ...rest }: UnitState): string {
  return JSON.stringify(rest);
}
