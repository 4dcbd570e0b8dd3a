/**
 * The settings of a device or of one of its inputs, described as data: what stands in the panel, in which order, and what each
 * element does. The panel is drawn by `DeviceSettingsView`, and described anew whenever a setting has changed.
 */
import type { SettingRecord } from 'engine/devices/settings-tree';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceSettingsDescriptor } from 'libs/device-manager/device-manager-interfaces';
import type { Maybe } from 'libs/utility/maybe';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import type { ReactNode } from 'react';
import type { SignalDataPreviewModel } from './components/signal-data-preview-model';

/** What the views do with all other elements meanwhile. */
export type ActionOptions = 'default' | 'disable all' | 'refresh all';

export type ActionStatus =
  | { type: 'not started' }
  | { type: 'started' | 'finished'; options: ActionOptions }
  | { type: 'failed'; message: string };

export type StatusCallback = (status: ActionStatus) => void;

/** May be called without somebody who listens. */
export type DeviceUIActionFunction = (onStatus?: StatusCallback) => unknown;

/** One that throws, at once or later, has failed. */
export async function runDeviceAction(action: DeviceUIActionFunction, onStatus: StatusCallback): Promise<void> {
  try {
    await action(onStatus);
  } catch (error) {
    onStatus({ type: 'failed', message: getErrorObject(error).message });
  }
}

interface Common {
  /** Given the area's present settings. */
  show?: ((settings: object) => boolean) | undefined;
  indentLevel?: number;
  disabled?: boolean;
  /** For the area's own hook, which may call it. */
  onWillEnterDeviceUI?(): unknown;
}

export interface DeviceUIHeaderElement extends Common {
  type: 'header' | 'device-name';
  title: string;
  subtitle?: string;
}

export interface DeviceUIMessageElement extends Common {
  type: 'message';
  /** An empty one keeps the column of labels free. */
  label?: string;
  text: string;
}

export interface DeviceUISettingElement extends Common {
  type: 'setting';
  controlType: 'list' | 'rate-list' | 'toggle' | 'radio';
  setting: SettingRecord;
  /** Such as why it is disabled. */
  info?: string;
  /** Of toggles. */
  valueToChecked?(value: SettingRecord['value']): boolean;
  checkedToValue?(checked: boolean): SettingRecord['value'];
  radioOptions?: readonly { label: string; value: number }[];
}

export interface DeviceUIActionElement extends Common {
  type: 'action';
  label?: string;
  buttonText: string;
  actionInProgressText?: string;
  action: DeviceUIActionFunction;
  /** Given the present settings of the input; nothing for a device. */
  calcDisabled?: ((settings: object | undefined) => boolean) | undefined;
}

export interface MultiStepStatus {
  /** The step to be done next. After the last one, all are done. */
  activeStepIndex: number;
  activeStepStatus: ActionStatus;
  activeStepError?: string | undefined;
}

export interface DeviceUIStep {
  label: string;
  action: DeviceUIActionFunction;
  actionDescription?: string;
  actionPerformedDescription?: string;
}

export interface DeviceUIMultiStepActionElement extends Common {
  type: 'multi-step-action';
  label?: string;
  steps: readonly DeviceUIStep[];
  /** As last read. Views clear it when the user begins a step. */
  latestHardwareStatus: MultiStepStatus | undefined;
}

export interface DeviceUIAdjustableValueElement extends Common {
  type: 'adjustable-value';
  label: string;
  defaultValue: number;
  range?: { min: number; max: number; increment: number };
  /** With its blank. */
  suffix?: string;
  latestValueFromHardware: string | undefined;
  /** Given the number with the suffix. */
  onChange(value: string): Promise<unknown>;
}

export interface DeviceUIReadOnlyElement extends Common {
  type: 'read-only-value';
  label: string;
  value?: string;
  retrieveValueFromHardware?(): string;
}

/** Drawn by whoever describes it. */
export interface DeviceUICustomElement extends Common {
  type: 'custom';
  render(): ReactNode;
}

export interface DeviceUISignalPreviewElement extends Common {
  type: 'signal-preview';
  /** Made by the views when it is left out. */
  preview?: SignalDataPreviewModel;
}

export type DeviceUIElementDescription =
  | DeviceUIHeaderElement
  | DeviceUIMessageElement
  | DeviceUISettingElement
  | DeviceUIActionElement
  | DeviceUIMultiStepActionElement
  | DeviceUIAdjustableValueElement
  | DeviceUIReadOnlyElement
  | DeviceUICustomElement
  | DeviceUISignalPreviewElement;

export interface DeviceUIArea {
  elements: DeviceUIElementDescription[];
  layout: string;
  desiredWidthPixels?: number;
  desiredHeightPixels?: number;
  /** Before the settings can be edited, and after. */
  onWillEnterDeviceUI?(): Promise<unknown>;
  onDidExitDeviceUI?(): Promise<unknown>;
}

/** Reads and changes the settings behind an area: a device manager those of devices, a signal those of its input. */
export interface DeviceSettingsAccess {
  access(descriptor?: DeviceSettingsDescriptor): Maybe<{ readonly sys: object }>;
  uaUpdateSetting(
    descriptor: DeviceSettingsDescriptor | undefined,
    relativePath: string,
    newValue: unknown,
    newDisplay?: string,
  ): void;
  cloneForPreviewSampling(): {
    settingsAccess: DeviceSettingsAccess;
    deviceManager: unknown;
    dispose(): Promise<unknown>;
  };
}

export type MakeUIArea = (
  deviceManager: DeviceManager,
  descriptor: DeviceSettingsDescriptor,
  settingsAccess: DeviceSettingsAccess,
) => DeviceUIArea | undefined;

export const isDeviceSettingsAccess = (object: unknown): object is DeviceSettingsAccess =>
  typeof (object as Partial<DeviceSettingsAccess> | undefined)?.cloneForPreviewSampling === 'function';

export const isDeviceUISignalPreview = (element: DeviceUIElementDescription): element is DeviceUISignalPreviewElement =>
  element.type === 'signal-preview';
