/** What no caller may do to the computer, whoever asks: such calls fail with the code "EREFUSED". */
import path from 'node:path';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import { PRODUCT_NAME } from 'libs/varn-config/build-kind';
import type { Facts, Path } from './host';
import { HostError } from './host-error';

export function checkPath(file: Path): void {
  if (typeof file !== 'string' || !path.isAbsolute(file) || file.includes('\0')) {
    throw new HostError(`Refused: not an absolute path, '${String(file).replaceAll('\0', '\\0')}'`, 'EREFUSED', file);
  }
}

/** Folders that nothing may move, rename or remove, and neither what contains them. */
export function protectedFolders(facts: Facts): Path[] {
  const home = facts.environment.HOME ?? path.dirname(facts.documents);
  const projects = path.join(facts.documents, PRODUCT_NAME, 'Projects');
  return [home, facts.documents, projects, appFoldersOf(facts).data, facts.program];
}

/** For calls after which `target` is no longer where it was. */
export function checkRemovable(target: Path, kept: readonly Path[]): void {
  checkPath(target);
  const from = comparable(target);
  const holdsProtected = kept.some(folder => {
    const inside = path.relative(from, comparable(folder));
    return inside === '' || !(inside === '..' || inside.startsWith(`..${path.sep}`) || path.isAbsolute(inside));
  });
  if (holdsProtected || path.dirname(from) === from) {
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
