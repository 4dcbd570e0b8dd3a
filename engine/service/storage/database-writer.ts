import fs from 'node:fs';
import type Database from 'better-sqlite3';
import { finishDatabase, makeDatabase } from './database-file';
import { describe } from './may-write';

/** "end" makes the disk have all of it; "give up" removes it. */
export type WriteStep = { begin: string } | { table: string; rows: unknown[][] } | 'end' | 'give up';

/** Writes a new file row by row. It belongs into a thread of its own, since it waits for the disk. */
export class DatabaseWriter {
  private file = '';
  private connection: Database.Database | undefined;

  take(step: WriteStep): void {
    try {
      if (step === 'end') this.end();
      else if (step === 'give up') this.giveUp();
      else if ('begin' in step) this.begin(step.begin);
      else this.insert(step.table, step.rows);
    } catch (error) {
      throw describe(error, this.file);
    }
  }

  private begin(file: string): void {
    this.file = file;
    fs.rmSync(file, { force: true });
    this.connection = makeDatabase(file);
  }

  private insert(table: string, rows: unknown[][]): void {
    const [first] = rows;
    if (!first) return;
    const statement = this.connection?.prepare(`insert into ${table} values (${first.map(() => '?')})`);
    for (const row of rows) statement?.run(...row);
  }

  private end(): void {
    const { connection } = this;
    this.connection = undefined;
    if (connection) finishDatabase(connection, this.file);
  }

  private giveUp(): void {
    this.close();
    fs.rmSync(this.file, { force: true });
  }

  private close(): void {
    this.connection?.close();
    this.connection = undefined;
  }
}
