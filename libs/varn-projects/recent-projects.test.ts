import { setErrorDisplay } from 'libs/varn-errors/error-display';
import { getHost, setHost } from 'shell/host/current-host';
import { beforeEach, expect, test, vi } from 'vitest';
import { getAppDataProjectsPath } from './projects-util';
import { getRecentProjectsPath, readRecentProjectsFile, writeRecentProjectsFile } from './recent-projects-storage';

const host = getHost();
const file = getRecentProjectsPath();
const folder = getAppDataProjectsPath();
const kEmpty = { version: 2, paths: [] };
const titles: (string | undefined)[] = [];

beforeEach(() => {
  for (const { name } of host.list(folder)) host.remove(`${folder}/${name}`);
  titles.length = 0;
  setErrorDisplay({ showNotification: (_id, { title }) => titles.push(title) });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

test('a missing or empty file is made with an empty list', async () => {
  expect(await readRecentProjectsFile()).toEqual(kEmpty);
  expect(host.readText(file)).toBe('{\n  "version": 2,\n  "paths": []\n}');
  host.writeText(file, '');
  expect(await readRecentProjectsFile()).toEqual(kEmpty);
  expect(titles).toEqual([]);
});

test('where the empty list cannot be written, nobody is troubled with it', async () => {
  const failing = vi.spyOn(host, 'writeText').mockImplementation(() => {
    throw new Error('The disk is full');
  });
  expect(await readRecentProjectsFile()).toEqual(kEmpty);
  failing.mockRestore();
  expect([host.exists(file), titles]).toEqual([false, []]);
});

test.each([
  [
    { version: 2, ids: ['abc', 'def'], paths: ['/x'] },
    { version: 2, paths: [`${folder}/abc/abc.vtxproj`, `${folder}/def/def.vtxproj`] },
  ],
  [
    { version: 1, ids: ['../../secret', 'a/b', '..', 'abc'] },
    { version: 2, paths: [`${folder}/abc/abc.vtxproj`] },
  ],
  [
    { version: 3, paths: ['/a'], later: true },
    { version: 3, paths: ['/a'], later: true },
  ],
  [{ version: 2 }, kEmpty],
  [[], kEmpty],
])('%j is read as %j', async (stored, expected) => {
  host.writeText(file, JSON.stringify(stored));
  expect(await readRecentProjectsFile()).toEqual(expected);
  expect(titles).toEqual([]);
});

test.each([
  'null',
  '5',
  '"text"',
  '{"version": 1, "ids": "a"}',
  '{"version": 2, "paths": "/a"}',
  '{"paths": [1]}',
  '{',
])('damaged by %s, the file gives way to its backup, then to an empty list', async damaged => {
  writeRecentProjectsFile({ version: 2, paths: ['/first'] });
  writeRecentProjectsFile({ version: 2, paths: ['/second'] });
  host.writeText(file, damaged);
  expect(await readRecentProjectsFile()).toEqual({ version: 2, paths: ['/first'] });
  expect(titles).toEqual(['Workspace data not readable']);
  expect(host.readText(`${file}.corrupt`)).toBe(damaged);

  host.writeText(file, damaged);
  host.writeText(`${file}.bak`, damaged);
  expect(await readRecentProjectsFile()).toEqual(kEmpty);
  expect(titles.slice(1)).toEqual(['Workspace data not readable', 'Backup workspace data not readable']);
  expect(host.exists(file)).toBe(false);
});

test('the program goes on where the folder cannot be made', () => {
  host.remove(folder);
  const makeFolder = () => {
    throw new Error('EROFS: read-only file system');
  };
  setHost({ ...host, makeFolder });
  try {
    writeRecentProjectsFile(kEmpty);
  } finally {
    setHost(host);
    host.makeFolder(folder);
  }
  expect(titles).toEqual(['Project data not saved']);
});

test('an empty file gives way to its backup', async () => {
  writeRecentProjectsFile({ version: 2, paths: ['/kept'] });
  writeRecentProjectsFile({ version: 2, paths: ['/lost'] });
  host.writeText(file, '');
  expect(await readRecentProjectsFile()).toEqual({ version: 2, paths: ['/kept'] });
  expect(titles).toEqual([]);
});

test('a crash between the two renames of a write costs the latest change only', async () => {
  writeRecentProjectsFile({ version: 2, paths: ['/kept'] });
  host.rename(file, `${file}.bak`);
  expect(await readRecentProjectsFile()).toEqual({ version: 2, paths: ['/kept'] });
  expect(titles).toEqual([]);
});
