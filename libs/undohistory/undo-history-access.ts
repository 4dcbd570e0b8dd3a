/**
 * Which history takes the user's actions: that of the innermost open dialog that has one, else the project's. Menus that
 * read it while they are built are built again when it changes.
 */
import { computed, observableRef, observableShallow, runInAction } from 'mobx';
import type { UndoHistory } from './undo-history';

/** How long an action that may merge with the next one stays unwritten after the last change. */
export const kUndoHistoryCollapsibleActionTimeoutms = 1500;

interface TempUndoHistory {
  /** Absent while the project's history is put before those of the dialogs below. */
  readonly history: UndoHistory | undefined;
}

class ActiveUndoHistory {
  @observableRef accessor projectUndoHistory: UndoHistory | undefined;
  /** Those of open dialogs, the innermost last. */
  @observableShallow accessor tempUndoHistories: TempUndoHistory[] = [];

  @computed get tempUndoHistory(): UndoHistory | undefined {
    return this.tempUndoHistories.at(-1)?.history;
  }
}

const active = new ActiveUndoHistory();

/** The dialogs of the project before, if any are left, end with it. */
export function setProjectUndoHistory(history?: UndoHistory): void {
  runInAction(() => {
    active.projectUndoHistory = history;
    active.tempUndoHistories = [];
  });
}

/** Whatever dialog is open. */
export const getProjectUndoHistory = (): UndoHistory | undefined => active.projectUndoHistory;

/**
 * Returns what brings the temporary history before back. Dialogs may end in any order and end twice: only the history set
 * by this call goes.
 */
export function setTempUndoHistory(history?: UndoHistory): () => void {
  const entry = { history };
  runInAction(() => active.tempUndoHistories.push(entry));
  return () =>
    runInAction(() => {
      active.tempUndoHistories = active.tempUndoHistories.filter(other => other !== entry);
    });
}

export function getUndoHistory(): UndoHistory {
  const history = active.tempUndoHistory ?? active.projectUndoHistory;
  if (history) return history;
  throw new Error('No undo history has not been set. Call setProjectUndoHistory() or setTempUndoHistory() first');
}

export const undoHistoryExists = (): boolean => Boolean(active.tempUndoHistory ?? active.projectUndoHistory);

export const tempUndoHistoryIsActive = (): boolean => active.tempUndoHistory !== undefined;

/** For callers that go on whatever becomes of the action: the history has reported a failure already. */
export async function invokeAsyncUserAction(run: () => unknown): Promise<void> {
  try {
    await run();
  } catch (error) {
    console.error(error);
  }
}
