/** Whether two lines, of the project's stream and of a recording's, record the same event. */
import type { MetaActionBase } from 'libs/undohistory/meta-actions';
import type { StoredAction } from 'libs/undohistory/stored-actions';
import type { AnyUserAction } from 'libs/undohistory/user-action';

/** The action itself, or the one that was undone or redone. */
export const changedAction = (record: StoredAction): AnyUserAction =>
  'userActionReference' in record ? (record as MetaActionBase).userActionReference : (record as AnyUserAction);

/** Equal for both lines of an event, and for no other event. */
export function describeRecord(record: StoredAction): string {
  const { _typeId_, date, shortDescription, longDescription } = changedAction(record);
  const own = 'userActionReference' in record ? [record._typeId_, record.date] : [];
  return JSON.stringify([...own, _typeId_, date, shortDescription, longDescription]);
}

/** Whether the event came later than the one with this description. All come later than none. */
export const isAfter = (record: StoredAction, description: string): boolean =>
  description === '' || dateIn(describeRecord(record)) > dateIn(description);

const dateIn = (description: string): string => JSON.parse(description)[1];
