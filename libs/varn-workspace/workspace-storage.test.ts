import { setErrorDisplay } from 'libs/varn-errors/error-display';
import { getAppDataProjectsPath, getDefaultProjectsPath } from 'libs/varn-projects/projects-util';
import { getHost, setHost } from 'shell/host/current-host';
import { beforeEach, expect, test, vi } from 'vitest';
import { getWorkspacePath, readWorkspace, writeWorkspace } from './workspace-storage';

const host = getHost();
const file = getWorkspacePath();
const kNone = { activeProjectPath: null, version: 2 };
const titles: (string | undefined)[] = [];

beforeEach(() => {
  for (const path of [file, `${file}.bak`, `${file}.corrupt`]) if (host.exists(path)) host.remove(path);
  titles.length = 0;
  setErrorDisplay({ showNotification: (_id, { title }) => titles.push(title) });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

test('the open project is remembered, compactly and with the version before as a backup', async () => {
  expect([await readWorkspace(), host.exists(file)]).toEqual([kNone, false]);
  writeWorkspace({ activeProjectPath: '/a/a.vtxproj', version: 2 });
  expect([host.readText(file), host.exists(`${file}.bak`)]).toEqual([
    '{"activeProjectPath":"/a/a.vtxproj","version":2}',
    false,
  ]);
  writeWorkspace(kNone);
  expect(await readWorkspace()).toEqual(kNone);
  expect(host.readText(`${file}.bak`)).toContain('/a/a.vtxproj');
});

test('the program goes on where the folder cannot be made', () => {
  const folder = getAppDataProjectsPath();
  host.remove(folder);
  const makeFolder = () => {
    throw new Error('EROFS: read-only file system');
  };
  setHost({ ...host, makeFolder });
  try {
    writeWorkspace(kNone);
  } finally {
    setHost(host);
    host.makeFolder(folder);
  }
  expect(titles).toEqual(['Project data not saved']);
});

test('what file and backup hold already is not written again', () => {
  const write = vi.spyOn(host, 'writeText');
  for (let start = 0; start < 4; start++) writeWorkspace(kNone);
  expect(write).toHaveBeenCalledTimes(2);
  expect(host.readText(`${file}.bak`)).toBe(host.readText(file));
  write.mockRestore();
});

test.each([
  [{ version: 1, projects: [] }, null],
  [{ version: 1, projects: [{ id: 'Rat', more: 1 }, { id: 'Mouse' }] }, `${getDefaultProjectsPath()}/Rat/Rat.vtxproj`],
  [{ version: 1, projects: [{ id: '../../Rat' }] }, null],
  [{ version: 3, activeProjectPath: '/later' }, '/later'],
  [{ version: 2 }, null],
])('%j names %s', async (stored, activeProjectPath) => {
  host.writeText(file, JSON.stringify(stored));
  expect((await readWorkspace()).activeProjectPath).toBe(activeProjectPath);
});

test.each(['', '{', 'null', '{"activeProjectPath": 5}'])(
  'damaged by %j, the file gives way to its backup',
  async text => {
    writeWorkspace({ activeProjectPath: '/first', version: 2 });
    writeWorkspace(kNone);
    host.writeText(file, text);
    expect((await readWorkspace()).activeProjectPath).toBe('/first');
    expect(titles).toEqual(['Workspace data not readable']);
    host.writeText(file, text);
    expect(await readWorkspace()).toEqual(kNone);
    expect(host.exists(file)).toBe(false);
  },
);
