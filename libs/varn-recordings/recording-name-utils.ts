/** A recording's id is the path of its file inside the project folder, with "/" on every system. */
import { kIllegalFileNameChars } from 'libs/file-utility/file-naming';
import { getPath, pathRulesOf } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

/** Of recordings made by this program; imported ones keep that of the file they come from. */
export const kRecordingFileExtension = '.vtxrec';

export const kInvalidRecordingNameMessage = localise(
  'recording.invalid-name',
  'Recording name cannot start with a . and cannot contain the following characters: ${0}',
  kIllegalFileNameChars.join(' '),
);

/** Disks take 255 bytes, of which some are left to the extension, a number, and the files that the engine keeps beside it. */
const kLongestName = 200;

const { basename, dirname, extname, join } = pathRulesOf('linux');

export const nameFromRecordingId = (recordingId: string): string => basename(recordingId, extname(recordingId));

/** Why no file can have the name, in words for the user. */
export function getRecordingNameTrouble(name: string): string | undefined {
  const hasIllegalCharacter = kIllegalFileNameChars.some(character => name.includes(character));
  if (name.trim() === '' || name.startsWith('.') || hasIllegalCharacter) return kInvalidRecordingNameMessage;
  if (new TextEncoder().encode(name).length <= kLongestName) return undefined;
  return localise('recording.name-too-long', 'Recording name is too long');
}

/** The recording stays in its folder and keeps its extension. Fails for a name that a file cannot have. */
export function desiredRecordingIdFromName(name: string, existingId: string): string {
  const trouble = getRecordingNameTrouble(name);
  if (trouble) throw new Error(trouble);
  return join(dirname(existingId), name + extname(existingId));
}

/** From a path inside the project folder, as the system writes it. */
export const normalizeRecordingId = (relativePath: Path): string => relativePath.replaceAll(getPath().sep, '/');

/**
 * The recording's file. Fails for an id that leads out of the project folder: ids come from files, and what is found there
 * is opened, renamed and thrown away.
 */
export function fullPathFromRecordingId(projectFolder: Path, recordingId: string): Path {
  const path = getPath();
  const file = path.join(projectFolder, recordingId);
  const inside = path.relative(projectFolder, file);
  const isOutside = path.isAbsolute(recordingId) || path.isAbsolute(inside) || /^(\.\.([\\/]|$)|$)/.test(inside);
  if (isOutside) throw new Error(`The recording "${recordingId}" does not lie in the folder of its project`);
  return file;
}

/**
 * The desired id, or the first of "Name (1)", "Name (2)", … that no other file has, nor a recording of the project whose file is
 * away for now. A rename is stored under its new id
 * before it is carried out, so that id must be the one that the file will get.
 */
export function freeRecordingId(
  projectFolder: Path,
  recordings: { getRecordingHolder(id: string): unknown },
  desiredId: string,
  ownId: string,
): string {
  const extension = extname(desiredId);
  const isFree = (id: string) => {
    const file = fullPathFromRecordingId(projectFolder, id);
    if (id === ownId) return true;
    if (!getHost().exists(file)) return !recordings.getRecordingHolder(id);
    // Where capitals do not count, the recording itself is found.
    const names = () => getHost().list(getPath().dirname(file));
    return id.toLowerCase() === ownId.toLowerCase() && !names().some(({ name }) => name === basename(id));
  };
  let id = desiredId;
  for (let number = 1; !isFree(id); number++) {
    id = `${desiredId.slice(0, desiredId.length - extension.length)} (${number})${extension}`;
  }
  return id;
}

interface GrowingProject {
  getProjectFolderPath(): Path;
  /** Also by one whose file is away for now, or still to be made. */
  isRecordingIdTaken(id: string): boolean;
}

/** "Name", "Name (1)", …, or for a recording that nobody has named "Recording 1", "Recording 2", …: the first that no other has. */
export function freeRecordingName(project: GrowingProject, desired?: string): string {
  const isFree = (name: string) => {
    const id = `Recordings/${name}${kRecordingFileExtension}`;
    const file = fullPathFromRecordingId(project.getProjectFolderPath(), id);
    return !project.isRecordingIdTaken(id) && !getHost().exists(file);
  };
  if (desired && isFree(desired)) return desired;
  for (let number = 1; ; number++) {
    const name = desired ? `${desired} (${number})` : `Recording ${number}`;
    if (isFree(name)) return name;
  }
}
