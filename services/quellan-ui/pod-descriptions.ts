/** What pods add to the settings of an input. Most tell of their settings themselves. */
import { isSwitchedOn } from 'engine/devices/input-settings';
import { isSetting, type SettingRecord, type StreamRecord } from 'engine/devices/settings-tree';
import { DeviceSettingControlType, DeviceSettingStaticFlags, InputHWType } from 'engine/protocol/enums';
import type { DeviceUIActionElement, DeviceUIElementDescription } from 'libs/varn-devices-ui/device-ui-elements';
import { isDeviceSettingsHierarchy } from 'libs/varn-devices-ui/settings-hierarchy';
import { stripAmpersands } from 'libs/varn-devices-ui/strip-ampersands';
import { describeQuellanToggleElement } from 'libs/varn-devices-ui/toggle-encodings';
import { performDeviceAction } from 'libs/zorbel/device-actions';
import { isDigitalPulvane } from './front-end-descriptions';
import {
  describeOffsetAdjustment,
  describePodDCRestoreAction,
  describeZeroingAction,
  reportAction,
} from './hardware-elements';
import { noteInputAction } from './input-action';
import { PodAction } from './pod-action';
import { SettingElements } from './setting-elements';
import { type GetStatus, getSetting, getSupportedSetting, type StreamDescription } from './stream-description';

type Elements = DeviceUIElementDescription[];
/** Given the present settings of the input. */
type CalcDisabled = (settings: object | undefined) => boolean;

const kRelativeCO2Key = 'Δ CO2';
const kRelativeO2Key = 'Δ Oxygen';
const kTemp = 'Δ Temp';
/**
 * Pods keep their high-pass filter under this key and front ends under 'HPFilter'. The ampersand
 * belongs to the key, and a lookup without it finds nothing.
 */
const kHighPassKey = '&High Pass';
const kDCRestoreKey = 'D&C Restore';

export function describePodUIAction(
  { settingName, kvSettingId }: SettingRecord,
  _stream: StreamRecord,
  input: StreamDescription,
  calcDisabled?: CalcDisabled,
): DeviceUIActionElement {
  // Built from the setting's own id: a setting with id 12 gives 'PodCtrl_12'. `PodAction` keeps
  // it, so that the same button can be pressed again later.
  const actionId = `PodCtrl_${kvSettingId}`;
  // The settings of the device are noted before and after the press, and both go into the
  // `PodAction` together with the rule that tells whether the button may be pressed.
  const press = () =>
    noteInputAction(
      input,
      () => performDeviceAction(input, actionId, '0'),
      (before, after) => new PodAction(input, before, after, actionId, calcDisabled),
    );
  return {
    type: 'action',
    buttonText: stripAmpersands(settingName),
    calcDisabled,
    action: onStatus => reportAction(press, `Pod ${settingName} action failed`, onStatus),
  };
}

/** Nothing for what the pod has not, or does not offer, and for the range, which every input has. */
export function describePodUISetting(
  key: string,
  stream: StreamRecord,
  input: StreamDescription,
  calcDisabled?: CalcDisabled,
): DeviceUIElementDescription | undefined {
  const setting = stream.inputSettings[key];
  // Only an explicit false counts as unsupported; a setting that says nothing about it is offered.
  if (!isSetting(setting) || setting.hwSupport === false || setting.settingName === 'Range') return undefined;
  // Missing flags count as 0, so such a setting is not hidden.
  if ((setting.staticFlags ?? 0) & DeviceSettingStaticFlags.kQSSHideByDefault) return undefined;
  // Every other control type becomes a list. `calcDisabled` reaches buttons only, so toggles and
  // lists are not disabled by it.
  switch (setting.controlType) {
    case DeviceSettingControlType.kControlTypeCheckBox:
      return describeQuellanToggleElement(key, setting);
    case DeviceSettingControlType.kControlTypeButton:
      return describePodUIAction(setting, stream, input, calcDisabled);
    default:
      return { type: 'setting', controlType: 'list', setting };
  }
}

/**
 * The order of the keys is the order in the panel. Settings that give undefined become an empty
 * array, which `flatMap` drops.
 */
const describePodSettings = (keys: readonly string[], stream: StreamRecord, input: StreamDescription): Elements =>
  isDeviceSettingsHierarchy(stream.inputSettings)
    ? keys.flatMap(key => describePodUISetting(key, stream, input) ?? [])
    : [];

/**
 * Shows whatever the pod lists, in its own order, except for an empty key.
 */
export const describeGenericPodUI = (stream: StreamRecord, input: StreamDescription): Elements =>
  describePodSettings(
    Object.keys(stream.inputSettings ?? {}).filter(key => key !== ''),
    stream,
    input,
  );

/** Only relative measurements have a zero. */
const isGasMeasuredAbsolutely: CalcDisabled = settings =>
  ![kRelativeCO2Key, kRelativeO2Key].some(key => {
    // The settings may be undefined. With both relative settings off or missing, the measurement
    // counts as absolute and the zero button is disabled; one that is switched on is enough to
    // enable it.
    const setting = settings && getSetting(settings as StreamRecord, key);
    return isSwitchedOn(key, setting?.value);
  });

export function describeGasAnalyzerZero(
  stream: StreamRecord,
  input: StreamDescription,
): DeviceUIActionElement | undefined {
  // The button's key is written with or without the ampersand. The second is tried only if the
  // first gives nothing.
  const element =
    describePodUISetting('&Zero', stream, input, isGasMeasuredAbsolutely) ??
    describePodUISetting('Zero', stream, input, isGasMeasuredAbsolutely);
  // A setting of that name that is not a button is not a zero, and is left out.
  return element?.type === 'action' ? element : undefined;
}

export function describeGasAnalyzerUI(stream: StreamRecord, input: StreamDescription): Elements {
  if (!isDeviceSettingsHierarchy(stream.inputSettings)) return [];
  // Anything but carbon dioxide is treated as oxygen, so a further gas would need a case of its
  // own here.
  const isCO2 = stream.inputSettings.inputHWType === InputHWType.kCarbonDioxide;
  const keys = ['LPFilter', 'DefaultUnits', isCO2 ? kRelativeCO2Key : kRelativeO2Key];
  // A missing zero becomes an empty array, which `flat` removes, so the panel never holds
  // undefined.
  return [...describePodSettings(keys, stream, input), ...[describeGasAnalyzerZero(stream, input) ?? []].flat()];
}

export const describeThermistorUI = (stream: StreamRecord, input: StreamDescription): Elements =>
  describePodSettings(['LPFilter', 'DefaultUnits', kTemp], stream, input);

export function describeLectornKVPulvaneUI(
  stream: StreamRecord,
  input: StreamDescription,
  getStatus: GetStatus,
): Elements {
  const settings = new SettingElements(stream);
  // The filters and the EEG toggle come together or not at all, as for the front end.
  if (getSetting(stream, 'LPFilter') && getSetting(stream, kHighPassKey)) {
    settings.list('LPFilter');
    // May still be undefined for a supported filter, for instance when its flags hide it. Then
    // only the filter is missing from the panel, and the EEG toggle stays.
    const highPass = getSupportedSetting(stream, kHighPassKey) && describePodUISetting(kHighPassKey, stream, input);
    if (highPass) settings.add(highPass);
    settings.plainToggle('EEGMode');
  }
  if (isDigitalPulvane(stream)) {
    // The same object is shown and refreshed by the zeroing button.
    const offset = describeOffsetAdjustment(input, getStatus);
    settings.add(describeZeroingAction(input, offset), offset).toggles('RightLegDrive', 'HeadphoneOutput');
  } else settings.plainToggle('MainsNotch');
  settings.toggles('MainsFilter', 'Invert', 'AntiAlias');
  // Comes last, whether the pod is digital or not, and only if the pod itself has the setting. The
  // front end instead offers its DC Restore beside Zero.
  if (getSupportedSetting(stream, kDCRestoreKey)) settings.add(describePodDCRestoreAction(input));
  return settings.elements;
}
