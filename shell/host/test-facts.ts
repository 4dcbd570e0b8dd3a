import fs from 'node:fs';
import path from 'node:path';
import type { Facts, Path } from './host';

/** Facts of a computer whose user, folders and files all lie in `folder`. */
export function factsIn(folder: Path): Facts {
  const home = path.join(folder, 'home');
  const documents = path.join(home, 'Documents');
  return {
    system: process.platform as Facts['system'],
    processor: process.arch,
    environment: {
      HOME: home,
      USER: 'tester',
      XDG_DATA_HOME: path.join(home, '.local', 'share'),
      XDG_STATE_HOME: path.join(home, '.local', 'state'),
      ...(process.platform === 'win32' && { LOCALAPPDATA: home, ProgramData: home }),
    },
    documents,
    desktop: path.join(home, 'Desktop'),
    downloads: path.join(home, 'Downloads'),
    program: programFolder(),
    current: folder,
    executable: process.execPath,
    processId: process.pid,
    nodeVersion: process.versions.node,
    build: { version: '1.0.0', buildNumber: '0', development: true, test: true },
    arguments: { suppressDeviceSearch: false },
    logFileName: 'test.log',
    lastFolders: {},
  };
}

/** The nearest folder above this file that holds a package.json, as long as the program runs from a checkout. */
export function programFolder(): Path {
  let folder = process.cwd();
  while (!fs.existsSync(path.join(folder, 'package.json')) && path.dirname(folder) !== folder) {
    folder = path.dirname(folder);
  }
  return folder;
}
