/** Elements for settings that many front ends and pods have. */
import type { SettingRecord, StreamRecord } from 'engine/devices/settings-tree';
import { localise } from 'libs/localisation/localise';
import type { DeviceUIElementDescription, DeviceUISettingElement } from 'libs/varn-devices-ui/device-ui-elements';
import {
  describeQuellanToggleElement,
  quellanCheckedToValue,
  quellanValueToChecked,
} from 'libs/varn-devices-ui/toggle-encodings';
import { getSetting, getSupportedSetting } from './stream-description';

interface NeedsQuellanR {
  /** The key of the setting. */
  readonly display: string;
}

/** Settings that the hardware has only together with a hub that filters the mains. */
const getSettingsThatNeedQuellanR = (stream: StreamRecord): readonly NeedsQuellanR[] =>
  getSupportedSetting(stream, 'RequiresKVRForFeature')?.options ?? [];

/** A setting that the hardware has not is left out, unless the user could connect what it needs. */
export function addQuellanToggleElement(
  elements: DeviceUIElementDescription[],
  settingKey: string,
  setting: SettingRecord | undefined,
  needQuellanR: readonly NeedsQuellanR[] = [],
): void {
  if (setting?.hwSupport) elements.push(describeQuellanToggleElement(settingKey, setting));
  else if (setting && needQuellanR.some(({ display }) => display === settingKey)) {
    const info = localise(
      'quellan-ui-elements.quellan-toggle-element.setting-unavailable',
      '${0} unavailable. Your Quellan R may already be in use or disconnected. Please connect this device to a Quellan R to use this feature.',
      setting.settingName,
    );
    elements.push(describeQuellanToggleElement(settingKey, setting, true, info));
  }
}

/** Puts together the settings of one input, in the order in which they are asked for. */
export class SettingElements {
  readonly elements: DeviceUIElementDescription[] = [];

  constructor(readonly stream: StreamRecord) {}

  add(...elements: DeviceUIElementDescription[]): this {
    this.elements.push(...elements);
    return this;
  }
  list(key: string): this {
    const setting = getSetting(this.stream, key);
    return setting ? this.add({ type: 'setting', controlType: 'list', setting }) : this;
  }
  supportedList(key: string): this {
    return getSupportedSetting(this.stream, key) ? this.list(key) : this;
  }
  toggles(...keys: string[]): this {
    for (const key of keys) {
      // Of all settings only this one is shown when it waits for a hub.
      const needQuellanR = key === 'MainsFilter' ? getSettingsThatNeedQuellanR(this.stream) : [];
      addQuellanToggleElement(this.elements, key, getSetting(this.stream, key), needQuellanR);
    }
    return this;
  }
  /** One that is written as 1 and 2 whatever its key. */
  plainToggle(key: string): this {
    const setting = getSupportedSetting(this.stream, key);
    return setting ? this.add(describePlainToggle(setting)) : this;
  }
}

const describePlainToggle = (setting: SettingRecord): DeviceUISettingElement => ({
  type: 'setting',
  controlType: 'toggle',
  setting,
  valueToChecked: quellanValueToChecked,
  checkedToValue: quellanCheckedToValue,
});
