/** A recording's id is the path of its file inside the project folder, with "/" on every system. */
import { kIllegalFileNameChars, portableFileName } from 'libs/file-utility/file-naming';
import { getPath, pathRulesOf } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { findAlike, normaliseName } from 'libs/utility/alike-names';
import { kRecordingsFolderName } from 'libs/varn-projects/projects-util';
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

/** That of the file, which may get its name late. What the user sees is `nameOfRecording`. */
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
  return join(dirname(existingId), portableFileName(name) + extname(existingId));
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

/** The names in a folder of the project; none when it is missing, or its drive is: whoever opens a recording there says so. */
function listNames(projectFolder: Path, folderId: string): string[] {
  try {
    return getHost()
      .list(getPath().join(projectFolder, folderId))
      .map(({ name }) => name);
  } catch {
    return [];
  }
}

/**
 * Whether another recording has the id, or one that is alike. That counts on every system: where the project travels to, one file
 * may be found under both. `ids` are those of recordings whose files may be away for now, or still to be made.
 */
function findTaken(
  projectFolder: Path,
  folderId: string,
  ids: readonly string[],
  ownId?: string,
): (id: string) => boolean {
  const files = listNames(projectFolder, folderId).map(name => join(folderId, name));
  const ownFile = ownId === undefined ? undefined : findAlike(files, ownId);
  const others = [...files, ...ids].filter(id => id !== ownFile && id !== ownId);
  const taken = new Set(others.map(normaliseName));
  return id => taken.has(normaliseName(id));
}

/**
 * The desired id, or the first of "Name (1)", "Name (2)", … that no other recording has. A rename is stored under its new id
 * before it is carried out, so that id must be the one that the file will get.
 */
export function freeRecordingId(
  projectFolder: Path,
  otherIds: readonly string[],
  desiredId: string,
  ownId?: string,
): string {
  const extension = extname(desiredId);
  const isTaken = findTaken(projectFolder, dirname(desiredId), otherIds, ownId);
  let id = desiredId;
  for (let number = 1; id !== ownId && isTaken(id); number++) {
    id = `${desiredId.slice(0, desiredId.length - extension.length)} (${number})${extension}`;
  }
  return id;
}

interface GrowingProject {
  getProjectFolderPath(): Path;
  /** Also of recordings whose files are away for now, or still to be made. */
  getTakenRecordingIds(): readonly string[];
}

/** "Name", "Name (1)", …, or for a recording that nobody has named "Recording 1", "Recording 2", …: the first that no other has. */
export function freeRecordingName(project: GrowingProject, desired?: string): string {
  const isTaken = findTaken(project.getProjectFolderPath(), kRecordingsFolderName, project.getTakenRecordingIds());
  const isFree = (name: string) => !isTaken(join(kRecordingsFolderName, name + kRecordingFileExtension));
  const wanted = desired && portableFileName(desired);
  if (wanted && isFree(wanted)) return wanted;
  for (let number = 1; ; number++) {
    const name = wanted ? `${wanted} (${number})` : `Recording ${number}`;
    if (isFree(name)) return name;
  }
}
