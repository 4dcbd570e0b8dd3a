/*
 * Finds the settings of the device input behind one recorded signal and sends changes to them. The
 * path into the device manager's settings tree is looked up when it is needed and kept until an
 * event of the manager or a newly loaded manager makes it invalid. Reading follows this path,
 * while changes go through a queue that depends on it. Edits by the user pass a handler first,
 * which makes them actions of the recording or, in a preview, keeps them on cloned devices. init
 * or onZorbelLoadComplete must come before use, and dispose at the end.
 */
import { atPath } from 'engine/devices/settings-tree';
import { CloneDevManFlags } from 'engine/protocol/enums';
import type { DeviceProxyId } from 'engine/protocol/types';
import { isEventSource, type ModelEvent } from 'libs/event-listeners/event-listeners';
import { runUserAction } from 'libs/undohistory/index';
import { tempUndoHistoryIsActive } from 'libs/undohistory/undo-history-access';
import { assert } from 'libs/utility/assert';
import { type Maybe, maybe, None } from 'libs/utility/maybe';
import { ChangesQueue } from 'libs/varn-effects/changes-queue';
import { observableRef, runInAction } from 'mobx';
import type { Dataset } from './dataset';
import type { RecordingDeviceManager, RecordingDeviceProxy } from './recording-device-manager';
import { requireRecordingOfDataset } from './recording-lookup';
import { type DeviceStreamSettings, getStreamSettingsLinks, type UpdateSettingInputs } from './stream-settings-links';

type UserActionHandler = (type: 'update-setting', inputs: UpdateSettingInputs) => void;

/** After these the stream's settings may stand elsewhere in the tree, or nowhere. */
const kEventsThatMovePaths = ['device manager settings arrived', 'hardware might have changed'];

/**
 * The way from a recorded signal to the settings of the device input that feeds it. Changes made while the engine has not said
 * where these settings stand wait until it has.
 */
export class SignalDeviceSettings {
  /** Of the signal among the recorded ones. */
  index = 0;
  dataset: Dataset | undefined;
  @observableRef private accessor manager: RecordingDeviceManager | undefined;
  /** Begins with ".deviceClasses". */
  private streamPath: string | undefined;
  private readonly changes = new ChangesQueue(() => this.streamPath !== undefined);
  /**
   * Can be made before init has set the dataset, because the handler reads it from the holder only
   * when a change comes in.
   */
  private handleUserActions: UserActionHandler = makeUserActionsHandler(this);

  /**
   * An arrow function in a field, so that register and unregister get the same function and this
   * stays bound.
   */
  private readonly onDeviceManagerEvent = ({ type }: ModelEvent) => {
    if (kEventsThatMovePaths.includes(type)) this.invalidatePathToSettings();
  };

  init(deviceManager: RecordingDeviceManager, index: number, dataset: Dataset): void {
    // Leaves the previous manager before the field is overwritten. Otherwise its events would
    // still invalidate the path of the new one.
    this.dispose();
    this.manager = deviceManager;
    this.index = index;
    this.dataset = dataset;
    if (isEventSource(deviceManager)) deviceManager.register(this.onDeviceManagerEvent);
  }

  onZorbelLoadComplete(deviceManager: RecordingDeviceManager, index: number, dataset: Dataset): void {
    this.init(deviceManager, index, dataset);
    this.invalidatePathToSettings();
  }

  dispose(): void {
    if (isEventSource(this.manager)) this.manager.unregister(this.onDeviceManagerEvent);
  }

  setUserActionHandler(handler: UserActionHandler): void {
    this.handleUserActions = handler;
  }

  // The device

  get deviceManager(): Maybe<RecordingDeviceManager> {
    return maybe(this.manager);
  }
  /** Absent for a moment when it was removed from the recording. */
  get device(): RecordingDeviceProxy | undefined {
    // findDevice gives -1 when no proxy has the signal, and the element at -1 is undefined.
    return this.manager?.deviceProxies[this.findDevice()];
  }
  get deviceName(): string {
    return this.device?.displayName ?? 'No device';
  }
  get deviceId(): DeviceProxyId | undefined {
    return this.device?.id;
  }
  get deviceIndex(): number {
    // Without a manager the index is 0, but a manager that has no device for the signal fails the
    // assertion.
    if (!this.manager) return 0;
    const index = this.findDevice();
    assert(index >= 0, 'Failed to find a device proxy that includes our channel index');
    return index;
  }
  private findDevice(): number {
    return this.manager?.deviceProxies.findIndex(proxy => proxy.recordedSignalIndices.includes(this.index)) ?? -1;
  }

  get samplingEnabled(): boolean {
    const dataset = this.manager?.dataset.unwrapOrUndefined();
    const signal = dataset?.signals.ofInput(this.index);
    return signal !== undefined && dataset?.signalWillSample(signal.id) === true;
  }

  // Reading

  /** None when no device feeds the signal. */
  get settingsSys(): Maybe<object> {
    // Reading can have an effect: when the path is found here, the waiting changes are applied.
    this.updatePathToSettings();
    return this.streamPath === undefined ? None() : this.setting(this.streamPath);
  }
  access(_descriptor?: unknown): Maybe<DeviceStreamSettings> {
    return this.settingsSys.map(settings => getStreamSettingsLinks().makeStreamSettings(this, settings));
  }
  get isValid(): boolean {
    return this.settingsSys.isSome;
  }
  get active(): boolean {
    return this.isValid;
  }

  setting(settingPath: string): Maybe<object> {
    const settings = this.manager?.settings.unwrapOrUndefined();
    return maybe(settings && atPath(settings, settingPath)) as Maybe<object>;
  }

  /** The relative path begins with a point. */
  streamSettingPath(settingPathRelChannel: string): string {
    this.updatePathToSettings();
    // A relative path is of no use without the stream's own, so this throws where settingsSys
    // gives None.
    if (this.streamPath === undefined) throw new Error();
    return this.streamPath + settingPathRelChannel;
  }

  invalidatePathToSettings(): void {
    this.streamPath = undefined;
  }

  updatePathToSettings(): void {
    if (this.streamPath !== undefined || !this.manager) return;
    const info = { path: '' };
    // The manager writes the path into info. When it has no settings for the signal, streamPath
    // stays undefined and the next call asks again.
    if (this.manager.recordedSignalSettings(this.index, info).isNone) return;
    // Set before the queue is applied, because the queue's condition reads it. The point in front
    // makes 'deviceClasses' into '.deviceClasses'.
    this.streamPath = `.${info.path}`;
    runInAction(() => this.changes.apply());
  }

  // Changing

  uaUpdateSetting(descriptor: unknown, settingPath: string, newValue: unknown): void {
    // The setting path is relative to the stream here, and the handler gets the full one. An empty
    // stream name also becomes 'Input'.
    const { sys } = this.access(descriptor).unwrap();
    this.handleUserActions('update-setting', {
      settingPath: this.streamSettingPath(settingPath),
      newValue,
      signalOrDeviceDisplayName: (sys as { streamName?: string }).streamName || 'Input',
      newDisplay: undefined,
    });
  }

  /** Without an action. Without a value the devices only hear that something changed. */
  updateSetting(settingPath: string, newValue: unknown): void {
    // Looks for the path first, so that the change need not wait when the settings can already be
    // found.
    this.updatePathToSettings();
    this.changes.add(() =>
      this.deviceManager.assertMap(deviceManager => {
        // Expects the full path. Only undefined counts as no value: false is sent as 'false' and 0
        // as '0'.
        if (newValue !== undefined) deviceManager.sys.setSetting(`${settingPath}.value`, String(newValue));
        deviceManager.onDeviceSettingChanged();
      }),
    );
  }

  /** Replaces all settings of the device. */
  updateSettings(settings: object): void {
    this.updatePathToSettings();
    this.changes.add(() =>
      this.deviceManager.assertMap(deviceManager => {
        // The device is looked up when the change is applied, not when it is queued. Without a
        // device by then, nothing is sent.
        const { deviceId } = this;
        if (deviceId) deviceManager.setProxySettings(deviceId, JSON.stringify(settings));
      }),
    );
  }

  /** The same settings on devices and a dataset of their own, to be tried out without touching the recording. */
  cloneForPreviewSampling() {
    const origin = this.deviceManager.unwrap();
    const originDataset = origin.dataset.unwrap();
    const deviceManager = origin.clone(CloneDevManFlags.kNoTrigger | CloneDevManFlags.kForPreview);
    const dataset = originDataset.clone({ copyData: false, deviceManager });
    const settingsAccess = new SignalDeviceSettings();
    // Has to replace the default handler, which would look for a recording that belongs to the
    // cloned dataset.
    settingsAccess.setUserActionHandler(makePreviewUserActionsHandler(settingsAccess));
    settingsAccess.onZorbelLoadComplete(deviceManager, this.index, dataset);
    const dispose = async () => {
      // Sampling stops first and the pending effects of both clones are completed before either is
      // disposed of.
      await deviceManager.setSampling(false);
      settingsAccess.dispose();
      await deviceManager.completeEffects();
      await dataset.completeEffects();
      await deviceManager.dispose();
      dataset.dispose();
    };
    return { settingsAccess, deviceManager, dispose };
  }
}

/** Changes become actions of the recording. */
export function makeUserActionsHandler(holder: SignalDeviceSettings): UserActionHandler {
  return (_type, inputs) => {
    const errorText = 'Unable to find recording in uaUpdateSettings';
    if (!holder.dataset) throw new Error(errorText);
    const recording = requireRecordingOfDataset(holder.dataset, errorText);
    runUserAction(() => getStreamSettingsLinks().makeUpdateAction(recording, inputs));
  };
}

/** What is tried out in a dialog is undone there, and nowhere else. */
const makePreviewUserActionsHandler =
  (holder: SignalDeviceSettings): UserActionHandler =>
  (_type, inputs) => {
    const { dataset } = holder;
    const { makePreviewAction } = getStreamSettingsLinks();
    // Without a temporary history or a preview action, the value goes straight to the cloned
    // devices and cannot be undone.
    if (dataset && makePreviewAction && tempUndoHistoryIsActive()) {
      void runUserAction(() => makePreviewAction(dataset, inputs));
    } else holder.updateSetting(inputs.settingPath, inputs.newValue);
  };
