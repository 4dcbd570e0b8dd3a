import fs from 'node:fs';
import path from 'node:path';
import type { ToldMark } from 'engine/protocol/file-messages';
import { countChanges } from './file-gate';
import { identityOf } from './project-paths';

/**
 * Knows a database again, and tells it from another one that may stand in its place by now: one made at another time, changed by another
 * program, or the same as it was last week, as on a copy of the whole drive.
 *
 * The number of a file stays the same only while somebody has it open. Some drives give it another one later, as memory sticks do, and
 * some name another time at which it was made whenever somebody has looked at it. One of the two is enough to know it again.
 */
export class FileMark {
  /** Zero where the drive does not say. */
  private madeAt = 0;
  private changes = 0;
  private folder: string | undefined;
  private place: string | undefined;
  /** Commits that have begun and of which nobody knows how they ended: each may have got there, in part or as a whole. */
  private inDoubt = 0;

  /** What is only read others may change meanwhile. */
  private constructor(private readonly isReadOnly: boolean) {}

  static of(file: string, isReadOnly: boolean): FileMark {
    const mark = new FileMark(isReadOnly);
    mark.madeAt = fs.statSync(file).birthtimeMs;
    mark.noteChanges(file);
    return mark;
  }

  /** That of a file which a service had open when it died. */
  static fromTold({ madeAt, changes, place }: ToldMark, isReadOnly: boolean): FileMark {
    const mark = new FileMark(isReadOnly);
    mark.madeAt = madeAt;
    mark.changes = changes;
    mark.place = place;
    mark.inDoubt = Number.POSITIVE_INFINITY; // nobody heard of its last commits
    return mark;
  }

  /** For the page, which knows it longer than a service lives. */
  get told(): ToldMark {
    const { madeAt, changes, place } = this;
    return { madeAt, changes, place };
  }

  /** Called after a rename, and when a commit may have been rolled back. */
  noteChanges(file: string): void {
    if (this.isReadOnly) return;
    const status = fs.statSync(file, { throwIfNoEntry: false });
    const changes = countChanges(file);
    if (!status || changes === undefined) return;
    this.madeAt = status.birthtimeMs;
    this.changes = changes;
    this.folder = identityOf(path.dirname(file));
    this.place = identityOf(file);
    this.inDoubt = 0;
  }

  noteBeginning(): void {
    this.inDoubt++;
  }

  /** Of a commit that has succeeded. On a slow drive others have had time to put another file there meanwhile. */
  noteEnd(file: string): void {
    try {
      if (this.isInPlace(file)) this.noteChanges(file);
    } catch {
      // The drive has gone just after it. The next look tells.
    }
  }

  /** The very file, whatever is in it by now. Can be told only while somebody has it open. */
  isInPlace(file: string): boolean {
    return identityOf(file) === this.place;
  }

  /** On a drive that does not say when files were made, two of them can be alike but for their names. */
  isOnRenamed(file: string): boolean {
    return this.isOn(file) && (this.madeAt !== 0 || this.isInPlace(file));
  }

  isOn(file: string): boolean {
    return this.compare(file) === 'same';
  }

  /** Neither its folder nor the file is where it was: its drive is away, and perhaps another one there. */
  isAway(file: string): boolean {
    return !this.isInFolder(file) && !this.isOn(file);
  }

  /** Somebody has removed, replaced or changed it. With a drive that is away its folder is, too, and both come back. */
  isLost(file: string, isOpen: boolean): boolean {
    return this.isInFolder(file) && (this.compare(file) === 'other' || (isOpen && !this.isInPlace(file)));
  }

  private isInFolder(file: string): boolean {
    return this.folder !== undefined && identityOf(path.dirname(file)) === this.folder;
  }

  private compare(file: string): 'same' | 'other' | 'unreadable' {
    const status = fs.statSync(file, { throwIfNoEntry: false });
    if (!status || (status.birthtimeMs !== this.madeAt && !this.isInPlace(file))) return 'other';
    if (this.isReadOnly) return 'same';
    const changes = countChanges(file);
    if (changes === undefined) return 'unreadable';
    return changes >= this.changes && changes <= this.changes + this.inDoubt ? 'same' : 'other';
  }
}
