import type { Dataset } from 'libs/chart-dataset/dataset';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceSettingsDescriptor } from 'libs/device-manager/device-manager-interfaces';
import { assert } from 'libs/utility/assert';
import { action, observable, observableRef } from 'mobx';
import type { DeviceSettingsAccess, MakeUIArea } from './device-ui-elements';
import { makeDeviceUIArea } from './device-ui-plugins';
import {
  EditableView,
  kDefaultDesiredHeight,
  kDefaultDesiredWidth,
  type PanelContainer,
  ReadonlyView,
  type ViewDependencies,
} from './settings-views';

export type SettingsViewType = 'initializing' | 'init editable' | 'editable' | 'read only' | 'error';

export interface SettingsViewStatus {
  showing: boolean;
  settingsEditable: boolean;
  /** The controls show what the hardware has. */
  controlsInitialized: boolean;
  error?: string | undefined;
  deps: Partial<ViewDependencies>;
}

export class DeviceStreamUIError {
  constructor(readonly reason: string) {}
  dispose(): void {}
}

type ActiveView = ReadonlyView | EditableView | DeviceStreamUIError | Record<string, never>;

const kNoSettingsText = 'The settings of this device are not available';

function getDependencies({ showing, deps }: SettingsViewStatus): ViewDependencies | undefined {
  const { settingsAccess, descriptor, dataset, deviceManager, container, makeUIArea = makeDeviceUIArea } = deps;
  if (!showing || !settingsAccess || !descriptor || !dataset || !deviceManager) return undefined;
  return { settingsAccess, descriptor, dataset, deviceManager, container, makeUIArea };
}

const hasSettings = ({ settingsAccess, descriptor }: ViewDependencies): boolean =>
  settingsAccess.access(descriptor).isSome;

export function settingsViewTypeForStatus(status: SettingsViewStatus): SettingsViewType {
  if (status.error !== undefined) return 'error';
  const deps = getDependencies(status);
  if (!deps) return 'initializing';
  if (status.settingsEditable) return status.controlsInitialized ? 'editable' : 'init editable';
  return hasSettings(deps) ? 'read only' : 'error';
}

export function settingsViewContentForStatus(status: SettingsViewStatus): ActiveView {
  if (status.error !== undefined) return new DeviceStreamUIError(status.error);
  const deps = getDependencies(status);
  if (!deps) return {};
  if (status.settingsEditable) return new EditableView(deps);
  return hasSettings(deps) ? new ReadonlyView(deps) : new DeviceStreamUIError(kNoSettingsText);
}

/**
 * How far a panel with the settings of a device has come: from a mere wait to settings that can be edited on a copy. Whoever
 * opens the panel makes the copy and tells of its progress; the copy's device manager is disposed with the panel.
 */
export class CancellableDeviceSettingsViewContent {
  @observable accessor activeType: SettingsViewType = 'initializing';
  @observableRef accessor active: ActiveView = {};
  status: SettingsViewStatus = { showing: false, settingsEditable: false, controlsInitialized: false, deps: {} };
  /** The view that the hardware was made ready for, whatever is shown by now. */
  private entered: EditableView | undefined;
  private lastWidth = kDefaultDesiredWidth;
  private lastHeight = kDefaultDesiredHeight;

  static create(): CancellableDeviceSettingsViewContent {
    return new CancellableDeviceSettingsViewContent();
  }

  show(
    dataset: Dataset,
    deviceManager: DeviceManager,
    descriptor: DeviceSettingsDescriptor,
    makeUIArea: MakeUIArea = makeDeviceUIArea,
    container?: PanelContainer,
  ): this {
    const deps = { ...this.status.deps, dataset, deviceManager, descriptor, makeUIArea, container };
    return this.update({ ...this.status, showing: true, deps });
  }

  deviceSettingsArrived(settingsAccess: DeviceSettingsAccess): this {
    return this.update({ ...this.status, deps: { ...this.status.deps, settingsAccess } });
  }
  deviceSettingChanged(settingsAccess: DeviceSettingsAccess): this {
    this.editable?.onNewDeviceManagerSettings(settingsAccess);
    return this;
  }

  /** The copy can sample: the hardware is made ready for edits, and then the user. */
  async settingsAreEditable(): Promise<this> {
    this.switchToEditableView();
    if (this.activeType === 'init editable') {
      this.entered = this.active as EditableView;
      await this.entered.onWillEnterDeviceUI();
      // The panel may have been closed meanwhile.
      if (this.status.showing) this.update({ ...this.status, controlsInitialized: true });
    } else assert(this.activeType === 'editable', `The settings are "${this.activeType}"`, { nonFatal: true });
    return this;
  }

  samplingStarted(): this {
    return this;
  }

  switchToEditableView(): this {
    const { descriptor, dataset } = this.status.deps;
    const hasSignal =
      descriptor?.type !== 'stream' || dataset?.signals.ofInput(descriptor.streamIndex ?? -1) !== undefined;
    const settingsEditable = descriptor !== undefined && dataset !== undefined && hasSignal;
    return this.update({ ...this.status, settingsEditable, error: undefined });
  }

  failed(reason: string): void {
    this.update({ ...this.status, error: reason });
  }
  closing(): void {
    this.update({ ...this.status, showing: false });
  }

  // The panel hides at once, while the hardware may take its time.

  /** For owners whose device manager goes on after the panel. */
  async leave(): Promise<void> {
    const left = this.entered?.leave();
    this.closing();
    await left;
  }
  async disposeAsync(): Promise<void> {
    const view = this.entered ?? this.active;
    const ended = 'disposeAsync' in view ? (view as ReadonlyView).disposeAsync() : undefined;
    this.closing();
    await ended;
  }

  /** An editable view stays when it gets ready: it has asked the hardware for its values. */
  @action update(status: SettingsViewStatus): this {
    const type = settingsViewTypeForStatus(status);
    if (type !== this.activeType) {
      if (type !== 'editable') {
        const next = settingsViewContentForStatus(status);
        (this.active as Partial<ReadonlyView>).dispose?.();
        this.active = next;
      }
      this.activeType = type;
    }
    this.status = status;
    return this;
  }

  get editable(): EditableView | undefined {
    return this.activeType === 'editable' ? (this.active as EditableView) : undefined;
  }
  get readonlyView(): ReadonlyView | undefined {
    return this.activeType === 'read only' ? (this.active as ReadonlyView) : undefined;
  }
  get error(): DeviceStreamUIError | undefined {
    return this.activeType === 'error' ? (this.active as DeviceStreamUIError) : undefined;
  }

  // While the panel changes what it shows, its size stays.
  get desiredWidth(): number {
    this.lastWidth = (this.active as Partial<ReadonlyView>).desiredWidthPixels || this.lastWidth;
    return this.lastWidth;
  }
  get desiredHeight(): number {
    this.lastHeight = (this.active as Partial<ReadonlyView>).desiredHeightPixels || this.lastHeight;
    return this.lastHeight;
  }
  get desiredSize(): { width: number; height: number } {
    return { width: this.desiredWidth, height: this.desiredHeight };
  }
}
