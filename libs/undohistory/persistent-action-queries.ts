/** What kind of change a stored action is. A record of an undo or redo has no kind of its own, only its action has. */
import type { AddsRecording } from 'libs/varn-project/actions/adding-recordings';
import type { DeleteRecordingAction } from 'libs/varn-project/actions/delete-recording-action';
import type { SetRecordingIdAction } from 'libs/varn-project/actions/set-recording-id-action';
import type { ProjectRecording } from 'libs/varn-project/recording-interfaces';
import type { MetaActionBase } from './meta-actions';
import { isMetaAction } from './meta-actions-queries';
import type { ProjectUserActionV2, RecordingUserActionV2 } from './owned-actions';
import { ActionType, UserActionKind } from './undohistory-interfaces';
import type { UserActionV2 } from './user-action';

type Any = Partial<
  Pick<RecordingUserActionV2, '_typeId_' | 'userActionKind' | 'recordingId' | 'getActionType'> &
    Pick<MetaActionBase, 'userActionReference'>
>;

/** What a class declares beside its base. No name stands here, so that whoever uses one that has changed is told. */
type OwnMembers<Action, Base> = Omit<Action, keyof Base>;

/** Not all of these actions have `getRecording`: some are made of a method of their recording. */
export type ActionOnRecording = Omit<OwnMembers<RecordingUserActionV2<ProjectRecording>, UserActionV2>, 'getRecording'>;

const kAddRecordingTypeId = 'UserAction-AddRecordingToProjectAction';

export const isRecordingUserAction = (action: object): action is ActionOnRecording =>
  (action as Any).userActionKind === UserActionKind.recording;

export const hasSameRecordingId = (action: object, other: object): boolean =>
  (action as Any).recordingId === (other as Any).recordingId;

export const isProjectUserAction = (
  action: object,
): action is Omit<OwnMembers<ProjectUserActionV2, UserActionV2>, 'getProject'> =>
  (action as Any).userActionKind === UserActionKind.project;

export const isProjectOrRecordingUserAction = (action: object): boolean =>
  isProjectUserAction(action) || isRecordingUserAction(action);

export const isProjectUserActionWithRecordingId = (action: object): action is { recordingId: string } =>
  isProjectUserAction(action) && (action as Any).recordingId !== undefined;

export function isProjectMetaAction(action: object): boolean {
  const { userActionReference } = action as Any;
  return isMetaAction(action) && !!userActionReference && isProjectUserAction(userActionReference);
}

export const isRenameAction = (action: object): action is OwnMembers<SetRecordingIdAction, ProjectUserActionV2> =>
  changes(action, ActionType.SetRecordingName);

export const isCreateRecordingAction = (action: object): action is AddsRecording =>
  changes(action, ActionType.CreateRecording) || (action as Any)._typeId_ === kAddRecordingTypeId;

export const isDeleteRecordingAction = (
  action: object,
): action is OwnMembers<DeleteRecordingAction, ProjectUserActionV2> => changes(action, ActionType.DeleteRecording);

/** Whether the action names the recording that it changes, brings into the project, takes out or renames. */
export const isAboutRecording = (action: object): action is Pick<AddsRecording, 'recordingId'> =>
  isRecordingUserAction(action) ||
  isCreateRecordingAction(action) ||
  isDeleteRecordingAction(action) ||
  isRenameAction(action);

/** By the class's answer: the stored type of an action may be that of an earlier version. */
const changes = (action: object, type: ActionType): boolean => (action as Any).getActionType?.() === type;
