/** Records that an action was undone or redone. They stand in the streams only, never in a history's list. */
import { actionSubjectsAreSame, HistoryActionType } from 'libs/legacy-serialiser/action-subject';
import type { LegacySerialiserMetaActionBase } from 'libs/legacy-serialiser/format/actions/meta-action';
import type { Deserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { PluginSchema } from 'libs/persistence/read-write';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { z } from 'zod';
import { isLegacyUndoMetaAction, kRedoTypeId, kUndoTypeId } from './meta-actions-queries';
import type { StoredAction } from './stored-actions';
import type { UserActionKind } from './undohistory-interfaces';
import { type AnyUserAction, UserActionBaseV2 } from './user-action';
import { readSimpleUserAction, writeUserAction } from './user-action-record';
import { registerUserAction } from './user-action-registry';

const MetaActionSchema = z.looseObject({ userActionReference: PluginSchema.loose() });
const UndoSchema = z.looseObject({ leavesData: z.boolean().optional() });

export abstract class MetaActionBase extends UserActionBaseV2 {
  constructor(
    /** The action that was just undone or redone. It is stored whole, so that each record can be read by itself. */
    readonly userActionReference: AnyUserAction,
  ) {
    super();
  }

  abstract getHistoryActionType(): HistoryActionType;

  getUserActionKind(): UserActionKind | undefined {
    return this.userActionReference.userActionKind;
  }

  write(): JsonObject {
    const userActionReference = writeUserAction(this.userActionReference, new PersistenceContextImpl());
    return { ...this.baseWrite(), userActionReference };
  }

  /** Whether both are records of the same event, as in the project's and in the recording's stream. */
  isAMatch(other: unknown): boolean {
    if (!this.isAMatchBase(other)) return false;
    const { userActionReference } = other as Partial<MetaActionBase>;
    return (
      Boolean(userActionReference) &&
      actionSubjectsAreSame(this.userActionReference, userActionReference as AnyUserAction)
    );
  }
}

export class UndoMetaAction extends MetaActionBase {
  static override readonly _typeId_ = kUndoTypeId;

  constructor(
    action: AnyUserAction,
    /** It has left something as it was, for the sake of data recorded since. Records of earlier versions do not tell. */
    public leavesData: boolean | undefined = false,
  ) {
    super(action);
  }

  override write(): JsonObject {
    return { ...super.write(), leavesData: this.leavesData };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    this.leavesData = UndoSchema.parse(data).leavesData;
  }

  getHistoryActionType(): HistoryActionType {
    return HistoryActionType.undo;
  }
}

export class RedoMetaAction extends MetaActionBase {
  static override readonly _typeId_ = kRedoTypeId;

  getHistoryActionType(): HistoryActionType {
    return HistoryActionType.redo;
  }
}

for (const MetaAction of [UndoMetaAction, RedoMetaAction]) {
  registerUserAction<MetaActionBase>(MetaAction._typeId_, {
    read: (data, deserialize) => readMetaAction(MetaAction, data, deserialize),
    write: action => action.write(),
  });
}

/** Turns the older form of such a record into the current one, and the action in it as well. */
export function upgradeMetaAction(legacy: LegacySerialiserMetaActionBase): MetaActionBase {
  const { date, flags, userActionReference } = legacy;
  const data = {
    _typeId_: isLegacyUndoMetaAction(legacy) ? kUndoTypeId : kRedoTypeId,
    date,
    flags,
    userActionReference: writeUserAction(userActionReference as AnyUserAction, new PersistenceContextImpl()),
  };
  return readSimpleUserAction(data) as MetaActionBase;
}

function readMetaAction(
  MetaAction: typeof UndoMetaAction | typeof RedoMetaAction,
  data: JsonObject,
  deserialize: Deserialize,
): MetaActionBase {
  const { userActionReference } = MetaActionSchema.parse(data);
  const action = new MetaAction(readSimpleUserAction(userActionReference) as AnyUserAction);
  action.read(data, deserialize);
  return action;
}

/**
 * What a stream gets when an action has ended after others that stand behind it in the history: these are undone and done
 * again in the stream. All of it has to be committed together.
 */
export function inOrder(line: StoredAction, doneSince: readonly AnyUserAction[]): StoredAction[] {
  const undone = doneSince.toReversed().map(action => new UndoMetaAction(action));
  return [line, ...undone, ...doneSince.map(action => new RedoMetaAction(action))];
}
