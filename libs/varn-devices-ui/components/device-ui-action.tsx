/*
 * Draws one action of the hardware as a button and follows it through its reports, which are kept
 * here for the spinner and the warning and passed on for the rest of the panel.
 */
import { StandardButton } from 'libs/components/standard-buttons';
import { useState } from 'react';
import {
  type ActionStatus,
  type DeviceSettingsAccess,
  type DeviceUIActionElement,
  runDeviceAction,
  type StatusCallback,
} from '../device-ui-elements';
import { ActionWarning, ElementRow } from './element-row';

interface DeviceUIActionProps {
  element: DeviceUIActionElement;
  settingsHolder: DeviceSettingsAccess;
  disabled: boolean;
  onStatus: StatusCallback;
}

/** A button for what the hardware does once, such as to zero itself. */
export function DeviceUIAction({ element, settingsHolder, disabled, onStatus }: DeviceUIActionProps) {
  const { label, buttonText, actionInProgressText, calcDisabled, indentLevel } = element;
  const [status, setStatus] = useState<ActionStatus>({ type: 'not started' });
  const isRunning = status.type === 'started';
  // Any one reason is enough. `calcDisabled` is asked at each render and must cope with undefined,
  // which it gets while the settings cannot be accessed.
  const isDisabled =
    disabled || element.disabled || isRunning || calcDisabled?.(settingsHolder.access().unwrapOrUndefined()?.sys);
  return (
    <ElementRow label={label && `${label}: `} indentLevel={indentLevel} isDimmed={isDisabled}>
      <StandardButton
        text={(isRunning && actionInProgressText) || buttonText}
        title={`Perform action: ${buttonText}`}
        hideDisabledText
        showSpinner={isRunning}
        canShowSpinner
        disabled={isDisabled}
        style={{ minWidth: 60 }}
        onClick={() =>
          runDeviceAction(element.action, report => {
            // Each report replaces the last, so a failure ends the spinner, frees the button for
            // another try and shows its message until the next report.
            setStatus(report);
            onStatus(report);
          })
        }
      />
      {status.type === 'failed' && <ActionWarning message={status.message} />}
    </ElementRow>
  );
}
