/*
 * Packs a small folder on the real disk and reads the archive back with yauzl, so what
 * `addFolderToZip` collects and `doZip` writes is judged by the resulting file. The folder is
 * built anew before each test and already holds an archive under the target name.
 */
import fs from 'node:fs';
import path from 'node:path';
import { getHost, setHost } from 'shell/host/current-host';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openPromise } from 'yauzl';
import { haveDiskSpace } from './have-disk-space';
import { addFolderToZip, doZip, type ZipEntry } from './zip-folder';

const host = getHost();
let root: string;
const pack = () => path.join(root, 'Study.vtxpak');
beforeEach(() => {
  root = fs.mkdtempSync(path.join(host.facts.documents, 'zip'));
  fs.mkdirSync(path.join(root, 's'));
  // `e.LOCK` shows that endings are compared with their case, and the text `old` tells a kept
  // archive from a new one.
  const files = { 'a.lock': 'a', 'b.tmp': 'b', 'c.dat': 'ccc', 'e.LOCK': 'e', 's/d.txt': 'dd', 'Study.vtxpak': 'old' };
  for (const [name, text] of Object.entries(files)) fs.writeFileSync(path.join(root, name), text);
});
afterEach(() => setHost(host));

function zipOfRoot(): ZipEntry[] {
  const zip: ZipEntry[] = [];
  addFolderToZip(root, root, zip);
  return zip;
}

test('packs all files but those of the moment, and not the archive that it replaces', async () => {
  const reports: number[] = [];
  expect(await doZip(pack(), zipOfRoot(), share => reports.push(share))).toEqual({ status: 'success' });
  const names: string[] = [];
  for await (const { fileName } of (await openPromise(pack(), { lazyEntries: true })).eachEntry()) names.push(fileName);
  expect(names.sort()).toEqual(['c.dat', 'e.LOCK', 's/d.txt']);
  expect(reports).toHaveLength(1);
});

test('what was there stays when the run is cancelled or fails, and nothing else is left', async () => {
  const before = fs.readdirSync(root);
  expect(await doZip(pack(), zipOfRoot(), undefined, () => true)).toEqual({ status: 'success' });
  const missing = { path: path.join(root, 'gone'), name: 'gone' };
  expect(await doZip(pack(), [...zipOfRoot(), missing])).toMatchObject({ status: 'fail', err: { code: 'ENOENT' } });
  // The equal listing shows that no unfinished file is left beside the archive.
  expect([fs.readdirSync(root), fs.readFileSync(pack(), 'utf8')]).toEqual([before, 'old']);
});

test('there is room when it is just enough', async () => {
  // The files without the two endings hold 3 + 1 + 2 + 3 = 9 bytes, the old archive included, so 9
  // free bytes are enough and 8 are not.
  for (const [free, answer] of [
    [9, true],
    [8, false],
  ] as const) {
    setHost({ ...host, freeSpace: async () => ({ free, size: 100 }) });
    expect(await haveDiskSpace(path.join(root, 'not', '..', 'there'), root)).toBe(answer);
  }
});
