/** The file that remembers the open project for the next start. Both operations report their failures and never fail. */
import { getPath } from 'libs/file-utility/path';
import { kHandleFailedWrite, tryReadWithBackup, writeFileSafelySync } from 'libs/file-utility/side-file';
import { getErrorObject, handleError } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import {
  appDataProjectsPath,
  getAppDataProjectsPath,
  getDefaultProjectsPath,
  makeProjectFilePath,
} from 'libs/varn-projects/projects-util';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { z } from 'zod';

export interface Workspace {
  /** Of the project file; null when no project is open. */
  activeProjectPath: Path | null;
  version: number;
  /** While the project is being renamed: where it will be. */
  renamedProjectPath?: Path;
}

const getDefaultWorkspace = (): Workspace => ({ activeProjectPath: null, version: 2 });

const FirstVersionSchema = z.object({
  version: z.literal(1),
  projects: z.array(z.looseObject({ id: z.string().optional() })),
});

const WorkspaceSchema = z.looseObject({
  activeProjectPath: z.string().nullish(),
  renamedProjectPath: z.string().optional(),
});

export const getWorkspacePath = (): Path => getPath().join(appDataProjectsPath(), 'workspace.json');

export const readWorkspace = (): Promise<Workspace> =>
  tryReadWithBackup(getWorkspacePath(), read, getDefaultWorkspace());

export function writeWorkspace(workspace: Workspace): void {
  const file = getWorkspacePath();
  log(`Writing workspace file to ${file}.`);
  handleError(() => {
    getAppDataProjectsPath(); // makes the folder
    writeFileSafelySync(file, JSON.stringify(workspace));
  }, kHandleFailedWrite);
  log('Finished writing workspace file.');
}

async function read(): Promise<Workspace> {
  const file = getWorkspacePath();
  log(`Reading workspace project file from ${file}.`);
  const text = await readText(file);
  if (text === undefined) {
    log('No workspace file detected. Continuing.');
    return getDefaultWorkspace();
  }
  log('Parsing workspace project file contents.');
  try {
    const workspace = upgrade(JSON.parse(text));
    log('Workspace project file loaded.');
    return workspace;
  } catch (cause) {
    const message = `Failed to parse projects workspace contents. Got: ${text}, error was: ${cause}`;
    log(message);
    throw new Error(message, { cause });
  }
}

/** Nothing when there is no file. */
async function readText(file: Path): Promise<string | undefined> {
  try {
    return getHost().status(file) && (await getHost().loadText(file));
  } catch (error) {
    log(`Unknown error reading workspace file. Abandoning. Message: ${getErrorObject(error).message}`);
    throw error;
  }
}

function upgrade(record: unknown): Workspace {
  const first = FirstVersionSchema.safeParse(record);
  if (!first.success) return { ...getDefaultWorkspace(), ...WorkspaceSchema.parse(record) } as Workspace;
  const id = first.data.projects[0]?.id;
  // An id is the name of a folder. One that leads elsewhere is none.
  if (!id || getPath().basename(id) !== id || id === '.' || id === '..') return getDefaultWorkspace();
  return { activeProjectPath: makeProjectFilePath(getPath().join(getDefaultProjectsPath(), id), id), version: 2 };
}
