/*
 * Holds an observable copy of what the engine knows about one device of a recording and passes
 * requests on to the engine's object, `sys`. A refresh replaces the copy as a whole, and choosing
 * other hardware ends in one. Alerts take a path of their own: flags go to a state kept for each
 * output, which calls back to show a notification, and the commands offered for stopped outputs
 * clear state and notification once the engine has accepted them. The proxy owns the wrappers of
 * compatible hardware and disposes of them, but releases `sys` only when told to.
 */
import { S2StimulatorStartMode, StimulatorStartMode, TMessageSeverity, TOutputType } from 'engine/protocol/enums';
import type { DeviceProxySys, OutputCapabilities, PhysicalDeviceInfo, ReportedPath } from 'engine/protocol/types';
import { kDismiss, kReEnableStoppedOutputs } from 'libs/localisation/common-text-constants';
import { requireExists } from 'libs/utility/assert';
import { type Maybe, maybe } from 'libs/utility/maybe';
import {
  type DeviceDescriptor,
  descriptorsMatch,
  PhysicalDeviceInfoModel,
} from 'libs/varn-devices/physical-device-info';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { settle } from 'libs/zorbel/settle';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';
import { observable, observableRef, runInAction } from 'mobx';
import { IOutputAlert } from './device-manager-interfaces';
import {
  type DeviceOutputAlertMessage,
  getAlertMessagesForDevice,
  getDeviceOutputAlertMessage,
  kReenableCommandId,
} from './device-output-alerts';
import { PhysicalDevice } from './physical-device';
import { RuntimeOutputState } from './runtime-output-state';

/**
 * Something the user can start for one output. `execute` takes no arguments because the output is
 * already bound into it.
 */
export interface DeviceCommand {
  id: string;
  icon: string;
  title: string;
  disabled: boolean;
  execute(): void;
}

/** Errors that replace the warning before them. */
const kAlertErrorToWarning: Partial<Record<IOutputAlert, IOutputAlert>> = {
  [IOutputAlert.kOverTempError]: IOutputAlert.kOverTempWarning,
  [IOutputAlert.kOverCurrentError]: IOutputAlert.kOverCurrentWarning,
};

/**
 * One device of a recording: it has its settings, signals and identity while the hardware behind it comes and goes. What it
 * shows is as the engine had it at the last refresh.
 */
export class DeviceProxy {
  /**
   * Can be undefined after a refresh, hence the two getters below: `id` throws then, `maybeId`
   * does not.
   */
  @observableRef private accessor _id: DeviceProxyId | undefined;
  @observable accessor displayName = '';
  @observable accessor enabled = true;
  @observable accessor isPrimary = false;
  /** A panel samples with the hardware while the user sets it up. It is free again as soon as the panel closes. */
  @observable accessor isLentToPreview = false;
  /** The places of its signals among all recorded ones. */
  @observableRef accessor recordedSignalIndices: readonly number[] = [];
  /** Absent while the hardware is switched off or missing. */
  @observableRef accessor physicalDevice: PhysicalDevice | undefined;
  /** Kept while the hardware is absent. */
  @observableRef accessor lastUsedPhysicalDeviceInfo: PhysicalDeviceInfo;
  /**
   * Owned by this proxy. The wrappers are disposed of at each refresh, so nobody should hold on to
   * one beyond that.
   */
  @observableRef accessor compatibleDevices: readonly PhysicalDevice[] = [];
  /** By output. */
  readonly runtimeOutputStates = observable.map<number, RuntimeOutputState>(undefined, { deep: false });
  /**
   * A plain field: MobX observers do not run again when the path changes.
   */
  settingsInfo: ReportedPath = { path: '' };

  /**
   * `getRecordingId` is a function so that the id is asked for anew each time an alert is shown or
   * cleared.
   */
  constructor(
    readonly sys: DeviceProxySys,
    /** Nothing in a preview. */
    readonly getRecordingId: () => string | undefined,
  ) {
    this.lastUsedPhysicalDeviceInfo = sys.getPhysicalDeviceInfo();
    this.refreshFromZorbel();
  }

  refreshFromZorbel(): void {
    const { sys } = this;
    // One action for all the fields, so observers react once and do not see the new name beside
    // the old hardware.
    runInAction(() => {
      this.recordedSignalIndices = sys.getRecordedSignals();
      this.displayName = sys.getDisplayName();
      this.enabled = sys.isEnabled();
      this.isPrimary = sys.isAPrimaryDevice();
      this._id = sys.getDeviceProxyId();
      const physicalDevice = sys.getPhysicalDevice();
      // Each refresh makes a new wrapper, even for the same hardware, so compare devices by their
      // info and not by reference. Without hardware the field becomes undefined.
      this.physicalDevice = physicalDevice && new PhysicalDevice(physicalDevice);
      this.lastUsedPhysicalDeviceInfo = sys.getPhysicalDeviceInfo();
      this.refreshCompatibleDevices();
    });
  }

  /** A device whose plug-in is missing is still listed; nothing else can take its place. */
  refreshCompatibleDevices(): void {
    // Comes first so that a failure below leaves an empty list and not wrappers of an earlier
    // state. Both callers run this inside an action, since it assigns an observable field.
    this.releaseCompatibleDevices();
    try {
      this.compatibleDevices = this.sys.getCompatibleDevices().map(device => new PhysicalDevice(device));
    } catch (error) {
      console.warn(`No hardware can be chosen for ${this.displayName}: ${(error as Error).message}`);
    }
  }

  /**
   * Can be called repeatedly: the list is emptied after the disposal, so a second call finds
   * nothing to dispose of.
   */
  releaseCompatibleDevices(): void {
    for (const device of this.compatibleDevices) device.dispose();
    this.compatibleDevices = [];
  }

  /** The engine's object is left alone: others may still speak to it. */
  dispose(releaseSys = false): void {
    if (releaseSys) this.sys.release();
    runInAction(() => this.releaseCompatibleDevices());
  }

  // Identity and state

  get id(): DeviceProxyId {
    return requireExists(this._id, `The device ${this.displayName} has no id`);
  }
  get maybeId(): Maybe<DeviceProxyId> {
    return maybe(this._id);
  }
  get isAPrimaryDevice(): boolean {
    return this.isPrimary;
  }
  /**
   * Hardware lent to a preview counts as not sampling: `info.isSampling` true with
   * `isLentToPreview` true gives false, so the preview's own sampling does not make the device
   * look busy. The changed flag goes into a copy, and `info` keeps its value.
   */
  get canSample(): boolean {
    const { physicalDevice, isLentToPreview } = this;
    if (!physicalDevice) return false;
    const { info } = physicalDevice;
    const isSampling = info.isSampling && !isLentToPreview;
    return new PhysicalDeviceInfoModel({ ...info, isSampling }).readyForSampling();
  }

  /** Begins with ".deviceClasses". */
  get pathToDeviceSettings(): string {
    // The stored path has no leading dot. Until `updateSettingsPath` has filled it in, the result
    // is just ".".
    return `.${this.settingsInfo.path}`;
  }
  /**
   * `fillIn` must write into the object it is given, as its return value is ignored. Starting from
   * a new object means that a path left unwritten is empty and not the former one.
   */
  updateSettingsPath(fillIn: (info: ReportedPath) => unknown): void {
    this.settingsInfo = { path: '' };
    fillIn(this.settingsInfo);
  }

  /** Gives the device this hardware when it is there; else nothing has changed. */
  updateHardware(hardware: DeviceDescriptor): boolean {
    // Searches a fresh list, so hardware plugged in since the last refresh can be found.
    runInAction(() => this.refreshCompatibleDevices());
    const device = this.compatibleDevices.find(({ info }) => descriptorsMatch(info, hardware));
    try {
      if (device) this.sys.setPhysicalDevice(device.sys);
    } catch (error) {
      console.warn(error);
      return false;
    } finally {
      // Runs on all three ways out: set, not found and refused by the engine. The fields then show
      // what the engine really has. It also disposes of the wrapper in `device`, which is why the
      // last line only compares it with undefined.
      this.refreshFromZorbel();
    }
    return device !== undefined;
  }

  /** Runs a function of the device's own script, or only finds out whether there is one. */
  callFunction(name: string, jsonArgument: string, checkExistsOnly?: boolean): Promise<string> {
    // The engine answers through the callback `done`, which `settle` turns into a promise.
    return settle(done => this.sys.callFunction(name, jsonArgument, done, checkExistsOnly));
  }

  // Stimulator outputs, counted from 0

  get outputIndices(): number[] {
    // Counts by the hardware last used, so outputs keep their indices while it is unplugged: 2
    // analog outputs give [0, 1], none give [].
    return Array.from({ length: this.lastUsedPhysicalDeviceInfo.numAnalogOutputs }, (_, index) => index);
  }

  /** Throws while devices are searched and on a device error. */
  getStimulatorOutputCapabilities(outputIndex: number, internalIsoStim: boolean): OutputCapabilities {
    return this.sys.getStimulatorOutputCapabilities(outputIndex, internalIsoStim);
  }
  hasInternalIsoStim(outputIndex: number): boolean {
    return this.sys.hasInternalIsoStim(outputIndex);
  }
  canSetStimOutputMode(...args: Parameters<DeviceProxySys['canSetStimOutputMode']>): boolean {
    return this.sys.canSetStimOutputMode(...args);
  }
  setStimOutputMode(...args: Parameters<DeviceProxySys['setStimOutputMode']>): void {
    this.sys.setStimOutputMode(...args);
  }
  prepareToReconnectOutput(outputIndex: number): void {
    this.sys.prepareToReconnectOutput(outputIndex);
  }
  canSetStimOutputRangeIndex(outputIndex: number, rangeIndex: number): boolean {
    return this.sys.canSetStimOutputRangeIndex(outputIndex, rangeIndex);
  }
  setStimOutputRangeIndex(outputIndex: number, rangeIndex: number): void {
    this.sys.setStimOutputRangeIndex(outputIndex, rangeIndex);
  }
  getPrimaryDeviceProxy(): DeviceProxySys | undefined {
    return this.sys.getPrimaryDeviceProxy();
  }

  /**
   * A numeric enum maps its numbers back to names, so a number without a name is one this code
   * does not know. It is reported as undefined, just like no mode at all.
   */
  getStimulatorStartMode(): StimulatorStartMode | undefined {
    const mode = this.sys.getStimulatorStartMode();
    return mode !== undefined && StimulatorStartMode[mode] !== undefined ? mode : undefined;
  }
  setStimulatorStartMode(mode: StimulatorStartMode): void {
    // Throws before the engine is reached. The check uses `S2StimulatorStartMode`, whereas the
    // getter above looks in `StimulatorStartMode`.
    requireExists(S2StimulatorStartMode[mode], `${mode} is no start mode of a stimulator`);
    this.sys.setStimulatorStartMode(mode);
  }

  // Alerts of outputs

  setOutputAlertInfo(event: { streamInDevice: { outputIndex: number }; alertFlags: number }): void {
    // The first event for an output creates its state. The notification is not raised here but
    // through the callback given to that state.
    this.getOrCreateRuntimeOutputState(event.streamInDevice.outputIndex).setAlertInfoFlags(event.alertFlags);
  }
  /**
   * Only reads: an output that has had no event gives an empty list, and no state is created for
   * it.
   */
  getOutputAlerts(outputIndex: number): IOutputAlert[] {
    return this.runtimeOutputStates.get(outputIndex)?.getAlerts() ?? [];
  }
  canReenableOutputUsingSoftware(outputIndex: number): boolean {
    return this.runtimeOutputStates.get(outputIndex)?.canReenableUsingSoftware() ?? false;
  }
  getDeviceOutputMessages(): DeviceOutputAlertMessage[] | undefined {
    return getAlertMessagesForDevice(this);
  }

  /**
   * An output must keep the same state from event to event, as that is where its alerts are
   * remembered. Only `clearDeviceOutputMessages` removes it, and the next event then starts
   * afresh.
   */
  getOrCreateRuntimeOutputState(outputIndex: number): RuntimeOutputState {
    const known = this.runtimeOutputStates.get(outputIndex);
    if (known) return known;
    const state = new RuntimeOutputState(alert => this.showAlert(outputIndex, alert));
    runInAction(() => this.runtimeOutputStates.set(outputIndex, state));
    return state;
  }

  /** What can be done for outputs that have stopped. */
  getCommands(outputIndexWhitelist?: readonly number[]): DeviceCommand[] {
    // Only a missing whitelist means all outputs; an empty one gives no commands, and indices the
    // device does not have are dropped. The output's state is asked before the engine, so
    // capabilities are not fetched for outputs that cannot be re-enabled anyway.
    return this.outputIndices
      .filter(outputIndex => !outputIndexWhitelist || outputIndexWhitelist.includes(outputIndex))
      .filter(
        outputIndex => this.canReenableOutputUsingSoftware(outputIndex) && this.isReenabledBySoftware(outputIndex),
      )
      .map(outputIndex => ({
        id: kReenableCommandId,
        icon: 'vki-refresh',
        title: kReEnableStoppedOutputs,
        disabled: false,
        // Holds just the index and goes through `sys` when run, so a command kept while the
        // hardware was away can still be used once it is back.
        execute: () => this.reEnableOutput(outputIndex),
      }));
  }

  /** Forgets what these outputs complained of, or all of them, and takes the messages away. */
  clearDeviceOutputMessages(outputIndices: readonly number[] = [...this.runtimeOutputStates.keys()]): void {
    const recordingId = this.getRecordingId();
    // Leaves the states alone too: without a recording nothing is forgotten.
    if (recordingId === undefined) return;
    runInAction(() => {
      // The default list is a copy of the map's keys, because the loop deletes from that map.
      for (const outputIndex of outputIndices) {
        // Has to come before the deletion: the alerts kept in the state are needed to form the ids
        // of the notifications to dismiss.
        for (const alert of this.getOutputAlerts(outputIndex)) this.dismissAlert(outputIndex, alert, recordingId);
        this.runtimeOutputStates.delete(outputIndex);
      }
    });
  }

  /**
   * The engine throws while it searches for devices or the device has an error. That counts as no,
   * so `getCommands` leaves the output out and does not fail as a whole.
   */
  private isReenabledBySoftware(outputIndex: number): boolean {
    try {
      return this.getStimulatorOutputCapabilities(outputIndex, false).type === TOutputType.RSSv1;
    } catch {
      return false;
    }
  }

  /**
   * The order matters: if the engine throws, the clearing is skipped, and the alert and its
   * command stay for another try.
   */
  private reEnableOutput(outputIndex: number): void {
    handleError(
      () => {
        this.sys.reEnableStoppedOutput(outputIndex);
        this.clearDeviceOutputMessages([outputIndex]);
      },
      {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        title: 'Re-enable stopped output failed',
        errorMessage: message =>
          `Failed to re-enable stopped output ${outputIndex} on device ${this.displayName}. Error: ${message}`,
      },
    );
  }

  /**
   * Raised for one output at a time, so two outputs stopping for the same reason give two
   * notifications, although `getDeviceOutputMessages` would join them in one message. Without a
   * recording nothing is shown.
   */
  private showAlert(outputIndex: number, alert: IOutputAlert): void {
    const recordingId = this.getRecordingId();
    if (recordingId === undefined) return;
    const {
      title,
      message,
      actionsText = [],
      executeCommand,
    } = getDeviceOutputAlertMessage(this, [outputIndex], alert);
    const replaced = kAlertErrorToWarning[alert];
    // Compared with undefined because a member of a numeric enum can be 0, which is falsy. Over
    // power has no entry in the table, so nothing is dismissed for it.
    if (replaced !== undefined) this.dismissAlert(outputIndex, replaced, recordingId);
    getNotificationsStore().showNotification(this.makeOutputAlertId(outputIndex, alert), {
      location: 'sampling',
      details: message,
      title: title || 'Sampling failed',
      severity: TMessageSeverity.kMessageError,
      metadata: recordingId,
      actions: [
        ...actionsText.map(text => ({ text, type: 'fixup' as const, performAction: executeCommand })),
        { type: 'ignore', text: kDismiss },
      ],
    });
  }

  private dismissAlert(outputIndex: number, alert: IOutputAlert, recordingId: string): void {
    // Finds the notification by the id and recording it was shown with, so both must be formed
    // exactly as in `showAlert`.
    getNotificationsStore().dismissNotifications(this.makeOutputAlertId(outputIndex, alert), recordingId);
  }

  /**
   * The device's identity is part of the id, so output 0 of one device does not dismiss the alert
   * of output 0 on another. The alert is the last part, which lets an error and its warning be
   * addressed separately. Throws when the device has no id.
   */
  private makeOutputAlertId(outputIndex: number, alert: IOutputAlert): string {
    const { className, classGuid, indexInClass } = this.id;
    return ['output alert', className, classGuid, indexInClass, outputIndex, alert].join('/');
  }
}
