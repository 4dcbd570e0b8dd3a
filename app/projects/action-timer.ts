import { kUndoHistoryCollapsibleActionTimeoutms } from 'libs/undohistory/undo-history-access';

/** Waits until no further action has come that may merge with the last one. */
export class ActionTimer {
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** Begins anew. `hasTimer` is still true while the work runs. */
  setTimer(work: () => void): void {
    this.clearTimer();
    this.timer = setTimeout(() => {
      try {
        work();
      } finally {
        this.timer = undefined;
      }
    }, kUndoHistoryCollapsibleActionTimeoutms);
  }

  clearTimer(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  hasTimer(): boolean {
    return this.timer !== undefined;
  }
}
