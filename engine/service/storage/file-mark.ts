import fs from 'node:fs';
import { countChanges } from './file-gate';

/**
 * Knows a database again when its drive was away, and tells it from another one that may stand in its place by now: one made at another
 * time, or the same as it was last week, as on a copy of the whole drive. Numbers of files tell nothing, since drives may give new ones
 * each time they are connected.
 */
export class FileMark {
  /** Zero where the drive does not say. */
  private readonly madeAt: number;
  private changes = 0;

  /** What is only read others may change meanwhile. */
  constructor(
    file: string,
    private readonly isReadOnly: boolean,
  ) {
    this.madeAt = fs.statSync(file).birthtimeMs;
    this.noteChanges(file);
  }

  /** Called after each commit, and when a commit may have been rolled back. */
  noteChanges(file: string): void {
    if (!this.isReadOnly) this.changes = countChanges(file) ?? this.changes;
  }

  /** The last commit may have got there although it has failed. */
  isOn(file: string): boolean {
    if (fs.statSync(file, { throwIfNoEntry: false })?.birthtimeMs !== this.madeAt) return false;
    if (this.isReadOnly) return true;
    const changes = countChanges(file);
    return changes === this.changes || changes === this.changes + 1;
  }
}
