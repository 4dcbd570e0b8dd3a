/** Reading the text that a recording's file holds of it. Whatever is wrong with the text is said in the user's words. */
import { localise } from 'libs/localisation/localise';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { getProjectParts } from './project-parts';
import type { ProjectRecording } from './recording-interfaces';

/** The text in the form of this version. */
export async function upgradeSnapshot(text: string, recordingId: string): Promise<string> {
  const upgrade = supplied('handleLegacyRecording');
  try {
    return JSON.stringify(await upgrade(JSON.parse(text), recordingId));
  } catch (cause) {
    return notReadable(cause);
  }
}

/** From a text in the form of this version. */
export function readSnapshot(text: string, recordingId: string): ProjectRecording {
  const read = supplied('readRecording');
  try {
    return read(recordingId, text);
  } catch (cause) {
    return notReadable(cause);
  }
}

function notReadable(cause: unknown): never {
  log(`A recording cannot be read: ${getErrorObject(cause).message}`);
  const reason = 'The file of the recording is damaged, or was saved with another version of the application.';
  throw new Error(localise('recording-storage.damaged', reason), { cause });
}

function supplied<Name extends 'readRecording' | 'handleLegacyRecording'>(name: Name) {
  const part = getProjectParts()[name];
  if (!part) throw new Error('The program has no part that reads recordings');
  return part as NonNullable<typeof part>;
}
