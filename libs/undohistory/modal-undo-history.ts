/** Histories for the time that a dialog is open. Its owner calls `start` when it shows, then `commit` or `discard`. */

import { UndoHistory } from './undo-history';
import { getUndoHistory, setTempUndoHistory, tempUndoHistoryIsActive } from './undo-history-access';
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
    this.revertUndoHistory = setTempUndoHistory(this);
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
