/** What other hardware makes of the settings of a device. */
import type { DeviceRecord } from 'engine/devices/settings-tree';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';

export interface SettingsChange {
  deviceId: DeviceProxyId;
  from: DeviceRecord;
  to: DeviceRecord;
}

const areEqual = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

export const reversed = ({ deviceId, from, to }: SettingsChange): SettingsChange => ({ deviceId, from: to, to: from });

/**
 * The settings with which a change ended when it was first made, for one that is made again. Outputs may have been set since
 * in ways that no undo knows of: then they, and the inputs that read them back, are as the hardware has fitted them.
 */
export function settingsAfterChange({ from, to }: SettingsChange, before: DeviceRecord, fitted: DeviceRecord) {
  if (areEqual(from.outputs, before.outputs)) return to;
  const streams = to.streams.map((stream, place) => {
    const now = fitted.streams[place];
    return now && 'AssociatedOutputIndex' in now.inputSettings ? now : stream;
  });
  return { ...to, outputs: fitted.outputs, streams };
}
