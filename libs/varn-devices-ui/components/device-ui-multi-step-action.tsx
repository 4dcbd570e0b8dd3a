import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import { InlineICONButton } from 'libs/components/inline-icon-button';
import styled, { useTheme } from 'libs/varn-styled-components';
import { useState } from 'react';
import {
  type ActionStatus,
  type DeviceUIMultiStepActionElement,
  type DeviceUIStep,
  type MultiStepStatus,
  runDeviceAction,
  type StatusCallback,
} from '../device-ui-elements';
import { ElementRow } from './element-row';

const kInitialStatus: MultiStepStatus = { activeStepIndex: 0, activeStepStatus: { type: 'not started' } };

/** The status after a report of one of the steps, which is passed on. */
export function updateMultiStepStatus(
  status: MultiStepStatus,
  stepIndex: number,
  report: ActionStatus,
  onStatus?: StatusCallback,
): MultiStepStatus {
  onStatus?.(report);
  switch (report.type) {
    case 'started':
      return { ...status, activeStepIndex: stepIndex, activeStepStatus: { type: 'started', options: 'default' } };
    case 'finished':
      return { activeStepIndex: stepIndex + 1, activeStepStatus: { type: 'not started' }, activeStepError: undefined };
    case 'failed':
      return { ...status, activeStepIndex: stepIndex, activeStepError: report.message };
    default:
      return { ...status };
  }
}

interface DeviceUIMultiStepActionProps {
  element: DeviceUIMultiStepActionElement;
  disabled: boolean;
  onStatus: StatusCallback;
}

/** Steps to be done in turn, such as those of zeroing. One that was done can be done again. */
export function DeviceUIMultiStepAction({ element, disabled, onStatus }: DeviceUIMultiStepActionProps) {
  const { steps, label, indentLevel } = element;
  const [ownStatus, setOwnStatus] = useState(element.latestHardwareStatus ?? kInitialStatus);
  const status = element.latestHardwareStatus ?? ownStatus;
  const { activeStepIndex, activeStepStatus, activeStepError } = status;
  const isInProgress = activeStepStatus.type === 'started';
  const success = useTheme().otherColor('success');

  const begin = ({ action }: DeviceUIStep, index: number) =>
    runDeviceAction(action, report => {
      // What the hardware said before is not true any more.
      element.latestHardwareStatus = undefined;
      setOwnStatus(updateMultiStepStatus(status, index, report, onStatus));
    });
  return (
    <div style={{ marginBottom: 20 }}>
      <ElementRow label={label ? `${label}:` : null} indentLevel={indentLevel}>
        {steps.map((step, index) => {
          const isComplete = index < activeStepIndex;
          const isActive = index === activeStepIndex;
          const title = isComplete
            ? step.actionPerformedDescription || 'Zeroed'
            : activeStepError || step.actionDescription || 'Click to zero';
          return (
            <Step key={step.label}>
              <InlineICONButton
                icon={isComplete ? 'vki-tick' : 'vki-media-playback'}
                contentColor={isComplete ? success : undefined}
                borderColor={isComplete ? success : undefined}
                title={isComplete || isActive ? title : undefined}
                aria-label={step.label}
                showSpinner={isActive && isInProgress}
                disabled={disabled || isInProgress || !(isComplete || isActive)}
                onClick={() => begin(step, index)}
              />
              <StepLabel $isDimmed={disabled || !(isComplete || isActive)}>{step.label}</StepLabel>
              <Connector $isComplete={isComplete} />
            </Step>
          );
        })}
        <StepLabel $isDimmed={disabled || activeStepIndex < steps.length}>Ready</StepLabel>
      </ElementRow>
    </div>
  );
}

/** Its words press the button too. */
const Step = styled.label`
  display: inline-flex;
  align-items: center;
  gap: 5px;
`;

const StepLabel = styled.span<{ $isDimmed: boolean }>`
  opacity: ${({ $isDimmed }) => ($isDimmed ? kUIDisabledOpacity : 1)};
  white-space: nowrap;
`;

const Connector = styled.span<{ $isComplete: boolean }>`
  width: 16px;
  height: 0;
  border-top: 1px solid ${({ theme, $isComplete }) => ($isComplete ? theme.otherColor('success') : theme.uiColor(3))};
`;
