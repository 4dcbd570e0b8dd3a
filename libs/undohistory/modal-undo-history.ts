/** Histories for the time that a dialog is open. Its owner calls `start` when it shows, then `commit` or `discard`. */

import { isProjectOrRecordingUserAction } from './persistent-action-queries';
import { UndoHistory } from './undo-history';
import {
  getProjectUndoHistory,
  getUndoHistory,
  setTempUndoHistory,
  tempUndoHistoryIsActive,
} from './undo-history-access';
import type { AnyUserAction } from './user-action';

/** What owners of dialogs hold, whichever history it is. */
export interface DialogUndoHistory {
  start(): void;
  /** Awaited before `commit` or `discard`. */
  cleanup(): Promise<void>;
  commit(): Promise<void> | undefined;
  discard(): void;
}

/**
 * Undo and redo act on the dialog's own steps while it is open. They leave one action in the history below, or none.
 * Discarding does not undo them: the dialog works on a copy, or its owner puts back what it changed.
 *
 * Its steps are actions of no kind. Those on the project or a recording come from elsewhere, such as the menu bar or another
 * window, and are the project's: nothing here is ever written.
 */
export class ModalUndoHistory extends UndoHistory implements DialogUndoHistory {
  private revertUndoHistory: (() => void) | undefined;

  constructor(
    /** Makes the one action that stands for all that was done, if anything was. */
    private readonly makeCommitAction: (history: ModalUndoHistory) => AnyUserAction | undefined,
    private readonly willCommitOrDiscard?: () => Promise<void>,
  ) {
    super();
  }

  start(): void {
    this.discard();
    this.revertUndoHistory = setTempUndoHistory(this);
  }

  override execute(action: AnyUserAction | PromiseLike<AnyUserAction>, restoring = false): Promise<void> | undefined {
    const project = isProjectOrRecordingUserAction(action) ? getProjectUndoHistory() : undefined;
    return project ? project.execute(action, restoring) : super.execute(action, restoring);
  }

  async cleanup(): Promise<void> {
    await this.willCommitOrDiscard?.();
  }

  commit(): Promise<void> | undefined {
    this.discard();
    const action = this.makeCommitAction(this);
    return action && getUndoHistory().execute(action);
  }

  discard(): void {
    this.revertUndoHistory?.();
  }
}

/** For a popup whose actions belong to the project, also when it opened from a dialog with a history of its own. */
export class ModalProjectUndoHistory implements DialogUndoHistory {
  private revertUndoHistory: (() => void) | undefined;

  start(): void {
    this.discard();
    if (tempUndoHistoryIsActive()) this.revertUndoHistory = setTempUndoHistory();
  }

  async cleanup(): Promise<void> {}

  commit(): undefined {
    this.discard();
  }

  discard(): void {
    this.revertUndoHistory?.();
  }
}
