import { logToFileAndConsole } from 'libs/varn-log/log';
import type { MetaActionBase, UndoMetaAction } from './meta-actions';
import { isRedoMetaAction, isUndoMetaAction } from './meta-actions-queries';
import { forgetRename } from './other-names';
import { isCreateRecordingAction, isRecordingUserAction } from './persistent-action-queries';
import type { StoredAction } from './stored-actions';
import { UserActionFlags } from './undohistory-interfaces';
import type { AnyUserAction } from './user-action';

/** A history as it was saved. */
export interface SavedActionStack {
  actions: readonly AnyUserAction[];
  /** -1 when none is done. */
  lastDoneIndex: number;
}

/**
 * What a stream makes of the document that was saved before it, and of its history.
 *
 * To bring the document up to date, undo the entries of `actions` from `lastDoneIndex` down to `indexToUndoTo` + 1, then do
 * those from `lastDoneIndex` + 1 up to `indexToDoTo`. The history is `history`, not `actions`: an action that was undone
 * and then replaced by another has to be undone in the document but can no longer be redone.
 */
export interface ResolvedActionStack {
  actions: AnyUserAction[];
  lastDoneIndex: number;
  indexToUndoTo: number;
  indexToDoTo: number;
  history: { actions: AnyUserAction[]; indexToDoTo: number };
  /** Undo records of actions that are not done, and redo records of another than the next one. They change nothing. */
  mismatchedMetaActions: MetaActionBase[];
}

/** Never fails. A record without a saved history may undo actions that were done before the first record. */
export function resolveActionStack(sequence: Iterable<StoredAction>, saved?: SavedActionStack): ResolvedActionStack {
  const stack = [...(saved?.actions ?? [])];
  let position = saved?.lastDoneIndex ?? -1;
  /** What was done in the document before the first record. */
  const doneBefore = stack.slice(0, position + 1);
  const mismatchedMetaActions: MetaActionBase[] = [];

  const mismatch = (metaAction: MetaActionBase, flag: UserActionFlags, message: string) => {
    metaAction.userActionReference.setFlag(flag);
    mismatchedMetaActions.push(metaAction);
    logToFileAndConsole(message);
  };

  for (const action of sequence) {
    if (isUndoMetaAction(action)) {
      const metaAction = action as MetaActionBase;
      const undone = metaAction.userActionReference;
      if (position < 0) {
        stack.unshift(undone);
        doneBefore.unshift(undone);
        position = 0;
      }
      // The last one done, unless others were done while it was being undone: then it has left the history.
      const index = stack.findLastIndex((entry, i) => i <= position && matches(entry, undone));
      if (index < 0) {
        mismatch(metaAction, UserActionFlags.kMismatchWithDone, describe('undo', 'Done', stack[position], undone));
        continue;
      }
      if (index < position) {
        forgetRename(undone, stack.slice(index + 1, position + 1));
        stack.splice(index, 1);
      }
      position--;
    } else if (isRedoMetaAction(action)) {
      const metaAction = action as MetaActionBase;
      const redone = metaAction.userActionReference;
      const next = stack[position + 1];
      if (!next) stack.push(redone);
      if (!next || matches(next, redone)) position++;
      else mismatch(metaAction, UserActionFlags.kMismatchWithUndone, describe('redo', 'Undone', next, redone));
    } else {
      stack.splice(position + 1);
      position = stack.push(action as AnyUserAction) - 1;
    }
  }

  const done = stack.slice(0, position + 1);
  const firstDifference = doneBefore.findIndex((action, i) => action !== done[i]);
  const numInBoth = firstDifference < 0 ? doneBefore.length : firstDifference;
  const toDo = done.slice(numInBoth);
  const redoable = stack.slice(position + 1).filter(action => !doneBefore.includes(action, numInBoth));
  return {
    actions: [...doneBefore, ...toDo, ...redoable],
    lastDoneIndex: doneBefore.length - 1,
    indexToUndoTo: numInBoth - 1,
    indexToDoTo: (toDo.length > 0 ? doneBefore.length + toDo.length : numInBoth) - 1,
    history: { actions: stack, indexToDoTo: position },
    mismatchedMetaActions,
  };
}

export interface RecoveryStage extends ResolvedActionStack {
  /** Whether what it undoes has left something for the sake of new data. Unknown when an earlier version has undone it. */
  leavesData: boolean | undefined;
}

/**
 * An undo that has left something for the sake of new data does not cancel its action: what is there now comes from both, and both
 * have to be done again. So each of these is a stage by itself. The stages bring the document up to date one after the other.
 */
export function resolveInStages(sequence: Iterable<StoredAction>, saved?: SavedActionStack): RecoveryStage[] {
  const stages: RecoveryStage[] = [];
  let before = saved;
  let lines: StoredAction[] = [];
  const endStage = () => {
    if (lines.length === 0) return;
    const undo = lines.find(isUndoMetaAction) as UndoMetaAction | undefined;
    const resolved = resolveActionStack(lines, before);
    stages.push({ ...resolved, leavesData: undo?.leavesData });
    before = { actions: resolved.history.actions, lastDoneIndex: resolved.history.indexToDoTo };
    lines = [];
  };
  for (const line of sequence) {
    const standsAlone = mayLeaveData(line);
    if (standsAlone) endStage();
    lines.push(line);
    if (standsAlone) endStage();
  }
  endStage();
  return stages;
}

/** Where an earlier version does not tell, a recording must not get lost. */
function mayLeaveData(line: StoredAction): boolean {
  if (!isUndoMetaAction(line)) return false;
  const { leavesData, userActionReference } = line as UndoMetaAction;
  return leavesData ?? isCreateRecordingAction(userActionReference);
}

function matches(entry: AnyUserAction | undefined, action: AnyUserAction): boolean {
  try {
    return entry === action || (entry as unknown as { isAMatch(other: unknown): boolean }).isAMatch(action);
  } catch {
    return false;
  }
}

function describe(step: string, state: string, entry: AnyUserAction | undefined, action: AnyUserAction): string {
  const name = (named: AnyUserAction | undefined) => {
    const recordingId = named && isRecordingUserAction(named) ? named.recordingId : undefined;
    return `${named?._typeId_}, recordingId:${recordingId}`;
  };
  return `Attempt to ${step} a mismatching action! \n${state} action: ${name(entry)}\nAction to ${step}: ${name(action)}`;
}
