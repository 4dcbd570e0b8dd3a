import { getPath } from 'libs/file-utility/path';
import type { Path } from 'shell/host/host';
import { z } from 'zod';
import { getAppDataProjectsPath, makeProjectFilePath } from './projects-util';

/** Further members, such as those of a later version, stay as they are. */
const RecentProjectsSchema = z.looseObject({ version: z.unknown().optional(), paths: z.array(z.string()) });
const IdsSchema = z.object({ ids: z.array(z.string()) });

export interface RecentProjectPaths {
  version: number;
  /** Of project files, the one used last at the end. Some may be gone. */
  paths: Path[];
}

export const getDefaultRecentProjectPaths = (): RecentProjectPaths => ({ version: 2, paths: [] });

/** Fails for what is no such record: its file is damaged. */
export function upgradeRecentProjectsPaths(record: unknown): RecentProjectPaths {
  const { ids, version, paths } = z.looseObject({}).or(z.array(z.unknown())).parse(record) as Record<string, unknown>;
  // Earlier versions rewrite the file in their form and leave the number of the version.
  if (ids !== undefined || version === 1) return { version: 2, paths: IdsSchema.parse(record).ids.flatMap(pathOfId) };
  return paths ? (RecentProjectsSchema.parse(record) as RecentProjectPaths) : getDefaultRecentProjectPaths();
}

/** An id is the name of a folder. One that leads elsewhere is none. */
function pathOfId(id: string): Path[] {
  const { basename, join } = getPath();
  const isName = basename(id) === id && id !== '' && id !== '.' && id !== '..';
  return isName ? [makeProjectFilePath(join(getAppDataProjectsPath(), id), id)] : [];
}
