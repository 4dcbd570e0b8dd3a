/** The alerts of stimulator outputs in words: outputs of a device with the same alert share one message. */
import { kReEnableStoppedOutputs } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { IOutputAlert } from './device-manager-interfaces';
import type { DeviceProxy } from './device-proxy';

/**
 * One alert in the words a user reads, for one output or several. Warnings carry no `actionsText`,
 * so whoever draws buttons from it needs a default, as `DeviceProxy.showAlert` has with its empty
 * list.
 */
export interface DeviceOutputAlertMessage {
  level: 'error' | 'warn';
  icon: string;
  /** The label of what can be done about it. */
  actionsText?: readonly string[];
  title: string;
  message: string;
  /** Re-enables the outputs that have stopped. */
  executeCommand(): void;
}

/**
 * Links the two sides of the remedy: `DeviceProxy.getCommands` puts this id on its commands and
 * `getDeviceOutputAlertMessage` picks them by it. If the two differed, `executeCommand` would run
 * nothing and raise no error.
 */
export const kReenableCommandId = 'reenable-stopped-output';

/**
 * Code counts outputs from 0 and people from 1, so index 0 reads "Output #1".
 */
const outputStr = (outputIndex: number): string =>
  localise('device-output-alerts.output', 'Output #${0}', outputIndex + 1);

/**
 * The conjunction stands between all neighbours, without commas: [0, 1, 2] gives "Output #1 and
 * Output #2 and Output #3".
 */
const outputsText = (outputs: readonly number[]): string =>
  outputs.map(outputStr).join(localise('device-output-alerts.conjunction', ' and '));

/**
 * The first half of a sentence that the error texts below finish, so each of them must go on from
 * "because". With [0] it reads "Output #1 on the device X has been stopped because"; two outputs
 * take "have".
 */
const errorPrefix = (outputs: readonly number[], deviceName: string): string =>
  localise(
    'device-output-alerts.shutdown.prefix',
    '${0} on the device ${1} ${2} been stopped because',
    outputsText(outputs),
    deviceName,
    outputs.length === 1 ? localise('device-output-alerts.has', 'has') : localise('device-output-alerts.have', 'have'),
  );

/**
 * Ends in the verb, so a warning text must go on from "is" or "are", as in "Output #1 on the
 * device X is approaching".
 */
const warningMessagePrefix = (outputs: readonly number[], deviceName: string): string =>
  localise(
    'device-output-alerts.prefix',
    '${0} on the device ${1} ${2}',
    outputsText(outputs),
    deviceName,
    outputs.length === 1 ? localise('device-output-alerts.is', 'is') : localise('device-output-alerts.are', 'are'),
  );

/**
 * `as const` keeps `level` the literal 'error'; widened to string, it would not fit the union when
 * spread into the table.
 */
const kBaseError = { level: 'error', icon: 'vki-error', actionsText: [kReEnableStoppedOutputs] } as const;
const kBaseWarning = { level: 'warn', icon: 'vki-warning' } as const;

/**
 * `message` is left out of the Pick because here it is still a function: its text needs the
 * outputs and the device name, which are known only when an alert is put into words.
 */
interface OutputMessage extends Pick<DeviceOutputAlertMessage, 'level' | 'icon' | 'actionsText' | 'title'> {
  message(outputs: readonly number[], deviceName: string): string;
}

/**
 * The Record type demands an entry for each alert, so a new member of the enum fails to compile
 * until it has its words here.
 */
const kOutputMessages: Record<IOutputAlert, OutputMessage> = {
  [IOutputAlert.kOverTempError]: {
    ...kBaseError,
    title: localise('device-output-alerts.shutdown.overtemp.title', 'Over temperature'),
    message: (outputs, deviceName) =>
      localise(
        'device-output-alerts.shutdown.overtemp.message',
        '${0} the temperature was too high. Ensure the stimulator has enough ventilation and click the Re-enable stopped outputs button to try again. If this error persists, stop sampling, lower the range used for this protocol if it is higher than needed, then start sampling and try again.',
        errorPrefix(outputs, deviceName),
      ),
  },
  [IOutputAlert.kOverCurrentError]: {
    ...kBaseError,
    title: localise('device-output-alerts.shutdown.overcurrent.title', 'Over current'),
    message: (outputs, deviceName) =>
      localise(
        'device-output-alerts.shutdown.overcurrent.message',
        '${0} the output current was too high. Adjust the electrode positioning and click the Re-enable stopped outputs button to try again. If this error persists, check that the waveform height and overcurrent protection settings are correct for your experiment, and click the Re-enable stopped outputs button to try again.',
        errorPrefix(outputs, deviceName),
      ),
  },
  [IOutputAlert.kOverPowerError]: {
    ...kBaseError,
    title: localise('device-output-alerts.shutdown.overpower.title', 'Over power'),
    message: (outputs, deviceName) =>
      localise(
        'device-output-alerts.shutdown.overpower.message',
        '${0} there is not enough power to deliver the stimulus. Adjust your waveform to reduce the power required, e.g. decrease at least one of: frequency, pulse height, or pulse width. You can also try adjusting the electrode positioning. Click the Re-enable stopped outputs button to try again.',
        errorPrefix(outputs, deviceName),
      ),
  },
  [IOutputAlert.kOverTempWarning]: {
    ...kBaseWarning,
    title: localise('device-output-alerts.overtemp.title', 'Temperature warning'),
    message: (outputs, deviceName) =>
      localise(
        'device-output-alerts.overtemp.message',
        '${0} approaching the maximum temperature. If the temperature continues to increase, the output will shut down. Ensure the stimulator has enough ventilation or lower the range used for this protocol if it is higher than needed.',
        warningMessagePrefix(outputs, deviceName),
      ),
  },
  [IOutputAlert.kOverCurrentWarning]: {
    ...kBaseWarning,
    title: localise('device-output-alerts.overcurrent.title', 'Over current'),
    message: (outputs, deviceName) =>
      localise(
        'device-output-alerts.overcurrent.message',
        '${0} clipping because it has reached the overcurrent limit. To prevent clipping, adjust the electrode positioning and check that the waveform height and overcurrent protection settings are correct for your experiment.',
        warningMessagePrefix(outputs, deviceName),
      ),
  },
};

export function getDeviceOutputAlertMessage(
  proxy: DeviceProxy,
  outputIndices: readonly number[],
  alert: IOutputAlert,
): DeviceOutputAlertMessage {
  // The lookup needs no fallback because the table covers the whole enum.
  const record = kOutputMessages[alert];
  // Taken when the message is built, not when the button is pressed. An output that can be
  // re-enabled only later is not reached by this message, and a message built while nothing can be
  // re-enabled has a command that does nothing.
  const commands = proxy.getCommands(outputIndices).filter(({ id }) => id === kReenableCommandId);
  return {
    ...record,
    message: record.message(outputIndices, proxy.displayName),
    executeCommand: () => {
      for (const command of commands) command.execute();
    },
  };
}

/** In the order in which the alerts are met; nothing when there are none. */
export function getAlertMessagesForOutputs(
  proxy: DeviceProxy,
  outputIndices: readonly number[],
): DeviceOutputAlertMessage[] | undefined {
  // A Map keeps the order of first insertion, which gives the messages their order. If output 0
  // has alert A and output 1 has A and B, it holds A: [0, 1] and B: [1], so there are two messages
  // and output 1 is named in both.
  const outputsByAlert = new Map<IOutputAlert, number[]>();
  for (const outputIndex of outputIndices) {
    for (const alert of proxy.getOutputAlerts(outputIndex)) {
      outputsByAlert.set(alert, [...(outputsByAlert.get(alert) ?? []), outputIndex]);
    }
  }
  // Callers can test the result itself and need not look at a length; a list that is returned has
  // at least one message.
  if (outputsByAlert.size === 0) return undefined;
  return Array.from(outputsByAlert, ([alert, outputs]) => getDeviceOutputAlertMessage(proxy, outputs, alert));
}

/**
 * The indices come from the hardware last used, so alerts can still be read while the device is
 * unplugged.
 */
export const getAlertMessagesForDevice = (proxy: DeviceProxy): DeviceOutputAlertMessage[] | undefined =>
  getAlertMessagesForOutputs(proxy, proxy.outputIndices);
