/*
 * Turns changes of device settings into short texts such as "name: old => new". One function folds
 * a list of undo actions into one text per setting name, the other compares the zeros of two
 * device records stream by stream. Both give an empty list when nothing applies.
 */
import type { DeviceRecord } from 'engine/devices/settings-tree';
import { zeroTexts } from 'engine/devices/stream-actions';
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
    // The first action on a name fixes the old text and later ones replace only the new one: 10 to
    // 20, then 20 to 50, gives "10 => 50".
    const from = changes.get(settingName)?.from ?? display(original, originalDisplay);
    changes.set(settingName, { from, to: display(newValue, newDisplay) });
  }
  return Array.from(changes, ([name, { from, to }]) => `${name}: ${from} => ${to}`);
}

const kOffsetName = localise('signal-sampling-settings.offset', 'Offset');
const kLowLimitName = localise('signal-sampling-settings.low-limit', 'Lower limit');

/** One text for each input that was zeroed or shifted. */
export function describeZeroChanges(before: DeviceRecord | undefined, after: DeviceRecord | undefined): string[] {
  return (after?.streams ?? []).flatMap((stream, place) => {
    const former = before?.streams[place];
    return Object.entries(stream.zeros ?? {}).flatMap(([key, zero]) => {
      const zeroBefore = former?.zeros?.[key];
      if (JSON.stringify(zero) === JSON.stringify(zeroBefore)) return [];
      // Without an earlier zero both texts count as 0, so a first shift reads "0 % => 12 %".
      const was = former && zeroBefore ? zeroTexts(former, zeroBefore) : { offset: '0', lowLimit: '0' };
      const now = zeroTexts(stream, zero);
      const limit = `${kLowLimitName}: ${was.lowLimit} % => ${now.lowLimit} %`;
      // The limit stands alone only while the offset text is unchanged.
      if (now.lowLimit !== was.lowLimit && now.offset === was.offset) return limit;
      const shift = `${kOffsetName}: ${was.offset} % => ${now.offset} %`;
      return now.lowLimit === was.lowLimit ? shift : [shift, limit];
    });
  });
}
