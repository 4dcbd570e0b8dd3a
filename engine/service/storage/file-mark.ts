import fs from 'node:fs';
import path from 'node:path';
import { countChanges } from './file-gate';
import { identityOf } from './project-paths';

/**
 * Knows a database again, and tells it from another one that may stand in its place by now: one made at another time, changed by another
 * program, or the same as it was last week, as on a copy of the whole drive. Numbers of files tell nothing of a drive that was away, since
 * drives may give new ones each time they are connected.
 */
export class FileMark {
  /** Zero where the drive does not say. Some name the last change instead. */
  private madeAt = 0;
  private changes = 0;
  private folder: string | undefined;
  private place: string | undefined;
  /** A commit has begun and not ended well: it may have got there all the same, in part or as a whole. */
  private isInDoubt = false;

  /** What is only read others may change meanwhile. */
  constructor(
    file: string,
    private readonly isReadOnly: boolean,
  ) {
    this.madeAt = fs.statSync(file).birthtimeMs;
    this.noteChanges(file);
  }

  /** Called after each commit, after a rename, and when a commit may have been rolled back. */
  noteChanges(file: string): void {
    if (this.isReadOnly) return;
    const status = fs.statSync(file, { throwIfNoEntry: false });
    const changes = countChanges(file);
    if (!status || changes === undefined) return;
    this.madeAt = status.birthtimeMs;
    this.changes = changes;
    this.folder = identityOf(path.dirname(file));
    this.place = identityOf(file);
    this.isInDoubt = false;
  }

  noteBeginning(): void {
    this.isInDoubt = true;
  }

  isOn(file: string): boolean {
    if (fs.statSync(file, { throwIfNoEntry: false })?.birthtimeMs !== this.madeAt) return false;
    return this.isReadOnly || this.isUnchanged(countChanges(file));
  }

  /**
   * Somebody has removed, replaced or changed it. With a drive that is away its folder is, too, and both come back. When it was made says
   * nothing here: some drives name another time whenever somebody has only looked at the file.
   */
  isLost(file: string): boolean {
    if (this.folder === undefined || identityOf(path.dirname(file)) !== this.folder) return false;
    if (!fs.existsSync(file)) return true;
    const changes = countChanges(file);
    return changes !== undefined && !(this.isUnchanged(changes) && identityOf(file) === this.place);
  }

  private isUnchanged(changes: number | undefined): boolean {
    return changes === this.changes || (this.isInDoubt && changes === this.changes + 1);
  }
}
