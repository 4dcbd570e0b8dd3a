/** What kind of change a stored action is. A record of an undo or redo has no kind of its own, only its action has. */
import { isMetaAction } from './meta-actions-queries';
import { ActionType, UserActionKind } from './undohistory-interfaces';

type Any = Partial<Record<'_typeId_' | 'userActionKind' | 'recordingId' | 'userActionReference', unknown>> & {
  getActionType?(): ActionType;
};

const kAddRecordingTypeId = 'UserAction-AddRecordingToProjectAction';

export const isRecordingUserAction = (action: object): action is { recordingId: string } =>
  (action as Any).userActionKind === UserActionKind.recording;

export const hasSameRecordingId = (action: object, other: object): boolean =>
  (action as Any).recordingId === (other as Any).recordingId;

export const isProjectUserAction = (action: object): boolean =>
  (action as Any).userActionKind === UserActionKind.project;

export const isProjectOrRecordingUserAction = (action: object): boolean =>
  isProjectUserAction(action) || isRecordingUserAction(action);

export const isProjectUserActionWithRecordingId = (action: object): action is { recordingId: string } =>
  isProjectUserAction(action) && (action as Any).recordingId !== undefined;

export function isProjectMetaAction(action: object): boolean {
  const { userActionReference } = action as Any;
  return isMetaAction(action) && Boolean(userActionReference) && isProjectUserAction(userActionReference as object);
}

export const isRenameAction = (action: object): action is { originalId: string; recordingId: string } =>
  changes(action, ActionType.SetRecordingName);

export const isCreateRecordingAction = (action: object): boolean =>
  changes(action, ActionType.CreateRecording) || (action as Any)._typeId_ === kAddRecordingTypeId;

export const isDeleteRecordingAction = (action: object): boolean => changes(action, ActionType.DeleteRecording);

/** By the class's answer: the stored type of an action may be that of an earlier version. */
const changes = (action: object, type: ActionType): boolean => (action as Any).getActionType?.() === type;
