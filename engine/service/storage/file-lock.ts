import fs from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { ZorbelError } from 'engine/protocol/error';
import { describe, isWritable } from './may-write';
import { identityOf, makeEmpty, removeIfPossible } from './project-paths';

export const kLockEnding = '.lock';

/**
 * Keeps other programs out of a file. The lock is held by the system on a file beside it, so it ends with the process,
 * however that ends.
 */
export class FileLock {
  private constructor(
    private readonly connection: Database.Database,
    readonly path: string,
    private readonly place: string | undefined,
  ) {}

  /** Stands still for at most `patience` milliseconds while another process has the lock, and fails then. */
  static take(file: string, patience = 0): FileLock {
    const lockPath = file + kLockEnding;
    let connection: Database.Database | undefined;
    try {
      removeForeign(lockPath);
      if (!fs.existsSync(lockPath)) makeEmpty(lockPath);
      connection = new Database(lockPath, { timeout: patience });
      connection.pragma('journal_mode = memory');
      // A project has hundreds of these.
      connection.pragma('cache_size = 0');
      const place = identityOf(lockPath);
      connection.exec('begin exclusive');
      // Otherwise its former owner has removed it in between, so somebody else could lock a new one.
      if (place !== undefined && identityOf(lockPath) === place) {
        if (isWritable(lockPath)) return new FileLock(connection, lockPath, place);
        // Left from a crash of somebody else's program. Nobody holds it, but who may only read it locks nothing.
        fs.rmSync(lockPath);
      }
      connection.close();
    } catch (error) {
      connection?.close();
      const code = (error as { code?: string }).code ?? '';
      if (code.startsWith('SQLITE_BUSY')) {
        throw new ZorbelError(`${path.basename(file)} is open in another program.`, 'LOCKED');
      }
      throw describe(error, file);
    }
    return FileLock.take(file, patience);
  }

  /** The system forgets the locks of a drive that was away. Fails when somebody else has the file by now. */
  renew(): FileLock {
    if (identityOf(this.path) === this.place) return this;
    const lock = FileLock.take(this.path.slice(0, -kLockEnding.length));
    this.connection.close();
    return lock;
  }

  release(): void {
    // When somebody has removed it, another program may have a new one under this name, as it may once this one is gone.
    const isOurs = identityOf(this.path) === this.place;
    const isRemoved = !isOurs || removeIfPossible(this.path);
    this.connection.close();
    // Windows keeps an open file.
    if (!isRemoved) removeIfPossible(this.path);
  }
}

/**
 * Our locks are empty and have no journal. One that came with somebody's files would be rolled back, and the database would
 * remove what it names.
 */
function removeForeign(lockPath: string): void {
  fs.rmSync(`${lockPath}-journal`, { force: true });
  if (fs.statSync(lockPath, { throwIfNoEntry: false })?.size) fs.rmSync(lockPath);
}
