import type { TickPosition } from 'engine/protocol/types';
import { HistoryActionType } from 'libs/legacy-serialiser/action-subject';
import { object } from 'libs/serialiser/prop-types';
import { serializable } from 'libs/serialiser/serializable';
import { getUser } from 'libs/varn-config/index';
import type { Constructor } from 'libs/varn-mixins/constructor';
import type { RecordedSoFar } from 'libs/varn-project/recording-interfaces';
import { observableRef } from 'mobx';
import { doWithNames, type FollowedNames, undoWithNames } from './name-keepers';
import {
  type ActionDescriptions,
  type ActionType,
  UserActionFlags,
  type UserActionKind,
} from './undohistory-interfaces';
import type { AnyUserAction } from './user-action';

/**
 * How a quick series of like actions becomes one step of the history. Both get the newer action; the history has made
 * sure that it is of the same class.
 */
export interface CollapseRepeatedActions {
  /** Whether the newer action changes the same thing. */
  actionCanBeCollapsed(newer: AnyUserAction): boolean;
  /** Takes over what the newer action sets, and keeps what undo restores. Replaces members, never changes them inside. */
  updateToLatestState(newer: AnyUserAction): void;
}

/** The diagnostic marks of an action. */
export function withFlags<Base extends Constructor<{ flags: number }>>(BaseClass: Base) {
  return class WithFlags extends BaseClass {
    /** Earlier flags stay, unless `flagsToReset` is given: a mask of those to keep. */
    setFlag(flagsToSet: UserActionFlags, flagsToReset = UserActionFlags.kNil): void {
      this.flags = (this.flags & flagsToReset) | flagsToSet;
    }
    isFlagSet(flag: UserActionFlags): boolean {
      return (this.flags & flag) !== 0;
    }
  };
}

class StoredRecordedSoFar implements RecordedSoFar {
  @serializable accessor begun = 0;
  @serializable accessor ended = 0;
}

/** What actions of both stored forms have in common. The members are stored under these names. */
export function withActionMembers<Base extends Constructor>(BaseClass: Base) {
  abstract class WithActionMembers extends BaseClass {
    /** The login name of whoever made the change. */
    @serializable accessor user = getUser();
    @serializable accessor actionType: ActionType | undefined;
    @serializable accessor userActionKind: UserActionKind | undefined;
    @serializable @observableRef accessor _shortDescription: string | undefined;
    @serializable @observableRef accessor _longDescription: string | undefined;
    /** The blocks of its recording when it was done. Absent in older records, and where there is no recording. */
    @serializable(object(StoredRecordedSoFar)) accessor recordedThen: RecordedSoFar | undefined;
    /** What was kept under the names that the action changed. */
    followedNames: FollowedNames | undefined;

    /** May be asynchronous. `restoring` is set while a lost session is done again from its records. */
    abstract do(restoring?: boolean): unknown;
    abstract undo(): unknown;
    /** Where doing the action again is not enough. */
    redo?(): unknown;
    abstract getDescriptions(): ActionDescriptions;
    /** Work for when the action stands in the history, and after each undo and redo of it. */
    postExecuteComplete?(restoring?: boolean): unknown;

    get shortDescription(): string | undefined {
      return this._shortDescription;
    }
    get longDescription(): string | undefined {
      return this._longDescription;
    }
    get auditActionName(): string | undefined {
      return this._shortDescription;
    }
    get auditActionDescription(): string {
      return this._longDescription ?? '';
    }

    /** Set for the time that it is a step of the history: its data will not be kept, and it leaves the history with them. */
    isPassing = false;
    /** The program does it by itself: what the user has undone can still be redone. */
    leavesUndone = false;
    /** It changes only what stands on a block that is not kept. */
    get isOnMonitoredData(): boolean {
      return false;
    }
    /** Where that stands which it changes, if it stands at one place of the data. Behind all data when it is not there any more. */
    get changedPlace(): TickPosition | undefined {
      return undefined;
    }
    /** Why the action can be neither undone nor redone at present. */
    get blockUndoRedo(): string | undefined {
      return undefined;
    }
    get canBeUndone(): boolean {
      return !this.blockUndoRedo;
    }
    get canBeRedone(): boolean {
      return !this.blockUndoRedo;
    }
    get collapseRepeatedActions(): CollapseRepeatedActions | undefined {
      return undefined;
    }

    getUserActionKind(): UserActionKind | undefined {
      return this.userActionKind;
    }
    getHistoryActionType(): HistoryActionType {
      return HistoryActionType.do;
    }

    updateDescriptions(): void {
      const { short, long } = this.getDescriptions();
      this._shortDescription = short;
      this._longDescription = long;
    }

    /** For those who run actions. An action that is done already takes in a newer one, and stays one step. */
    performDo(restoring?: boolean): unknown {
      return doWithNames(this, !restoring, () => this.runDo(restoring));
    }
    performRedo(): unknown {
      return doWithNames(this, false, () => this.runRedo());
    }
    performUndo(): unknown {
      return undoWithNames(this, () => this.runUndo());
    }

    protected runDo(restoring?: boolean): unknown {
      return this.do(restoring);
    }
    protected runRedo(): unknown {
      return this.redo ? this.redo() : this.do();
    }
    protected runUndo(): unknown {
      return this.undo();
    }
  }
  return WithActionMembers;
}
