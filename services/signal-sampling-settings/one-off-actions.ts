/** Buttons that were pressed while the settings were tried out, and have to be pressed on the recording's own devices. */
import type { StreamRecord } from 'engine/devices/settings-tree';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { performDeviceAction } from 'libs/zorbel/device-actions';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';

/** As a pod leaves it in the history of the panel. */
interface DeviceButtonAction {
  readonly actionId: string;
  readonly streamDesc: { readonly streamIndex: number };
  readonly value: string;
  /** What it did comes with the settings. Done again, it would go by what the input reads by then. */
  readonly isAmongSettings?: boolean;
  validAction(settings: object): boolean;
}

export interface OneOffAction {
  actionId: string;
  streamIndex: number;
  value: string;
}

const isDeviceButtonAction = (action: object): action is DeviceButtonAction =>
  typeof (action as Partial<DeviceButtonAction>).validAction === 'function';

/** Those that the settings still allow with which the panel was left. */
export function determineActionsToPerform(
  actions: readonly object[],
  deviceManager: DeviceManager,
  deviceId: DeviceProxyId,
): OneOffAction[] {
  const { streams = [] } = (deviceManager.proxySettings(deviceId, { path: '' }) ?? {}) as { streams?: StreamRecord[] };
  return actions.filter(isDeviceButtonAction).flatMap(action => {
    const { actionId, value } = action;
    const { streamIndex } = action.streamDesc;
    const settings = streams[streamIndex];
    return settings && !action.isAmongSettings && action.validAction(settings)
      ? [{ actionId, streamIndex, value }]
      : [];
  });
}

/** One after the other, as the hardware takes them. */
export async function applyOneOffActions(
  actions: readonly OneOffAction[],
  deviceManager: DeviceManager,
  deviceId: DeviceProxyId,
): Promise<void> {
  for (const { actionId, streamIndex, value } of actions) {
    await handleErrorAsync(() => performDeviceAction({ deviceManager, deviceId, streamIndex }, actionId, value), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: 'A device has not done what was asked of it',
      errorMessage: message => `${message} Open the sampling settings of the signal and try again.`,
    });
  }
}
