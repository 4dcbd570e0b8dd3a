/**
 * Bases of the action records in old histories. They are read to be described, never run: every operation that would
 * perform an action fails.
 */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectOrRef } from 'libs/persistence/references';
import { list } from 'libs/serialiser/prop-types';
import { serializable } from 'libs/serialiser/serializable';
import { getUser } from 'libs/varn-config/index';

/** Base of the actions that the object-graph serialiser stores itself. */
export class UserActionBase extends Persistable {
  /** With the type id, tells stored actions apart. */
  @serializable accessor date = new Date().toISOString();
  @serializable accessor flags = 0;

  isAMatchBase(other: unknown): boolean {
    const { _typeId_, date } = (other ?? {}) as Partial<UserActionBase>;
    return _typeId_ === this._typeId_ && date === this.date;
  }
}

export class UserAction extends UserActionBase {
  @serializable accessor user = getUser();
}

/** The oldest base. Its history keeps what an audit asks for. */
export class LegacySerialiserUserAction extends Persistable {
  @serializable accessor hidden = false;
  @serializable accessor isDone = false;
  @serializable accessor actionType: number | undefined;
  /** The actions that were grouped under this one. */
  @serializable(objectOrRef()) accessor container: LegacySerialiserContainerAction | undefined;

  get shortDescription(): string {
    return '';
  }
  get longDescription(): string | undefined {
    return undefined;
  }
  get disallowUndoRedo(): string | undefined {
    return undefined;
  }

  uaSetLocked(_locked: boolean): never {
    return fail('Not implemented');
  }
  uaUndo(): never {
    return fail('Not implemented');
  }
  uaRedo(): never {
    return fail('Not implemented');
  }
  async completeEffects(_isUndo?: boolean): Promise<void> {}
}

export class PersistentActionBase extends LegacySerialiserUserAction {
  do(): void {
    fail();
  }
  redo(): void {
    fail();
  }
  undo(): void {
    fail();
  }
  preSerialize(): void {
    fail();
  }
  preSerializeAsync(): Promise<void> {
    return fail();
  }
  preRestoreAsync(): Promise<void> {
    return fail();
  }
  assign(_from: unknown): void {}
  transferUndo(_from: unknown): void {}
}

/** An action on one object. */
export class PersistentAction extends PersistentActionBase {
  @serializable(objectOrRef()) accessor actionSubject: object | undefined;

  doFunc(_restoring?: boolean): void {
    fail();
  }
  undoFunc(): void {
    fail();
  }
}

class HiddenAction extends PersistentAction {
  constructor() {
    super();
    this.hidden = true;
  }
}

@persistableClass('SetActionLockedAction')
export class SetActionLockedAction extends HiddenAction {}

@persistableClass('NonLinearRedoAction')
export class NonLinearRedoAction extends HiddenAction {}

@persistableClass('NonLinearUndoAction')
export class NonLinearUndoAction extends HiddenAction {}

@persistableClass('DoHistoryToAction')
export class DoHistoryToAction extends PersistentActionBase {
  doFunc(): void {
    fail();
  }
  undoFunc(): void {
    fail();
  }
}

/** A group of actions, in the order of the history. */
@persistableClass('ContainerAction')
export class LegacySerialiserContainerAction extends PersistentActionBase {
  @serializable(list(objectOrRef())) accessor actions: LegacySerialiserUserAction[] = [];

  override assign(): void {
    fail();
  }
  override transferUndo(): void {
    fail();
  }
}

/** The rename of a recording. */
@persistableClass('SetRecordingIdAction')
export class LegacySerialiserSetRecordingIdAction extends PersistentActionBase {
  @serializable accessor recordingId = '';
  /** On the copy that was stored before the recording's file had its new name. */
  @serializable accessor prospective = false;
}

/** Lets a record be read although objects that it refers to are missing. */
export const markToDiscardOnDeserializeError = () =>
  function mark<Base extends new () => LegacySerialiserUserAction>(base: Base) {
    return class DiscardableAction extends (base as new () => LegacySerialiserUserAction) {
      /** True once a reference was left unresolved. */
      canBeDiscarded = false;

      override onUnresolvedExternalReferencesFound(): 'ignore' {
        this.canBeDiscarded = true;
        return 'ignore';
      }
    };
  };

export function fail(message = 'not implemented'): never {
  throw new Error(message);
}
