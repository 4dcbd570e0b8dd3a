import { serializable } from 'libs/serialiser/serializable';

/** What running an action meant. Stored with recordings: never change a value. */
export const HistoryActionType = { do: 'do', undo: 'undo', redo: 'redo' } as const;
export type HistoryActionType = (typeof HistoryActionType)[keyof typeof HistoryActionType];

/** Names the action that an undo or redo record is about. */
export class ActionSubject {
  @serializable accessor _typeId_ = '';
  @serializable accessor date = '';
  @serializable accessor userActionKind: unknown;
  @serializable accessor recordingId: string | undefined;
}

export type ActionIdentity = Pick<ActionSubject, '_typeId_' | 'date' | 'userActionKind'>;

export function actionSubjectsAreSame(a: ActionIdentity, b: ActionIdentity): boolean {
  return a._typeId_ === b._typeId_ && a.date === b.date && a.userActionKind === b.userActionKind;
}
