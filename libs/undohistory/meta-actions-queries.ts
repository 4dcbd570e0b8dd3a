/** Tests for records of an undo or redo, by their type ids. The older ones were written by the object-graph serialiser. */
import { kLegacyRedoTypeId, kLegacyUndoTypeId } from 'libs/legacy-serialiser/format/actions/meta-action';

export { kLegacyRedoTypeId, kLegacyUndoTypeId };
export const kUndoTypeId = 'UndoV2';
export const kRedoTypeId = 'RedoV2';

const test =
  (...typeIds: string[]) =>
  (action: object): boolean =>
    typeIds.includes((action as { _typeId_: string })._typeId_);

export const isLegacyUndoMetaAction = test(kLegacyUndoTypeId);
export const isUndoMetaAction = test(kUndoTypeId, kLegacyUndoTypeId);
export const isLegacyRedoMetaAction = test(kLegacyRedoTypeId);
export const isRedoMetaAction = test(kRedoTypeId, kLegacyRedoTypeId);
export const isLegacyMetaAction = test(kLegacyUndoTypeId, kLegacyRedoTypeId);
export const isMetaAction = test(kUndoTypeId, kRedoTypeId, kLegacyUndoTypeId, kLegacyRedoTypeId);
