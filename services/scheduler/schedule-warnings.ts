/** The questions of a running schedule. They appear beside the sampling button. */
import { TMessageSeverity } from 'engine/protocol/enums';
import { kCommonTxtCancel, kCommonTxtOK, kDismiss } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import type { DateTime } from 'luxon';
import { localeOfWords } from './util/schedule-times';

/**
 * The questions asked through presentWarning share this key: it finds the one that is open, and
 * withdrawWarning removes it by the same key.
 */
const kOneWarning = 'schedulerFalseStart';
const kReconnectId = 'scheduler-device-reconnect-options';

/**
 * Answers the latest question with false. It does nothing before the first question, and calling
 * it after a button was pressed changes nothing, because a promise settles once.
 */
let refuse = () => {};

/** The question that is open is about the recording in the chart. Once that shows another one, it is answered with no. */
export function withdrawWarning(): void {
  // Without this the caller would wait for ever on a question whose buttons are gone.
  refuse();
  getNotificationsStore().takeBack(kOneWarning);
}

/** True to go on. While one question is open, nothing else that would ask goes on. */
export function presentWarning(details: string, continueText: string): Promise<boolean> {
  const store = getNotificationsStore();
  // The second caller gets its no at once, and refuse keeps pointing at the question that is still
  // open.
  if (store.notifications.some(({ options }) => options.onceOnly === kOneWarning)) return Promise.resolve(false);
  return new Promise(answer => {
    refuse = () => answer(false);
    // The first of the three actions to run decides. Cancel and the blur action both count as no,
    // so the one way to a yes is the button with continueText.
    store.showNotification('scheduler-warning-options', {
      location: 'sampling',
      onceOnly: kOneWarning,
      severity: TMessageSeverity.kMessageError,
      metadata: getProject()?.getActiveRecording()?.id,
      title: localise('scheduled-recordings-model.warningTitle', 'Scheduler Alert'),
      details,
      actions: [
        { type: 'fixup', text: continueText, performAction: () => answer(true) },
        { type: 'ignore', text: kCommonTxtCancel, performAction: () => answer(false) },
        { type: 'blur', performAction: () => answer(false) },
      ],
    });
  });
}

export function presentManualRecordingWarning(start: DateTime | undefined): Promise<boolean> {
  // The first unit of which at least one whole is left is used, so 90 minutes are told in hours
  // and 40 seconds in seconds. Without a start, or with an invalid one, toRelative gives nothing
  // and the text says "soon".
  const when =
    start?.toRelative({ unit: ['days', 'hours', 'minutes', 'seconds'], locale: localeOfWords() }) ??
    localise('scheduler-model.soon', 'soon');
  return presentWarning(
    localise(
      'scheduled-recordings-model.startRecordingNonActiveWarningText',
      'A schedule is enabled. Scheduled recording will start ${0}. Are you sure you want to start recording?',
      when,
    ),
    localise('scheduled-recordings-model.startRecordingNonActiveContinue', 'Start recording anyway'),
  );
}

export const presentAutoRecordingWarning = (): Promise<boolean> =>
  presentWarning(
    localise(
      'scheduled-recordings-model.startRecordingWarningText',
      'Starting now will resume the scheduled recording. Recording will automatically stop at the scheduled stop time.',
    ),
    localise('scheduled-recordings-model.startRecordingWarningContinue', 'Resume'),
  );

export const presentStopRecordingWarning = (): Promise<boolean> =>
  presentWarning(
    localise(
      'scheduled-recordings-model.stopRecordingWarningText',
      'A schedule is enabled. Stopping now will interrupt the scheduled recording. Are you sure you want to stop recording?',
    ),
    localise('scheduled-recordings-model.stopRecordingWarningContinue', 'Stop recording anyway'),
  );

/** Stays until one of its buttons is pressed. */
export function presentReenableScheduleWarning(onReenable: () => void): void {
  // This notice has a key of its own and returns no promise. An open one therefore does not make
  // presentWarning refuse, and withdrawWarning leaves it alone. OK runs the callback, while the
  // dismiss button carries no action.
  getNotificationsStore().showNotification(kReconnectId, {
    location: 'sampling',
    onceOnly: kReconnectId,
    severity: TMessageSeverity.kMessageInfo,
    metadata: getProject()?.getActiveRecording()?.id,
    title: localise('scheduler-sampler.schedule-disabled', 'Schedule Disabled'),
    details: localise(
      'scheduler-sampler.re-enable-scheduler',
      'The schedule is still disabled. Would you like to re-enable it?',
    ),
    actions: [
      { type: 'fixup', text: kCommonTxtOK, performAction: onReenable },
      { type: 'fixup', text: kDismiss },
    ],
  });
}
