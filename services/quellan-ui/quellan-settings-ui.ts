/*
 * Chooses the panel for one input of a Quellan unit and keeps the unit sampling while that panel
 * is open. The common elements of any stream come first, then those that fit the hardware type of
 * the input, and the whole area is then wrapped with handlers for opening and closing. The buttons
 * and offsets of front ends act through `performInputAction`, which notes them for undo, while the
 * wrapper tells the inputs directly, so opening a panel leaves nothing in the history.
 */
import type { StreamRecord } from 'engine/devices/settings-tree';
import { InputHWType } from 'engine/protocol/enums';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { describeDefaultStreamSettingsUI, streamDisplayName } from 'libs/varn-devices-ui/default-stream-ui';
import type { DeviceUIArea, DeviceUIElementDescription } from 'libs/varn-devices-ui/device-ui-elements';
import type { DeviceUI } from 'libs/varn-devices-ui/device-ui-plugins';
import { getDeviceInputStatus, performDeviceAction } from 'libs/zorbel/device-actions';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';
import {
  describeInputAmplifierUI,
  describePelmoraUI,
  describePulseTransducerUI,
  describePulvaneUI,
  describeQuistelTemperatureUI,
  describeQuistelUI,
  describeSpirometerUI,
  describeTessalyUI,
  describeVorrinUI,
} from './front-end-descriptions';
import { performInputAction } from './input-action';
import {
  describeGasAnalyzerUI,
  describeGenericPodUI,
  describeLectornKVPulvaneUI,
  describeThermistorUI,
} from './pod-descriptions';
import { getSupportedSetting, type PerformAction, type StreamDescription } from './stream-description';

const kQuellanClassGuid = '6049c14e-6494-d211-b7e7-008048c36fe8';

/**
 * While the panel is open all inputs of the unit sample whether they are ready to record or not, so that the user sees what
 * zeroing does.
 */
export function addCommonQuellanUI(
  area: DeviceUIArea,
  streams: readonly unknown[],
  input: StreamDescription,
  performAction: PerformAction = performDeviceAction,
): DeviceUIArea {
  // Pairs each opening with one closing. A repeated call, or a closing without an opening, does
  // nothing.
  let isActive = false;
  const tellAllInputs = async (actionType: string) => {
    // Only the indexes of the streams are used, and they replace the index of the input. The
    // inputs are told one after another.
    for (const streamIndex of streams.keys()) {
      // An input that refuses does not keep the others from being told, nor the panel from
      // opening.
      await performAction({ ...input, streamIndex }, actionType).catch(() => {});
    }
  };
  // Handlers of the same names in the given area would be replaced, not called.
  return {
    ...area,
    async onWillEnterDeviceUI() {
      if (isActive) return;
      // Set before the first wait, so that a second call made meanwhile returns at once.
      isActive = true;
      await tellAllInputs('EnterSamplingPreview');
      // Runs after all inputs have been told, so the elements read their values while the preview
      // is on.
      for (const element of area.elements) element.onWillEnterDeviceUI?.();
    },
    async onDidExitDeviceUI() {
      if (!isActive) return;
      isActive = false;
      await tellAllInputs('ExitSamplingPreview');
    },
  };
}

/** Describes the settings of each input of a Quellan unit, by what is plugged into it. */
export class QuellanSettingsUI implements DeviceUI {
  readonly name = 'Quellan Sampling Settings';
  readonly type = 'Device UI';

  /**
   * Compares the text exactly, so letter case matters.
   */
  matchesDevice(classGuid: string): boolean {
    return classGuid === kQuellanClassGuid;
  }

  describeStreamSettingsUI(stream: StreamRecord, deviceId: DeviceProxyId, deviceManager: DeviceManager): DeviceUIArea {
    const title = streamDisplayName(stream, deviceId, deviceManager);
    const area = describeDefaultStreamSettingsUI(stream, deviceManager, title, deviceId);
    const input = { deviceManager, deviceId, streamIndex: stream.streamInDevice };
    // Adds to the array of the default area, after its own elements. The test counts on four of
    // them coming first.
    area.elements.push(...describeInput(stream, input));
    return addCommonQuellanUI(area, deviceManager.deviceStreamSettings(deviceId), input);
  }

  dispose(): void {}
}

/**
 * One pair of functions serves all front ends that both act and ask.
 */
function describeInput(stream: StreamRecord, input: StreamDescription): DeviceUIElementDescription[] {
  const access = { performAction: performInputAction, getStatus: getDeviceInputStatus };
  switch (stream.inputSettings.inputHWType) {
    case InputHWType.kPelmora:
      return describePelmoraUI(stream, input, access);
    case InputHWType.kTessaly:
      return describeTessalyUI(stream, input, access);
    case InputHWType.kVorrin:
      return describeVorrinUI(stream, input, access);
    // A Pulvane with neither filter key is shown as a generic pod, with whatever settings it
    // lists.
    case InputHWType.kPulvane:
      // As a front end or as a pod, which calls its filter otherwise.
      if (getSupportedSetting(stream, 'HPFilter')) return describePulvaneUI(stream, input, getDeviceInputStatus);
      if (getSupportedSetting(stream, '&High Pass')) {
        return describeLectornKVPulvaneUI(stream, input, getDeviceInputStatus);
      }
      return describeGenericPodUI(stream, input);
    // Needs no check for the filter, since `describePulvaneUI` leaves out the filter controls by
    // itself.
    case InputHWType.kCindral:
      return describePulvaneUI(stream, input, getDeviceInputStatus);
    case InputHWType.kSpirometer:
      return describeSpirometerUI(stream, input, performInputAction);
    case InputHWType.kQuistel:
      return describeQuistelUI(stream);
    case InputHWType.kTemperature:
      return describeQuistelTemperatureUI(stream);
    case InputHWType.kPulseTransducer:
      return describePulseTransducerUI(stream);
    case InputHWType.kInputAmp:
      return describeInputAmplifierUI(stream);
    case InputHWType.kOxygen:
    case InputHWType.kCarbonDioxide:
      return describeGasAnalyzerUI(stream, input);
    case InputHWType.kThermistorPod:
      return describeThermistorUI(stream, input);
    // An unknown type still gets its own settings, or no additions if it has none to offer.
    default:
      return describeGenericPodUI(stream, input);
  }
}
