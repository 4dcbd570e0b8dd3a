/** Looks for a browser that can show the program's windows: Chromium, Chrome, Edge, in this order. */
import fs from 'node:fs';
import path from 'node:path';
import type { Path } from 'shell/host/host';

/** Where to look, apart from the real computer so that all three systems can be tested anywhere. */
export interface Computer {
  system: NodeJS.Platform;
  environment: Partial<Record<string, string>>;
  /** The real path of a program that can be run, or nothing */
  program(file: Path): Path | undefined;
}

const thisComputer: Computer = {
  system: process.platform,
  environment: process.env,
  program(file) {
    try {
      fs.accessSync(file, fs.constants.X_OK);
      return fs.statSync(file).isFile() && !startsSnap(file) ? fs.realpathSync(file) : undefined;
    } catch {
      return undefined;
    }
  },
};

/** In the place of Chromium, Ubuntu has a script that starts the snap package. That one is found by itself, if it is there. */
export function startsSnap(file: Path): boolean {
  const opened = fs.openSync(file, 'r');
  try {
    const begin = Buffer.alloc(1000);
    fs.readSync(opened, begin);
    return /^#!.*\/snap\/bin\//s.test(begin.toString('latin1'));
  } finally {
    fs.closeSync(opened);
  }
}

const linuxNames = [
  ['chromium', 'chromium-browser'],
  ['google-chrome', 'google-chrome-stable'],
  ['microsoft-edge', 'microsoft-edge-stable'],
];
const macNames = ['Chromium', 'Google Chrome', 'Microsoft Edge'];
const windowsNames = [
  'Chromium\\Application\\chrome.exe',
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
];

export function findBrowser(computer = thisComputer): Path | undefined {
  const found = candidates(computer).filter(file => computer.program(file) !== undefined);
  // Packages with a file system of their own cannot read hidden folders, where the browser's profile lies.
  return found.find(file => !isConfined(file, computer)) ?? found[0];
}

function candidates({ system, environment }: Computer): Path[] {
  if (system === 'win32') {
    const folders = [environment.ProgramFiles, environment['ProgramFiles(x86)'], environment.LOCALAPPDATA];
    return windowsNames.flatMap(name => folders.flatMap(folder => (folder ? [path.win32.join(folder, name)] : [])));
  }
  if (system === 'darwin') {
    const folders = ['/Applications', `${environment.HOME}/Applications`];
    return macNames.flatMap(name => folders.map(folder => `${folder}/${name}.app/Contents/MacOS/${name}`));
  }
  const folders = [...(environment.PATH ?? '').split(':').filter(Boolean), '/snap/bin', '/var/lib/flatpak/exports/bin'];
  const names = [...linuxNames.flat(), 'org.chromium.Chromium', 'com.google.Chrome', 'com.microsoft.Edge'];
  return names.flatMap(name => folders.map(folder => path.posix.join(folder, name)));
}

function isConfined(file: Path, computer: Computer): boolean {
  return /\/(snap|flatpak)\//.test(file) || /\/(snap|flatpak)(\/|$)/.test(computer.program(file) ?? '');
}
