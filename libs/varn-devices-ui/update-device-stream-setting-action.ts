/*
 * Makes and takes back one change of a setting on the device manager that the preview's dataset
 * refers to. The constructor asks describeChange for the old value and the display texts while the
 * settings are still unchanged, so an action has to be built before its change is written. After
 * that do and undo write the new or the old value to the same path, for the same kind of input.
 * The manager is not stored but fetched from the dataset at each use.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { UpdateSettingInputs } from 'libs/chart-dataset/stream-settings-links';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { whyDevicesMustStay } from 'libs/device-manager/device-manager-util';
import { ActionType, UserAction } from 'libs/undohistory/index';
import { isSameAction } from 'libs/undohistory/owned-actions';
import { requireExists } from 'libs/utility/assert';
import { describeChange, keyOfPath, type SettingChange, type SettingValue } from './setting-change';

/** A change of one setting in a preview. It lasts as long as the history of the dialog that shows the preview. */
export class UpdateDeviceStreamSettingAction extends UserAction implements SettingChange {
  readonly settingPath: string;
  readonly newValue: SettingValue;
  readonly signalOrDeviceDisplayName: string;
  readonly settingName: string;
  /**
   * Taken once at construction; undo writes exactly this value, whatever was set in between.
   */
  readonly original: SettingValue;
  readonly originalDisplay: string;
  readonly newDisplay: string;
  readonly isToggle: boolean;
  readonly inputKind: string | undefined;

  constructor(
    private readonly dataset: Dataset,
    { settingPath, newValue, newDisplay, signalOrDeviceDisplayName }: UpdateSettingInputs,
  ) {
    super();
    this.settingPath = settingPath;
    this.newValue = newValue as SettingValue;
    this.signalOrDeviceDisplayName = signalOrDeviceDisplayName;
    // The getter already works here, because the dataset parameter property is assigned directly
    // after super().
    const settings = this.deviceManager.settings.unwrapOrUndefined();
    const change = describeChange(settings, settingPath, newValue, newDisplay);
    this.settingName = change.settingName;
    this.original = change.original;
    this.originalDisplay = change.originalDisplay;
    this.newDisplay = change.newDisplay;
    this.isToggle = change.isToggle;
    this.inputKind = change.inputKind;
    // Stays at the end, since getDescriptions reads the name and display texts assigned above.
    this.actionType = this.getActionType();
    this.updateDescriptions();
  }

  /** By which the encoding of a switch is known. */
  get settingKey(): string {
    return keyOfPath(this.settingPath);
  }

  getActionType(): ActionType {
    return ActionType.Recording;
  }
  getDescriptions() {
    // With "1 V" before and "2 V" after, the long text for Input 1 is "to 2 V on Input 1". Without
    // an original display it is just "on Input 1".
    const to = this.originalDisplay ? `to ${this.newDisplay} ` : '';
    return { short: `Set ${this.settingName}`, long: `${to}on ${this.signalOrDeviceDisplayName}` };
  }
  override get blockUndoRedo() {
    return whyDevicesMustStay();
  }
  isAMatch(other: unknown): boolean {
    return isSameAction(this, other);
  }

  do(): void {
    this.deviceManager.updateSetting(this.settingPath, this.newValue, this.inputKind);
  }
  undo(): void {
    this.deviceManager.updateSetting(this.settingPath, this.original, this.inputKind);
  }

  /**
   * Throws when the dataset has no device manager, so building the action fails too, not only do
   * and undo.
   */
  private get deviceManager(): DeviceManager {
    return requireExists(this.dataset.deviceManagerRef, 'The preview has no devices') as DeviceManager;
  }
}
