/** What the settings panel shows of a device or an input: only to be read, or to be edited on a copy that samples. */
import { type SettingRecord, ticksPerSecOf } from 'engine/devices/settings-tree';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceSettingsDescriptor } from 'libs/device-manager/device-manager-interfaces';
import { actionBound, observable, observableRef } from 'mobx';
import { calculateSuitableInitialTicksPerPixel, SignalDataPreviewModel } from './components/signal-data-preview-model';
import {
  type DeviceSettingsAccess,
  type DeviceUIArea,
  isDeviceUISignalPreview,
  type MakeUIArea,
} from './device-ui-elements';
import { deviceStreamSettingsToHierarchy, pathOfSetting } from './settings-hierarchy';

/**
 * describeArea falls back to these two sizes through `||`, so a size of 0 counts as no wish just
 * as an absent one does. An area that asks for 500 by 0 makes the container resize to 500 by 250.
 */
export const kDefaultDesiredWidth = 370;
export const kDefaultDesiredHeight = 250;

/** Whoever shows the panel. */
export interface PanelContainer {
  readonly layout?: { resize(width: number, height: number): unknown };
}

export interface ViewDependencies {
  settingsAccess: DeviceSettingsAccess;
  descriptor: DeviceSettingsDescriptor;
  container: PanelContainer | undefined;
  dataset: Dataset;
  deviceManager: DeviceManager;
  makeUIArea: MakeUIArea;
}

/**
 * Keeps the order of the area's elements, on which refreshView relies to hand old previews to new
 * elements.
 */
const getPreviews = ({ elements }: DeviceUIArea) => elements.filter(isDeviceUISignalPreview);

/**
 * Throws before the container is resized when there is nothing to show, so a failed description
 * leaves the panel's size as it was.
 */
function describeArea(deps: ViewDependencies): DeviceUIArea {
  const area = deps.makeUIArea(deps.deviceManager, deps.descriptor, deps.settingsAccess);
  if (!area) throw new Error('There are no settings that could be shown for this device');
  deps.container?.layout?.resize(
    area.desiredWidthPixels || kDefaultDesiredWidth,
    area.desiredHeightPixels || kDefaultDesiredHeight,
  );
  return area;
}

/**
 * For the first description of a panel only: it makes the previews and points them at their
 * signal. refreshView goes through describeArea instead, because the previews already exist by
 * then.
 */
export function createView(deps: ViewDependencies): DeviceUIArea {
  const { dataset, deviceManager, descriptor } = deps;
  const area = describeArea(deps);
  // All inputs share the clock of the quickest.
  const samplingRate = deviceManager.settings.map(ticksPerSecOf).unwrapOr(1000);
  for (const element of getPreviews(area)) {
    // A preview that the area brought along is kept; only a missing one is made.
    element.preview ??= new SignalDataPreviewModel(dataset, deviceManager);
    // Only a stream descriptor has the stream index that showSignal needs. For other types the
    // previews exist but are given no signal here.
    if (descriptor.type !== 'stream') continue;
    const ticksPerPixel = calculateSuitableInitialTicksPerPixel({ samplingRate });
    element.preview.showSignal(dataset, descriptor.streamIndex, ticksPerPixel);
  }
  return area;
}

export class ReadonlyView {
  readonly readOnly: boolean = true;
  /**
   * Observed by reference: observers react when another area is assigned, not when something
   * inside the area changes.
   */
  @observableRef accessor area: DeviceUIArea;

  constructor(protected deps: ViewDependencies) {
    this.area = createView(deps);
  }

  /**
   * Read through deps each time, since EditableView replaces deps when new settings arrive.
   */
  get settingsHolder(): DeviceSettingsAccess {
    return this.deps.settingsAccess;
  }
  /**
   * Gives 0 when the area has no wish, whereas the container was then resized to the default of
   * 370.
   */
  get desiredWidthPixels(): number {
    return this.area.desiredWidthPixels ?? 0;
  }
  get desiredHeightPixels(): number {
    return this.area.desiredHeightPixels ?? 0;
  }

  dispose(): void {
    for (const { preview } of getPreviews(this.area)) preview?.dispose();
  }
  /**
   * Leaves the device manager alone; EditableView overrides this to end sampling and dispose of
   * the manager as well.
   */
  async disposeAsync(): Promise<void> {
    this.dispose();
  }
}

export class EditableView extends ReadonlyView {
  override readonly readOnly = false;
  /** The setting that was changed last, until the device has answered. */
  @observable accessor inProgressSettingChangeName: string | undefined;
  /** Ends what the entering began. Later descriptions of the same panel know nothing of that. */
  private exit: (() => Promise<unknown>) | undefined;

  /**
   * The area is captured because refreshView may replace it before the panel is left, and the exit
   * must go to the one that was entered. exit is set before the wait, so leaving during a slow
   * entry first lets the entry end and then runs onDidExitDeviceUI, even if the entry was
   * rejected.
   */
  async onWillEnterDeviceUI(): Promise<void> {
    const { area } = this;
    const entering = Promise.resolve(area.onWillEnterDeviceUI?.());
    this.exit = async () => {
      await entering.catch(() => {}); // whoever waits for it hears of that
      await area.onDidExitDeviceUI?.();
    };
    await entering;
  }

  /**
   * deps must be replaced before the refresh, which describes the area from them. A new object is
   * made so that the one the creator passed in stays unchanged.
   */
  @actionBound onNewDeviceManagerSettings(settingsAccess: DeviceSettingsAccess): void {
    this.inProgressSettingChangeName = undefined;
    this.deps = { ...this.deps, settingsAccess };
    this.refreshView();
  }

  /** Describes the panel anew. Previews have seen much by now, and stay. */
  @actionBound refreshView(): void {
    // Elements without a preview stay in the list as undefined, so that positions still agree.
    // From [A, undefined, C] the first new element gets A, the second keeps what it has and the
    // third gets C.
    const previews = getPreviews(this.area).map(({ preview }) => preview);
    const area = describeArea(this.deps);
    for (const element of getPreviews(area)) {
      const preview = previews.shift();
      if (preview) element.preview = preview;
    }
    // Assigned last, so observers first see the new area with its previews in place, and the old
    // area stays if describing fails.
    this.area = area;
  }

  /**
   * Looks the path up in the settings as they are now, since the record comes from a description
   * that may be older. A setting that is gone throws before anything is marked as in progress or
   * written.
   */
  @actionBound onDidSettingChange(setting: SettingRecord, newValue: unknown, newDisplay?: string): void {
    const { settingsAccess, descriptor } = this.deps;
    const settings = settingsAccess.access(descriptor).unwrapOrUndefined()?.sys;
    const path = settings && pathOfSetting(deviceStreamSettingsToHierarchy(settings), setting);
    if (!path) throw new Error(`The device has no setting "${setting.settingName}" any more`);
    // Set before the update is sent, so that an answer arriving during that call can still clear
    // it.
    this.inProgressSettingChangeName = setting.settingName;
    settingsAccess.uaUpdateSetting(descriptor, path, newValue, newDisplay);
  }

  /** For owners whose device manager goes on after the panel. */
  async leave(): Promise<void> {
    await this.exit?.();
    this.dispose();
  }

  override async disposeAsync(): Promise<void> {
    // The order matters: the area's exit runs while the device manager still exists, then sampling
    // stops, and only then is the manager disposed of.
    const { deviceManager } = this.deps;
    await this.leave();
    if (deviceManager.isSampling) await deviceManager.setSampling(false);
    await deviceManager.dispose();
  }
}

/**
 * Goes by the method that ReadonlyView lacks, not by the class. The optional chaining makes null
 * and undefined give false.
 */
export const isEditableDeviceSettingsView = (object: unknown): object is EditableView =>
  typeof (object as Partial<EditableView> | undefined)?.onDidSettingChange === 'function';
