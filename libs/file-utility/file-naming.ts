/**
 * Rules for names that become files and folders. Lengths are counted in UTF-16 code units; an extension is measured as
 * it is passed, so pass it with its dot.
 * Whether a name is free is decided with `libs/utility/alike-names.ts`, not by the disk alone: projects travel.
 */
import { getPlatform } from 'libs/varn-config';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { getPath } from './path';

/** In the order in which they are listed to users. */
export const kIllegalFileNameChars = ['\\', '/', ':', '*', '?', '<', '>', '|', '"'] as const;

/** 260 with the character that ends a path. */
export const kWindowsMaximumPathLength = 259;
export const kMacMaximumPathLength = 255;

export interface FileNameValidation {
  /** The name is a single part of a path. */
  basenameMatches: boolean;
  /** It does not begin with a full stop; asked on every system, since projects travel. */
  visibleOnMac: boolean;
  validCharacters: boolean;
  shortEnough: boolean;
  /** All of these. */
  valid: boolean;
}

export const getMaximumPathLength = (): number =>
  getPlatform() === 'windows' ? kWindowsMaximumPathLength : kMacMaximumPathLength;

export const isPathShortEnough = (path: Path): boolean => path.length <= getMaximumPathLength();

export function validateFileName(name: string, folder: Path, extension: string): FileNameValidation {
  const path = getPath();
  const basenameMatches = path.basename(name) === name;
  const visibleOnMac = !name.startsWith('.');
  const validCharacters = !kIllegalFileNameChars.some(character => name.includes(character));
  const shortEnough = isPathShortEnough(path.join(folder, name + extension));
  const valid = basenameMatches && visibleOnMac && validCharacters && shortEnough;
  return { basenameMatches, visibleOnMac, validCharacters, shortEnough, valid };
}

/** The name as it passes the checks of its characters; its length stays. */
export const fileNameSubstitution = (name: string): string => name.replace(/^\.|[\\/:*?<>|"]/g, '_');

/** Windows keeps them for itself, whatever follows behind a full stop. */
const kDeviceName = /^(con|prn|aux|nul|com\d|lpt\d)(?=\s*(\.|$))/i;

/** The name as every system takes it for a file: projects travel. Behind it comes an extension. */
export const portableFileName = (name: string): string =>
  fileNameSubstitution(name.replace(/\p{Cc}/gu, ' ').trim() || '_').replace(kDeviceName, '$1_');

/** The same for a folder, whose name Windows takes without the full stops at its end. */
export const portableFolderName = (name: string): string => portableFileName(name.replace(/[.\s]+$/, ''));

export const getMaximumNameLength = (folder: Path, extension: string): number =>
  getMaximumPathLength() - folder.length - 1 - extension.length;

/** The longest name that an existing folder could take without a file inside it becoming unreachable. */
export function getLongestPossibleFolderLength(folder: Path): number {
  let longestInside = 0;
  for (const file of getAllPathsOfFilesWithinFolder(folder)) {
    longestInside = Math.max(longestInside, file.length - folder.length);
  }
  return getMaximumNameLength(getPath().dirname(folder), '') - longestInside;
}

/** Links are files here: they are listed and not followed. */
export function getAllPathsOfFilesWithinFolder(folder: Path): Path[] {
  return getHost()
    .list(folder)
    .flatMap(({ name, kind }) => {
      const path = getPath().join(folder, name);
      return kind === 'folder' ? getAllPathsOfFilesWithinFolder(path) : path;
    });
}
