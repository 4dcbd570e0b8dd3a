/*
 * Checks how a run finds the home folder and the user's own folders. One test writes folder
 * settings into a temporary home, the other takes the home folder out of the environment.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findUserFolders, readFacts } from './run-facts';

test.skipIf(process.platform !== 'linux')(
  'folders of the user are found in every language, and where they were moved',
  () => {
    const home = fs.mkdtempSync(path.join(os.tmpdir(), 'home-'));
    onTestFinished(() => {
      vi.unstubAllEnvs();
      fs.rmSync(home, { recursive: true });
    });
    // The settings file is looked up through process.env, not through the environment passed in,
    // so the variable has to be set here.
    vi.stubEnv('XDG_CONFIG_HOME', home);
    const settings = [
      'XDG_DESKTOP_DIR="$HOME/Schreibtisch"',
      'XDG_DOCUMENTS_DIR="/media/usb/Papiere/"',
      'XDG_DOWNLOAD_DIR="$HOME/"',
    ];
    fs.writeFileSync(path.join(home, 'user-dirs.dirs'), settings.join('\n'));
    expect(findUserFolders({ HOME: home })).toEqual({
      desktop: path.join(home, 'Schreibtisch'),
      documents: '/media/usb/Papiere',
      downloads: path.join(home, 'Downloads'), // the home folder stands for none
    });
  },
);

test.skipIf(process.platform === 'win32')(
  'a start whose environment does not name the home folder has the same one',
  () => {
    onTestFinished(() => void vi.unstubAllEnvs());
    // Without the variable, the system's account entry decides, which is also where userInfo
    // looks.
    vi.stubEnv('HOME', undefined);
    const build = { version: '1', buildNumber: '1', development: false };
    const facts = readFacts({ data: undefined, headless: true, suppressDeviceSearch: false }, build);
    expect(facts.environment.HOME).toBe(os.userInfo().homedir);
  },
);
