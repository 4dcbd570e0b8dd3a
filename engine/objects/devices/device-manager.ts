/*
 * Presents the devices, settings, sampling and stimulator of one recording as a DeviceManagerSys.
 * The class has no fields of its own: it works on a DeviceManagerCore, so handles over the same
 * core show the same devices. Methods with a node-style callback first ask `refuses` and do
 * nothing more when it says yes. Answers known on the page go through `later`, while questions for
 * the hardware go out as requests on the connection and are answered from there. `linkTo` lets a
 * connected dataset open further handles on the same core.
 */
import { kCallUnitFunction, kStreamAction } from 'engine/devices/messages';
import { atPath } from 'engine/devices/settings-tree';
import { inputStatus } from 'engine/devices/stream-actions';
import type { RecordMode, TStimAction, TStimState } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type {
  Cb,
  DatasetSys,
  DeviceManagerSys,
  DeviceProxyId,
  DeviceProxySys,
  PhysicalDeviceSys,
  ReportedPath,
  StimOutputEntry,
  StimOutputRef,
  StimOutputState,
  UnitSys,
} from 'engine/protocol/types';
import { Handle } from '../handle';
import { type ConnectedManager, sampledDatasetOf } from '../sampled-dataset';
import type { DeviceManagerCore } from './device-manager-core';
import { DeviceProxy } from './device-proxy';
import { pathOf } from './holders';
import { changeZero, presentInput } from './input-zero';
import { canSample, setSampling, takeHardwareBack } from './sampling-requests';

export class DeviceManager extends Handle<DeviceManagerCore> implements DeviceManagerSys {
  constructor(core: DeviceManagerCore) {
    // With `??` only a missing store gives the words; a store numbered 0 still shows as "0".
    super(core, 'DeviceManager', String(core.store ?? 'without dataset'));
  }

  /** Everything is ready when the manager exists. */
  initOnMainThread(): void {}

  releaseRef(): void {
    this.release();
  }

  // The device set

  getDeviceProxies(): DeviceProxySys[] {
    return this.core.devices.all.map(holder => new DeviceProxy(this.core, holder));
  }

  /**
   * Both arguments are matched by serial number to the units that the page knows. An unknown main
   * device throws, but an unknown one among `others` is dropped silently: of [A, B] with B
   * unknown, the core gets [A].
   */
  addDevice(device: PhysicalDeviceSys, others: readonly PhysicalDeviceSys[] = []): { id: DeviceProxyId; info: object } {
    const find = (one: PhysicalDeviceSys) => this.core.hardware.seen(one.getPhysicalDeviceInfo()?.serial ?? '');
    const unit = find(device);
    if (!unit) throw new ZorbelError(`${device.getDisplayName()} is not connected.`, 'NO_DEVICE');
    return this.core.addDevice(
      unit,
      others.flatMap(one => find(one) ?? []),
    );
  }

  addDeviceHolder(holder: {
    className: string;
    classGuid: string;
    indexInClass: number;
    numInputsAdded: number;
    deviceHolderInfo: object;
  }): void {
    const { className, classGuid, indexInClass } = holder;
    this.core.restoreDevice({ className, classGuid, indexInClass }, holder.deviceHolderInfo);
  }

  removeDeviceHolder(id: DeviceProxyId): void {
    this.core.removeDevice(id);
  }

  clearAllDevices(cb: Cb): void {
    if (this.refuses(cb)) return;
    this.core.clear();
    // The devices are cleared before this method returns; only the answer waits for its turn.
    this.later(() => cb(null));
  }

  setDeviceEnabled(id: DeviceProxyId, enabled: boolean): void {
    this.core.setEnabled(id, enabled);
  }

  setPrimaryDevice(id: DeviceProxyId): void {
    this.core.setPrimary(id);
  }

  getPrimaryDeviceProxy(): DeviceProxySys | undefined {
    const primary = this.core.devices.all.find(({ record }) => record.isPrimary);
    // Each call makes a new proxy, so compare proxies by their id and not by identity.
    return primary && new DeviceProxy(this.core, primary);
  }

  // Settings

  getSettings(cb: Cb<string>): void {
    if (this.refuses(cb)) return;
    // The text is taken now, so a change made before the callback runs is not in it.
    const text = this.core.settingsText();
    this.later(() => cb(null, text));
  }

  setSettings(jsonText: string): void {
    this.core.setSettings(jsonText);
  }

  getSetting(path: string): string | undefined {
    return this.core.getSetting(path);
  }

  setSetting(path: string, value: string): void {
    this.core.setSetting(path, value);
  }

  proxySettings(id: DeviceProxyId, infoOut: ReportedPath): object | undefined {
    const holder = this.core.devices.find(id);
    if (!holder) return undefined;
    // The path is written only when the device exists; on undefined, `infoOut` is left as it was.
    infoOut.path = pathOf(holder.id);
    // The caller gets a copy. Editing it changes nothing in the recording; changes go through
    // `setProxySettings`.
    return structuredClone(holder.record);
  }

  setProxySettings(id: DeviceProxyId, settings: object | string): void {
    this.core.setDeviceSettings(id, settings);
  }

  recordedChannelSettings(channelIndex: number, infoOut: ReportedPath): object | undefined {
    const found = this.core.devices.stream(channelIndex);
    if (!found) return undefined;
    // The position counts from 0 within the device's own list, so its second stream gives a path
    // ending in ".streams.1". `indexOf` compares identity, so `found.stream` has to be the very
    // object in the record.
    infoOut.path = `${pathOf(found.holder.id)}.streams.${found.holder.record.streams.indexOf(found.stream)}`;
    return structuredClone(found.stream);
  }

  isStreamEnabled(channelId: string): boolean {
    return Boolean(this.core.devices.stream(Number(channelId))?.stream.enabled.value);
  }

  willStreamSampleIfEnabled(channelId: string): boolean {
    const holder = this.core.devices.stream(Number(channelId))?.holder;
    // The stream's own switch is left out on purpose, as the question is what would happen if it
    // were on. What counts is that the device is enabled and has a unit.
    return holder ? holder.record.enabled && this.core.unitOf(holder) !== undefined : false;
  }

  setAllChannelsSamplesPerSec(rate: number): void {
    this.core.setRate(rate);
  }

  getUnit(channelId: string): UnitSys | undefined {
    return this.core.connected?.unitToCome(channelId);
  }

  // Sampling

  getRecordMode(): RecordMode {
    return this.core.mode;
  }

  setRecordMode(mode: RecordMode): void {
    // `setSampling` reads the mode at the moment it is called, so set the mode first.
    this.core.mode = mode;
  }

  setSampling(on: boolean, cb: (error: ZorbelError | null, success: boolean) => void): void {
    // The callback takes two arguments, so a refusal is passed on with success false.
    if (this.refuses(error => cb(error, false))) return;
    setSampling(this.core, on, { recordMode: this.core.mode, tellsAllFailures: true }, answer => {
      if (answer.type === 'SET_RECORDING_FAILED') cb(new ZorbelError(answer.reason, 'SAMPLING'), false);
      else cb(null, on === (answer.type !== 'RECORDING_STOPPED'));
    });
  }

  isSampling(): boolean {
    return this.core.isSampling;
  }

  isSamplingAvailable(checkCanStart: boolean): boolean {
    return canSample(this.core, checkCanStart);
  }

  connectDataset(dataset: DatasetSys, cb: (error: ZorbelError | null) => void): void {
    if (this.refuses(cb)) return;
    const sampled = sampledDatasetOf(dataset);
    if (sampled) this.core.connect(sampled, linkTo(this.core), cb);
    else this.later(() => cb(new ZorbelError('Devices cannot sample into this dataset.', 'DATASET')));
  }

  deviceManagerEventTimeout(cb: () => void): void {
    this.core.waitForSetup(cb);
  }

  establishContextWithProxies(): void {
    takeHardwareBack(this.core);
  }

  cloneSys(_flags: number): DeviceManagerSys {
    // The new handle gets a cloned core, unlike the handles from `linkTo`, which share theirs.
    return new DeviceManager(this.core.clone());
  }

  // Functions and actions

  callFunction(objectPath: string, functionName: string, jsonArgument: string, cb: Cb<string>): void {
    if (this.refuses(cb)) return;
    const device = atPath(this.core.devices.tree(), objectPath);
    // The path must lead to the device record itself, compared by identity. A path to something
    // inside a device, such as one of its streams, therefore ends in NO_DEVICE, and the tree has
    // to hold the records and not copies of them.
    const holder = this.core.devices.all.find(({ record }) => record === device);
    if (!holder) {
      this.later(() => cb(new ZorbelError(`There is no device at "${objectPath}".`, 'NO_DEVICE')));
      return;
    }
    const { serial } = holder.record.hardware;
    const question = { serial, name: functionName, json: jsonArgument, checkExistsOnly: false };
    this.core.hardware.connection.request(kCallUnitFunction, question, cb);
  }

  performStreamAction(
    id: DeviceProxyId,
    streamIndex: number,
    actionType: string,
    value: string,
    completion: Cb,
    postAction?: () => void,
  ): void {
    if (this.refuses(completion)) return;
    const { hardware } = this.core;
    const device = this.core.devices.find(id)?.record;
    // `streamIndex` is the input's number in the device, not its position in the list. A device
    // recording inputs 0 and 4 accepts 4 and refuses 1.
    if (!device?.streams.some(({ streamInDevice }) => streamInDevice === streamIndex)) {
      this.later(() => completion(new ZorbelError('The input is no longer part of this recording.', 'NO_DEVICE')));
      return;
    }
    const question = { serial: device.hardware.serial, input: streamIndex, type: actionType };
    hardware.connection.request(kStreamAction, question, (error, answer) => {
      if (answer) {
        // The unit is taken in first: that creates its entry if the page did not know it yet, so
        // that the level below has a place to go.
        hardware.take(answer.unit);
        hardware.seen(device.hardware.serial)?.levels.set(streamIndex, answer.level);
      }
      // An answer from the unit is not yet success, since changing the zero can fail too.
      // `postAction` runs only when both went well, and before `completion`, which is called
      // either way.
      const failure = answer
        ? changeZero(this.core, id, streamIndex, { type: actionType, value, level: answer.level })
        : error;
      if (!failure) postAction?.();
      completion(failure);
    });
  }

  getStreamStatus(id: DeviceProxyId, streamIndex: number, statusType: string): string | undefined {
    const input = presentInput(this.core, id, streamIndex);
    if (!input) return undefined;
    // Levels come from earlier stream actions and stay on the PhysicalDevice, which `take` keeps
    // while replacing its unit state. NaN stands for an input with no level so far.
    const level = this.core.hardware.seen(input.device.hardware.serial)?.levels.get(streamIndex) ?? Number.NaN;
    return inputStatus(input.model.kind, input.zero, statusType, input.shown, level);
  }

  // Stimulator

  stimulatorAction(kind: TStimAction, list: StimOutputEntry[]): boolean {
    return this.core.stimulator.act(kind, list);
  }

  stimulatorAsyncAction(
    kind: TStimAction,
    list: StimOutputEntry[],
    cb: (errorMessage: string | undefined, success: boolean) => void,
  ): void {
    if (this.refuses(({ message }) => cb(message, false))) return;
    let failure: string | undefined;
    let isDone = false;
    try {
      // The action itself runs at once; only the answer comes later. A throw becomes the error
      // message here, so it does not reach the caller.
      isDone = this.stimulatorAction(kind, list);
    } catch (error) {
      failure = (error as Error).message;
    }
    // An action that returns false without throwing arrives as no message and success false, so
    // callers must look at both.
    this.later(() => cb(failure, isDone));
  }

  stopOtherStimuli(outputs: readonly StimOutputRef[]): number[] {
    return this.core.stimulator.stopOthers(outputs);
  }

  getStimulatorState(output: StimOutputRef, _state: TStimState): StimOutputState {
    return this.core.stimulator.state(output);
  }

  private later(work: () => void): void {
    // Answers join the connection's queue of turns instead of being called straight from the
    // method that was asked.
    this.core.hardware.connection.turns.add(work);
  }
}

/** How a dataset reaches the manager that it is connected to. */
export function linkTo(core: DeviceManagerCore): ConnectedManager {
  // Every `open` makes another handle on this same core, so a change made through one shows in the
  // others.
  return { open: () => new DeviceManager(core), whenSettled: callback => core.whenSettled(callback) };
}
