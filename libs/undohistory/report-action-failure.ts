/*
 * Turns a caught error into a notification and a log entry by throwing it again inside the
 * callback of handleError, with the step and the action's descriptions put before the message.
 */
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { isRecordingUserAction } from './persistent-action-queries';
import type { AnyUserAction } from './user-action';

/** Tells the user, and the log, which step failed and why. */
export function reportActionFailure(
  action: AnyUserAction | undefined,
  error: unknown,
  step: 'executing' | 'undoing' = 'executing',
): void {
  // Without an action both descriptions are empty, and the message still tells the step and the
  // error.
  const { shortDescription = '', longDescription = '' } = action ?? {};
  const recording = action && isRecordingUserAction(action) ? ` for recording: ${action.recordingId}\n` : '';
  handleError(
    () => {
      throw error;
    },
    {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      errorMessage: message =>
        `Error ${step} action:\n ${shortDescription} ${longDescription}\n ${recording} ${message}`,
    },
  );
}
