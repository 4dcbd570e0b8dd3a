/** Where the program keeps its files on each system, worked out from the facts of the computer; nothing is created. */
import { pathRulesOf } from 'libs/file-utility/path';
import type { Facts, Path } from 'shell/host/host';
import { PRODUCT_NAME } from './build-kind';

const kMaker = 'Brennick';

export interface AppFolders {
  /** The program's data of this user. */
  data: Path;
  compiledPlugins: Path;
  logs: Path;
  /** Written by the engine; absent where the system names no place for it. */
  engineLogs: Path | undefined;
}

export function appFoldersOf(facts: Facts): AppFolders {
  const path = pathRulesOf(facts.system);
  const data = appFolderIn(facts, dataBaseOf(facts));
  const logBase = logBaseOf(facts);
  const engineBase = facts.system === 'darwin' ? dataBaseOf(facts) : logBase;
  return {
    data,
    compiledPlugins: path.join(data, 'Compiled Plugins'),
    logs: path.join(appFolderIn(facts, logBase), 'Logs'),
    engineLogs: engineBase ? path.join(engineBase, kMaker, 'Zorbel', 'Logs') : undefined,
  };
}

/** The program's folder in a folder of the system; without one, in a folder for tests in the user's home. */
export function appFolderIn(facts: Facts, base: Path | undefined): Path {
  const path = pathRulesOf(facts.system);
  return path.join(base || path.join(facts.environment.HOME || facts.current, 'Testing~~'), kMaker, PRODUCT_NAME);
}

export function dataBaseOf(facts: Facts): Path | undefined {
  const { LOCALAPPDATA, XDG_DATA_HOME } = facts.environment;
  if (facts.system === 'win32') return LOCALAPPDATA;
  if (facts.system === 'darwin') return inHome(facts, 'Library', 'Application Support');
  return XDG_DATA_HOME || inHome(facts, '.local', 'share');
}

function logBaseOf(facts: Facts): Path | undefined {
  const { ProgramData, XDG_STATE_HOME } = facts.environment;
  if (facts.system === 'win32') return ProgramData;
  if (facts.system === 'darwin') return inHome(facts, 'Library', 'Logs');
  return XDG_STATE_HOME || inHome(facts, '.local', 'state');
}

function inHome(facts: Facts, ...folders: string[]): Path | undefined {
  const { HOME } = facts.environment;
  return HOME && pathRulesOf(facts.system).join(HOME, ...folders);
}
