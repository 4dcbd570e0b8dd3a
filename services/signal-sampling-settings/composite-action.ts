import type { DeviceRecord } from 'engine/devices/settings-tree';
import type { RecordingOfDevices } from 'libs/device-manager/device-manager-interfaces';
import { handleResumeSuspend, whyDevicesMustStay } from 'libs/device-manager/device-manager-util';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { DeviceProxyIdSchema } from 'libs/varn-devices/devices-types';
import { getStoredHistory } from 'libs/varn-project/actions/stored-history';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';
import { z } from 'zod';

interface Inputs {
  deviceId: DeviceProxyId;
  /** Of the device as a whole, as JSON. */
  newSettings: string;
  signalName: string;
  changesDescription: string;
}

/** All that was changed in the panel of one signal. Its device gets the settings with which the panel was left. */
@userActionClass('0f6d2c52-5a3e-4b0e-9d0b-6a1f6f0c9a57', 'Update sampling settings')
export class SignalSamplingSettingsCompositeAction extends RecordingUserActionV2<RecordingOfDevices, Inputs> {
  static schema = z.object({
    deviceId: DeviceProxyIdSchema,
    newSettings: z.string(),
    signalName: z.string(),
    changesDescription: z.string(),
    original: z.string(),
  });
  deviceId: DeviceProxyId = { className: '', classGuid: '', indexInClass: 0 };
  newSettings = '';
  signalName = '';
  changesDescription = '';
  original = '';

  override storeInputs(inputs: Inputs): void {
    super.storeInputs(inputs);
    const settings = this.getRecording().deviceManager.proxySettings(this.deviceId, { path: '' });
    if (!settings) {
      throw new Error(
        'Attempting to create SignalSamplingSettingsCompositeAction before the device manager settings have been loaded',
      );
    }
    this.original = JSON.stringify(settings);
  }
  getActionType(): ActionType {
    return ActionType.Setting;
  }
  getDescriptions() {
    const device = this.getRecording().deviceManager.deviceDisplayName(this.deviceId);
    return {
      short: this.signalName
        ? `Update sampling settings for ${this.signalName}`
        : `Update settings for device ${device}`,
      long: this.changesDescription,
    };
  }
  override get blockUndoRedo() {
    return whyDevicesMustStay(this.recording);
  }

  do(): Promise<void> {
    return this.apply(this.original, this.newSettings);
  }
  undo(): Promise<void> {
    return this.apply(this.newSettings, this.original, getStoredHistory().mustLeaveData?.(this));
  }
  private apply(from: string, to: string, keepsZeros = false): Promise<void> {
    return handleResumeSuspend(this.getRecording(), async deviceManager => {
      const present = deviceManager.proxySettings(this.deviceId, { path: '' });
      const changed = present && changeParts(present, JSON.parse(from), JSON.parse(to));
      const settings = changed && keepsZeros ? withZerosOf(present, changed) : changed;
      deviceManager.setProxySettings(this.deviceId, settings ? JSON.stringify(settings) : to);
      await deviceManager.completeEffects();
    });
  }
}

/** The next data go on from the last ones: nothing in the window would show that an input has lost its zero. */
function withZerosOf(present: object, settings: Parts): Parts {
  const { streams } = settings as Partial<DeviceRecord>;
  const { streams: before = [] } = present as Partial<DeviceRecord>;
  return { ...settings, streams: streams?.map((stream, index) => ({ ...stream, zeros: before[index]?.zeros })) };
}

type Parts = Readonly<Record<string, unknown>>;

const areEqual = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

/**
 * Only the inputs that the action is about. The others, and above all the ranges and limits of the outputs, may have been set
 * since in ways that no undo knows of.
 */
function changeParts(present: object, from: Parts, to: Parts): Parts {
  const changed = Object.entries(to).flatMap(([key, value]) => {
    const before = from[key];
    const now = (present as Parts)[key];
    if (areEqual(before, value)) return [];
    const lists = [before, value, now].filter(Array.isArray);
    const haveSameLength = lists.length === 3 && lists.every(({ length }) => length === lists[0]?.length);
    if (!haveSameLength) return [[key, value]];
    const [old = [], next = [], current = []] = lists;
    return [[key, next.map((item, index) => (areEqual(old[index], item) ? current[index] : item))]];
  });
  return { ...present, ...Object.fromEntries(changed) };
}
