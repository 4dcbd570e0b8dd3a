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
