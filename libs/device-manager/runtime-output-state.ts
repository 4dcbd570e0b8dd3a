/*
 * Grades the alert bits that an output reports into one severity for each followed alert, and
 * keeps the worst severity seen. Flags come in through setAlertInfoFlags, which compares them with
 * the stored state; a rise is stored first and then told to the callback as an output alert.
 * Readers get the same observable map as an array of states or as a list of output alerts.
 */
import { AlertTypes } from 'engine/protocol/enums';
import { observable, runInAction } from 'mobx';
import { IOutputAlert } from './device-manager-interfaces';

/**
 * The numbers rank the severities, because setAlertInfoFlags picks the worse one with Math.max. A
 * new state has to fit into that order.
 */
export enum DeviceIssueState {
  kNone = 0,
  kWarning = 1,
  kError = 2,
}

/** The alerts of an output that are followed. */
export const kAlertTypes: readonly AlertTypes[] = [
  AlertTypes.kDeviceOverTemp,
  AlertTypes.kDeviceOverCurrent,
  AlertTypes.kDeviceOverPower,
];

/** An alert is an error when the output has stopped for it. */
export function flagsToDeviceIssueState(flags: number, alertFlag: AlertTypes): DeviceIssueState {
  if ((flags & alertFlag) === 0) return DeviceIssueState.kNone;
  return flags & AlertTypes.kDeviceShutdown ? DeviceIssueState.kError : DeviceIssueState.kWarning;
}

/**
 * Over-power has no entry for a warning, so that state is stored but gives no output alert.
 */
const kAlerts: Partial<Record<AlertTypes, Partial<Record<DeviceIssueState, IOutputAlert>>>> = {
  [AlertTypes.kDeviceOverTemp]: {
    [DeviceIssueState.kWarning]: IOutputAlert.kOverTempWarning,
    [DeviceIssueState.kError]: IOutputAlert.kOverTempError,
  },
  [AlertTypes.kDeviceOverCurrent]: {
    [DeviceIssueState.kWarning]: IOutputAlert.kOverCurrentWarning,
    [DeviceIssueState.kError]: IOutputAlert.kOverCurrentError,
  },
  [AlertTypes.kDeviceOverPower]: { [DeviceIssueState.kError]: IOutputAlert.kOverPowerError },
};

export const deviceIssueToOutputAlert = (alertFlag: AlertTypes, state: DeviceIssueState): IOutputAlert | undefined =>
  kAlerts[alertFlag]?.[state];

/** What an output of a stimulator has complained of since it was last cleared. It only gets worse: no alert comes twice. */
export class RuntimeOutputState {
  readonly deviceIssuesState = observable.map(kAlertTypes.map(alertFlag => [alertFlag, DeviceIssueState.kNone]));

  constructor(private readonly onAlertSet: (alert: IOutputAlert) => void) {}

  get deviceIssuesStateArray(): { alertFlag: AlertTypes; state: DeviceIssueState }[] {
    return Array.from(this.deviceIssuesState, ([alertFlag, state]) => ({ alertFlag, state }));
  }

  setAlertInfoFlags(flags: number): void {
    for (const { alertFlag, state } of this.deviceIssuesStateArray) {
      const worst = Math.max(state, flagsToDeviceIssueState(flags, alertFlag));
      // An over-temperature warning that is followed by the same flag with shutdown goes from 1 to
      // 2 and is told once more, as an error. Flags of 0 after that give max(2, 0) = 2, and
      // nothing happens.
      if (worst === state) continue;
      runInAction(() => this.deviceIssuesState.set(alertFlag, worst));
      const alert = deviceIssueToOutputAlert(alertFlag, worst);
      if (alert !== undefined) this.onAlertSet(alert);
    }
  }

  canReenableUsingSoftware(): boolean {
    return this.deviceIssuesStateArray.some(({ state }) => state === DeviceIssueState.kError);
  }

  getAlerts(): IOutputAlert[] {
    return this.deviceIssuesStateArray.flatMap(
      ({ alertFlag, state }) => deviceIssueToOutputAlert(alertFlag, state) ?? [],
    );
  }
}
