/*
 * Answers questions about one device of a recording and changes its outputs. Nothing is cached but
 * the last record: the `record` getter finds the settings by id, and the `unit` getter finds the
 * plugged-in hardware by the serial number in that record, so both follow a switch of hardware.
 * Output settings are written straight into the live record, and commands for the stimulator go
 * through `tell`. A different output mode or range is refused while the output is sampling;
 * limits, stops and re-enabling have no such check.
 */
import { followOutputRange } from 'engine/devices/build-settings';
import { kCallUnitFunction } from 'engine/devices/messages';
import { outputCapabilities } from 'engine/devices/output-capabilities';
import type { DeviceRecord, OutputRecord } from 'engine/devices/settings-tree';
import { kAdopt, kReEnable, type Stimulation } from 'engine/devices/stimulus-messages';
import { rememberedInfo } from 'engine/devices/unit-state';
import {
  kOutputIndexAllOutputs,
  type LimitType,
  QelEnumDevConsts,
  S2StimulatorStartMode,
  TOutputType,
  TStimAction,
  type TStimOutputMode,
  TStimOutputStateFlags,
} from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type {
  Cb,
  DeviceProxyId,
  DeviceProxySys,
  OutputCapabilities,
  PhysicalDeviceInfo,
  PhysicalDeviceSys,
} from 'engine/protocol/types';
import type { DeviceManagerCore } from './device-manager-core';
import type { Holder } from './holders';
import type { PhysicalDevice } from './physical-device';

const kNoPlugin =
  'The plug-in of this device does not run. It is not installed, or the list of plug-ins, at the right end of the status bar, says why.';

/**
 * One device of a recording. A proxy speaks for its id: it follows every change of settings, and answers with the last
 * known state when the device has been removed. It keeps nothing alive and need not be released.
 */
export class DeviceProxy implements DeviceProxySys {
  private readonly id: DeviceProxyId;
  /**
   * Refreshed on each read of `record`. After a removal it is the record found by the last read
   * before it.
   */
  private last: DeviceRecord;

  constructor(
    private readonly manager: DeviceManagerCore,
    holder: Holder,
  ) {
    this.id = holder.id;
    this.last = holder.record;
  }

  getDeviceProxyId(): DeviceProxyId {
    // A copy, so that a caller who changes it cannot make this proxy look up another device.
    return { ...this.id };
  }

  getDisplayName(): string {
    return this.manager.devices.nameOf(this.record);
  }

  isEnabled(): boolean {
    return this.record.enabled;
  }

  isAPrimaryDevice(): boolean {
    return this.record.isPrimary;
  }

  getRecordedSignals(): number[] {
    return this.record.streams.map(stream => stream.recordedSignal);
  }

  getPhysicalDevice(): PhysicalDeviceSys | undefined {
    return this.unit;
  }

  getPhysicalDeviceInfo(): PhysicalDeviceInfo {
    const { hardware } = this.manager;
    const { deviceName, hardware: known } = this.record;
    const seen = hardware.seen(known.serial);
    // A unit seen before describes itself, even when it is now unplugged. Only one that was never
    // seen is described from the saved settings.
    if (seen) return seen.getPhysicalDeviceInfo();
    // Before the first search no plug-in can be called missing, so it counts as present. The
    // message appears only once a search is over and the class is still not loaded.
    const hasPlugin = !hardware.hasSearched || hardware.isClassLoaded(this.id.className);
    return rememberedInfo(deviceName, known, hardware.hasSearched, hasPlugin ? '' : kNoPlugin);
  }

  isInRun(): boolean {
    const sampledBy = this.unit?.unit.sampledBy;
    // The check for undefined must stay: a manager without a dataset may have no store, and an
    // idle unit would then compare as equal to it.
    return sampledBy !== undefined && sampledBy.store === this.manager.store;
  }

  getCompatibleDevices(enumChoice?: QelEnumDevConsts): PhysicalDeviceSys[] {
    const { hardware } = this.manager;
    const { className } = this.id;
    if (!hardware.isClassLoaded(className)) {
      throw new ZorbelError(`Nothing is known of devices of the class ${className}.`, 'NO_CLASS');
    }
    // Without a choice, units in use and units with errors are listed too. `kDevManEnumDevUnused`
    // leaves only free units without errors, and any other choice gives free units including those
    // with errors. Hubs never appear, and the filters keep the order of `available`, the most
    // capable first.
    const withErrors = enumChoice !== QelEnumDevConsts.kDevManEnumDevUnused;
    return hardware
      .available(enumChoice === undefined)
      .filter(({ unit }) => unit.model.className === className && !unit.model.isHub)
      .filter(({ unit }) => withErrors || unit.deviceError === '');
  }

  setPhysicalDevice(device: PhysicalDeviceSys): void {
    const serial = device.getPhysicalDeviceInfo()?.serial;
    const unit = serial === undefined ? undefined : this.manager.hardware.seen(serial);
    if (!unit) throw new ZorbelError(`${device.getDisplayName()} is not connected.`, 'NO_DEVICE');
    // The switch goes by id, so this proxy and others for the same device speak for the new unit
    // from then on.
    this.manager.switchHardware(this.id, unit);
  }

  callFunction(name: string, jsonArgument: string, cb: Cb<string>, checkExistsOnly = false): void {
    const { serial } = this.record.hardware;
    const question = { serial, name, json: jsonArgument, checkExistsOnly };
    this.manager.hardware.connection.request(kCallUnitFunction, question, cb);
  }

  getPrimaryDeviceProxy(): DeviceProxySys | undefined {
    const primary = this.manager.devices.all.find(({ record }) => record.isPrimary);
    return primary && new DeviceProxy(this.manager, primary);
  }

  getStimulatorOutputCapabilities(outputIndex: number, internalIsoStim: boolean): OutputCapabilities {
    const unit = this.manager.hardware.seen(this.record.hardware.serial)?.unit;
    // Setting a range, setting a limit and re-enabling an output all come through here, so they
    // throw as well while a search runs or when the unit reports an error.
    if (this.manager.hardware.isSearching) throw new ZorbelError('Devices are being searched.', 'SEARCHING');
    if (!unit || unit.hidesCapabilities || unit.deviceError !== '') {
      throw new ZorbelError(`${this.getDisplayName()} does not tell what its outputs can do.`, 'DEVICE');
    }
    return outputCapabilities(unit.model, outputIndex, internalIsoStim);
  }

  hasInternalIsoStim(outputIndex: number): boolean {
    const model = this.manager.hardware.seen(this.record.hardware.serial)?.unit.model;
    // The model's outputs are taken by position. An unknown unit or a missing output gives false
    // instead of an error.
    return model?.outputs[outputIndex]?.kind === 'isolated';
  }

  getStimulatorStartMode(): number | undefined {
    // The first output speaks for all, because `setStimulatorStartMode` gives every output the
    // same mode. A device without outputs gives undefined.
    return this.record.outputs[0]?.startMode;
  }

  setStimulatorStartMode(mode: number): void {
    // A numeric enum maps its values back to names, so a number without a name is no valid mode.
    if (S2StimulatorStartMode[mode] === undefined) throw new ZorbelError(`${mode} is no start mode.`, 'MODE');
    for (const output of this.record.outputs) output.startMode = mode;
  }

  canSetStimOutputMode(outputIndex: number, mode: TStimOutputMode): boolean {
    // Setting the mode that is already in force is allowed even during a run, as it changes
    // nothing.
    return this.output(outputIndex).mode === mode || !this.isSampling(outputIndex);
  }

  setStimOutputMode(outputIndex: number, mode: TStimOutputMode): void {
    if (!this.canSetStimOutputMode(outputIndex, mode)) throw this.busy();
    this.output(outputIndex).mode = mode;
  }

  canSetStimOutputRangeIndex(outputIndex: number, rangeIndex: number): boolean {
    return this.output(outputIndex).rangeIndex === rangeIndex || !this.isSampling(outputIndex);
  }

  /** The inputs that read the output back follow its full scale. */
  setStimOutputRangeIndex(outputIndex: number, rangeIndex: number): void {
    if (!this.canSetStimOutputRangeIndex(outputIndex, rangeIndex)) throw this.busy();
    // The range is looked up before anything is written, so an unknown index or a silent device
    // leaves the record unchanged.
    const range = this.getStimulatorOutputCapabilities(outputIndex, false).outputRanges[rangeIndex];
    if (!range) throw new ZorbelError(`Output ${outputIndex + 1} has no such range.`, 'RANGE');
    this.output(outputIndex).rangeIndex = rangeIndex;
    const followers = followOutputRange(this.record, this.unit?.unit.model, outputIndex, range);
    // Listeners hear of the inputs whose settings followed, by their recorded signals; with no
    // such input nothing is announced.
    if (followers.length > 0) this.manager.changed(followers.map(stream => stream.recordedSignal));
  }

  /** What it played goes on at another output. */
  prepareToReconnectOutput(outputIndex: number): void {
    this.tell(TStimAction.kPrepareForSampling, [this.output(outputIndex)]);
    this.manager.stimulator.forget(this.id, outputIndex);
  }

  reEnableStoppedOutput(outputIndex: number): void {
    this.needStimulator(outputIndex, 'cannot be re-enabled by the program. Switch the device off and on.');
    // The check above is content with a unit as last seen, so being plugged in has to be tested
    // separately.
    if (!this.unit) throw new ZorbelError(`${this.getDisplayName()} is not connected.`, 'NO_DEVICE');
    this.tell(kReEnable, [this.output(outputIndex)]);
  }

  setStimOutputState(outputIndex: number, flags: number): void {
    // A negative index is looked up as output 0: -1 becomes 0. A device without output 0 therefore
    // throws before the flags are read.
    const first = this.output(Math.max(0, outputIndex));
    // Only the stopped flag has an effect. Other flags may be set beside it, but without it
    // nothing happens.
    if (!(flags & TStimOutputStateFlags.kStimOutputStopped)) return;
    this.tell(TStimAction.kStop, outputIndex === kOutputIndexAllOutputs ? this.record.outputs : [first]);
  }

  setStimOutputLimit(outputIndex: number, type: LimitType, amperes: number): void {
    this.needStimulator(outputIndex, 'has no current limit.');
    const output = this.output(outputIndex);
    // The limit is written first, because `tell` hands over this same record, which must already
    // carry the new value.
    output.limit = { type, amperes };
    this.tell(kAdopt, [output]);
  }

  queryInterface(): undefined {
    return undefined;
  }

  release(): void {}

  private tell(action: Stimulation['action'], outputs: readonly OutputRecord[]): void {
    // Looked up afresh and not through `record`, whose fallback would still name a removed device.
    // For such a device the command is dropped silently.
    const holder = this.manager.devices.find(this.id);
    if (holder) this.manager.stimulator.tell(action, holder, outputs);
  }

  private get record(): DeviceRecord {
    this.last = this.manager.devices.find(this.id)?.record ?? this.last;
    return this.last;
  }

  private get unit(): PhysicalDevice | undefined {
    // Undefined while the unit is unplugged, whereas `seen` would still return it.
    return this.manager.hardware.present(this.record.hardware.serial);
  }

  /** A run that has just begun may know the output before the page hears that the unit samples. */
  private isSampling(outputIndex: number): boolean {
    const holder = this.manager.devices.find(this.id);
    const isInRun = holder && this.manager.stimulator.isInRun(holder, outputIndex);
    // Sampling for whichever recording counts here, while the public `isInRun` asks only about
    // this manager's own.
    return isInRun || this.unit?.unit.sampledBy !== undefined;
  }

  private output(outputIndex: number): OutputRecord {
    // Outputs are found by their number and not by position, and the live object is returned, so
    // callers write settings directly into it. Messages count from 1: index 0 reads as "output 1".
    const output = this.record.outputs.find(one => one.outputIndex === outputIndex);
    if (!output) throw new ZorbelError(`${this.getDisplayName()} has no output ${outputIndex + 1}.`, 'NO_OUTPUT');
    return output;
  }

  private needStimulator(outputIndex: number, otherwise: string): void {
    // Called only for its error, so that a missing output is reported as NO_OUTPUT before the
    // capabilities are asked for.
    this.output(outputIndex);
    // `otherwise` must complete the sentence that starts with "Output 1 of" and the device's name.
    if (this.getStimulatorOutputCapabilities(outputIndex, false).type === TOutputType.RSSv1) return;
    throw new ZorbelError(`Output ${outputIndex + 1} of ${this.getDisplayName()} ${otherwise}`, 'OUTPUT');
  }

  private busy(): ZorbelError {
    return new ZorbelError(`${this.getDisplayName()} is sampling. Stop it before you change its outputs.`, 'SAMPLING');
  }
}
