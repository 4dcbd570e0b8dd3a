/** Every change that users make to the devices of a recording. None can be undone while the chart's recording samples. */
import { OutputSubjectSchema, type StoredOutputSubject } from 'libs/chart-dataset/output-subject';
import { SignalId, SignalIdSchema, type StoredSignalId } from 'libs/chart-dataset/signal-id';
import { NamesAroundAction, NamesAroundActionSchema } from 'libs/chart-dataset/signal-names';
import { objectOrRef } from 'libs/persistence/references';
import { list, object } from 'libs/serialiser/prop-types';
import { serializable } from 'libs/serialiser/serializable';
import {
  ActionType,
  persistableUserAction,
  RecordingUserAction,
  RecordingUserActionV2,
  userActionClass,
} from 'libs/undohistory/index';
import { pauseReactions, unpauseReactions } from 'libs/utility/reaction-pauser';
import { DeviceProxyIdSchema, DeviceProxyIdSchemaV1 } from 'libs/varn-devices/devices-types';
import { type DeviceDescriptor, PersistablePhysicalDeviceDescriptor } from 'libs/varn-devices/physical-device-info';
import { type DeviceProxyId, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { runInAction } from 'mobx';
import { z } from 'zod';
import type { DeviceManager } from './device-manager';
import { kClearAllDevicesActionId, type RecordingOfDevices } from './device-manager-interfaces';
import { handleResumeSuspend, whyDeviceSetMustStay, whyDevicesMustStay } from './device-manager-util';
import type { StreamRecord } from './device-settings';
import { reversed, type SettingsChange } from './hardware-change';
import { PersistableDeviceHolder } from './persistable-device-holder';
import type { PhysicalDevice } from './physical-device';
import { settingDisplayValue } from './setting-display-value';

/** Earlier changes are done before, and this one is when it ends. */
const changeDevices = (recording: RecordingOfDevices, change: (deviceManager: DeviceManager) => void): Promise<void> =>
  handleResumeSuspend(recording, async deviceManager => {
    await deviceManager.completeEffects();
    // The change has to be synchronous: runInAction batches what happens before it returns, so
    // MobX reactions see the finished change and not its single steps. Work that the change starts
    // and leaves running is covered by the second completeEffects.
    runInAction(() => change(deviceManager));
    await deviceManager.completeEffects();
  });

/** An action with which devices come or go, and with them names of signals. */
interface ActionWithSignals {
  /** The names before and after it, as JSON. Absent in actions stored before these were noted. */
  signalNames: string | undefined;
  getRecording(): RecordingOfDevices;
}

/** Undone or done again, all signals are called as they were. Those that were recorded since keep the names that they have. */
async function withNames(action: ActionWithSignals, way: 'do' | 'undo', change: () => Promise<void>): Promise<void> {
  const { dataset } = action.getRecording();
  // An action without stored names is read as '{}', so before and after can both be missing, hence
  // the optional chaining below. Entries are dropped from this parsed copy; the action's own
  // string stays until the change has succeeded.
  const { before, after } = NamesAroundActionSchema.parse(JSON.parse(action.signalNames ?? '{}'));
  // A signal with data is taken out of both records, so no stored name is left that an undo or
  // redo could put over its present one.
  for (const signal of dataset.signals.recorded.filter(one => one.hasData())) {
    for (const known of [before, after]) delete known?.names?.[signal.id.zorbelId ?? ''];
  }
  const names = new NamesAroundAction({ before, after });
  // The change runs inside this call so that names can be handled on both sides of it. If it
  // rejects, the next line is not reached and signalNames keeps its former text.
  await names[way](dataset, change);
  action.signalNames = JSON.stringify(names.write());
}

/**
 * handleResumeSuspend is entered twice, here and again inside changeDevices. The outer call also
 * spans the work on names, which would otherwise lie outside the stretch that changeDevices
 * covers.
 */
const changeDevicesWithNames = (
  action: ActionWithSignals,
  way: 'do' | 'undo',
  change: (deviceManager: DeviceManager) => void,
): Promise<void> =>
  handleResumeSuspend(action.getRecording(), () =>
    withNames(action, way, () => changeDevices(action.getRecording(), change)),
  );

/** −1 when the recording has no such device. */
const positionOf = ({ deviceManager }: RecordingOfDevices, deviceId: DeviceProxyId): number =>
  deviceManager.deviceProxies.findIndex(({ id }) => proxyIdsAreEqual(id, deviceId));

/**
 * Counts from one: index 2 gives 'At position 3'. The place is looked up when the text is made, so
 * it is the one the device has at that moment.
 */
const describePosition = (recording: RecordingOfDevices, deviceId: DeviceProxyId): string =>
  `At position ${positionOf(recording, deviceId) + 1} in '${recording.name}'`;

const kOrdinals = ['First', 'Second', 'Third', 'Fourth', 'Fifth', 'Sixth', 'Seventh', 'Eighth', 'Ninth', 'Tenth'];

/**
 * Index 0 gives 'First device' and 9 gives 'Tenth device'. From 10 on there is no ordinal, so 10
 * gives 'Device at position 11'.
 */
function indexToEnglish(position: number): string {
  const ordinal = kOrdinals[position];
  return ordinal ? `${ordinal} device` : `Device at position ${position + 1}`;
}

/**
 * The start value of deviceId in the actions on single devices, until the real id is filled in.
 * They share this one object, so assign a new id to the field rather than changing it in place.
 */
const kNoDevice: DeviceProxyId = { className: '', classGuid: '', indexInClass: 0 };

// Sampling rates

@persistableUserAction('ApplyMultiRateAction')
export class ApplyMultiRateAction extends RecordingUserAction<RecordingOfDevices, { multiRate: boolean }> {
  @serializable accessor multiRate = false;
  @serializable accessor originalMultirate = false;

  override storeInputs(inputs: { multiRate: boolean }): void {
    super.storeInputs(inputs);
    // Noted when the action gets its inputs and not in do(), so that a redo cannot overwrite it
    // with a later state.
    this.originalMultirate = this.getRecording().deviceManager.multiRate;
  }
  getActionType(): ActionType {
    return ActionType.Recording;
  }
  getDescriptions() {
    return {
      short: `Multi-rate sampling ${this.multiRate ? 'enabled' : 'disabled'}`,
      long: `in ${this.getRecording().name}`,
    };
  }
  /**
   * The two sampling rate actions ask whyDevicesMustStay. Those further down, which touch the
   * device set, ask whyDeviceSetMustStay and hand over the action itself too.
   */
  override get blockUndoRedo() {
    return whyDevicesMustStay(this.recording);
  }

  do(): Promise<void> {
    return changeDevices(this.getRecording(), devices => devices.applyMultiRate(this.multiRate));
  }
  undo(): Promise<void> {
    return changeDevices(this.getRecording(), devices => devices.applyMultiRate(this.originalMultirate));
  }
}

/**
 * Notes the old state at two moments: the rate and mode of the whole recording when it gets its
 * inputs, and the rates of single signals when it is done. Undo needs both, since one rate cannot
 * describe signals that ran at different ones.
 */
@userActionClass('af50e8ed-8534-42aa-ab83-5197012cc033', 'Apply sampling rate to all signals')
export class ApplyAllChannelSamplingRateAction extends RecordingUserActionV2<RecordingOfDevices, { newRate: number }> {
  /**
   * The keys match the fields below by name, and are optional where the field can be undefined.
   */
  static schema = z.object({
    newRate: z.number(),
    originalRate: z.number().optional(),
    originalRates: z.record(z.string(), z.number()),
    originalMultiRateActive: z.boolean().optional(),
  });
  /** In samples per second. */
  newRate = 0;
  /**
   * Undefined when the device manager had no single rate to report. Undo then restores the
   * multi-rate mode and leaves the rates to originalRates.
   */
  originalRate: number | undefined;
  /** By engine id of the signal. */
  originalRates: Record<string, number> = {};
  originalMultiRateActive: boolean | undefined;

  override storeInputs(inputs: { newRate: number }): void {
    super.storeInputs(inputs);
    const { allSignalSamplingRate, multiRate } = this.getRecording().deviceManager;
    this.originalRate = allSignalSamplingRate.unwrapOrUndefined();
    this.originalMultiRateActive = multiRate;
  }
  getActionType(): ActionType {
    return ActionType.Recording;
  }
  getDescriptions() {
    return { short: 'Apply sampling rate to all signals', long: settingDisplayValue('samplesPerSec', this.newRate) };
  }
  override get blockUndoRedo() {
    return whyDevicesMustStay(this.recording);
  }

  do(): Promise<void> {
    return changeDevices(this.getRecording(), devices => {
      // Emptied and filled on each run, so a redo notes the rates of the signals there are now and
      // no entry of an earlier run lingers. This must come before the new rate is applied: a
      // signal at 1000 that goes to 400 is noted as 1000.
      this.originalRates = {};
      for (const { id, streamSettings } of this.recordedSignals) {
        const settings = streamSettings?.settingsSys.unwrapOrUndefined() as StreamRecord | undefined;
        // Signals without settings or without an engine id are left out, and undo then passes them
        // over.
        if (settings && id.zorbelId) this.originalRates[id.zorbelId] = Number(settings.samplesPerSec.value);
      }
      devices.applyAllSignalSamplingRate(this.newRate);
    });
  }
  undo(): Promise<void> {
    return changeDevices(this.getRecording(), devices => {
      const wasMultiRate = this.originalMultiRateActive ?? false;
      // The state of the whole recording is restored before the single signals. The other way
      // round, applying one rate to all signals would overwrite the rates just put back.
      if (this.originalRate === undefined) devices.applyMultiRate(wasMultiRate);
      else devices.applyAllSignalSamplingRate(this.originalRate, wasMultiRate);
      for (const { id, streamSettings } of this.recordedSignals) {
        const rate = this.originalRates[id.zorbelId ?? ''];
        // Skips signals that do() did not note, such as those that came later, and those whose
        // settings are not valid now. A noted rate of 0 or NaN counts as none.
        if (!rate || !streamSettings?.isValid) continue;
        streamSettings.updateSetting(streamSettings.streamSettingPath('.samplesPerSec'), rate);
      }
    });
  }

  /**
   * Looked up at each use, so undo walks the signals that exist then and matches them to the noted
   * rates by id, not by place.
   */
  private get recordedSignals() {
    return this.getRecording().dataset.signals.recorded;
  }
}

// The device set

@userActionClass(kClearAllDevicesActionId, 'Clear all devices')
export class ClearAllDevicesAction extends RecordingUserActionV2<RecordingOfDevices, object> {
  /**
   * What undo needs to rebuild the devices, the signal names and the outputs. do() fills these
   * fields before it clears anything.
   */
  static schema = z.object({
    originalDeviceManagerSettings: z.string().optional(),
    cachedSignalIds: z.array(SignalIdSchema),
    cachedRequestedNames: z.array(z.string()).optional(),
    originalOutputSubjects: z.array(OutputSubjectSchema),
    signalNames: z.string().optional(),
  });
  signalNames: string | undefined;
  originalDeviceManagerSettings: string | undefined;
  /**
   * Runs parallel to cachedRequestedNames: the entry at place 2 here belongs to the name at place
   * 2 there. Both come from the same list in do(), and must be changed together.
   */
  cachedSignalIds: StoredSignalId[] = [];
  /** In the order of the ids. The first stored actions have none. */
  cachedRequestedNames: string[] | undefined;
  originalOutputSubjects: StoredOutputSubject[] = [];
  override isAsync = true;

  /** Those who follow the action know the devices, not the recording. */
  override get target(): DeviceManager {
    return this.getRecording().deviceManager;
  }
  getActionType(): ActionType {
    return ActionType.Recording;
  }
  getDescriptions() {
    return { short: 'Clear all devices', long: `from '${this.getRecording().name}'` };
  }
  override get blockUndoRedo() {
    return whyDeviceSetMustStay(this.recording, this);
  }

  do(): Promise<void> {
    // Does not go through changeDevices, because that takes a synchronous change and clearing has
    // to be awaited. So this method waits for earlier effects itself.
    return handleResumeSuspend(this.getRecording(), async devices => {
      await devices.completeEffects();
      await devices.onBeforeSerializeAsync();
      const { signals, subjects } = this.getRecording().dataset;
      // Throws when there are no settings. As this happens before the clearing, the action then
      // fails with the devices still in place.
      this.originalDeviceManagerSettings = JSON.stringify(devices.settings.unwrap('The devices have no settings yet'));
      // Ids, requested names and outputs are copied out here because clearing the devices can
      // alter the signals and outputs they are read from.
      this.cachedSignalIds = signals.recorded.map(({ id }) => id.write());
      this.cachedRequestedNames = signals.recorded.map(({ requestedName }) => requestedName ?? '');
      this.originalOutputSubjects = subjects.outputSubjects.map(output => output.write());
      await withNames(this, 'do', async () => {
        // With no devices there is nothing to clear, but the dataset is still brought up to date
        // and its delayed events are sent.
        if (devices.deviceProxies.length > 0) await devices.clearAllDevices();
        await this.complete(devices);
      });
    });
  }

  undo(): Promise<void> {
    return handleResumeSuspend(this.getRecording(), async devices => {
      await devices.completeEffects();
      await withNames(this, 'undo', () => this.putBack(devices));
    });
  }

  private async putBack(devices: DeviceManager): Promise<void> {
    const { originalDeviceManagerSettings: settings } = this;
    // The devices come first and their effects are awaited, so that the signals they bring exist
    // when names are set and outputs are read. Without stored settings this step is skipped, and
    // the names and outputs are still restored.
    if (settings !== undefined) runInAction(() => devices.reinstateDevices(settings));
    await this.complete(devices);
    const { signals, subjects } = this.getRecording().dataset;
    runInAction(() => {
      this.cachedSignalIds.forEach((id, place) => {
        // Falls back to the name inside the stored id for actions without requested names, and to
        // an empty name when that is missing as well. A signal that is not found is skipped.
        const name = this.cachedRequestedNames?.[place] ?? id._userName ?? '';
        signals.get(SignalId.read(id))?.setName(name);
      });
      // Replaces the outputs with the saved list, after complete() has synchronised them, so that
      // the saved ones have the last word.
      subjects.setOutputSubjects(this.originalOutputSubjects.map(record => subjects.readOutput(record)));
    });
  }

  /**
   * The order matters: the dataset settles after the devices that feed it, the outputs are
   * synchronised with the settled dataset, and the events go out last, so that listeners meet the
   * final state.
   */
  private async complete(devices: DeviceManager): Promise<void> {
    await devices.completeEffects();
    const { dataset } = this.getRecording();
    await dataset.completeEffects();
    dataset.subjects.syncOutputSubjects();
    dataset.sendDelayedEvents();
  }
}

interface AddDevicesInputs {
  devicesToAdd: readonly PhysicalDevice[];
  /** Nobody chose it: it came with the recording. */
  isDefaultDevice: boolean;
}

/**
 * The first run adds real hardware and turns what the engine took into holders, which can be
 * stored. From then on undo and redo work with the holders and their device ids alone.
 */
@persistableUserAction('AddDevicesAction')
export class AddDevicesAction extends RecordingUserAction<RecordingOfDevices, AddDevicesInputs> {
  /**
   * Filled by addHardware in the first run; undo removes exactly the devices listed here.
   */
  @serializable(list(objectOrRef())) accessor addedDeviceHolders: PersistableDeviceHolder[] = [];
  @serializable accessor isDefaultDevice = false;
  @serializable accessor devicesDescription: string | undefined;
  /** There was data that had its lanes already. Absent in actions stored before this was noted. */
  @serializable accessor addedToData: boolean | undefined;
  @serializable accessor signalNames: string | undefined;
  /** Hardware is never stored: an action that was read puts its devices back. */
  devicesToAdd: readonly PhysicalDevice[] | undefined;

  getActionType(): ActionType {
    return ActionType.Recording;
  }
  getDescriptions() {
    return { short: 'Add devices to recording', long: this.devicesDescription };
  }
  override get blockUndoRedo() {
    return whyDeviceSetMustStay(this.recording, this);
  }

  do(): Promise<void> {
    return this.change('do', devices => {
      if (this.devicesToAdd) {
        // Noted once, before the devices come. Data recorded later would otherwise make a redo
        // answer differently from the first run.
        this.addedToData = this.hasData;
        this.addHardware(devices, this.devicesToAdd);
      }
      // After addHardware the holders name devices that were just added, and addDeviceHolders
      // passes over those it finds present. For an action read from storage this is the call that
      // adds them.
      devices.addDeviceHolders(this.addedDeviceHolders);
      this.getRecording().dataset.updateSignalsFromSys(true);
    });
  }
  /**
   * Leaves out the hardware branch of do(), as devicesToAdd may still be set and would be added as
   * new devices. The holders bring the devices back under their former ids.
   */
  override redo(): Promise<void> {
    return this.change('do', devices => devices.addDeviceHolders(this.addedDeviceHolders));
  }
  undo(): Promise<void> {
    return this.change('undo', devices => devices.removeDeviceHolders(this.addedDeviceHolders));
  }

  private addHardware(devices: DeviceManager, hardware: readonly PhysicalDevice[]): void {
    const added = devices.addPhysicalDevices(hardware);
    // Some units may fail and the action still counts, but with none added there would be nothing
    // to undo. The error passes through change(), which still lets reactions run again.
    if (added.length === 0) throw new Error('the add devices action failed to add any devices');
    this.addedDeviceHolders = added.map(
      ({ addedDeviceInfo: { id, info }, physInfo }) => new PersistableDeviceHolder(id, info, physInfo.numAnalogInputs),
    );
    const names = added.map(({ physInfo }) => `'${physInfo.modelName}'`).join(', ');
    this.devicesDescription = `${names} added to '${this.getRecording().name}'`;
    // getDescriptions reads devicesDescription, which is undefined until the devices are in, so
    // the texts have to be made again here.
    this.updateDescriptions();
  }

  private get hasData(): boolean {
    return this.getRecording().dataset.blocks.length > 0;
  }

  /** The chart lays its lanes out once, when everything is there. */
  private async change(way: 'do' | 'undo', change: (devices: DeviceManager) => void): Promise<void> {
    // The pause lasts across the awaits until the delayed events are sent. The finally block ends
    // it after a failure too; without that, reactions would stay paused.
    pauseReactions();
    try {
      await changeDevicesWithNames(this, way, change);
      const { dataset } = this.getRecording();
      // The default device of an imported recording must not add empty lanes to its chart. When a lost session is done again,
      // what was recorded after the device had come is there before it.
      const addedToData = this.addedToData ?? this.hasData;
      // A default device added to a recording with one block gives true and the signal events are
      // discarded. Devices that the user chose give false, whether there is data or not.
      dataset.sendDelayedEvents({ discardSignalsChangedEvents: this.isDefaultDevice && addedToData });
    } finally {
      unpauseReactions();
    }
  }
}

// Single devices

@persistableUserAction('SetDeviceEnabledAction')
export class SetDeviceEnabledAction extends RecordingUserAction<
  RecordingOfDevices,
  { deviceId: DeviceProxyId; enabled: boolean }
> {
  @serializable(object(DeviceProxyIdSchemaV1)) accessor deviceId = kNoDevice;
  @serializable accessor enabled = true;
  @serializable accessor originalEnabled = true;

  override storeInputs(inputs: { deviceId: DeviceProxyId; enabled: boolean }): void {
    super.storeInputs(inputs);
    // Kept apart from the opposite of enabled: disabling a device that is off already notes false,
    // and undo leaves it off.
    this.originalEnabled = this.getRecording().deviceManager.proxyFromId(inputs.deviceId).enabled;
  }
  getActionType(): ActionType {
    return ActionType.Recording;
  }
  getDescriptions() {
    const short = this.enabled ? 'Enable device' : 'Disable device';
    return { short, long: describePosition(this.getRecording(), this.deviceId) };
  }
  override get blockUndoRedo() {
    return whyDeviceSetMustStay(this.recording, this);
  }

  do(): Promise<void> {
    return changeDevices(this.getRecording(), devices => devices.setDeviceEnabled(this.deviceId, this.enabled));
  }
  undo(): Promise<void> {
    return changeDevices(this.getRecording(), devices => devices.setDeviceEnabled(this.deviceId, this.originalEnabled));
  }
}

interface SetPrimaryDeviceInputs {
  deviceId: DeviceProxyId;
  /**
   * Undefined when no device was the primary one; undo then changes nothing.
   */
  originalDeviceId: DeviceProxyId | undefined;
}

@userActionClass('9f594bee-fd2d-4c78-9665-3d8bb6ae00cf', 'Set primary device')
export class SetPrimaryDeviceAction extends RecordingUserActionV2<RecordingOfDevices, SetPrimaryDeviceInputs> {
  static schema = z.object({ deviceId: DeviceProxyIdSchema, originalDeviceId: DeviceProxyIdSchema.optional() });
  deviceId = kNoDevice;
  originalDeviceId: DeviceProxyId | undefined;

  getActionType(): ActionType {
    return ActionType.Recording;
  }
  getDescriptions() {
    return { short: 'Set primary device', long: describePosition(this.getRecording(), this.deviceId) };
  }
  override get blockUndoRedo() {
    return whyDeviceSetMustStay(this.recording, this);
  }

  do(): Promise<void> {
    return changeDevices(this.getRecording(), devices => devices.setPrimaryDevice(this.deviceId));
  }
  async undo(): Promise<void> {
    const { originalDeviceId } = this;
    if (!originalDeviceId) return;
    await changeDevices(this.getRecording(), devices => devices.setPrimaryDevice(originalDeviceId));
  }
}

/**
 * Moves a device to other hardware and remembers what that did to its settings. The record is made
 * in the first run and handed back on redo, and in reversed form on undo, so that settings do not
 * have to be worked out anew from whatever hardware is there.
 */
@persistableUserAction('SetPhysicalDeviceAction')
export class SetPhysicalDeviceAction extends RecordingUserAction<
  RecordingOfDevices,
  { deviceId: DeviceProxyId; newHardware: DeviceDescriptor }
> {
  @serializable(object(DeviceProxyIdSchemaV1)) accessor deviceId = kNoDevice;
  @serializable(objectOrRef()) accessor newHardware = new PersistablePhysicalDeviceDescriptor();
  @serializable(objectOrRef()) accessor originalHardware = new PersistablePhysicalDeviceDescriptor();
  /** What the hardware made of the settings, as JSON. Absent in actions stored before this was noted. */
  @serializable accessor settingsChanges: string | undefined;
  @serializable accessor signalNames: string | undefined;

  /**
   * Turns the descriptor into its storable form, which is why the inputs are not passed on to the
   * base class. The original hardware is not noted here but in do().
   */
  override storeInputs({ deviceId, newHardware }: { deviceId: DeviceProxyId; newHardware: DeviceDescriptor }): void {
    this.deviceId = deviceId;
    this.newHardware = PersistablePhysicalDeviceDescriptor.create(newHardware);
  }
  getActionType(): ActionType {
    return ActionType.Recording;
  }
  getDescriptions() {
    const recording = this.getRecording();
    const device = indexToEnglish(positionOf(recording, this.deviceId));
    return { short: 'Set hardware for device', long: `${device} to ${this.newHardware} for '${recording.name}'` };
  }
  override get blockUndoRedo() {
    return whyDeviceSetMustStay(this.recording, this);
  }

  do(): Promise<void> {
    return changeDevicesWithNames(this, 'do', devices => {
      const { lastUsedPhysicalDeviceInfo } = devices.proxyFromId(this.deviceId);
      // Has to be read before the switch, which replaces the hardware that the proxy last used.
      this.originalHardware = PersistablePhysicalDeviceDescriptor.fromInfo(lastUsedPhysicalDeviceInfo);
      const changes = devices.switchHardwareForDevice(this.deviceId, this.newHardware.toDescriptor(), this.changes);
      // In the first run the known changes are empty and the result is stored. Later runs pass the
      // stored ones in, and ??= keeps them from being overwritten by a result from different
      // circumstances.
      this.settingsChanges ??= JSON.stringify(changes);
    });
  }
  undo(): Promise<void> {
    return changeDevicesWithNames(this, 'undo', devices => {
      // The changes swap direction with the hardware. If another device gave up its hardware in
      // do(), its change is in the list too, and its settings are restored by the same call.
      const changes = this.changes.map(reversed);
      devices.switchHardwareForDevice(this.deviceId, this.originalHardware.toDescriptor(), changes);
    });
  }

  /**
   * Parsed afresh on each call, so a caller may alter what it gets. An action without a record
   * gives an empty list, and the switch then relies on the settings as the engine fits them.
   */
  private get changes(): SettingsChange[] {
    return this.settingsChanges === undefined ? [] : JSON.parse(this.settingsChanges);
  }
}
