/**
 * The program's own small files as they are when a page begins. A page reads some dozen of them one after the other while
 * it starts, and stands still for each: it takes them along instead.
 */
import path from 'node:path';
import type { Host, Path, Status } from './host';

export interface FirstFiles {
  /** Known whole: what is not among the entries is not there. */
  folders: readonly Path[];
  entries: Partial<Record<Path, { status: Status; text?: string }>>;
}

const longestFile = 1 << 16;

export function readFirstFiles(host: Pick<Host, 'list' | 'status' | 'readText'>, folders: readonly Path[]): FirstFiles {
  const found: FirstFiles = { folders: [], entries: {} };
  for (const folder of folders) {
    try {
      for (const { name } of host.list(folder)) {
        const file = path.join(folder, name);
        const status = host.status(file);
        if (!status) continue; // a link that leads nowhere exists for nobody
        const isRecord = status.kind === 'file' && status.size <= longestFile && /\.json(\.bak)?$/.test(name);
        found.entries[file] = { status, ...(isRecord && { text: host.readText(file) }) };
      }
      found.folders = [...found.folders, folder];
    } catch {
      // The page asks itself, and hears what is wrong.
    }
  }
  return found;
}
