/** Records that an earlier action was undone or redone, as the object-graph serialiser stored them. */

import { persistableClass } from 'libs/persistence/persistable-class';
import { objectOrRef } from 'libs/persistence/references';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { object } from 'libs/serialiser/prop-types';
import { serializable } from 'libs/serialiser/serializable';
import { ActionSubject, actionSubjectsAreSame, HistoryActionType } from '../../action-subject';
import { UserActionBase } from './action-bases';

export const kLegacyUndoTypeId = 'Undo';
export const kLegacyRedoTypeId = 'Redo';

/**
 * Holds what undo and redo records share; a subclass adds its history type. The subject describes
 * the action that was undone or redone, and the kind is read from it, not stored twice.
 */
export abstract class LegacySerialiserMetaActionBase extends UserActionBase {
  @serializable(object(ActionSubject)) accessor actionSubject = new ActionSubject();
  /**
   * Stays undefined until a reference has been filled in, so readers have to allow for its
   * absence.
   */
  @varnSerializable(objectOrRef()) accessor userActionReference: object | undefined;

  abstract getHistoryActionType(): HistoryActionType;

  getUserActionKind(): unknown {
    return this.actionSubject.userActionKind;
  }

  /** Whether both are records of the same event; false for anything that cannot be compared. */
  isAMatch(other: unknown): boolean {
    try {
      // The cast checks nothing. Null or undefined throws here, before the base comparison, and
      // ends in the catch as false; so does an error raised by either comparison. Both must agree
      // for a match: the base part and the subjects.
      const { actionSubject } = other as LegacySerialiserMetaActionBase;
      return this.isAMatchBase(other) && actionSubjectsAreSame(this.actionSubject, actionSubject);
    } catch {
      return false;
    }
  }
}

@persistableClass(kLegacyUndoTypeId)
export class LegacySerialiserUndoMetaAction extends LegacySerialiserMetaActionBase {
  getHistoryActionType(): HistoryActionType {
    return HistoryActionType.undo;
  }
}

@persistableClass(kLegacyRedoTypeId)
export class LegacySerialiserRedoMetaAction extends LegacySerialiserMetaActionBase {
  getHistoryActionType(): HistoryActionType {
    return HistoryActionType.redo;
  }
}
