/** What this run knows of its computer and of itself. */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Facts, Path } from 'shell/host/host';
import { factsIn } from 'shell/host/test-facts';
import type { CommandLine } from './command-line';

/** The folder that holds the program's package.json, wherever the program is called from. */
export const programFolder: Path = (() => {
  let folder = path.dirname(fileURLToPath(import.meta.url));
  while (!fs.existsSync(path.join(folder, 'package.json')) && path.dirname(folder) !== folder)
    folder = path.dirname(folder);
  return folder;
})();

/** Written by the program's own build. */
export function readBuild(): Omit<Facts['build'], 'test'> {
  return JSON.parse(fs.readFileSync(path.join(programFolder, 'dist', 'build.json'), 'utf8'));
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

/** With a data folder of its own, the run has its home and everything else in it. */
export function readFacts(
  { data, headless, suppressDeviceSearch }: Pick<CommandLine, 'data' | 'headless' | 'suppressDeviceSearch'>,
  build: ReturnType<typeof readBuild>,
): Facts {
  const system = process.platform as Facts['system'];
  const environment = data
    ? factsIn(data).environment
    : Object.fromEntries(environmentNames.flatMap(name => (process.env[name] ? [[name, process.env[name]]] : [])));
  return {
    system,
    processor: process.arch,
    environment,
    documents: data ? factsIn(data).documents : userFolder('documents', environment),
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

const userFolders = {
  documents: { usual: 'Documents', linux: 'XDG_DOCUMENTS_DIR', windows: 'Personal' },
  downloads: { usual: 'Downloads', linux: 'XDG_DOWNLOAD_DIR', windows: '{374DE290-123F-4565-9164-39C4925E467B}' },
};

/** Where this user keeps documents or downloads; the desktop lets everyone move and rename these folders. */
export function userFolder(kind: keyof typeof userFolders, environment: Facts['environment']): Path {
  const { usual, linux, windows } = userFolders[kind];
  const home = environment.HOME ?? process.env.USERPROFILE ?? process.cwd();
  const chosen = { linux: () => xdgFolder(home, linux), win32: () => windowsFolder(windows) }[
    process.platform as 'linux'
  ];
  return chosen?.() ?? path.join(home, usual);
}

/** As the tool `xdg-user-dir` finds it, without the time that starting it takes. */
function xdgFolder(home: Path, name: string): Path | undefined {
  try {
    const settings = path.join(process.env.XDG_CONFIG_HOME || path.join(home, '.config'), 'user-dirs.dirs');
    const value = new RegExp(`^\\s*${name}="(.*)"`, 'm').exec(fs.readFileSync(settings, 'utf8'))?.[1];
    const folder = value?.replace(/^\$HOME(?=\/|$)/, () => home).replace(/\/+$/, '');
    // Who has no such folder is given the home folder by the desktop.
    return folder && path.isAbsolute(folder) && folder !== home ? folder : undefined;
  } catch {
    return undefined;
  }
}

function windowsFolder(name: string): Path | undefined {
  try {
    const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';
    const answer = execFileSync('reg', ['query', key, '/v', name], { encoding: 'utf8' });
    const value = /REG_(?:EXPAND_)?SZ\s+(.*?)\s*$/m.exec(answer)?.[1];
    return value?.replace(/%([^%]+)%/g, (whole, variable: string) => process.env[variable] ?? whole);
  } catch {
    return undefined;
  }
}
