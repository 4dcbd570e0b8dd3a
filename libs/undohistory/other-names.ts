/** Steps know a recording by the id that it had when they were done. These functions are for when that was another one after all. */
import {
  isAboutRecording,
  isCreateRecordingAction,
  isDeleteRecordingAction,
  isRenameAction,
} from './persistent-action-queries';
import type { AnyUserAction } from './user-action';

/** From where the recording has the name up to where it got it or, going forwards, where it loses it. */
export function giveOtherName(
  steps: readonly AnyUserAction[],
  takenId: string,
  otherId: string,
  goesBack: boolean,
): void {
  for (const step of steps) {
    const isRename = isRenameAction(step);
    if (isRename && !goesBack && step.originalId === takenId) {
      step.originalId = otherId;
      return;
    }
    if (!isAboutRecording(step) || step.recordingId !== takenId) continue;
    // The other way round, it is about another recording that had the name.
    if (goesBack ? isDeleteRecordingAction(step) : isRename || isCreateRecordingAction(step)) return;
    step.recordingId = otherId;
    if (isRename || isCreateRecordingAction(step) || isDeleteRecordingAction(step)) return;
  }
}

/** What was done while a rename was being undone stays done, without the rename before it. */
export function forgetRename(undone: AnyUserAction, doneSince: readonly AnyUserAction[]): void {
  if (isRenameAction(undone)) giveOtherName(doneSince, undone.recordingId, undone.originalId, false);
}
