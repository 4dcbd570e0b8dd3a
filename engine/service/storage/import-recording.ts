import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { ZorbelError } from 'engine/protocol/error';
import { portableFileName } from 'libs/file-utility/file-naming';
import { DatabaseFile, giveName } from './database-file';
import { freeFileName, makeEmpty, makeFolderFor, resolveRecording } from './project-paths';

/** Copies such a file into the project, under this name if that is free, and answers where it is. */
export async function importRecording(
  folder: string,
  source: string,
  name: string,
  isTaken: (file: string) => boolean,
): Promise<{ file: string; id: string }> {
  needRecording(source);
  const wanted = resolveRecording(folder, `Recordings/${portableFileName(name)}.vtxrec`);
  const unfinished = path.join(path.dirname(wanted), `${randomUUID()}.vtxrec.tmp`);
  try {
    makeFolderFor(wanted);
    const rights = makeEmpty(unfinished);
    await fs.promises.copyFile(source, unfinished, fs.constants.COPYFILE_FICLONE);
    // The file may have been read-only.
    fs.chmodSync(unfinished, rights);
    // Chosen only now: another recording may have got the name while this one was copied.
    const file = freeFileName(wanted, undefined, isTaken);
    giveName(unfinished, file);
    return { file, id: `Recordings/${path.basename(file)}` };
  } catch (error) {
    fs.rmSync(unfinished, { force: true });
    throw error;
  }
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
