/** Old actions on devices, sampling settings and recordings, as the audit of a project describes them. */
import { isTest } from 'libs/varn-config/index';
import { log } from 'libs/varn-log/index';
import { current } from '../../current-models';
import { fail } from './action-bases';
import { actionRecord, flag, number, refersTo, refersToAll, text, texts } from './action-record';

interface DeviceManager {
  deviceProxies: readonly { id: unknown }[];
}

/**
 * Indexed by a position counted from 0, so the order of the words is what gives them their
 * meaning. Positions from 10 on have no entry.
 */
const kOrdinals = ['First', 'Second', 'Third', 'Fourth', 'Fifth', 'Sixth', 'Seventh', 'Eighth', 'Ninth', 'Tenth'];

export const SelectDeviceForActiveRecordingAction = actionRecord(
  'SelectDeviceForActiveRecordingAction',
  { modelName: text, serial: text, recordingName: text },
  {
    short: 'Select device',
    long: ({ modelName, serial, recordingName }) => `To ${modelName} ${serial} in ${recordingName}`,
    refusal: 'Not implemented',
    // Old records point at a model that is gone; its successor takes its place.
    complete: record => {
      // Looked up when a record is completed, so the subject is the handler current at that
      // moment. Without one the record keeps the subject it has, and the absence is logged except
      // under test; completion goes on either way.
      const handler = current('getDefaultDeviceHandler')();
      if (handler) record.actionSubject = handler;
      else if (!isTest()) {
        log('Failed to upgrade select default device action due to missing service: default-device-service.');
      }
    },
  },
);

export const ApplyMultiRateAction = actionRecord(
  'ApplyMultiRateAction',
  { multirate: flag, recordingName: text },
  {
    short: ({ multirate }) => `Multi-rate sampling ${multirate ? 'enabled' : 'disabled'}`,
    long: ({ recordingName }) => `in ${recordingName}`,
  },
);

export const ApplyAllChannelSamplingRateAction = actionRecord(
  'ApplyAllChannelSamplingRateAction',
  { newRate: number },
  {
    short: 'Apply sampling rate to all signals',
    // Formats the number through the shared setting display under the key 'samplesPerSec'. The
    // function is fetched when the text is asked for, not while this module loads.
    long: ({ newRate }) => current('settingDisplayValue')('samplesPerSec', newRate),
  },
);

const ClearAllDevices = actionRecord(
  'ClearAllDevicesAction',
  { recordingName: text, cachedSignalIds: texts },
  { short: 'Clear all devices', long: ({ recordingName }) => `from '${recordingName}'` },
);

export { ClearAllDevices as ClearAllDevicesAction };

// Set on the prototype, so it holds for every instance that has no such member of its own. As the
// arrow function is async, an error thrown by `fail` reaches the caller as a rejected promise and
// not as a direct throw.
ClearAllDevices.prototype.completeEffects = async () => fail();

export const SetDeviceEnabledAction = actionRecord(
  'SetDeviceEnabledAction',
  { actionSubject: refersTo<DeviceManager>(), enabled: flag, deviceId: refersTo<unknown>(), recordingName: text },
  {
    short: ({ enabled }) => `${enabled ? 'Enable' : 'Disable'} device`,
    // The position is worked out from the device list as it is when the text is asked for, and is
    // not stored in the record. The first device, at index 0, reads 'At position 1'.
    long: ({ actionSubject, deviceId, recordingName }) =>
      `At position ${devicePosition(actionSubject, deviceId) + 1} in '${recordingName}'`,
  },
);

export const AddDevicesAction = actionRecord(
  'AddDevicesAction',
  { devicesDescription: text, addedDeviceHolders: refersToAll<object>() },
  { short: 'Add devices to recording', long: ({ devicesDescription }) => devicesDescription },
);

export const SetPhysicalDeviceAction = actionRecord(
  'SetPhysicalDeviceAction',
  {
    actionSubject: refersTo<DeviceManager>(),
    deviceId: refersTo<unknown>(),
    newHardware: refersTo<{ modelName: string }>(),
    recordingName: text,
  },
  {
    short: 'Set hardware for device',
    // Index 2 gives 'Third device', while index 10 is past the ordinals and gives 'Device at
    // position 11'. A device that is not in the list has index -1, which finds no ordinal either,
    // so it takes the numbered form too.
    long: ({ actionSubject, deviceId, newHardware, recordingName }) => {
      const position = devicePosition(actionSubject, deviceId);
      const ordinal = kOrdinals[position];
      const device = ordinal ? `${ordinal} device` : `Device at position ${position + 1}`;
      return `${device} to ${newHardware.modelName} for '${recordingName}'`;
    },
  },
);

export const DeviceStreamSettingsCompositeActionDEPRECATED = signalSettings(
  'DeviceStreamSettingsCompositeActionDEPRECATED',
);
export const LegacySignalSamplingSettingsCompositeAction = signalSettings(
  'LegacySignalSamplingSettingsCompositeAction',
);

export const LegacyDeviceSettingsCompositeAction = actionRecord(
  'LegacyDeviceSettingsCompositeAction',
  { deviceDisplayName: text, changesDescription: text },
  {
    short: ({ deviceDisplayName }) => `Update settings for device ${deviceDisplayName}`,
    long: ({ changesDescription }) => changesDescription,
  },
);

export const UpdateDeviceSettingAction = actionRecord(
  'UpdateDeviceSettingAction',
  { settingName: text, newDisplay: text, originalDisplay: text, channelName: text },
  {
    short: ({ settingName }) => `Set ${settingName}`,
    long: ({ newDisplay, originalDisplay, channelName }) =>
      `${originalDisplay ? `to ${newDisplay} ` : ''}on ${channelName}`,
    refusal: 'Not implemented',
  },
);

export const CreateRecordingDefaultSettingsAction = actionRecord(
  'CreateRecordingDefaultSettingsAction',
  {
    recording: refersTo<{ dataset: { metadata: { legacyName?: string } } }>(),
    addedDeviceHolders: refersToAll<object>(),
  },
  {
    short: 'Create recording with default settings',
    // Older metadata may lack this name, as its type allows; the text is then empty.
    long: ({ recording }) => recording.dataset.metadata.legacyName ?? '',
  },
);

/**
 * Two stored action names share these fields and texts. The name is the sole difference, so a
 * change here affects both records.
 */
function signalSettings(name: string) {
  return actionRecord(
    name,
    { signalName: text, changesDescription: text },
    {
      short: ({ signalName }) => `Update sampling settings for ${signalName}`,
      long: ({ changesDescription }) => changesDescription,
    },
  );
}

/** -1 when the device is gone. */
function devicePosition({ deviceProxies }: DeviceManager, deviceId: unknown): number {
  // Ids are of unknown type, so they are compared by the registered equality function and not by
  // `===`. The first match wins if two devices carry equal ids.
  return deviceProxies.findIndex(({ id }) => current('deviceIdsAreEqual')(id, deviceId));
}
