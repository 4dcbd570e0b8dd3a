/** What this run knows of its computer and of itself. */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Facts, Path } from 'shell/host/host';
import { factsIn } from 'shell/host/test-facts';
import type { CommandLine } from './command-line';

/** The folder of this build. Nothing changes it as long as the program runs, nor does an update. */
export const programFolder: Path = (() => {
  let folder = path.dirname(fileURLToPath(import.meta.url));
  while (!fs.existsSync(path.join(folder, 'package.json')) && path.dirname(folder) !== folder)
    folder = path.dirname(folder);
  return folder;
})();

/** Written by the program's own build. */
export function readBuild(): Omit<Facts['build'], 'test'> {
  return JSON.parse(fs.readFileSync(path.join(programFolder, 'build.json'), 'utf8'));
}

const environmentNames = [
  'HOME',
  'LOCALAPPDATA',
  'ProgramData',
  'ALLUSERSPROFILE',
  'XDG_DATA_HOME',
  'XDG_STATE_HOME',
  'USER',
  'USERNAME',
] as const;

/** Starts by timers and the like may not name the home folder: they would take another data folder than the program that runs. */
function readEnvironment(): Facts['environment'] {
  const found = Object.fromEntries(
    environmentNames.flatMap(name => (process.env[name] ? [[name, process.env[name]]] : [])),
  );
  return process.platform === 'win32' ? found : { HOME: os.homedir(), ...found };
}

/** With a data folder of its own, the run has its home and everything else in it. */
export function readFacts(
  { data, headless, suppressDeviceSearch }: Pick<CommandLine, 'data' | 'headless' | 'suppressDeviceSearch'>,
  build: ReturnType<typeof readBuild>,
): Facts {
  const system = process.platform as Facts['system'];
  const environment = data ? factsIn(data).environment : readEnvironment();
  return {
    system,
    processor: process.arch,
    environment,
    ...(data ? foldersOf(factsIn(data)) : findUserFolders(environment)),
    program: programFolder,
    current: process.cwd(),
    executable: process.execPath,
    processId: process.pid,
    nodeVersion: process.versions.node,
    build: { ...build, test: headless },
    arguments: { suppressDeviceSearch },
    logFileName: '',
    lastFolders: {},
  };
}

type UserFolders = Pick<Facts, 'documents' | 'desktop' | 'downloads'>;

const foldersOf = ({ documents, desktop, downloads }: UserFolders): UserFolders => ({ documents, desktop, downloads });

export const homeFolder = (environment: Facts['environment']): Path => environment.HOME ?? os.homedir();

/** Everyone may move these folders, and the desktop names them in the user's language. */
export function findUserFolders(environment: Facts['environment']): UserFolders {
  const home = homeFolder(environment);
  const find = { linux: xdgFolders, win32: windowsFolders }[process.platform as 'linux']?.(home);
  const folder = (usual: string, linux: string, windows: string) =>
    find?.(process.platform === 'win32' ? windows : linux) ?? path.join(home, usual);
  return {
    documents: folder('Documents', 'XDG_DOCUMENTS_DIR', 'Personal'),
    desktop: folder('Desktop', 'XDG_DESKTOP_DIR', 'Desktop'),
    downloads: folder('Downloads', 'XDG_DOWNLOAD_DIR', '{374DE290-123F-4565-9164-39C4925E467B}'),
  };
}

type FindFolder = (name: string) => Path | undefined;

/** As the tool `xdg-user-dir` finds them, without the time that starting it takes. */
function xdgFolders(home: Path): FindFolder {
  const settings = read(() =>
    fs.readFileSync(path.join(process.env.XDG_CONFIG_HOME || path.join(home, '.config'), 'user-dirs.dirs'), 'utf8'),
  );
  return name => {
    const value = new RegExp(`^\\s*${name}="(.*)"`, 'm').exec(settings)?.[1];
    const folder = value?.replace(/^\$HOME(?=\/|$)/, () => home).replace(/\/+$/, '');
    // Who has no such folder is given the home folder by the desktop.
    return folder && path.isAbsolute(folder) && folder !== home ? folder : undefined;
  };
}

function windowsFolders(): FindFolder {
  const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';
  const settings = read(() => execFileSync('reg', ['query', key], { encoding: 'utf8' }));
  return name => {
    const exactName = name.replace(/[{}]/g, '\\$&');
    const value = new RegExp(`^\\s*${exactName}\\s+REG_(?:EXPAND_)?SZ\\s+(.*?)\\s*$`, 'm').exec(settings)?.[1];
    return value?.replace(/%([^%]+)%/g, (whole, variable: string) => process.env[variable] ?? whole);
  };
}

function read(settings: () => string): string {
  try {
    return settings();
  } catch {
    return '';
  }
}
