/** What the user reads before a schedule is enabled that may not record as planned. */
import type { ConfirmOption, WarningMessage } from 'libs/components/indicators/warning-popup';
import { kCommonTxtCancel, kCommonTxtOK } from 'libs/localisation/common-text-constants';
import { makeListText } from 'libs/localisation/list-text';
import { localise } from 'libs/localisation/localise';
import { realTime } from 'libs/utility/real-time';
import type { DateTime } from 'luxon';
import type { SchedulerState } from './scheduler-state';

/**
 * Doubts alone bring data along, and their order is kept in the popup. The description for
 * 'device' never hands on the enable callback, while 'sleep' and 'doubts' run it when the user
 * confirms.
 */
export type EnableWarning = { type: 'device' | 'sleep' } | { type: 'doubts'; doubts: readonly string[] };

interface Description {
  messages: WarningMessage[];
  confirmOptions?: ConfirmOption[];
  dismissText?: string;
}

const kSchedulerError = localise('scheduled-recordings-model.errorTitle', 'Scheduler Error');
const kPastStart = localise(
  'scheduled-recordings-model.pastStartWarningText',
  'The start of the schedule is in the past. Recording begins at once when a block should be running now, else with the next block.',
);
const kSleepDetails = localise(
  'scheduled-recordings-model.SleepWarningTitle',
  'Scheduled sampling will be interrupted if the computer goes in to sleep mode or shuts down',
);

/** Why a schedule can be enabled and may still not record what the user expects. */
export function findDoubts(start: DateTime, missingUnits: readonly string[]): string[] {
  // Built for an empty list too, and then left out of the result below.
  const missing = localise(
    'scheduled-recordings-model.missingUnitsWarningText',
    'Not connected: ${0}. The schedule records only the signals of the other devices.',
    makeListText(missingUnits),
  );
  // Missing devices come before a past start. An empty array means that there is no doubt. The
  // comparison is strict: for a start at 10:00, a clock at exactly 10:00 adds nothing, and one at
  // 10:01 adds the note on the past start.
  return [...(missingUnits.length > 0 ? [missing] : []), ...(realTime() > start ? [kPastStart] : [])];
}

export function describeEnableWarning(warning: EnableWarning, state: SchedulerState, enable: () => void): Description {
  // The box shows the reverse of the state: with showSleepWarning true it is empty, and ticking it
  // calls toggleSleepWarning(false). Both negations belong together; with one of them gone, the
  // box would show the opposite of what it sets.
  const sleepMessage = (title?: string): WarningMessage => ({
    message: {
      title,
      details: kSleepDetails,
      checkbox: { checked: !state.showSleepWarning, onDismiss: isTicked => state.toggleSleepWarning(!isTicked) },
    },
  });
  switch (warning.type) {
    case 'device': {
      const details = localise(
        'scheduled-recordings-model.deviceUnavailableWarningText',
        'Source recording device is unavailable. Ensure that the device is connected correctly and is not already sampling, or select a different source recording',
      );
      return { messages: [{ message: { title: kSchedulerError, details } }], dismissText: kCommonTxtOK };
    }
    case 'doubts': {
      const text = localise('scheduled-recordings-model.enableScheduleWarningContinue', 'Enable schedule anyway');
      // Only the first doubt gets the title, so that several doubts read as one popup under one
      // heading. The sleep message comes last, without a title, and only while showSleepWarning is
      // on.
      return {
        messages: [
          ...warning.doubts.map((details, place) => ({
            message: { title: place === 0 ? kSchedulerError : undefined, details },
          })),
          ...(state.showSleepWarning ? [sleepMessage()] : []),
        ],
        confirmOptions: [{ text, onConfirm: enable }],
        dismissText: kCommonTxtCancel,
      };
    }
    case 'sleep':
      // The state's showSleepWarning is not asked here, so whoever creates a 'sleep' warning
      // decides whether it is due.
      return {
        messages: [sleepMessage(localise('scheduled-recordings-model.ScheduleWarningTitle', 'Scheduler Warning'))],
        confirmOptions: [{ text: kCommonTxtOK, onConfirm: enable }],
      };
  }
}
