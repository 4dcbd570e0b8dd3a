/** What no caller may do to the computer, whoever asks: such calls fail with the code "EREFUSED". */
import fs from 'node:fs';
import { realpath } from 'node:fs/promises';
import path from 'node:path';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import { PRODUCT_NAME } from 'libs/varn-config/build-kind';
import { holdsDrive } from './drive-type';
import type { Facts, Path } from './host';
import { HostError } from './host-error';

export function checkPath(file: Path): void {
  if (typeof file !== 'string' || !path.isAbsolute(file) || file.includes('\0')) {
    throw new HostError(`Refused: not an absolute path, '${String(file).replaceAll('\0', '\\0')}'`, 'EREFUSED', file);
  }
}

/** Folders that nothing may move, rename or remove, and neither what contains them; also by the names that links hide. */
export function protectedFolders(facts: Facts): Path[] {
  const home = facts.environment.HOME ?? path.dirname(facts.documents);
  const projects = path.join(facts.documents, PRODUCT_NAME, 'Projects');
  const folders = [home, facts.documents, projects, appFoldersOf(facts).data, facts.program];
  return [...folders, ...folders.map(realPlace)];
}

/** Where a path truly lies, as far as it is there. */
function realPlace(file: Path): Path {
  try {
    return fs.realpathSync.native(file);
  } catch {
    const parent = path.dirname(file);
    return parent === file ? file : path.join(realPlace(parent), path.basename(file));
  }
}

/**
 * For calls after which `target` is no longer where it was. Answers the path to use for it: the system would follow a link
 * before ".." and before a separator at the end.
 */
export function removableNow(target: Path, kept: readonly Path[]): Path {
  const plain = plainRemovable(target, kept);
  refuseKept(path.join(realPlace(path.dirname(plain)), path.basename(plain)), kept);
  return plain;
}

/** As `removableNow`, and no slow drive stops the process. */
export async function removable(target: Path, kept: readonly Path[]): Promise<Path> {
  const plain = plainRemovable(target, kept);
  const folder = await realpath(path.dirname(plain)).catch(() => undefined); // not there: the call itself says so
  if (folder) refuseKept(path.join(folder, path.basename(plain)), kept);
  return plain;
}

function plainRemovable(target: Path, kept: readonly Path[]): Path {
  checkPath(target);
  const plain = path.resolve(target);
  refuseKept(plain, kept);
  return plain;
}

function refuseKept(target: Path, kept: readonly Path[]): void {
  const from = comparable(target);
  const holdsProtected = kept.some(folder => {
    const inside = path.relative(from, comparable(folder));
    return inside === '' || !(inside === '..' || inside.startsWith(`..${path.sep}`) || path.isAbsolute(inside));
  });
  if (holdsProtected || holdsDrive(target)) {
    throw new HostError(`Refused: the program never moves or removes '${target}'`, 'EREFUSED', target);
  }
}

/** Windows and macOS take names that differ only in case for the same. */
function comparable(file: Path): string {
  const whole = path.resolve(file);
  return process.platform === 'linux' ? whole : whole.toLowerCase();
}

/** The address as it may be given to the system's own programs. */
export function checkAddress(address: string): string {
  const parsed = URL.canParse(address) ? new URL(address) : undefined;
  if (!parsed || !['http:', 'https:', 'mailto:'].includes(parsed.protocol)) {
    throw new HostError(`Refused: only web and mail addresses are opened, not '${address}'`, 'EREFUSED');
  }
  return parsed.href;
}
