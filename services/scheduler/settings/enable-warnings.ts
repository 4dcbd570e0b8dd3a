/** What the user reads before a schedule is enabled that may not record as planned. */
import type { ConfirmOption, WarningMessage } from 'libs/components/indicators/warning-popup';
import { kCommonTxtCancel, kCommonTxtOK } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { SchedulerState } from './scheduler-state';

export type EnableWarning = 'device' | 'past start' | 'sleep';

interface Description {
  messages: WarningMessage[];
  confirmOptions?: ConfirmOption[];
  dismissText?: string;
}

const kSchedulerError = localise('scheduled-recordings-model.errorTitle', 'Scheduler Error');
const kSleepDetails = localise(
  'scheduled-recordings-model.SleepWarningTitle',
  'Scheduled sampling will be interrupted if the computer goes in to sleep mode or shuts down',
);

export function describeEnableWarning(warning: EnableWarning, state: SchedulerState, enable: () => void): Description {
  const sleepMessage = (title?: string): WarningMessage => ({
    message: {
      title,
      details: kSleepDetails,
      checkbox: { checked: !state.showSleepWarning, onDismiss: isTicked => state.toggleSleepWarning(!isTicked) },
    },
  });
  switch (warning) {
    case 'device': {
      const details = localise(
        'scheduled-recordings-model.deviceUnavailableWarningText',
        'Source recording device is unavailable. Ensure that the device is connected correctly and is not already sampling, or select a different source recording',
      );
      return { messages: [{ message: { title: kSchedulerError, details } }], dismissText: kCommonTxtOK };
    }
    case 'past start': {
      const details = localise(
        'scheduled-recordings-model.pastStartWarningText',
        'The start of the schedule is in the past. Recording begins at once when a block should be running now, else with the next block.',
      );
      const text = localise('scheduled-recordings-model.enableScheduleWarningContinue', 'Enable schedule anyway');
      return {
        messages: [
          { message: { title: kSchedulerError, details } },
          ...(state.showSleepWarning ? [sleepMessage()] : []),
        ],
        confirmOptions: [{ text, onConfirm: enable }],
        dismissText: kCommonTxtCancel,
      };
    }
    case 'sleep':
      return {
        messages: [sleepMessage(localise('scheduled-recordings-model.ScheduleWarningTitle', 'Scheduler Warning'))],
        confirmOptions: [{ text: kCommonTxtOK, onConfirm: enable }],
      };
  }
}
