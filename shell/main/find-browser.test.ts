/*
 * Checks the choice of a browser on described computers, so that the rules of Linux, macOS and
 * Windows are tested on whichever system runs the tests. The last test instead reads real files,
 * to tell a script that starts a snap package from an ordinary program, and checks which profile
 * folder goes with which browser path.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { profileFolder } from './browser-profile';
import { findBrowser, startsSnap } from './find-browser';

const linux = { PATH: '/usr/local/bin:/usr/bin' };
const windows = { ProgramFiles: 'C:\\Program Files', LOCALAPPDATA: 'C:\\Users\\ada\\AppData\\Local' };

// The fourth column maps each program that exists to its real path. In the second case Chromium
// comes first by name, but its real path ends in `/snap`, so it counts as confined and Edge is
// taken.
test.each<[string, NodeJS.Platform, Partial<Record<string, string>>, Record<string, string>, string | undefined]>([
  [
    'Chromium before Chrome',
    'linux',
    linux,
    { '/usr/bin/google-chrome': '', '/usr/bin/chromium': '' },
    '/usr/bin/chromium',
  ],
  [
    'a snap package last',
    'linux',
    linux,
    { '/usr/bin/chromium': '/usr/bin/snap', '/usr/bin/microsoft-edge': '' },
    '/usr/bin/microsoft-edge',
  ],
  [
    'a snap package rather than nothing',
    'linux',
    linux,
    { '/snap/bin/chromium': '/usr/bin/snap' },
    '/snap/bin/chromium',
  ],
  ['nothing', 'linux', linux, {}, undefined],
  [
    'an application of the user alone',
    'darwin',
    { HOME: '/Users/ada' },
    { '/Users/ada/Applications/Google Chrome.app/Contents/MacOS/Google Chrome': '' },
    '/Users/ada/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  ],
  [
    'Edge, which every Windows has',
    'win32',
    windows,
    { 'C:\\Program Files\\Microsoft\\Edge\\Application\\msedge.exe': '' },
    'C:\\Program Files\\Microsoft\\Edge\\Application\\msedge.exe',
  ],
])('finds %s', (_, system, environment, programs, expected) => {
  // A path that is not listed gives undefined, as for a program that cannot be run. A listed one
  // without a target is its own real path.
  const program = (file: string) => (file in programs ? programs[file] || file : undefined);
  expect(findBrowser({ system, environment, program })).toBe(expected);
});

test('a snap package is known behind its script, and gets a profile where it may write', () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'browser-'));
  const script = path.join(folder, 'chromium-browser');
  // The snap path stands on a later line than `#!`, so it is found only if the search crosses line
  // breaks.
  fs.writeFileSync(script, '#!/bin/sh\n\nexec /snap/bin/chromium "$@"\n');
  expect([startsSnap(script), startsSnap(process.execPath)]).toEqual([true, false]);
  fs.rmSync(folder, { recursive: true });
  expect(profileFolder('/usr/bin/chromium', '/home/ada/.data', '/home/ada')).toBe('/home/ada/.data/Browser');
  // A string given to `toMatch` need only be contained, so the folder's last part is left open.
  expect(profileFolder('/snap/bin/chromium', '/home/ada/.data', '/home/ada')).toMatch(
    '/home/ada/snap/chromium/common/',
  );
});
