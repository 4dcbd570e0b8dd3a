import fs from 'node:fs';
import { countChanges } from './file-gate';

/**
 * Knows a database again when its drive was away, and tells it from a copy from last week that may stand in its place by now. Drives
 * may number their files anew each time they are connected. Most say when a file was made; on the others its changes are counted.
 */
export class FileMark {
  private readonly madeAt: number;
  private changes = 0;

  constructor(file: string) {
    this.madeAt = fs.statSync(file).birthtimeMs;
    this.noteChanges(file);
  }

  /** Called after each commit, and when a commit may have been rolled back. */
  noteChanges(file: string): void {
    if (!this.madeAt) this.changes = countChanges(file) ?? this.changes;
  }

  /** The last commit may have got there although it has failed. */
  isOn(file: string): boolean {
    const status = fs.statSync(file, { throwIfNoEntry: false });
    if (!status || this.madeAt) return status?.birthtimeMs === this.madeAt;
    const changes = countChanges(file);
    return changes === this.changes || changes === this.changes + 1;
  }
}
