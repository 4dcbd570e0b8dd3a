import fs from 'node:fs';
import path from 'node:path';
import { ZorbelError } from 'engine/protocol/error';
import { ChunkCache } from '../samples/chunk-cache';
import { FileBlocks } from '../samples/file-blocks';
import { DatabaseFile, giveName } from './database-file';
import type { NeededTicks } from './open-file';
import { freeFileName, resolveRecording } from './project-paths';

export interface SavedRecording {
  path: string;
  structure: string;
  withData: boolean;
  needed: NeededTicks[];
}

/**
 * Writes a recording as one file for others: its samples and what is known of them, without what was deleted and without the
 * documents of its project. It may be sampled into meanwhile.
 */
export async function saveRecording(origin: DatabaseFile, { path: target, ...saved }: SavedRecording): Promise<void> {
  const unfinished = `${target}.tmp`;
  try {
    fs.rmSync(unfinished, { force: true });
    if (saved.withData) await origin.copyTo(unfinished);
    const copy = saved.withData ? DatabaseFile.open(unfinished) : DatabaseFile.create(unfinished);
    try {
      copy.transaction(() => {
        copy.prepare('delete from stream').run();
        copy.prepare('delete from stream_part').run();
        copy.prepare('insert or replace into structure (id, text) values (1, ?)').run(saved.structure);
      });
      new FileBlocks(copy, new ChunkCache()).free(saved.needed, Number.POSITIVE_INFINITY);
      copy.prepare('vacuum').run();
    } finally {
      copy.close();
    }
    giveName(unfinished, target);
  } catch (error) {
    fs.rmSync(unfinished, { force: true });
    throw error;
  }
}

/** Copies such a file into the project, under its own name if that is free, and answers where it is. */
export async function importRecording(folder: string, source: string): Promise<{ file: string; id: string }> {
  needRecording(source);
  const name = path.parse(source).name;
  const target = freeFileName(resolveRecording(folder, `Recordings/${name}.vtxrec`));
  const unfinished = `${target}.tmp`;
  try {
    fs.mkdirSync(path.dirname(target), { recursive: true });
    await fs.promises.copyFile(source, unfinished, fs.constants.COPYFILE_FICLONE);
    // The file may have been read-only.
    fs.chmodSync(unfinished, 0o644);
    giveName(unfinished, target);
  } catch (error) {
    fs.rmSync(unfinished, { force: true });
    throw error;
  }
  return { file: target, id: `Recordings/${path.basename(target)}` };
}

function needRecording(file: string): void {
  const foreign = new ZorbelError(`${file} was not made by this program and cannot be imported.`, 'FOREIGN');
  let database: DatabaseFile;
  try {
    database = DatabaseFile.open(file, true);
  } catch (error) {
    throw error instanceof ZorbelError && error.code !== 'FOREIGN' ? error : foreign;
  }
  try {
    // A project's own file has none.
    if (!database.read(() => database.prepare('select id from structure').get())) throw foreign;
  } finally {
    database.close();
  }
}
