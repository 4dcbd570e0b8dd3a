/*
 * Runs the update check on a real temporary folder, which holds the version file, the installer
 * and the place for downloads, so the copying is truly done on disk. Before each test come a fresh
 * folder, an empty list and a checker that takes itself for version 1.9.0. What the checker sends
 * lands in that list, and the tests compare it by content and order.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { isNewer, Updates } from './updates';

let folder: string;
let sent: unknown[][];
let updates: Updates;

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'updates-'));
  sent = [];
  updates = new Updates({
    version: '1.9.0',
    dataFolder: folder,
    downloads: path.join(folder, 'Downloads'),
    send: (...message) => sent.push(message),
  });
  // Vitest runs a function returned from here after the test, as its clean-up.
  return () => fs.rmSync(folder, { recursive: true, force: true });
});

const announce = (version: string, installer = 'setup.bin') =>
  fs.writeFileSync(path.join(folder, 'version.json'), JSON.stringify({ version, installer }));

test('a newer version is downloaded once and then stays as it is', async () => {
  announce('1.10.0');
  fs.writeFileSync(path.join(folder, 'setup.bin'), 'installer');
  const file = path.join(folder, 'Downloads', 'setup.bin');
  await updates.check(true);
  await updates.check(true);
  // The nine bytes arrive as one part, so the only progress is 9 / 9 = 1. The second check ends at
  // the file that now exists.
  expect(sent).toEqual([
    ['update-download-started', { version: '1.10.0', file }],
    ['update-download-progress', 1],
    ['update-download-complete'],
    ['update-installer-exists'],
  ]);
  expect(fs.readFileSync(file, 'utf8')).toBe('installer');
});

test('a download that fails leaves nothing behind', async () => {
  announce('2.0.0', 'missing.bin');
  await updates.check(true);
  expect(sent.map(([name]) => name)).toEqual(['update-download-started', 'update-download-error']);
  expect(fs.existsSync(path.join(folder, 'Downloads'))).toBe(false);
});

test('without a newer version none is found', async () => {
  // Three roads to the same answer: no file is asked, the file is missing, and its version equals
  // the running one.
  await updates.check(false);
  await updates.check(true);
  announce('1.9.0');
  await updates.check(true);
  expect(sent).toEqual([['update-not-found'], ['update-not-found'], ['update-not-found']]);
  expect(isNewer('1.9.10', '1.9.9')).toBe(true);
});
