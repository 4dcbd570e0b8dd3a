/** How the file dialog reads filters, names and proposals. */
import { fileNameSubstitution, kIllegalFileNameChars, validateFileName } from 'libs/file-utility/file-naming';
import type { PathRules } from 'libs/file-utility/path';
import type { Path } from 'shell/host/host';
import type { FileDialog } from 'shell/page/shell';

export type FileFilter = NonNullable<FileDialog['filters']>[number];

export const allFiles: FileFilter = { name: 'All Files', extensions: ['*'] };

function endsWith(name: string, extension: string): boolean {
  return name.toLowerCase().endsWith(`.${extension.toLowerCase()}`) && name.length > extension.length + 1;
}

export function matchesFilter(name: string, filter: FileFilter): boolean {
  return filter.extensions.some(extension => extension === '*' || endsWith(name, extension));
}

/**
 * The name under which a file is saved. Whoever writes it goes by the exact extension, so one that a filter has is
 * written as the filter spells it, and any other text after a full stop belongs to the name.
 */
export function withExtension(name: string, filters: readonly FileFilter[], chosen: FileFilter): string {
  const known = [chosen, ...filters].flatMap(filter => filter.extensions).find(extension => endsWith(name, extension));
  if (known) return `${name.slice(0, -known.length)}${known}`;
  const added = chosen.extensions[0];
  return added === undefined || added === '*' ? name : `${name}.${added}`;
}

/** The typed name after another filter was chosen: the former filter's extension gives way to the new one's. */
export function underOtherFilter(name: string, former: FileFilter, chosen: FileFilter): string {
  const known = former.extensions.find(extension => endsWith(name, extension));
  const next = chosen.extensions[0];
  if (!known || next === undefined || next === '*' || matchesFilter(name, chosen)) return name;
  return `${name.slice(0, -known.length)}${next}`;
}

/** Why a file or folder cannot have this name; `undefined` when it can. */
export function nameTrouble(name: string, folder: Path): string | undefined {
  const check = validateFileName(name, folder, '');
  if (!check.validCharacters || !check.basenameMatches)
    return `A name cannot contain any of these characters: ${kIllegalFileNameChars.join(' ')}`;
  if (!check.visibleOnMac) return 'A name cannot begin with a full stop.';
  if (!check.shortEnough) return 'The name is too long for this folder.';
  return undefined;
}

/** What a dialog's `defaultPath` asks for: a folder to begin in, a proposed name, both or neither. */
export function readProposal(defaultPath: string | undefined, path: PathRules): { folder?: Path; name?: string } {
  if (!defaultPath) return {};
  // "*" stands for the usual folder. The name after it comes unchecked from a recording or region.
  const name = /^\*[\\/](.*)$/s.exec(defaultPath)?.[1];
  if (name !== undefined) return { name: fileNameSubstitution(name) };
  if (!path.isAbsolute(defaultPath)) return { name: fileNameSubstitution(defaultPath) };
  return { folder: path.dirname(defaultPath), name: path.basename(defaultPath) };
}
