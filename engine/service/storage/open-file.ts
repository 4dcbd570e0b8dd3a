import type { DatabaseFile } from './database-file';
import { Streams } from './streams';

export interface NeededTicks {
  block: number;
  first: number;
  end: number;
}

/** A part of an open file that has something to write with each commit. */
export interface CommitPart {
  readonly isChanged: boolean;
  /** Inside the transaction. */
  store(): void;
  /** After it has succeeded. */
  forget(): void;
}

/**
 * One file in use, however many handles the page has on it. `commit` writes all streams changed since the last time,
 * together with the recording's structure if it came with one of them, or nothing.
 */
export class OpenFile {
  readonly streams: Streams;
  readonly parts: CommitPart[];
  private structure: { text: string; needed: NeededTicks[] } | undefined;
  /** After each commit of a structure. */
  onStructureStored: ((needed: NeededTicks[]) => void) | undefined;

  constructor(
    readonly number: number,
    readonly database: DatabaseFile,
  ) {
    this.streams = new Streams(database);
    this.parts = [this.streams];
  }

  setStructure(text: string, needed: NeededTicks[]): void {
    this.structure = { text, needed };
  }

  readStructure(): string | undefined {
    const row = this.database.read(() => this.database.prepare('select text from structure').get());
    return (row as { text: string } | undefined)?.text;
  }

  commit(others: readonly CommitPart[] = []): void {
    const { structure } = this;
    const changed = [...this.parts, ...others].filter(part => part.isChanged);
    const isNewStructure = structure !== undefined && structure.text !== this.readStructure();
    if (changed.length > 0 || isNewStructure) {
      this.database.transaction(() => {
        for (const part of changed) part.store();
        if (isNewStructure) {
          this.database.prepare('insert or replace into structure (id, text) values (1, ?)').run(structure.text);
        }
      });
    }
    for (const part of changed) part.forget();
    this.structure = undefined;
    if (structure) this.onStructureStored?.(structure.needed);
  }

  /** Forgets what was not committed. */
  abandon(): void {
    this.streams.abandon();
    this.structure = undefined;
  }
}
