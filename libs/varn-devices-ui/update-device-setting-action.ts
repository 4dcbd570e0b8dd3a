import type { UpdateSettingInputs } from 'libs/chart-dataset/stream-settings-links';
import type { RecordingOfDevices } from 'libs/device-manager/device-manager-interfaces';
import { handleResumeSuspend, whyDevicesMustStay } from 'libs/device-manager/device-manager-util';
import { serializable } from 'libs/serialiser/serializable';
import { ActionType, persistableUserAction, RecordingUserAction } from 'libs/undohistory/index';
import { describeChange, type SettingValue } from './setting-change';

/**
 * A change of one setting of a device, or of one of its inputs. The setting is known by its path in the tree of all settings.
 * Whoever gives one signal a rate has chosen individual rates: else the next opening would give all the same one again.
 */
@persistableUserAction('UpdateDeviceSettingAction')
export class UpdateDeviceSettingAction extends RecordingUserAction<RecordingOfDevices, UpdateSettingInputs> {
  @serializable accessor original: SettingValue = '';
  @serializable accessor originalDisplay = '';
  @serializable accessor settingName = '';
  @serializable accessor settingPath = '';
  @serializable accessor newValue: SettingValue = '';
  @serializable accessor newDisplay: string | undefined;
  @serializable accessor signalOrDeviceDisplayName = '';
  /** The input for which the value was chosen. Absent in actions stored before this was noted. */
  @serializable accessor inputKind: string | undefined;
  /** For the rate of a signal. Absent in actions stored before this was noted. */
  @serializable accessor wasMultiRate: boolean | undefined;

  override storeInputs({ settingPath, newValue, newDisplay, signalOrDeviceDisplayName }: UpdateSettingInputs): void {
    this.settingPath = settingPath;
    this.newValue = newValue as SettingValue;
    this.signalOrDeviceDisplayName = signalOrDeviceDisplayName;
    const { settings, multiRate } = this.getRecording().deviceManager;
    if (settingPath.endsWith('.samplesPerSec')) this.wasMultiRate = multiRate;
    const change = describeChange(settings.unwrapOrUndefined(), settingPath, newValue, newDisplay);
    this.original = change.original;
    this.originalDisplay = change.originalDisplay;
    this.newDisplay = change.newDisplay;
    this.settingName = change.settingName;
    this.inputKind = change.inputKind;
  }

  getActionType() {
    return ActionType.Recording;
  }
  getDescriptions() {
    const to = this.originalDisplay ? `to ${this.newDisplay} ` : '';
    return { short: `Set ${this.settingName}`, long: `${to}on ${this.signalOrDeviceDisplayName}` };
  }
  /** The recording may also sample while the chart shows another one. */
  override get blockUndoRedo() {
    return whyDevicesMustStay(this.recording);
  }

  do(): Promise<void> | undefined {
    return this.write(this.newValue, true);
  }
  undo(): Promise<void> | undefined {
    return this.write(this.original, this.wasMultiRate);
  }

  private write(value: SettingValue, isMultiRate: boolean | undefined): Promise<void> | undefined {
    const recording = this.getRecording();
    const update = () => {
      const { deviceManager } = recording;
      if (this.wasMultiRate !== undefined) deviceManager.applyMultiRate(isMultiRate ?? false);
      deviceManager.updateSetting(this.settingPath, value, this.inputKind);
    };
    if (recording.deviceManager.status === 'uninitialized') return handleResumeSuspend(recording, update);
    update();
    return undefined;
  }
}
