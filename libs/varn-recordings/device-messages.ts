/** How messages of devices become notifications with buttons that help. */
import { communicationProblem } from 'engine/devices/lost-contact';
import { TMessageSeverity } from 'engine/protocol/enums';
import { kCommonTxtCancel, kCommonTxtOK, kDismiss } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { NotificationAction } from 'libs/varn-errors/error-display';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { SysDeviceEvent } from 'libs/zorbel-sys/zorbel-types';

/** Of all notifications about sampling that have no view of their own. */
export const kDeviceWarningNotificationId = 'device-warning-options';

export const kFixDisconnectionDialog = localise(
  'recording.device-message.hint',
  'Open the recording devices to check that everything is connected, or to choose another device.',
);
export const kOpenDevices = localise('recording.device-message.open-devices', 'Open devices');
export const kStopSampling = localise('recording.device-message.stop', 'Stop Sampling');
const kContinueSampling = localise('recording.device-message.continue', 'Continue Sampling');

/** What a message can do to the sampling that it is about. */
export interface SamplingOfMessage {
  readonly recordingId: string;
  stopSampling(): void;
  /** A start that waits for an answer does not come about. */
  preventSampling(): void;
  /** The user gave up: the run ends, and none that waits for an answer begins. */
  cancelSampling(): void;
  allowSampling(): void;
}

const fixup = (text: string, performAction: () => void = () => {}): NotificationAction => ({
  type: 'fixup',
  text,
  performAction,
});

/** A device that waits for the answer before it samples. */
export function askWhetherToBegin(event: SysDeviceEvent, sampling: SamplingOfMessage): void {
  showDeviceNotification(event, sampling.recordingId, [
    fixup(kContinueSampling, () => sampling.allowSampling()),
    fixup(kCommonTxtCancel, () => sampling.cancelSampling()),
  ]);
}

export function askWhetherToStop(event: SysDeviceEvent, sampling: SamplingOfMessage): void {
  showDeviceNotification(event, sampling.recordingId, [
    fixup(kStopSampling, () => sampling.stopSampling()),
    fixup(kDismiss),
  ]);
}

/** The run ends whatever the user does. */
export function tellOfForcedStop(event: SysDeviceEvent, sampling: SamplingOfMessage): void {
  showDeviceNotification(event, sampling.recordingId, [fixup(kCommonTxtOK)], TMessageSeverity.kMessageError);
  sampling.stopSampling();
  sampling.cancelSampling();
}

export function showDeviceMessage(event: SysDeviceEvent, sampling: SamplingOfMessage): void {
  const { message, onceOnly, takesBack } = event;
  // What names no device, such as a full disk, is not mended among the devices.
  const isOfDevice = event.deviceName !== '';
  const severity = event.severity || TMessageSeverity.kMessageError;
  console.trace('Device message', message, severity, onceOnly);
  const isWarning = severity === TMessageSeverity.kMessageWarn;
  const act = () => {
    // The popup closes with all its messages, among them perhaps the question that a start waits for.
    sampling.preventSampling();
    if (event.severity !== TMessageSeverity.kMessageError) return;
    sampling.stopSampling();
    sampling.cancelSampling();
  };
  const openDevices = () => {
    act();
    getUIStore()?.pushActivePopup({ type: 'recording devices', dismissibleByOverlay: true });
  };
  const store = getNotificationsStore();
  if (takesBack) store.takeBack(onceInRecording(sampling.recordingId, takesBack));
  store.showNotification(kDeviceWarningNotificationId, {
    location: 'sampling',
    metadata: sampling.recordingId,
    title: isWarning ? 'Sampling warning' : 'Sampling failed',
    details: isOfDevice ? `${message}\n${kFixDisconnectionDialog}` : message,
    severity,
    onceOnly: onceOnly && onceInRecording(sampling.recordingId, onceOnly),
    actions: isOfDevice ? [fixup(kOpenDevices, openDevices), fixup(kDismiss, act)] : [fixup(kCommonTxtOK, act)],
  });
}

export function showDeviceNotification(
  { deviceName, message, onceOnly, severity }: SysDeviceEvent,
  recordingId: string,
  actions: readonly NotificationAction[],
  defaultSeverity = TMessageSeverity.kMessageWarn,
): void {
  getNotificationsStore().showNotification(kDeviceWarningNotificationId, {
    location: 'sampling',
    metadata: recordingId,
    title: deviceName,
    details: message,
    severity: severity || defaultSeverity,
    onceOnly: onceOnly && onceInRecording(recordingId, onceOnly),
    actions,
  });
}

/** The device is connected again. */
export function takeBackLostContact(recordingId: string, deviceName: string): void {
  getNotificationsStore().takeBack(onceInRecording(recordingId, communicationProblem(deviceName)));
}

/** Devices know nothing of recordings. What one of them has been told, another one has yet to hear. */
const onceInRecording = (recordingId: string, onceOnly: string): string => `${recordingId} ${onceOnly}`;
