import type { DeviceRecord } from 'engine/devices/settings-tree';
import { percentText } from 'engine/devices/stream-actions';
import { localise } from 'libs/localisation/localise';
import { convertToggleValueToDisplayString } from 'libs/varn-devices-ui/toggle-encodings';
import { UpdateDeviceStreamSettingAction } from 'libs/varn-devices-ui/update-device-stream-setting-action';

/** One text for each setting that was changed, from what it was at first to what it is now. */
export function gatherUniqueDeviceSettingChanges(actions: readonly object[]): string[] {
  const changes = new Map<string, { from: string; to: string }>();
  for (const action of actions) {
    if (!(action instanceof UpdateDeviceStreamSettingAction)) continue;
    const { settingName, settingKey, isToggle, original, originalDisplay, newValue, newDisplay } = action;
    const display = (value: unknown, text: string) =>
      isToggle ? convertToggleValueToDisplayString(settingKey, Number(value)) : text;
    const from = changes.get(settingName)?.from ?? display(original, originalDisplay);
    changes.set(settingName, { from, to: display(newValue, newDisplay) });
  }
  return Array.from(changes, ([name, { from, to }]) => `${name}: ${from} => ${to}`);
}

const kOffsetName = localise('signal-sampling-settings.offset', 'Offset');
const kLowLimitName = localise('signal-sampling-settings.low-limit', 'Lower limit');

/** One text for each input that was zeroed or shifted. */
export function describeZeroChanges(before: DeviceRecord | undefined, after: DeviceRecord | undefined): string[] {
  return (after?.streams ?? []).flatMap(({ inputSettings, zeros = {} }, place) => {
    const former = before?.streams[place]?.zeros ?? {};
    const text = (volts = 0) => `${percentText(volts, Number(inputSettings.range.value))} %`;
    const changed = Object.entries(zeros).filter(([key, zero]) => JSON.stringify(zero) !== JSON.stringify(former[key]));
    return changed.flatMap(([key, { offset, lowLimit }]) => {
      const { offset: offsetBefore, lowLimit: limitBefore } = former[key] ?? {};
      const limit = `${kLowLimitName}: ${text(limitBefore)} => ${text(lowLimit)}`;
      if (lowLimit !== limitBefore && offset === (offsetBefore ?? 0)) return limit;
      const shift = `${kOffsetName}: ${text(offsetBefore)} => ${text(offset)}`;
      return lowLimit === limitBefore ? shift : [shift, limit];
    });
  });
}
